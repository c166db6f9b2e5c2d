// The long reads, by name. They run in the reader thread on one state of the base, so they cannot write, know
// no user and read no secret. Bytes are a finished file; any other result travels as JSON.
import type { Base } from '../db/sqlite.ts';
import { type FiltrosDeResumen, resumenDia } from '../services/caja/cajaResumenService.ts';
import { historialACsv } from '../services/pedidos/historialCsv.ts';
import { listarHistorial } from '../services/pedidos/listasPedidos.ts';
import { comoJson } from '../utils/porTurnos.ts';

type Dias = Parameters<typeof listarHistorial>[1];

export const LECTURAS = {
  resumenDia,
  totalesDeDias(db: Base, pedidos: FiltrosDeResumen) {
    const { filtros, resumen } = resumenDia(db, pedidos);
    return { filtros, resumen };
  },

  historial: (db: Base, dias: Dias) => listaJson(listarHistorial(db, dias)),
  historialCsv: (db: Base, dias: Dias) => enBytes(historialACsv(listarHistorial(db, dias))),
} satisfies Record<string, (db: Base, ...argumentos: never[]) => unknown>;

export type Lecturas = typeof LECTURAS;

const enBytes = (trozos: Iterable<string>): Buffer =>
  Buffer.concat(Array.from(trozos, (trozo) => Buffer.from(trozo)));

/** A list of any length, which never stands whole in memory as objects. */
const listaJson = (tandas: Iterable<readonly unknown[]>): Buffer => enBytes(comoJson(tandas));
