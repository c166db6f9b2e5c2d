// How the analytics writes its numbers and periods.
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Granularidad, VentasYPedidos } from '../../../comun/tipos/analitica.ts';

const NUMERO = new Intl.NumberFormat('es-ES');
const MES = new Intl.DateTimeFormat('es-ES', { month: 'short', year: '2-digit' });
const DIA = new Intl.DateTimeFormat('es-ES', { day: '2-digit', month: 'short' });

export type Serie = keyof VentasYPedidos;

/** "12,3%", and with its sign "+12,3%". */
export const formatoPorcentaje = (valor: number, conSigno = false): string =>
  `${conSigno && valor > 0 ? '+' : ''}${valor.toFixed(1).replace('.', ',')}%`;

/**
 * Groups and separates digits the Spanish way.
 */
export const formatoNumero = (valor: number): string => NUMERO.format(valor);

/**
 * Orders are a count; the other series is money and is written in euros.
 */
export const formatoSerie = (valor: number, serie: Serie): string =>
  serie === 'pedidos' ? formatoNumero(valor) : formatoEuros(valor);

/**
 * Hour keys are shown untouched. The others are completed into a local date and time: a bare date
 * would be read as UTC, and west of Greenwich it would show the day before.
 */
export function etiquetaPeriodoGrafico(clave: string, granularidad: Granularidad): string {
  if (granularidad === 'hora') return clave;
  // A month key has only year and month, so it needs a first day to become a date.
  if (granularidad === 'mes') return MES.format(new Date(`${clave}-01T00:00`));
  return `${granularidad === 'semana' ? 'sem. ' : ''}${DIA.format(new Date(`${clave}T00:00`))}`;
}
