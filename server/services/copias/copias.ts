/*
 * Binds one `EntornoDeCopias` to the functions that make, describe, restore and reset copies, so
 * that callers give at most the path of a copy. It keeps no state: each call passes straight on,
 * and those that write copies or change what is staged wait for their turn in the queue of that
 * base.
 */
import {
  copiaAlCerrar,
  estadoCopiaCompleta,
  hacerCopiaCompleta,
  prepararReset,
  rutaCopia,
} from './copiaCompleta.ts';
import { avisoDeCopias, estadoCopiasDiarias, hacerCopiaDiaria } from './copiaDiaria.ts';
import type { EntornoDeCopias } from './entorno.ts';
import { cancelarRestauracionPendiente, prepararRestauracion } from './prepararRestauracion.ts';

export type Copias = ReturnType<typeof crearCopias>;

/** The copies on this PC, for the routers, the desktop program and whoever wants one before a risky step. */
export const crearCopias = (entorno: EntornoDeCopias) => ({
  avisoDeCopias: () => avisoDeCopias(entorno),
  estadoCopiasDiarias: () => estadoCopiasDiarias(entorno),
  hacerCopiaDiaria: () => hacerCopiaDiaria(entorno),
  estadoCopiaCompleta: () => estadoCopiaCompleta(entorno),
  hacerCopiaCompleta: () => hacerCopiaCompleta(entorno),
  copiaAlCerrar: () => copiaAlCerrar(entorno),
  rutaCopia: () => rutaCopia(entorno),
  prepararRestauracion: (ruta: string) => prepararRestauracion(entorno, ruta),
  cancelarRestauracionPendiente: () => cancelarRestauracionPendiente(entorno),
  prepararReset: () => prepararReset(entorno),
});
