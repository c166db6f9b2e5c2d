// Numbers as people type them in a field. What cannot be read for certain is none: a wrong one would be stored.

export interface Limites {
  /** A number outside these bounds is none. */
  min?: number;
  max?: number;
}

const CON_MILES = /^[+-]?[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/;
const UN_SOLO_PUNTO = /^[^.]+\.\d{3}$/;

/**
 * The number of a typed text, a comma or a point being its decimal mark, and points grouping its thousands where
 * that is certain. «1.200» could be either, and is none.
 */
export function numeroDeTexto(
  texto: string | null | undefined,
  { min = -Infinity, max = Infinity }: Limites = {},
): number | null {
  const escrito = (texto ?? '').trim().replace('−', '-');
  const conMiles = CON_MILES.test(escrito);
  if (conMiles && UN_SOLO_PUNTO.test(escrito)) return null;
  const cifras = (conMiles ? escrito.replaceAll('.', '') : escrito).replace(',', '.');
  if (!/^[+-]?(\d+\.?\d*|\.\d+)$/.test(cifras)) return null;
  const numero = Number(cifras);
  return Number.isFinite(numero) && numero >= min && numero <= max ? numero || 0 : null;
}

/** As `numeroDeTexto`, for what is counted in whole units. */
export function enteroDeTexto(texto: string | null | undefined, limites?: Limites): number | null {
  const numero = numeroDeTexto(texto, limites);
  return Number.isInteger(numero) ? numero : null;
}
