// The display takes what it is given as best it can: a value out of bounds is cut, never refused.
import { colapsar } from '../../../comun/nombres.ts';
import { numeroDe } from '../../utils/entradas.ts';

export const textoHasta = (valor: unknown, largo: number): string =>
  colapsar(valor).slice(0, largo).trimEnd();

/** Null for what is no number. */
export function enteroEntre(valor: unknown, minimo: number, maximo = Number.MAX_SAFE_INTEGER): number | null {
  const numero = numeroDe(valor);
  return Number.isFinite(numero) ? Math.min(maximo, Math.max(minimo, Math.round(numero))) : null;
}
