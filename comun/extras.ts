// How a paid extra is named, priced and written in the note of a line.
import { eurosSinSimbolo } from './dinero.ts';
import { clave } from './nombres.ts';
import type { ParteExtra, ParteExtraLeida, TablaExtras } from './tipos/extras.ts';

const NOMBRE_GRUPO_EXTRAS = 'ingredientes extra';
/** Most units of one extra on a line, and of all its extras together. */
export const MAX_VECES = 10;
export const MAX_EXTRAS_LINEA = 30;
export const MAX_EXTRAS_FAMILIA = 100;
export const MAX_PRECIOS_TABLA = 200;
export const MAX_SUPLEMENTO_CENTIMOS = 1_000_000;

const VECES = '(?:(doble|triple|\\d+x)\\s+)?';
const PARTE_EXTRA = new RegExp(`^${VECES}extra\\s+\\S`, 'i');
const PARTE_EXTRA_CON_IMPORTE = new RegExp(
  `^${VECES}(extra\\s+\\S.*?)(?:\\s+([+-]\\d+[.,]\\d+)\\s*€)?$`,
  'is',
);

/** Name key without a leading «[doble|triple|Nx] extra [de|del]»: how a requested extra finds an offered one. */
export const claveBase = (texto: unknown): string =>
  clave(texto).replace(/^(?:(?:doble|triple|\d+x) )?extra (?:del? )?/, '');

/** «+ queso», «Doble queso» and «Extra de queso» all consume cheese. */
export const claveDeOpcion = (texto: unknown): string =>
  claveBase(
    clave(texto)
      .replace(/^\+ ?/, '')
      .replace(/^(?:doble|triple) /, ''),
  );

/** True for a step of any product that holds extras: «¿Quieres añadir algún extra?». */
export const esPasoDeExtras = (nombre: unknown): boolean => /\bextras?\b/.test(clave(nombre));

/** True for the step that holds a product's own list of extras. */
export const esGrupoExtras = (nombre: unknown): boolean => clave(nombre) === NOMBRE_GRUPO_EXTRAS;

export const esProductoGrande = (nombre: unknown): boolean => /\( ?grande ?\)/.test(clave(nombre));

/**
 * A family's prices, ready for many questions: cents, or null when there is no extra of that ingredient. Its own
 * row beats every default.
 */
export function precioExtraDeIngrediente(
  tabla: TablaExtras,
): (ingrediente: string, grande: boolean) => number | null {
  const filas = new Map(tabla.precios.toReversed().map((fila) => [clave(fila.ingrediente), fila]));
  return (ingrediente, grande) => {
    const fila = filas.get(clave(ingrediente));
    if (fila) return grande ? (fila.precio_grande ?? fila.precio) : fila.precio;
    return grande ? (tabla.precio_grande ?? tabla.precio_defecto) : tabla.precio_defecto;
  };
}

const prefijoDeVeces = (veces: number): string => ['', '', 'doble ', 'triple '][veces] ?? `${veces}x `;

/** «extra bacón +1,20 €», «doble extra bacón +2,40 €»: the amount covers all the units. */
export function textoExtra(
  parte: Pick<ParteExtra, 'texto' | 'veces' | 'suplemento' | 'modificacion'>,
): string {
  if (parte.modificacion) return parte.texto;
  const yaLoDice = /^extra(?![\p{L}\p{N}_])/iu.test(parte.texto);
  const nombre = (yaLoDice ? parte.texto : `extra ${parte.texto}`).toLowerCase();
  const importe = parte.suplemento * parte.veces;
  const euros = eurosSinSimbolo(Math.abs(importe));
  return `${prefijoDeVeces(parte.veces)}${nombre}${importe ? ` ${importe < 0 ? '-' : '+'}${euros} €` : ''}`;
}

export const esParteExtra = (parte: unknown): boolean => PARTE_EXTRA.test(String(parte ?? '').trim());

export function leerParteExtra(parte: unknown): ParteExtraLeida | null {
  const leida = PARTE_EXTRA_CON_IMPORTE.exec(String(parte ?? '').trim());
  if (!leida) return null;
  const [, prefijo = '', nombre = '', euros = '0'] = leida;
  const escritas = { doble: 2, triple: 3 }[prefijo.toLowerCase()] ?? Number.parseInt(prefijo || '1', 10);
  // A hand-typed «0x extra…» still stands for one.
  const veces = Math.max(1, escritas);
  const importe = Math.round(Number(euros.replace(',', '.')) * 100);
  return { nombre, veces, importe, unidad: Math.round(importe / veces) };
}

/** Any part of a note without the amount at its end. */
export const sinImporte = (parte: unknown): string =>
  String(parte ?? '')
    .replace(/\s*[+-]\d+(?:[.,]\d+)?\s*€\s*$/, '')
    .trim();
