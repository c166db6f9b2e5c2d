// Writes the catalogue as a menu file. The central server compares hashes of it: the order of keys counts.
import { CARTAS, type CartaDeCanal, FORMATO_CARTAS } from '../../../comun/cartas.ts';
import { clave, colapsar } from '../../../comun/nombres.ts';
import type { TablaExtras } from '../../../comun/tipos/extras.ts';
import type { GrupoDeProducto, OpcionDeGrupo } from '../../../comun/tipos/producto.ts';
import { leerTitulosPasos } from '../../../comun/titulosPasos.ts';
import type { Base } from '../../db/sqlite.ts';
import { isoDeUtc, textoUtc } from '../../utils/fechas.ts';
import {
  idFamilia,
  idGrupo,
  idIngrediente,
  idOpcion,
  idProducto,
  ingredienteIds,
} from '../catalogo/idsEstables.ts';
import { normalizarCartaCanal } from '../catalogo/menusDeCanal.ts';
import { tavolId } from '../gestion/tavolId.ts';
import { FORMATO, VERSION } from './cartaFormato.ts';
import {
  type Estado,
  type FamiliaLeida,
  familiasDe,
  leerEstado,
  type ProductoLeido,
  productosDe,
} from './estadoCarta.ts';

interface OpcionesDeExportacion {
  /**
   * Called once while the source is prepared, so the menus of one export all carry the same time.
   */
  ahora?: () => Date;
  /** Adds the stable ids, with which a renamed row is found again. */
  conIds?: boolean;
}

type ArchivoDeCarta = ReturnType<typeof cartaParaArchivo>;

/** One menu, or the whole catalogue without `canal`. */
export function exportarCarta(
  db: Base,
  { canal, ...opciones }: OpcionesDeExportacion & { canal?: unknown } = {},
): ArchivoDeCarta {
  // From here on, a null `carta` stands for the whole catalogue: no menu flag filters the rows,
  // and families without products stay in.
  const carta = normalizarCartaCanal(canal);
  return cartaParaArchivo(prepararFuente(db, opciones), carta);
}

/** Every menu that has something, from one reading of the base. */
export function exportarTodasLasCartas(db: Base, opciones: OpcionesDeExportacion = {}) {
  // Read once and shared by the loop below, so the menus cannot differ because the base changed
  // between two of them.
  const fuente = prepararFuente(db, opciones);
  const cartas: Partial<Record<CartaDeCanal, ArchivoDeCarta>> = {};
  for (const carta of CARTAS) {
    const parte = cartaParaArchivo(fuente, carta);
    // A menu with no family left gets no key at all, which is why the record is partial.
    if (parte.categorias.length) cartas[carta] = parte;
  }
  // The header stands here and again inside each menu, because each one is a complete file with
  // its own `formato`.
  return { formato: FORMATO_CARTAS, ...fuente.cabecera, cartas };
}

/**
 * The reading of the base plus what is fixed for one export; the writers below take their data
 * from it and never touch the base themselves.
 */
interface Fuente extends Estado {
  cabecera: { version: number; exportado_en: string; instalacion?: string };
  /** Name key to id of each ingredient; only when ids are written. */
  ids: Map<string, number> | null;
}

function prepararFuente(db: Base, { ahora = () => new Date(), conIds }: OpcionesDeExportacion): Fuente {
  const estado = leerEstado(db);
  // A function, so the ingredient lists are gathered only when ids are asked for. It keeps to
  // products that are neither deleted nor of the system, the same rule by which products enter the
  // file.
  const ingredientes = () =>
    productosDe(estado.productos, null).flatMap(({ id }) => estado.ingredientesDe(id));
  // The readers of `Estado` are closures that do not use `this`, so they still work after being
  // spread into a new object.
  return {
    ...estado,
    cabecera: {
      version: VERSION,
      exportado_en: isoDeUtc(textoUtc(ahora())),
      ...(conIds && { instalacion: tavolId(db) }),
    },
    ids: conIds ? ingredienteIds(db, ingredientes()) : null,
  };
}

function cartaParaArchivo(fuente: Fuente, carta: CartaDeCanal | null) {
  // Families are chosen, stripped of twins and written in the order of the reading. The last
  // filter acts only for a single menu: there a family without products is dropped, while the
  // whole catalogue keeps it.
  const categorias = sinGemelos(familiasDe(fuente.categorias, carta))
    .map((familia) => familiaParaArchivo(fuente, familia, carta))
    .filter(({ productos }) => !carta || productos.length);
  return { formato: FORMATO, ...fuente.cabecera, categorias };
}

/** A file may not name two rows alike: the first one stands. */
function sinGemelos<F extends { clave: string }>(filas: F[]): F[] {
  const vistas = new Set<string>();
  // `add` returns the set, which is truthy, so a key seen for the first time is recorded and kept
  // in one go. Keys a, b, a leave the first a and b.
  return filas.filter((fila) => !vistas.has(fila.clave) && vistas.add(fila.clave));
}

/**
 * Prices are stored in cents and written in euros: 1250 becomes 12.5. Rounding comes first, so the
 * result has at most two decimals.
 */
const euros = (centimos: number): number => Math.round(centimos) / 100;

/**
 * Spreading false or null adds nothing, so an optional key is missing from the file instead of
 * being null. The literal fixes the order of the keys, so moving a line changes the text of the
 * file and its hash.
 */
