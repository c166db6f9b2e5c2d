// The menu as the voice agents read it, prices in euros. The order of the keys is part of the contract: the own
// voice's fingerprint is taken of the very text. The outside agent's form never gains a key.
import { nombresAlergenos } from '../../../comun/alergenos.ts';
import { colapsar } from '../../../comun/nombres.ts';
import type { Canal } from '../../../comun/tipos/canales.ts';
import type { GrupoDeProducto, OpcionDeGrupo } from '../../../comun/tipos/producto.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { sha256De } from '../../utils/huella.ts';
import { alergenosDeProductos } from '../catalogo/alergenosService.ts';
import { productosDelCanal } from '../catalogo/canalesService.ts';
import { extrasDeProductos } from '../catalogo/extrasService.ts';
import { gruposDeProductos } from '../catalogo/gruposService.ts';
import { ingredientesDeProductos } from '../catalogo/ingredientesService.ts';

/**
 * The ellipsis counts towards this limit.
 */
const MAX_DESCRIPCION_VOZ = 300;

/**
 * Keys must be lower case, because `canalDeCartaVoz` lowers the name before looking it up.
 */
const CANAL_DE_CARTA = new Map<string, Canal>([
  ['local', 'barra'],
  ['kiosko', 'kiosco'],
  ['web', 'web'],
  ['domicilio', 'domicilio'],
]);

/**
 * With `voz` false the keys meant for the own voice are left out and the texts keep their
 * capitals.
 */
export const cartaParaAgente = (db: Base): object[] => construirCarta(db, 'telefono', false);

/** The own voice's document as JSON text, and its fingerprint. */
export function cartaParaVoz(db: Base, canal: Canal): { hash: string; documento: string } {
  // The list is turned into text once, and that same string is both hashed and placed in the
  // document. Serialising it again elsewhere could part the fingerprint from what is sent.
  const lista = construirCarta(db, canal, true);
  const productos = JSON.stringify(lista);
  const hash = sha256De(productos).slice(0, 32);
  // The central server expects that key of a restaurant without a menu.
  const vacia = lista.length ? '' : ',"categorias":[]';
  return {
    hash,
    documento: `{"version":"${hash.slice(0, 12)}","hash":"${hash}","productos":${productos}${vacia}}`,
  };
}

/** The channel of a menu's name; without a name, the phone's. */
export function canalDeCartaVoz(nombre: unknown): Canal {
  // Only a missing or empty name falls back to the phone; an unknown one, or a value that is not
  // text, fails with 400.
  if (!nombre) return 'telefono';
  const canal = typeof nombre === 'string' && CANAL_DE_CARTA.get(nombre.trim().toLowerCase());
  if (!canal) throw fallo('canal no válido: debe ser "local", "kiosko", "web" o "domicilio"', 400);
  return canal;
}

/**
 * Reads steps, extras and composition for all products in one go, then assembles each product from
 * those maps.
 */
function construirCarta(db: Base, canal: Canal, voz: boolean): object[] {
  const productos = productosDelCanal(db, canal);
  const ids = productos.map(({ id }) => id);
  const pasos = gruposDeProductos(db, ids);
  const extras = extrasDeProductos(db, ids);
  // What an option stands for need not be on this menu itself.
  const enlazados = [...pasos.values()]
    .flat()
    .flatMap((paso) => paso.opciones.flatMap((o) => o.producto_id ?? []));
  // Linked products are read together with the menu's own, since `queLleva` gives empty lists for
  // an id outside this batch.
  const queLleva = leerComposicion(db, [...new Set([...ids, ...enlazados])], voz);

  // Only the own voice gets the composition of a linked product; a plain text option falls back to
  // empty lists, whose keys are then dropped. Amounts are stored in cents, so a supplement of 150
  // goes out as 1.5.
  const opcionDe = ({ texto, suplemento, agotada, producto_id }: OpcionDeGrupo) => {
    const { ingredientes = [], alergenos = [] } = voz && producto_id ? queLleva(producto_id) : {};
    return {
      texto,
      suplemento: suplemento / 100,
      ...(voz && agotada && { agotada: true, disponible: false }),
      ...(ingredientes.length > 0 && { ingredientes }),
      ...(alergenos.length > 0 && { alergenos }),
    };
  };
  // Spreading a false condition adds nothing, so `solo_si` is absent rather than false or null
  // when it does not apply.
  const pasoDe = ({ nombre, obligatorio, max_selecciones, solo_si, opciones }: GrupoDeProducto) => ({
    grupo: nombre,
    obligatorio,
    max_selecciones,
    ...(voz && solo_si && { solo_si }),
    opciones: opciones.map(opcionDe),
  });

  // The position of each spread fixes the order of the keys: ingredients and allergens go between
  // `disponible` and `alergenos_revisados`. Moving one changes the fingerprint of an unchanged
  // menu. `menu` appears only when the product has steps.
  return productos.map(
    ({ id, nombre, precio, disponible, alergenos_revisados, descripcion, precio_libre }) => ({
      id,
      nombre,
      precio: precio / 100,
      disponible: disponible === 1,
      ...queLleva(id),
      alergenos_revisados: alergenos_revisados === 1,
      ...(voz && { descripcion: descripcionHablada(descripcion) }),
      extras: (extras.get(id) ?? []).map(({ texto, suplemento }) => ({
        texto,
        suplemento: suplemento / 100,
      })),
      ...(voz && precio_libre === 1 && { precio_libre: true }),
      ...(pasos.has(id) && { menu: pasos.get(id)?.map(pasoDe) }),
    }),
  );
}

/**
 * Queries once for all the ids and returns a lookup, so calling it per product or option costs no
 * further reading.
 */
function leerComposicion(db: Base, ids: number[], enMinusculas: boolean) {
  const ingredientes = ingredientesDeProductos(db, ids);
  const alergenos = alergenosDeProductos(db, ids);
  const escribir = (textos: string[]) => (enMinusculas ? textos.map((texto) => texto.toLowerCase()) : textos);
  return (id: number) => ({
    ingredientes: escribir(ingredientes.get(id) ?? []),
    alergenos: escribir(nombresAlergenos(alergenos.get(id) ?? [])),
  });
}

/**
 * A text of 340 characters keeps its first 299, loses any space left at the cut and gains the
 * ellipsis, so it never exceeds 300.
 */
function descripcionHablada(descripcion: string | null): string {
  const texto = colapsar(descripcion);
  return texto.length > MAX_DESCRIPCION_VOZ ? `${texto.slice(0, MAX_DESCRIPCION_VOZ - 1).trimEnd()}…` : texto;
}
