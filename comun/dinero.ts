// Amounts are whole cents; euros exist only as text.
import { type Limites, numeroDeTexto } from './numeros.ts';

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

/** Cents of a typed euro text, with or without its «€»; null when it is no amount, or has parts of a cent. */
export function centimosDeTexto(
  texto: string | null | undefined,
  { min = -Infinity, max = Infinity }: Limites = {},
): number | null {
  const importe = (texto ?? '').replace(/\s*(€|eur(os?)?)\s*$/i, '');
  const euros = /[.,]\d{3,}$/.test(importe) ? null : numeroDeTexto(importe);
  if (euros === null) return null;
  const centimos = Math.round(euros * 100);
  return Number.isFinite(centimos) && centimos >= min && centimos <= max ? centimos || 0 : null;
}

/** What to say under a field of euros; nothing while it is blank or can be read. */
export const errorDeImporte = (texto = ''): string | null =>
  texto.trim() && centimosDeTexto(texto) === null ? 'Escribe un importe como 1200 o 1200,50.' : null;