function familiaParaArchivo(fuente: Fuente, familia: FamiliaLeida, carta: CartaDeCanal | null) {
  const { id, nombre, fila } = familia;
  const extras = extrasParaArchivo(fuente.extrasDe(id));
  return {
    ...(fuente.ids && { id: idFamilia(id) }),
    nombre,
    orden: fila.orden,
    activa: !!fila.activo,
    cocina: fila.cocina,
    canales: {
      barra: !!fila.canal_barra,
      kiosco: !!fila.canal_kiosco,
      web: !!fila.canal_web,
      telefono: !!fila.canal_telefono,
      domicilio: !!fila.canal_domicilio,
    },
    ...(Object.keys(extras).length > 0 && { extras }),
    productos: sinGemelos(productosDe(familia.productos, carta)).map((p) => productoParaArchivo(fuente, p)),
  };
}

function extrasParaArchivo({ precio_defecto, precio_grande, precios }: TablaExtras) {
  // Only null counts as no price. A price of 0 is written as 0, because a free extra is not the
  // same as one without a price.
  const grande = (precio: number | null) => precio !== null && { precio_grande: euros(precio) };
  const filas = precios.map((fila) => ({
    ingrediente: colapsar(fila.ingrediente),
    precio: euros(fila.precio),
    ...grande(fila.precio_grande),
  }));
  // A table with no prices gives an empty object, and `familiaParaArchivo` then leaves out
  // `extras`.
  return {
    ...(precio_defecto !== null && { precio_defecto: euros(precio_defecto) }),
    ...grande(precio_grande),
    ...(filas.length > 0 && { precios: filas }),
  };
}

function productoParaArchivo(fuente: Fuente, { id, nombre, fila }: ProductoLeido) {
  const { ids } = fuente;
  const descripcion = colapsar(fila.descripcion);
  // `ingredientes_ids` is mapped from this cleaned list, so both lists have the same length and
  // order and pair up by position.
  const ingredientes = fuente.ingredientesDe(id).map(colapsar);
  const alergenos = fuente.alergenosDe(id);
  const opciones = fuente.opcionesDe(id).map(colapsar);
  // A step without options is left out, since `leerOpciones` refuses an empty list and the file
  // could not be read back.
  const grupos = fuente.gruposDe(id).filter((grupo) => grupo.opciones.length);
  const pasos = leerTitulosPasos(fila.titulos_pasos);
  // For `cocina`, `sin_cocina` wins over a kitchen of the product's own, and with neither the word
  // `familia` is written. An `iva` of 0 is written and only null is left out.
  // `alergenos_revisados` appears when there are allergens or the review is done, so its absence
  // means no allergens and no review.
  return {
    ...(ids && { id: idProducto(id) }),
    nombre,
    precio: euros(fila.precio),
    ...(descripcion !== '' && { descripcion }),
    ...(fila.iva_porcentaje !== null && { iva: fila.iva_porcentaje }),
    cocina: fila.sin_cocina ? 'ninguna' : (fila.cocina ?? 'familia'),
    carta_web: !!fila.visible_web,
    disponible: !!fila.disponible,
    canales: {
      barra: !!fila.canal_barra,
      kiosco: !!fila.canal_kiosco,
      telefono: !!fila.canal_telefono,
      domicilio: !!fila.canal_domicilio,
    },
    orden: fila.orden,
    ...(ingredientes.length > 0 && {
      ingredientes,
      ...(ids && {
        ingredientes_ids: ingredientes.map((texto) => idIngrediente(ids.get(clave(texto)) ?? 0)),
      }),
    }),
    ...(alergenos.length > 0 && { alergenos }),
    ...((alergenos.length > 0 || fila.alergenos_revisados === 1) && {
      alergenos_revisados: !!fila.alergenos_revisados,
    }),
    ...(opciones.length > 0 && { opciones }),
    ...(grupos.length > 0 && { grupos: grupos.map((grupo) => grupoParaArchivo(fuente, grupo)) }),
    ...(Object.keys(pasos).length > 0 && { pasos }),
  };
}

/**
 * The base knows only required or optional, hence a minimum of 1 or 0. The maximum is raised to at
 * least 1, the lowest that `leerGrupo` accepts.
 */
const grupoParaArchivo = (fuente: Fuente, grupo: GrupoDeProducto) => ({
  ...(fuente.ids && { id: idGrupo(grupo.uid) }),
  nombre: grupo.nombre,
  minimo: grupo.obligatorio ? 1 : 0,
  maximo: Math.max(grupo.max_selecciones, 1),
  opciones: grupo.opciones.map((opcion) => opcionParaArchivo(fuente, opcion)),
  ...(grupo.solo_si && { solo_si: grupo.solo_si }),
});

function opcionParaArchivo(fuente: Fuente, { uid, texto, suplemento, producto_id }: OpcionDeGrupo) {
  // The link goes by names, not by id, and is given for a deleted product too.
  const producto = fuente.vinculoA(producto_id);
  // The short form, a bare text, is used only when nothing else would be lost: no ids, no
  // surcharge, no product. With a surcharge of 150 the option becomes an object with `suplemento`
  // 1.5. `leerOpcion` takes both forms.
  if (!fuente.ids && !suplemento && !producto) return texto;
  return {
    ...(fuente.ids && { id: idOpcion(uid) }),
    texto,
    ...(suplemento !== 0 && { suplemento: euros(suplemento) }),
    ...(producto && { producto }),
  };
}
