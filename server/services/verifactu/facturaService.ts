// Every order that becomes paid passes through here and gets its invoice, whichever way it was paid.
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { enFila } from '../../utils/enFila.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { getConfig } from '../config/configService.ts';
import { emitirDePedido, vigenteDePedido } from '../facturacion/facturacionService.ts';
import { getPedidoCompleto } from '../pedidos/pedidoCompleto.ts';
import { conDirecto } from './estado.ts';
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
  created_at: string;
  updated_at: string;
}

/** Own invoicing is in force unless the owner has configured somebody else. */
export const modoPropio = (db: Base): boolean =>
  !conDirecto(db) && !(getConfig(db, 'quaderno_cuenta') && getConfig(db, 'quaderno_api_key'));

export const proveedorConfigurado = (db: Base): boolean =>
  !conDirecto(db) ||
  Boolean(getConfig(db, 'verifactu_nif_emisor') && getConfig(db, 'verifactu_certificado_ruta'));

export const getFactura = (db: Base, pedidoId: number): FilaEnvio | undefined =>
  db.sql.get<FilaEnvio>`SELECT * FROM facturas WHERE pedido_id = ${pedidoId} ORDER BY id DESC LIMIT 1`;

/**
 * Never fails a payment, and never invoices an order twice, even when the path has changed since. An own invoice
 * or a record for the tax agency exists when the call returns, before any waiting: the ticket that is printed
 * next already carries its number.
 */
export async function intentarFacturar(
  db: Base,
  io: ServidorIo | null,
  pedidoId: number,
  metodoPago: MetodoPago,
): Promise<void> {
  const aqui =
    vigenteDePedido(db, pedidoId) || (modoPropio(db) && getFactura(db, pedidoId)?.estado !== 'enviado');
  return aqui
    ? facturarAqui(db, io, pedidoId, metodoPago)
    : enFila(db, `factura ${pedidoId}`, () => facturarFuera(db, io, pedidoId, metodoPago));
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

async function facturarFuera(db: Base, io: ServidorIo | null, pedidoId: number, metodoPago: MetodoPago) {
  const anterior = getFactura(db, pedidoId);
  if (anterior?.estado !== 'enviado') {
    const pedido = getPedidoCompleto(db, pedidoId);
    if (!proveedorConfigurado(db) || pedido?.estado_pago !== 'pagado' || pedido.estado === 'cancelado')
      return;
    if (!anterior) db.sql.run`INSERT INTO facturas (pedido_id) VALUES (${pedidoId})`;
    const entregada = await proveedorActivo(db).submitInvoice(db, pedido, metodoPago).catch(mensajeDe);
    if (!db.isOpen) return;
    if (typeof entregada === 'string') {
      db.sql.run`UPDATE facturas SET estado = 'error', intentos = intentos + 1, ultimo_error = ${entregada},
        updated_at = datetime('now') WHERE pedido_id = ${pedidoId}`;
    } else {
      db.sql.run`UPDATE facturas SET estado = 'enviado', referencia_externa = ${entregada.referencia},
        url_pdf = ${entregada.urlPdf}, updated_at = datetime('now') WHERE pedido_id = ${pedidoId}`;
    }
  }
  const fila = getFactura(db, pedidoId);
  if (fila) io?.emit('factura:actualizada', fila);
}
