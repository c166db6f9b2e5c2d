// A few sentences on what stands out in a period.
import { horaEnPunto } from '../../../../comun/dias.ts';
import type { Analitica } from '../../../../comun/tipos/analitica.ts';
import { deMayorAMenor, pct } from '../cuentas.ts';

/** In percent: a smaller change of the average ticket is not worth a sentence. */
const CAMBIO_QUE_SE_NOTA = 0.5;

/**
 * Each sentence has its own condition, so an empty period yields an empty list and the order of
 * the pushes is the order of the result.
 */
export function generarInsights(analitica: Omit<Analitica, 'insights'>): string[] {
  const { resumen, resumenComparado, variaciones } = analitica;
  const [dia] = deMayorAMenor(analitica.diaSemana, 'ventas');
  const [punta] = deMayorAMenor(analitica.ventasPorHora, 'ventas');
  // Taken as it comes, unlike the day and hour above, so `categorias` and `canales` must arrive
  // with the biggest seller first.
  const [categoria] = analitica.categorias;
  const [canal, otroCanal] = analitica.canales;
  // Without an average ticket to compare with, null or 0, the change counts as 0 and its sentence
  // is left out.
  const cambio = resumenComparado?.ticketMedio ? (variaciones?.ticketMedio ?? 0) : 0;
  const frases: string[] = [];
  if (dia && punta && resumen.ventas > 0) {
    const parte = Math.round(pct(dia.ventas, resumen.ventas));
    // The modulo closes the last hour of the day: 23 runs to 0, not to 24.
    const franja = `${horaEnPunto(punta.hora)} a ${horaEnPunto((punta.hora + 1) % 24)}`;
    frases.push(
      `${dia.nombre} concentra el ${parte}% de las ventas del periodo — es el día con más facturación.`,
      `La franja de ${franja} concentra la mayor facturación del día.`,
    );
  }
  if (categoria) {
    frases.push(
      `La categoría "${categoria.nombre}" representa el ${Math.round(categoria.pct)}% de las ventas.`,
    );
  }
  if (Math.abs(cambio) >= CAMBIO_QUE_SE_NOTA) {
    const cuanto = `${cambio > 0 ? 'subido' : 'bajado'} un ${Math.abs(cambio).toFixed(1)}%`;
    frases.push(`El ticket medio ha ${cuanto} respecto al periodo comparado.`);
  }
  // With a single channel there is nothing to rank, so a second one must exist.
  if (canal && otroCanal) {
    frases.push(`"${canal.nombre}" es el canal con más ventas: el ${Math.round(canal.pct)}% del total.`);
  }
  return frases;
}
