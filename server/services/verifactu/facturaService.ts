// Every order that becomes paid passes through here and gets its invoice, whichever way it was paid.
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { enFila } from '../../utils/enFila.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { estadoSecreto, getConfig } from '../config/configService.ts';
import { emitirDePedido, vigenteDePedido } from '../facturacion/facturacionService.ts';
import { facturaDePedido, getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { intentosTras, type Proveedor } from './contrato.ts';
import { conDirecto, verifactuActivo } from './estado.ts';
import { facturadoFuera, facturaEnDuda } from './facturadoFuera.ts';
import { guardarIvaFacturado } from './lineas.ts';
import { DirectAeatProvider } from './providers/DirectAeatProvider.ts';
import { QuadernoProvider } from './providers/QuadernoProvider.ts';
import { registroDePedido } from './registros.ts';
import { SinRespuesta } from './salida.ts';
import { proveedorActivo } from './VeriFactuService.ts';

/** An order in the queue of an outside invoicing provider. */
export interface FilaEnvio {
  id: number;
  pedido_id: number;
  estado: 'pendiente' | 'enviado' | 'error';
  referencia_externa: string | null;
  url_pdf: string | null;
  intentos: number;
  ultimo_error: string | null;
  /** 1 from before a call to the provider until its outcome is known: the invoice may exist there. */
  en_duda: number;
  created_at: string;
  updated_at: string;
}

/**
 * Own invoicing is in force unless the owner has configured somebody else. A provider's key that cannot be read on
 * this PC is still his choice.
 */
export const modoPropio = (db: Base): boolean => !conDirecto(db) && !conCuentaDeProveedor(db);

export const conCuentaDeProveedor = (db: Base): boolean =>
  Boolean(getConfig(db, 'quaderno_cuenta')) && estadoSecreto(db, 'quaderno_api_key') !== 'sin_valor';

export const proveedorConfigurado = (db: Base, proveedor = proveedorActivo(db)): boolean =>
  proveedor !== DirectAeatProvider ||
  Boolean(getConfig(db, 'verifactu_nif_emisor') && getConfig(db, 'verifactu_certificado_ruta'));

export const getFactura = (db: Base, pedidoId: number): FilaEnvio | undefined =>
  db.sql.get<FilaEnvio>`SELECT * FROM facturas WHERE pedido_id = ${pedidoId} ORDER BY id DESC LIMIT 1`;

/**
 * Never fails a payment, and never invoices an order twice, even when the path has changed since. An own invoice
 * or a record for the tax agency exists when the call returns, before any waiting: the ticket that is printed
 * next already carries its number. An invoice in doubt is made again only when it is `revisada`: a person has
 * looked for it at the provider.
 */
export async function intentarFacturar(
  db: Base,
  io: ServidorIo | null,
  pedidoId: number,
  metodoPago: MetodoPago,
  { revisada = false }: { revisada?: boolean } = {},
): Promise<void> {
  if (revisada)
    db.sql.run`UPDATE facturas SET en_duda = 0 WHERE pedido_id = ${pedidoId} AND estado = 'error'`;
  if (seFacturaAqui(db, pedidoId)) return facturarAqui(db, io, pedidoId, metodoPago);
  await enFila(db, `factura ${pedidoId}`, async () => {
    const anterior = getFactura(db, pedidoId);
    if (anterior?.estado !== 'enviado' && !anterior?.en_duda) {
      if (!(await facturarFuera(db, pedidoId, metodoPago))) return;
    }
    const factura = facturaDePedido(db, pedidoId);
    // A doubt is told to whoever stands before a screen, who knows the order by its number of the day.
    const dudoso = factura?.en_duda
      ? { numero_dia: getPedidoCompleto(db, pedidoId)?.numero_dia ?? null }
      : {};
    if (factura) io?.emit('factura:actualizada', { ...factura, ...dudoso });
  });
}

/** An order stays with whoever invoiced it first, or may have, whatever path is in force now. */
export const seFacturaAqui = (db: Base, pedidoId: number): boolean =>
  vigenteDePedido(db, pedidoId) !== null ||
  (modoPropio(db) && !facturadoFuera(db, pedidoId) && !facturaEnDuda(db, pedidoId));

/** Whoever has registered the order's ticket, or may have, makes its other invoices too. */
export function proveedorDePedido(db: Base, pedidoId: number): Proveedor {
  if (registroDePedido(db, pedidoId)) return DirectAeatProvider;
  const envio = getFactura(db, pedidoId);
  return envio?.estado === 'enviado' || envio?.en_duda ? QuadernoProvider : proveedorActivo(db);
}

function facturarAqui(db: Base, io: ServidorIo | null, pedidoId: number, metodoPago: MetodoPago): void {
  try {
    const { id, numero_texto, tipo } = emitirDePedido(db, pedidoId, { metodoPago });
    io?.emit('factura:actualizada', {
      pedido_id: pedidoId,
      id,
      estado: 'enviado',
      referencia_externa: numero_texto,
      // The board takes this for the order's whole invoice record.
      tipo,
      propia: true,
    });
  } catch (error) {
    console.error('[factura]', (error as Error).message);
  }
}

/** False when no outcome was noted. */
async function facturarFuera(db: Base, pedidoId: number, metodoPago: MetodoPago): Promise<boolean> {
  const pedido = getPedidoCompleto(db, pedidoId);
  // Before the owner switches the sending on, a path that he has not finished setting up owes no invoice.
  const debida = proveedorConfigurado(db) || verifactuActivo(db);
  if (!debida || pedido?.estado_pago !== 'pagado' || pedido.estado === 'cancelado') return false;
  const proveedor = proveedorDePedido(db, pedidoId);
  // A record can be looked for after a power cut; an invoice at the provider cannot.
  const duda = Number(proveedor !== DirectAeatProvider);
  const { changes } = db.sql.run`UPDATE facturas SET estado = 'pendiente', en_duda = ${duda}
    WHERE pedido_id = ${pedidoId}`;
  if (!changes) db.sql.run`INSERT INTO facturas (pedido_id, en_duda) VALUES (${pedidoId}, ${duda})`;
  const intentos = getFactura(db, pedidoId)?.intentos ?? 0;
  const entregada = await proveedor
    .submitInvoice(db, pedido, metodoPago)
    .catch((error: unknown) => ({ error }));
  if (!db.isOpen) return false;
  transaccion(db, () => {
    if ('error' in entregada) {
      const { error } = entregada;
      const perdida = error instanceof SinRespuesta;
      const motivo = mensajeDe(error);
      anotar(db, pedidoId, {
        estado: 'error',
        en_duda: Number(perdida),
        ultimo_error: perdida ? enDuda(`Se perdió la respuesta del proveedor (${motivo})`) : motivo,
        intentos: intentosTras(error, intentos),
      });
    } else {
      const { referencia: referencia_externa, urlPdf: url_pdf, lineas = [] } = entregada;
      anotar(db, pedidoId, { estado: 'enviado', en_duda: 0, referencia_externa, url_pdf });
      guardarIvaFacturado(db, lineas);
    }
  });
  return true;
}

/** An order that was deleted while the provider was answering gets the outcome in the bin, and comes back with it. */
function anotar(db: Base, pedidoId: number, resultado: Partial<FilaEnvio>): void {
  const cambios = JSON.stringify(resultado);
  const { changes } = db.sql.run`UPDATE facturas SET updated_at = datetime('now'),
      estado = c.value ->> 'estado', en_duda = c.value ->> 'en_duda',
      intentos = coalesce(c.value ->> 'intentos', intentos),
      ultimo_error = coalesce(c.value ->> 'ultimo_error', ultimo_error),
      referencia_externa = c.value ->> 'referencia_externa', url_pdf = c.value ->> 'url_pdf'
    FROM (SELECT ${cambios} AS value) c WHERE pedido_id = ${pedidoId}`;
  if (changes) return;
  db.sql.run`UPDATE pedidos_anulados SET factura = coalesce(${resultado.referencia_externa ?? null}, factura),
      datos_json = json_set(datos_json, '$.tablas.facturas[#-1]',
        json_patch(datos_json -> '$.tablas.facturas[#-1]', ${cambios}))
    WHERE restaurado_en IS NULL AND id = (SELECT max(id) FROM pedidos_anulados WHERE pedido_id = ${pedidoId})`;
}

/**
 * A call whose answer nobody has noted is left for a person, like one whose answer was lost: after a stop that cut it
 * short, or when its order comes back from the bin.
 */
export function cerrarEnviosCortados(
  db: Base,
  causa = 'La app se reinició durante el envío',
  pedidoId: number | null = null,
): void {
  db.sql
    .run`UPDATE facturas SET estado = 'error', ultimo_error = ${enDuda(causa)}, updated_at = datetime('now')
    WHERE estado = 'pendiente' AND en_duda AND pedido_id = coalesce(${pedidoId}, pedido_id)`;
}

export const enDuda = (causa: string): string =>
  `${causa} y no se puede comprobar si la factura llegó a emitirse: revísalo en el proveedor de facturación antes de reintentar`;
