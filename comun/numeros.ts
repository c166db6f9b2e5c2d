interface LecturaDeNumero {
  /** Reads the number at the beginning and ignores what follows it. */
  principio?: boolean;
  /** Only a point marks decimals. */
  soloPunto?: boolean;
  /** Digits on both sides of the decimal mark, and no plus sign. */
  completo?: boolean;
  /** A number outside these bounds is none. */
  min?: number;
  max?: number;
}

/** The number of a typed text, its first comma or its point being the decimal mark; null when it is none. */
export function numeroDeTexto(
  texto: string | null | undefined,
  { principio, soloPunto, completo, min = -Infinity, max = Infinity }: LecturaDeNumero = {},
): number | null {
  const escrito = (texto ?? '').trim().replace('−', '-');
  const limpio = soloPunto ? escrito : escrito.replace(',', '.');
  const cifras = (completo ? /^-?\d+(\.\d+)?/ : /^[+-]?(\d+\.?\d*|\.\d+)/).exec(limpio)?.[0];
  if (cifras === undefined || (!principio && cifras !== limpio)) return null;
  const numero = Number(cifras);
  return Number.isFinite(numero) && numero >= min && numero <= max ? numero || 0 : null;
}
