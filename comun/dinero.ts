// Amounts are whole cents; euros exist only as text.
import { numeroDeTexto } from './numeros.ts';

/** The most that one price may be, a million euros: sums of sales stay exact whatever is typed. */
export const MAX_PRECIO = 100_000_000;

const EUROS = new Intl.NumberFormat('es-ES', { style: 'currency', currency: 'EUR' });
const EUROS_CON_SIGNO = new Intl.NumberFormat('es-ES', {
  style: 'currency',
  currency: 'EUR',
  signDisplay: 'exceptZero',
});
const EUROS_AGRUPADOS = new Intl.NumberFormat('es-ES', {
  style: 'currency',
  currency: 'EUR',
  useGrouping: 'always',
});

type Centimos = number | null | undefined;

const enEuros = (centimos: Centimos): number => (Number(centimos) || 0) / 100;

/** "1234,50 €", "12.345,50 €" */
export const formatoEuros = (centimos: Centimos): string => EUROS.format(enEuros(centimos));

/** "+1,50 €", "-1,50 €", "0,00 €" */
export const formatoEurosConSigno = (centimos: Centimos): string => EUROS_CON_SIGNO.format(enEuros(centimos));

/** "1.234,50 €": thousands always grouped, as invoices write them. */
export const formatoEurosAgrupado = (centimos: Centimos): string => EUROS_AGRUPADOS.format(enEuros(centimos));

/** "1234,50": what goes into a field. */
export const eurosSinSimbolo = (centimos: Centimos): string => enEuros(centimos).toFixed(2).replace('.', ',');

/** "1234,50 €": as messages write it, thousands never grouped. */
export const eurosTexto = (centimos: Centimos): string => `${eurosSinSimbolo(centimos)} €`;

interface LecturaDeEuros {
  /** Reads the number at the beginning and ignores what follows it. */
  principio?: boolean;
  /** Bounds in cents; an amount outside them is none. */
  min?: number;
  max?: number;
}

/** Cents of a typed euro text, its first comma or its point being the decimal mark; null when it is no amount. */
export function centimosDeTexto(
  texto: string | null | undefined,
  { principio = false, min = -Infinity, max = Infinity }: LecturaDeEuros = {},
): number | null {
  const euros = numeroDeTexto(texto, { principio });
  if (euros === null) return null;
  const centimos = Math.round(euros * 100);
  return Number.isFinite(centimos) && centimos >= min && centimos <= max ? centimos || 0 : null;
}
