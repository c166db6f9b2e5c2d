// What is sent to close tills, worked out from their days and from what was typed.

import { centimosDeTexto, eurosSinSimbolo } from '../../../../comun/dinero.ts';
import type {
  CierreConDetalle,
  DiaDeCaja,
  NuevoCierre,
  PeriodoPendiente,
} from '../../../../comun/tipos/caja.ts';
import { efectivoEsperado } from '../../../utils/caja/movimientosCaja.ts';
import { sumar } from '../textosCaja.ts';
import { type Conteo, centimosOCero, leerConteo } from './recuento.ts';

/**
 * A close-out ready to send. The period says which till and which start are meant, and cerrarUna
 * adds both to datos when it makes the call.
 */
export interface CierreListo {
  periodo: PeriodoPendiente;
  datos: NuevoCierre;
}

/** What was typed in the row of a till; with `conteo`, `contado` is its sum. */
export interface Tecleado {
  /**
   * Absent means untouched, and the suggested fund is used; an empty string means the user cleared
   * it, and it counts as 0.
   */
  fondo?: string;
  contado?: string;
  conteo?: Conteo;
}

export type FilaDeCaja = ReturnType<typeof estadoCajaParaCierre>;

/** What a day still has to close. */
export const periodoDe = (dia: DiaDeCaja): PeriodoPendiente | null =>
  dia.estado === 'abierto' ? dia.pendiente : dia.estado === 'cerrado' ? dia.posterior : null;

/** It holds no day: a count begun before midnight is the same count after it. */
export const claveDePeriodo = ({ caja, desde }: PeriodoPendiente): string => `${caja}-${desde}`;

/**
 * The fund is in cents. It is spread last, so it wins over a field of the same name in the period
 * or its summary.
 */
export const esperadoDe = (periodo: PeriodoPendiente, fondoInicial: number): number =>
  efectivoEsperado({ ...periodo, ...periodo.resumen, fondoInicial });

/**
 * It does not check the count: units that cannot be read are left out and unreadable change
 * becomes 0. The count must therefore have been accepted by the dialog first.
 */
export function cuerpoDeConteo(conteo: Conteo): NuevoCierre {
  const { recuento, cambioBilletes } = leerConteo(conteo);
  return { recuento, cambio_billetes: cambioBilletes };
}

/** The row of a till among all of them. */
export function estadoCajaParaCierre(dia: DiaDeCaja, tecleados: Readonly<Record<string, Tecleado>>) {
  const periodo = periodoDe(dia);
  // Typed text is looked up by period, not by till, so what was typed for one period does not pass
  // to the next one, which has another start.
  const tecleado = (periodo && tecleados[claveDePeriodo(periodo)]) ?? {};
  const fondoTexto = tecleado.fondo ?? eurosSinSimbolo(periodo?.efectivoInicialSugerido);
  const fila = { caja: dia.caja, nombre: dia.cajaNombre, periodo, tecleado, fondoTexto, actividad: false };
  if (!periodo) {
    // A day without a close-out still shows its movements, but the four figures that depend on a
    // count are null, not 0.
    if (dia.estado === 'sin_cierre') {
      const sinContar = { fondo: null, esperado: null, contado: null, diferencia: null };
      return { ...fila, estado: 'Sin cierre', ...movido(dia), ...sinContar };
    }
    // A closed day with nothing after it shows the sums of its close-outs; a day in another state
    // gets an empty list.
    return { ...fila, estado: 'Cerrada', ...sumaDeCierres(dia.estado === 'cerrado' ? dia.cierres : []) };
  }
  const { resumen, salidas, entradas, entregas, aperturas } = periodo;
  // Blank gives 0 and unreadable text gives null, which leaves esperado and diferencia null too.
  const fondo = centimosOCero(fondoTexto);
  // Unlike the fund, this does not go through centimosOCero, so a blank count is not forced to 0.
  const contado = centimosDeTexto(tecleado.contado);
  // The difference below is counted minus expected: 15000 counted against 15250 expected gives
  // -250, so 2,50 € are missing.
  const esperado = fondo === null ? null : esperadoDe(periodo, fondo);
  return {
    ...fila,
    estado: dia.estado === 'cerrado' ? 'Abierta tras el cierre' : 'Abierta',
    actividad:
      Boolean(resumen.pedidosContados || resumen.ventasTotal) ||
      [salidas, entradas, entregas, aperturas].some((lista) => lista.length > 0),
    ...movido(periodo),
    fondo,
    esperado,
    contado,
    diferencia: contado === null || esperado === null ? null : contado - esperado,
  };
}

/**
 * Serves both an open period and a day without a close-out, because both carry these fields.
 */
const movido = (de: Pick<PeriodoPendiente, 'resumen' | 'totalEntradas' | 'totalSalidas' | 'aperturas'>) => ({
  efectivo: de.resumen.ventasEfectivo,
  tarjeta: de.resumen.ventasTarjeta,
  entradas: de.totalEntradas,
  salidas: de.totalSalidas,
  aperturas: de.aperturas,
});

/**
 * A day can have several close-outs: the amounts are added, while the drawer openings are joined
 * into one list.
 */
const sumaDeCierres = (cierres: readonly CierreConDetalle[]) => ({
  efectivo: sumar(cierres, (cierre) => cierre.ventas_efectivo),
  tarjeta: sumar(cierres, (cierre) => cierre.ventas_tarjeta),
  entradas: sumar(cierres, (cierre) => cierre.total_entradas),
  salidas: sumar(cierres, (cierre) => cierre.total_salidas),
  aperturas: cierres.flatMap((cierre) => cierre.aperturas),
  fondo: sumar(cierres, (cierre) => cierre.efectivo_inicial),
  esperado: sumar(cierres, (cierre) => cierre.efectivo_esperado),
  contado: sumar(cierres, (cierre) => cierre.efectivo_contado),
  diferencia: sumar(cierres, (cierre) => cierre.descuadre),
});

/** The close-outs of the counted tills, or why none can be made. An idle till that nobody counted stays open. */
export function prepararCierres(filas: readonly FilaDeCaja[]): CierreListo[] | { error: string } {
  const cierres: CierreListo[] = [];
  const faltan: string[] = [];
  const sinFondo: string[] = [];
  for (const { periodo, nombre, actividad, tecleado, fondo, contado } of filas) {
    if (!periodo) continue;
    if (contado === null) {
      // A till with no readable count blocks the closing if it had activity or if something was
      // typed, such as "12a"; otherwise it is skipped.
      if (actividad || tecleado.contado?.trim()) faltan.push(nombre);
    } else if (fondo === null) sinFondo.push(nombre);
    else {
      // A count by units sends the units and the change in notes in place of the plain sum.
      const efectivo = tecleado.conteo ? cuerpoDeConteo(tecleado.conteo) : { efectivo_contado: contado };
      cierres.push({ periodo, datos: { efectivo_inicial: fondo, ...efectivo } });
    }
  }
  // One faulty till holds back the whole batch, and missing counts are reported before bad funds.
  if (faltan.length) return { error: `Falta el efectivo contado de: ${faltan.join(', ')}.` };
  if (sinFondo.length) return { error: `Revisa el fondo de: ${sinFondo.join(', ')}.` };
  if (cierres.length) return cierres;
  return { error: 'No hay nada que cerrar: escribe el efectivo contado de la caja que quieras cerrar.' };
}
