// Issues the invoice of one request, once. The request is marked `emitiendo`, with the highest ids so far, before
// anything is issued: wherever the program stops, an invoice above those ids is this request's.
import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { RegistroVerifactu } from '../../../comun/tipos/verifactu.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { type Fallo, mensajeDe } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { emitirCompletaDePedido } from '../facturacion/facturacionService.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import type { Log } from '../tunel/logger.ts';
import type { FacturaEntregada } from '../verifactu/contrato.ts';
import type { DatosDePdfFactura } from '../verifactu/facturaPdf.ts';
import { type FilaEnvio, proveedorDePedido, seFacturaAqui } from '../verifactu/facturaService.ts';
import { guardarIvaFacturado } from '../verifactu/lineas.ts';
import { DirectAeatProvider } from '../verifactu/providers/DirectAeatProvider.ts';
import { SinRespuesta } from '../verifactu/salida.ts';
import {
  cerrarEmitida,
  cerrarRechazada,
  type Emitida,
  type Rechazo,
  type Solicitud,
} from './facturaOficinaSolicitudes.ts';
import { destinatarioDe, localizarPedido, SIN_TICKET, validar } from './facturaOficinaValidacion.ts';
import { datosDePdfDeLaAgencia } from './pdfDeRegistro.ts';
import { instante } from './valores.ts';

/**
 * Takes an open request from finding its order, through validation, to an invoice numbered here or
 * one issued through a provider. A provider delivers either a record in `verifactu_registros` or
 * just a reference, kept in `facturas`. Progress lives in the request's row, so a later pass or a
 * restarted program can resume from it; only the failure counts are in memory. `marcar` has to run
 * before the issuing call, because the searches for an invoice already made compare against the
 * ids it stores. A failed attempt either closes the request as refused or puts it back to
 * `recibida`.
 */
export interface DependenciasDeEmision {
  db: Base;
  io: ServidorIo;
  log: Log;
  generarPdf(datos: DatosDePdfFactura): Promise<Buffer>;
}

/**
 * Failures 1 and 2 of a request leave it open; the third refuses it.
 */
const MAX_INTENTOS_TRANSITORIOS = 3;

/**
 * For outcomes that cannot be known from here. The request is refused instead of retried, since
 * another try could issue a second invoice.
 */
const revisarManualmente = (causa: string): Rechazo => ({
  codigo: 'REVISAR_MANUALMENTE',
  motivo: `${causa} mientras se emitía la factura y no se puede comprobar si llegó a emitirse: revísalo en el proveedor de facturación y vuelve a pedirla`,
});

