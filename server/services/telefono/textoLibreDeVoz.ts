// What the menu can tell of an order that the own voice sends as free text, and the price that it enters with.
import { eurosTexto } from '../../../comun/dinero.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { gruposDeProductos } from '../catalogo/gruposService.ts';
import { dividirEnPlatos, extraerTexto } from '../pedidos/alta/textoDeVoz.ts';
import { conPlurales, type ProductoNombrable, sinAcentos, sinPlurales } from './catalogoDeVoz.ts';

const NUMEROS = new Map([
  ['un', 1],
  ['una', 1],
  ...'uno dos tres cuatro cinco seis siete ocho nueve diez'
    .split(' ')
    .map((palabra, i) => [palabra, i + 1] as const),
]);

const CANTIDADES = [...NUMEROS.keys(), 'unos', 'unas', 'medio', 'media'];

/** Another dish begins: «Dos calzones y unas bravas», but not «Pizza de jamón y queso». */
export const Y_OTRO_PLATO = new RegExp(`\\s+y\\s+(?=\\d|(?:${CANTIDADES.join('|')})\\s)`, 'i');

/** All in cents. */
interface Precios {
  /** Null when none came, or none that can be used. */
  delAgente: number | null;
  /** Something came in its place. */
  llego: boolean;
  deLaCarta: number | null;
  /** Bag and delivery, which the order will get as lines of their own. */
  cargos: number;
}

/** A price never refuses an order: at most it warns. `base` is what the dishes cost, without the charges. */
export function precioDeTextoLibre({ delAgente, llego, deLaCarta, cargos }: Precios): {
  base: number;
  aviso: string;
} {
  const revisar = (base: number, texto: string) => ({ base, aviso: `${texto}. Revisa el pedido.` });
  if (!delAgente) {
    const motivo = llego ? 'El precio que llegó no era un importe válido' : 'No llegó precio';
    const mas = cargos ? ` más ${eurosTexto(cargos)} de bolsa y envío` : '';
    if (deLaCarta === null) {
      return revisar(
        0,
        `${motivo} y no se ha podido calcular con la carta: el pedido entra con importe 0,00 €${mas}`,
      );
    }
    return revisar(
      deLaCarta,
      `${motivo}: el pedido entra con el precio de la carta (${eurosTexto(deLaCarta)}${mas && `,${mas}`})`,
    );
  }
  if (deLaCarta === null || delAgente === deLaCarta) return { base: delAgente, aviso: '' };
  // The agent had added the charges itself: they are not charged twice.
  if (delAgente === deLaCarta + cargos) return { base: deLaCarta, aviso: '' };
  const conCargos = cargos ? ` (${eurosTexto(deLaCarta + cargos)} con bolsa y envío)` : '';
  return revisar(
    delAgente,
    `El precio indicado (${eurosTexto(delAgente)}) no coincide con el de la carta: ${eurosTexto(deLaCarta)}${conCargos}`,
  );
}

/** Cents; null unless every dish names products, and none of them has steps that could change its price. */
export function estimarPrecioDeTexto(
  db: Base,
  pedido: unknown,
  catalogo: ProductoNombrable[],
): number | null {
  const platos = dividirEnPlatos(pedido).map(({ texto, cantidad }) => {
    const dicho = sinAcentos(texto);
    return { dicho, cantidad, menciones: mencionesEn(dicho, catalogo) };
  });
  if (!platos.length || platos.some(({ menciones }) => !menciones.length)) return null;
  const ids = platos.flatMap(({ menciones }) => menciones.map(({ producto }) => producto.id));
  if (gruposDeProductos(db, ids).size) return null;
  let suma = 0;
  for (const { dicho, cantidad, menciones } of platos) {
    for (const { producto, desde } of menciones) {
      // Only words before the name count: «Cuatro quesos» is one pizza.
      const antes = dicho.slice(0, desde).trim().split(' ');
      const delPlato = menciones.length === 1 ? Math.max(cantidad, cantidadDe(antes[0]) ?? 1) : 1;
      suma += producto.precio * (cantidadDe(antes.at(-1)) ?? delPlato);
    }
  }
  return Math.round(suma);
}

/** Free text carries no choices, so a product with mandatory steps cannot be ordered that way. */
export function exigirSinPasos(db: Base, pedido: unknown, catalogo: ProductoNombrable[]): void {
  const menciones = mencionesEn(sinAcentos(extraerTexto(pedido)), catalogo);
  const nombrados = [...new Set(menciones.map(({ producto }) => producto))];
  const pasosDe = gruposDeProductos(
    db,
    nombrados.map(({ id }) => id),
  );
  const lista = nombrados.flatMap(({ id, nombre }) => {
    const pasos = (pasosDe.get(id) ?? []).filter(({ obligatorio }) => obligatorio).map((paso) => paso.nombre);
    return pasos.length ? `«${nombre}» (${pasos.join(', ')})` : [];
  });
  if (!lista.length) return;
  throw fallo(
    `${lista.join('; ')} tiene opciones que elegir y no se puede pedir en texto libre. Pregunta al cliente lo que falte y manda el pedido con items (producto_nombre y selecciones con las opciones elegidas).`,
    400,
  );
}

/** Where products stand in a text, as whole words or in the plural; words that a longer name took are not read again. */
function mencionesEn(
  dicho: string,
  catalogo: ProductoNombrable[],
): { producto: ProductoNombrable; desde: number }[] {
  const menciones: { producto: ProductoNombrable; desde: number }[] = [];
  const raices = sinPlurales(dicho);
  let libre = dicho;
  for (const producto of catalogo) {
    if (!raices.includes(producto.raices)) continue;
    libre = libre.replace(new RegExp(conPlurales(producto.norm), 'g'), (nombre, desde) => {
      menciones.push({ producto, desde });
      return '#'.repeat(nombre.length);
    });
  }
  return menciones;
}

const cantidadDe = (palabra = ''): number | undefined =>
  /^\d{1,2}$/.test(palabra) ? Number(palabra) : NUMEROS.get(palabra);
