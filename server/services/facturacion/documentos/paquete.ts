// Several invoices in one PDF: whole, or summed up for the accountant.
import { fechaES } from '../../../../comun/dias.ts';
import { eurosTexto } from '../../../../comun/dinero.ts';
import { cuantasFacturas, totalEnVigor } from '../../../../comun/textosFactura.ts';
import {
  AGRUPACIONES,
  type OpcionesDePaquete,
  type PaqueteDeFacturas,
} from '../../../../comun/tipos/envioFacturas.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { leerAjustes } from '../ajustes.ts';
import { registrarEnVarias } from '../auditoria.ts';
import { errorDatos } from '../calculo.ts';
import { noExiste, obtenerVarias } from '../registroFacturas.ts';
import { enterosDe } from '../textos.ts';
import { anotar } from './destinosEnvio.ts';
import { generarPdfFacturas } from './facturaPdfPropia.ts';
import { cartaCon, enlaceDe, exigirCanal, exigirDestino, nombreDelLocal } from './mensajes.ts';
import { generarPdfResumen } from './resumenFacturasPdf.ts';

/**
 * Both limits apply to the distinct invoices, after repeated ids are dropped, and the limit itself
 * still passes: 500 whole invoices are accepted, 501 are refused.
 */
const MAX_JUNTAS = 500;
const MAX_RESUMEN = 5000;

/**
 * Every option is filled in here: a null `canal` means the PDF is only downloaded or printed, and
 * an empty `destino` means no address was given.
 */
type Encargo = Required<OpcionesDePaquete> & { ids: number[] };

interface PaqueteHecho {
  paquete: PaqueteDeFacturas;
  /** In the order of the PDF. */
  ids: number[];
}

/**
 * Turns the raw request into a checked order without touching the database. Its result feeds
 * `pdfDeVarias` and then `apuntarPaquete`, which do not repeat these checks.
 */
export function encargoDePaquete(datos: Record<string, unknown>): Encargo {
  // A repeated id must count once, because `pdfDeVarias` compares the number of rows found with
  // the number of ids: 3, 3, 7 becomes 3, 7.
  const ids = [...new Set(enterosDe(datos.ids).filter((id) => id > 0))];
  if (!ids.length) throw errorDatos('No has elegido ninguna factura');
  const formato = datos.formato ?? 'facturas';
  if (formato !== 'facturas' && formato !== 'resumen')
    throw errorDatos('Elige qué enviar: las facturas o un resumen');
  // Searching the list gives a typed value out of unknown input. A missing or null grouping falls
  // back to 'factura'; any other value outside the list finds nothing and is refused.
  const agrupar = AGRUPACIONES.find((una) => una === (datos.agrupar ?? 'factura'));
  if (!agrupar) throw errorDatos('El resumen se agrupa por factura, por día o por mes');
  if (formato === 'resumen' && ids.length > MAX_RESUMEN) {
    throw errorDatos(
      `Como mucho ${MAX_RESUMEN} facturas en un resumen (has elegido ${ids.length}): filtra por un periodo más corto`,
    );
  }
  if (formato === 'facturas' && ids.length > MAX_JUNTAS) {
    throw errorDatos(
      `Como mucho ${MAX_JUNTAS} facturas enteras en un PDF (has elegido ${ids.length}): usa el resumen o filtra por un periodo más corto`,
    );
  }
  // Undefined and null both mean no channel; an empty text does not, and goes through the check.
  const canal = (datos.canal ?? null) === null ? null : exigirCanal(datos.canal);
  const escrito = String(datos.destino ?? '').trim();
  if (canal === 'whatsapp' && !escrito) throw errorDatos('Escribe el teléfono de WhatsApp');
  // An address may be left for the mail program.
  return {
    ids,
    formato,
    agrupar,
    canal,
    destino: canal && escrito ? exigirDestino(canal, escrito) : escrito,
  };
}

/** A read of the reader thread. */
export async function pdfDeVarias(
  db: Base,
  { ids, formato, agrupar, canal, destino }: Encargo,
): Promise<PaqueteHecho> {
  const facturas = obtenerVarias(db, ids);
  // The first and last rows stand for the whole period, so this relies on the invoices coming in
  // date order.
  const desde = facturas[0]?.fecha;
  const hasta = facturas.at(-1)?.fecha;
  // One id without its invoice refuses the whole package, rather than sending a PDF with a silent
  // gap.
  if (facturas.length < ids.length || !desde || !hasta) throw noExiste();
  // A single day collapses to one entry, so title, file name and letter name it once instead of as
  // a range from a day to itself.
  const dias = [...new Set([desde, hasta])];
  const esResumen = formato === 'resumen';
  // With 12 invoices stored between the two dates and 10 chosen, the summary is told that 2 are
  // left out.
  const pdf = esResumen
    ? await generarPdfResumen(facturas, leerAjustes(db), {
        agrupar,
        fueraDelPeriodo: cuantasEntre(db, desde, hasta) - facturas.length,
      })
    : await generarPdfFacturas(facturas, leerAjustes(db), `Facturas ${dias.join(' a ')}`);

  const local = nombreDelLocal(db);
  const cuales = `${cuantasFacturas(facturas.length)} del ${dias.map(fechaES).join(' al ')}`;
  const asunto = `${esResumen ? 'Resumen de ' : ''}${cuales} — ${local}`;
  const total = `Total de las facturas en vigor: ${eurosTexto(totalEnVigor(facturas))}.`;
  const texto = cartaCon(`Te enviamos en PDF ${esResumen ? 'el resumen de ' : ''}${cuales}. ${total}`, local);
  // The ids are taken from the rows and not from the request, since the trail follows the order of
  // the PDF.
  return {
    ids: facturas.map(({ id }) => id),
    paquete: {
      nombre: `${esResumen ? 'Resumen_facturas' : 'Facturas'}_${dias.join('_a_')}.pdf`,
      canal,
      destino,
      asunto,
      texto,
      enlace: canal && enlaceDe(canal, destino, asunto, texto),
      pdf_base64: pdf.toString('base64'),
      cuantas: facturas.length,
    },
  };
}

/**
 * Both end days are included, and invoices of every series and state count, as the query filters
 * by nothing but the date.
 */
const cuantasEntre = (db: Base, desde: string, hasta: string): number =>
  db.sql.get<{ n: number }>`SELECT count(*) AS n FROM fact_facturas WHERE fecha BETWEEN ${desde} AND ${hasta}`
    ?.n ?? 0;

/** Leaves the trail in every invoice of the PDF, and remembers where it went. */
export function apuntarPaquete(
  db: Base,
  { formato }: Encargo,
  { paquete, ids }: PaqueteHecho,
): PaqueteDeFacturas {
  const { canal, destino } = paquete;
  const motivo = `${canal ?? 'PDF'} (${ids.length} en ${formato === 'resumen' ? 'resumen' : 'juntas'})`;
  // The trail and the remembered address are written in one transaction, so a failure in either
  // leaves neither. With a channel the action is 'enviar', otherwise 'imprimir'.
  return transaccion(db, () => {
    if (canal) registrarEnVarias(db, 'enviar', ids, { motivo, despues: { destino: destino || null } });
    else registrarEnVarias(db, 'imprimir', ids, { motivo });
    anotar(db, canal, destino);
    return paquete;
  });
}