/** What it gives takes an open request as far as it can go now. It is called for one request at a time. */
export function crearEmision({ db, io, log, generarPdf }: DependenciasDeEmision) {
  // Failures by request id. A restart begins the count again at zero, and closing a request in
  // either way removes its entry, so the map does not grow with finished requests.
  const intentos = new Map<string, number>();

  async function emitir(solicitud: Solicitud): Promise<void> {
    // Only a row left `emitiendo` can have an invoice behind it. When none is found, the request
    // goes on below as if new: located, validated and marked again with fresh ids.
    if (solicitud.estado === 'emitiendo' && (await recuperar(solicitud))) return;
    const pedido = localizarPedido(db, solicitud);
    const rechazo = validar(db, solicitud, pedido);
    // `validar` looks at the customer's data before the missing order, so a wrong NIF is reported
    // even when there is no ticket. The order's id goes along so that the refused row still says
    // which order it meant.
    if (rechazo || !pedido) return rechazar(solicitud, rechazo ?? SIN_TICKET, pedido?.id);
    return seFacturaAqui(db, pedido.id) ? emitirPropia(solicitud, pedido) : emitirFuera(solicitud, pedido);
  }

  /** False when nothing was issued, and issuing again is safe. */
  async function recuperar(solicitud: Solicitud): Promise<boolean> {
    const pedido = getPedidoCompleto(db, solicitud.pedido_id ?? 0);
    const yaEstaba = (numero: string) =>
      log.warn(
        `factura de oficina ${solicitud.solicitud_id}: ya estaba emitida (${numero}); no se emite otra`,
      );
    if (!pedido) {
      rechazar(solicitud, SIN_TICKET);
      return true;
    }
    if (seFacturaAqui(db, pedido.id)) {
      const propia = facturaNuevaPropia(db, solicitud);
      if (!propia) return false;
      yaEstaba(propia.numero_texto);
      darPorEmitidaPropia(solicitud, pedido, propia);
      return true;
    }
    // The record is looked for before asking which provider applies, since finding it settles the
    // matter for any of them.
    const registro = registroNuevo(db, solicitud);
    if (registro) {
      yaEstaba(registro.num_serie_factura);
      await darPorEmitida(solicitud, pedido, registro);
      return true;
    }
    // With this provider, no new record counts as nothing issued, so the request may be tried
    // again. With another one the invoice may exist only on its side, so without a new row in
    // `facturas` the request ends in a manual check.
    if (proveedorDePedido(db, pedido.id) === DirectAeatProvider) return false;
    const envio = envioNuevo(db, solicitud);
    if (envio)
      cerrar(solicitud, { referencia: envio.referencia_externa, fecha_hora: instante(envio.created_at) });
    else rechazar(solicitud, revisarManualmente('La app se reinició'));
    return true;
  }

  function emitirPropia(recibida: Solicitud, pedido: PedidoCompleto): void {
    // Work goes on with the row that `marcar` returns: the search in the catch below needs its new
    // `registro_max`, which `recibida` does not have.
    const solicitud = marcar(db, recibida, pedido.id, true);
    const { nif, razonSocial: razon_social, direccion } = destinatarioDe(solicitud);
    let propia: FilaFactura | undefined;
    try {
      const opciones = { origen: 'oficina', motivo: 'Solicitada desde la oficina' } as const;
      propia = emitirCompletaDePedido(db, pedido.id, { nif, razon_social, direccion }, opciones);
    } catch (error) {
      // An exception does not prove that there is no invoice. Calling `fallar` without this search
      // could reopen the request and have it issued twice.
      propia = facturaNuevaPropia(db, solicitud);
      if (!propia) fallar(solicitud, error);
    }
    if (propia) darPorEmitidaPropia(solicitud, pedido, propia);
  }

  /** What fails once the invoice exists leaves the request `emitiendo`, for the next pass to take it up. */
  async function emitirFuera(recibida: Solicitud, pedido: PedidoCompleto): Promise<void> {
    const solicitud = marcar(db, recibida, pedido.id, false);
    let entregada: FacturaEntregada;
    try {
      const proveedor = proveedorDePedido(db, pedido.id);
      entregada = await proveedor.submitInvoiceCompleta(db, pedido, destinatarioDe(solicitud));
    } catch (error) {
      return fallar(solicitud, error);
    }
    const { registro, referencia, urlPdf, lineas = [] } = entregada;
    if (registro) return darPorEmitida(solicitud, pedido, registro);
    // The invoice row, its VAT lines and the closing are saved together, so a stop halfway cannot
    // leave the invoice noted and the request open. The event goes out after the commit.
    transaccion(db, () => {
      // Selecting from `pedidos` means that nothing is inserted if the order was deleted while the
      // provider was answering; the request is closed all the same.
      db.sql.run`INSERT INTO facturas (pedido_id, estado, referencia_externa, url_pdf)
        SELECT id, 'enviado', ${referencia}, ${urlPdf} FROM pedidos WHERE id = ${pedido.id}`;
      guardarIvaFacturado(db, lineas);
      cerrar(solicitud, { referencia, fecha_hora: instante() });
    });
    anunciar(solicitud, pedido, referencia ?? '');
  }

  // Also reached from `recuperar`, so it must bear being repeated for the same record: the update
  // writes the same id and the PDF replaces the earlier one.
  async function darPorEmitida(solicitud: Solicitud, pedido: PedidoCompleto, registro: RegistroVerifactu) {
    // The office sync finds the customer's address by this, and may send the record while the PDF is drawn.
    db.sql.run`UPDATE solicitudes_factura SET registro_id = ${registro.id}
      WHERE solicitud_id = ${solicitud.solicitud_id}`;
    // Drawn before the transaction, whose callback is synchronous. If drawing fails, the request
    // stays `emitiendo`, and the next pass finds the record and draws again without issuing.
    const pdf = await generarPdf(datosDePdfDeLaAgencia(db, registro.id) as DatosDePdfFactura);
    const { num_serie_factura: referencia, serie, created_at } = registro;
    transaccion(db, () => {
      db.sql.run`INSERT OR REPLACE INTO facturas_pdf (ref, pdf) VALUES (${`v${registro.id}`}, ${pdf})`;
      cerrar(solicitud, { referencia, serie, fecha_hora: instante(created_at) });
    });
    anunciar(solicitud, pedido, referencia);
  }

  // The stored `factura_propia_id` becomes the invoice's id in the answer to the office: own
  // invoice 7 is sent as `P-7`.
  function darPorEmitidaPropia(solicitud: Solicitud, pedido: PedidoCompleto, propia: FilaFactura): void {
    const { id, numero_texto: referencia, serie, emitida_at } = propia;
    cerrar(solicitud, { referencia, serie, fecha_hora: instante(emitida_at), factura_propia_id: id });
    anunciar(solicitud, pedido, referencia);
  }

  /** For a failure that left no invoice here. */
  function fallar(solicitud: Solicitud, error: unknown): void {
    const id = solicitud.solicitud_id;
    const motivo = mensajeDe(error);
    log.error(`factura de oficina ${id}: ${motivo}`);
    const fallos = (intentos.get(id) ?? 0) + 1;
    intentos.set(id, fallos);
    const rechazo = rechazoPor(error, fallos);
    if (rechazo) rechazar(solicitud, rechazo);
    else {
      // Back to `recibida`, the next try skips `recuperar` and starts at validation. A pass tries
      // each request once, so three failures take three passes.
      db.sql.run`UPDATE solicitudes_factura SET estado = 'recibida', updated_at = datetime('now')
        WHERE solicitud_id = ${id}`;
    }
  }

  function cerrar({ solicitud_id: id }: Solicitud, factura: Emitida): void {
    cerrarEmitida(db, id, factura);
    intentos.delete(id);
  }

  function rechazar({ solicitud_id: id }: Solicitud, rechazo: Rechazo, pedidoId?: number): void {
    cerrarRechazada(db, id, rechazo, pedidoId);
    intentos.delete(id);
  }

  function anunciar(solicitud: Solicitud, { id, numero_dia }: PedidoCompleto, numero: string): void {
    const { razonSocial: razon_social, nif } = destinatarioDe(solicitud);
    io.emit('factura:oficina', { numero, pedido_id: id, numero_dia, razon_social, nif });
  }

  return emitir;
}

