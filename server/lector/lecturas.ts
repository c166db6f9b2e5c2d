// The long reads, by name. They run in the reader thread on one state of the base, so they cannot write, know
// no user and read no secret. Bytes are a finished file; any other result travels as JSON.

import type { FiltrosInforme } from '../../comun/tipos/informe.ts';
import type { Base } from '../db/sqlite.ts';
import { type FiltrosDeResumen, resumenDia } from '../services/caja/cajaResumenService.ts';
import { listarCierres } from '../services/caja/cierresCaja.ts';
import { invitacionesEntre } from '../services/caja/diaCaja.ts';
import { movimientosEntre } from '../services/caja/movimientosCaja.ts';
import { pdfDeFactura } from '../services/facturacion/documentos/documentos.ts';
import { pdfDeVarias } from '../services/facturacion/documentos/paquete.ts';
import { exportarExcel } from '../services/facturacion/excelFacturas.ts';
import * as listaFacturas from '../services/facturacion/listaFacturas.ts';
import { pendientesDeFactura } from '../services/facturacion/pendientes.ts';
import { estadoCajaParaGestion } from '../services/gestion/registros/cierre.ts';
import { analiticaACsv, obtenerAnalitica } from '../services/informes/analitica/analiticaService.ts';
import { informeAPdf } from '../services/informes/informesPdf.ts';
import { generarInforme } from '../services/informes/informesService.ts';
import { historialACsv } from '../services/pedidos/lectura/historialCsv.ts';
import {
  listarFilasDeReparto,
  listarHistorial,
  listarRepartos,
  paginaDeHistorial,
} from '../services/pedidos/lectura/listasPedidos.ts';
import { estadisticas } from '../services/reparto/estadisticas.ts';
import { repartosACsv } from '../services/reparto/repartosCsv.ts';
import { type DatosDePdfFactura, generarPdfFactura } from '../services/verifactu/facturaPdf.ts';
import { comoJson } from '../utils/porTurnos.ts';

type Dias = Parameters<typeof listarHistorial>[1];

/**
 * Each entry takes the base first, handed over by the thread. The other arguments cross between
 * threads as structured clones, so they have to be plain data, without functions. An entry added
 * here is at once known to `crearLector` by name and types, through `Lecturas`.
 */
export const LECTURAS = {
  /** With `tope`, the first orders only. */
  resumenDia(db: Base, filtros: FiltrosDeResumen, tope?: number) {
    // Only the list is cut: with 300 orders and a `tope` of 50, `pedidos` carries 50 and the other
    // fields stay as computed. Without `tope`, `slice` keeps them all.
    const dias = resumenDia(db, filtros);
    return { ...dias, pedidos: dias.pedidos.slice(0, tope) };
  },
  // Does the same work as `resumenDia` but leaves the orders out, which spares serialising and
  // sending them.
  totalesDeDias(db: Base, pedidos: FiltrosDeResumen) {
    const { filtros, resumen } = resumenDia(db, pedidos);
    return { filtros, resumen };
  },
  movimientosEntre,
  invitacionesEntre,
  cierres: listarCierres,
  // The spread comes last, so an `ok` within the state would win over this one.
  cajaParaGestion: (db: Base) => ({ ok: true, ...estadoCajaParaGestion(db) }),

  facturas: listaFacturas.listar,
  seleccionDeFacturas: listaFacturas.seleccion,
  resumenDeFacturas: listaFacturas.resumen,
  excelDeFacturas: exportarExcel,
  pendientesDeFactura,
  pdfDeFactura,
  pdfDeVarias,
  // Everything it needs is in `datos`. The unused base stays because the thread passes it first to
  // whichever read it runs.
  pdfDeFacturaExterna: (_db: Base, datos: DatosDePdfFactura) => generarPdfFactura(datos),

  // The batches become JSON bytes here, so the thread sends them as they are and does not
  // serialise again.
  repartos: (db: Base, filtros: Parameters<typeof listarRepartos>[1]) =>
    listaJson(listarRepartos(db, filtros)),
  filasDeReparto: (db: Base, dias: Dias) => listaJson(listarFilasDeReparto(db, dias)),
  // Unlike `historialCsv`, this joins the batches into one array first, so the whole list is in
  // memory at once.
  repartosCsv: (db: Base, dias: Dias) => Buffer.from(repartosACsv([...listarRepartos(db, dias)].flat())),
  estadisticasDeReparto: estadisticas,

  informe: generarInforme,
  // Starts from the same `generarInforme` as `informe`, so a change there reaches both the JSON
  // and the PDF.
  informePdf: (db: Base, id: string, consulta: FiltrosInforme) =>
    informeAPdf(generarInforme(db, id, consulta)),
  analitica: obtenerAnalitica,
  // As a bare string the text would be sent as JSON, with quotes around it and its line breaks
  // escaped.
  analiticaCsv: (db: Base, dias: Parameters<typeof analiticaACsv>[1]) => Buffer.from(analiticaACsv(db, dias)),

  paginaDeHistorial,
  historial: (db: Base, dias: Dias) => listaJson(listarHistorial(db, dias)),
  historialCsv: (db: Base, dias: Dias) => enBytes(historialACsv(listarHistorial(db, dias))),
} satisfies Record<string, (db: Base, ...argumentos: never[]) => unknown>;

/**
 * `lector.ts` imports only this type, so the main thread does not load these services through it.
 */
export type Lecturas = typeof LECTURAS;

/**
 * Each piece is encoded by itself, so none may end in the middle of a surrogate pair: both halves
 * would turn into replacement characters. No pieces give an empty buffer.
 */
const enBytes = (trozos: Iterable<string>): Buffer =>
  Buffer.concat(Array.from(trozos, (trozo) => Buffer.from(trozo)));

/** A list of any length, which never stands whole in memory as objects. */
const listaJson = (tandas: Iterable<readonly unknown[]>): Buffer => enBytes(comoJson(tandas));
