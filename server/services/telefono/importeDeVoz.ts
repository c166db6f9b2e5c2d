// An agent writes a price as its voice service sends it, with parts of a cent or with words behind.
import type { Limites } from '../../../comun/numeros.ts';

interface LecturaDeVoz extends Limites {
  /** Reads the number at the beginning and ignores what follows it. */
  principio?: boolean;
}

/** Cents of the euros that an agent sent, in the bounds given; null when they are none. */
export function centimosDeVoz(
  valor: unknown,
  { principio = false, min = -Infinity, max = Infinity }: LecturaDeVoz,
): number | null {
  const escrito = String(valor ?? '')
    .trim()
    .replace('−', '-')
    .replace(',', '.');
  const cifras = /^[+-]?(\d+\.?\d*|\.\d+)/.exec(escrito)?.[0];
  if (cifras === undefined || (!principio && cifras !== escrito)) return null;
  const centimos = Math.round(Number(cifras) * 100);
  return Number.isFinite(centimos) && centimos >= min && centimos <= max ? centimos || 0 : null;
}