/** Null while the failure may pass. */
function rechazoPor(error: unknown, fallos: number): Rechazo | null {
  // Comes first because a lost answer must not be retried, not even after the first failure.
  if (error instanceof SinRespuesta) return revisarManualmente('Se perdió la respuesta del proveedor');
  const motivo = mensajeDe(error);
  const { status } = error as Partial<Fallo>;
  // The code depends on the wording of the error: a 409 whose message contains "completa", in any
  // case, means already invoiced, and any other 409 means not paid. Rewording those messages
  // changes the code that is stored.
  if (status === 409)
    return { codigo: /completa/i.test(motivo) ? 'YA_FACTURADO' : 'TICKET_NO_COBRADO', motivo };
  if (status === 400) return { codigo: 'ERROR_EMISION', motivo };
  if (fallos < MAX_INTENTOS_TRANSITORIOS) return null;
  return { codigo: 'ERROR_EMISION', motivo: `No se pudo emitir la factura: ${motivo}`.slice(0, 300) };
}

function marcar(db: Base, { solicitud_id: id }: Solicitud, pedidoId: number, propia: boolean): Solicitud {
  // Ids are read and stored in one statement, so no invoice can slip in between. `registro_max`
  // comes from `fact_facturas` for own invoices and from `verifactu_registros` otherwise. If the
  // highest id is 41, an invoice with id 42 counts as new; an empty table gives 0, so id 1 does
  // too.
  return db.sql.all<Solicitud>`UPDATE solicitudes_factura SET estado = 'emitiendo', pedido_id = ${pedidoId},
      registro_max = coalesce(iif(${Number(propia)},
        (SELECT max(id) FROM fact_facturas), (SELECT max(id) FROM verifactu_registros)), 0),
      facturas_max = coalesce((SELECT max(id) FROM facturas), 0), updated_at = datetime('now')
    WHERE solicitud_id = ${id} RETURNING *`[0] as Solicitud;
}

/**
 * `origen` must match what `emitirPropia` passes. It keeps out an invoice that somebody else made
 * for the same order after the mark.
 */
const facturaNuevaPropia = (db: Base, { pedido_id, registro_max }: Solicitud): FilaFactura | undefined =>
  db.sql
    .get<FilaFactura>`SELECT * FROM fact_facturas WHERE pedido_id = ${pedido_id} AND id > ${registro_max ?? 0}
    AND tipo = 'completa' AND origen = 'oficina' ORDER BY id`;

/**
 * F1 and F3 are the types that validation also counts as full invoices, so a simplified one is not
 * mistaken for the result.
 */
const registroNuevo = (db: Base, { pedido_id, registro_max }: Solicitud): RegistroVerifactu | undefined =>
  db.sql.get<RegistroVerifactu>`SELECT * FROM verifactu_registros WHERE pedido_id = ${pedido_id}
    AND id > ${registro_max ?? 0} AND tipo_factura IN ('F1', 'F3') AND origen = 'oficina' ORDER BY id`;

const envioNuevo = (db: Base, { pedido_id, facturas_max }: Solicitud): FilaEnvio | undefined =>
  db.sql.get<FilaEnvio>`SELECT * FROM facturas WHERE pedido_id = ${pedido_id} AND id > ${facturas_max ?? 0}
    AND estado = 'enviado' ORDER BY id`;
