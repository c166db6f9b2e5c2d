// The price and the note of one order line, always from the catalogue: a client only says what was chosen.
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import { textoExtra } from '../../../comun/extras.ts';
import { esParteSin, partesDeNota, sinesDeNota } from '../../../comun/notas.ts';
import type { DetalleGuardado } from '../../../comun/tipos/detalle.ts';
import type { Base } from '../../db/sqlite.ts';
import { textoEscrito } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { construirDetalle, type OpcionElegida } from './detalleLinea.ts';
import { resolverExtras } from './extrasService.ts';
import { sinQueNoSePuedenQuitar, textosSin } from './ingredientesService.ts';
import { resolverSelecciones } from './selecciones.ts';

/**
 * Prices are in cents. precio_libre is a flag here, unlike the amount of the same name in a line's
 * fields.
 */
interface ProductoConPrecio {
  id: number;
  nombre: string;
  precio: number;
  precio_libre?: number | null;
}

/** As a client sends them. */
export interface CamposDeLinea {
  selecciones?: unknown;
  notas?: unknown;
  sin?: unknown;
  extras?: unknown;
  /** Cents; only for the free-price article. */
  precio_libre?: unknown;
}

export interface OpcionesDePrecio {
  exigirObligatorios?: boolean;
  /** Options may come as texts, and refusals tell the voice agent what to do. */
  avisoVoz?: boolean;
  /** Removals must name ingredients of what was ordered. */
  validarSin?: boolean;
  /** Receives failed removals; without it they refuse the line. */
  avisos?: AvisoSin[];
}

export interface AvisoSin {
  producto: string;
  sobran: string[];
  lleva: string[];
}

interface LineaConPrecio {
  precio: number;
  notas: string | null;
  detalle?: DetalleGuardado | null;
}

/**
 * Options are resolved first because the removal check needs the products they link to. The price
 * is the product's plus both supplements, in cents: a burger at 850 with bacon at 80 gives 930.
 * Any refusal throws, so a result is a complete line.
 */
export function precioYNotasDeLinea(
  db: Base,
  producto: ProductoConPrecio,
  linea: CamposDeLinea,
  opciones: OpcionesDePrecio = {},
): LineaConPrecio {
  // Selections, extras and removals are not looked at for this kind of product.
  if (producto.precio_libre) return lineaDePrecioLibre(producto, linea);
  const elegido = resolverSelecciones(db, producto.id, linea.selecciones, opciones);
  if (opciones.validarSin) comprobarSin(db, producto, linea, elegido.elegidas, opciones.avisos);
  const extras = resolverExtras(db, producto.id, linea.extras);
  const precio = producto.precio + elegido.suplemento + extras.suplemento;
  // Options may carry negative supplements, so a discount can bring the line down to zero but not
  // below.
  if (precio < 0) throw fallo(`Las opciones elegidas dejan "${producto.nombre}" con precio negativo`, 400);
  return {
    precio,
    notas: componerNota(
      linea.notas,
      elegido.textos,
      textosSin(db, producto.id, linea.sin),
      extras.partes.map(textoExtra),
    ),
    detalle: construirDetalle(db, producto, { elegidas: elegido.elegidas, partesExtras: extras.partes }),
  };
}

/**
 * The note is the article's name on the order, so it is obligatory here. The result has no
 * `detalle`.
 */
function lineaDePrecioLibre({ nombre }: ProductoConPrecio, linea: CamposDeLinea): LineaConPrecio {
  const notas = textoEscrito(linea.notas);
  if (!notas) throw fallo(`Escribe qué es el artículo «${nombre}»`, 400);
  // A blank price must become NaN by hand, since Number('') is 0 and would sell the article for
  // nothing.
  const precio = textoEscrito(linea.precio_libre) ? Number(linea.precio_libre) : Number.NaN;
  // Written as a negated range because NaN fails both comparisons and so is refused too.
  if (!(precio >= 0 && precio <= MAX_PRECIO)) throw fallo(`Escribe el precio de «${nombre}»`, 400);
  return { precio: Math.round(precio), notas };
}

/** With nothing chosen, removed or added, the client's note stays exactly as sent. */
function componerNota(
  notas: unknown,
  elegidos: string[],
  quitados: string[],
  extras: string[],
): string | null {
  // The order is chosen options, removals, extras, then free text. Only when there are extras is
  // the client's note taken apart, so that its own removals can go before them: "sin queso, bien
  // hecho" with bacon gives "sin queso, extra bacón +0,80 €, bien hecho".
  const escrita = String(notas ?? '');
  if (!elegidos.length && !quitados.length && !extras.length) return escrita || null;
  if (!extras.length) return [...elegidos, ...quitados, escrita.trim()].filter(Boolean).join(', ');
  const partes = partesDeNota(escrita);
  const resto = partes.filter((parte) => !esParteSin(parte));
  return [...elegidos, ...quitados, ...partes.filter(esParteSin), ...extras, ...resto].join(', ');
}

function comprobarSin(
  db: Base,
  producto: ProductoConPrecio,
  linea: CamposDeLinea,
  elegidas: OpcionElegida[],
  avisos?: AvisoSin[],
): void {
  // Accepts a list or a single value; anything falsy means no removals.
  const pedidos: unknown[] = Array.isArray(linea.sin) ? linea.sin : linea.sin ? [linea.sin] : [];
  const quitar = [...pedidos, ...sinesDeNota(linea.notas)];
  if (!quitar.length) return;
  // The ingredients of linked products count as well, so a menu accepts removals from the dish
  // chosen in it. Options without a link drop out through the empty array.
  const enlazados = elegidas.flatMap(({ producto_id }) => producto_id ?? []);
  const { sobran, lleva } = sinQueNoSePuedenQuitar(db, producto.id, quitar, enlazados);
  if (!sobran.length) return;
  const aviso = { producto: producto.nombre, sobran, lleva: lleva.map((texto) => texto.toLowerCase()) };
  // The presence of the list, even an empty one, is what turns a refusal into a warning.
  if (!avisos) throw fallo(textoAvisoSin(aviso, { rechazado: true }), 400);
  avisos.push(aviso);
}

export function textoAvisoSin(
  { producto, sobran, lleva }: AvisoSin,
  { rechazado = false }: { rechazado?: boolean } = {},
): string {
  // Agreement follows the number of names that failed, not the number of removals requested.
  const uno = sobran.length === 1;
  const nombres = sobran.map((texto) => `«${texto}»`).join(', ');
  const inicio = `${nombres} ${uno ? 'no es un ingrediente' : 'no son ingredientes'} de lo que ha pedido (${producto})`;
  const consecuencia = rechazado
    ? `, así que no se ${uno ? 'puede' : 'pueden'} quitar. Díselo al cliente.`
    : '. El pedido se ha registrado igualmente con ese «sin»: revisa con el cliente.';
  return `${inicio}${consecuencia}${lleva.length ? ` Lleva: ${lleva.join(', ')}.` : ''}`;
}
