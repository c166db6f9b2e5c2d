// Every order that becomes paid passes through here and gets its invoice, whichever way it was paid.
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { getConfig } from '../config/configService.ts';
import { emitirDePedido } from '../facturacion/facturacionService.ts';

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

const conDirecto = (db: Base): boolean => getConfig(db, 'verifactu_proveedor') === 'aeat_direct';

/** Own invoicing is in force unless the owner has configured somebody else. */
export const modoPropio = (db: Base): boolean =>
  !conDirecto(db) && !(getConfig(db, 'quaderno_cuenta') && getConfig(db, 'quaderno_api_key'));

export const proveedorConfigurado = (db: Base): boolean =>
  !conDirecto(db) ||
  Boolean(getConfig(db, 'verifactu_nif_emisor') && getConfig(db, 'verifactu_certificado_ruta'));

export const getFactura = (db: Base, pedidoId: number): FilaEnvio | undefined =>
  db.sql.get<FilaEnvio>`SELECT * FROM facturas WHERE pedido_id = ${pedidoId} ORDER BY id DESC LIMIT 1`;

/**
 * Never fails a payment. The own invoice exists when the call returns, before any waiting: the ticket that is
 * printed next already carries its number.
 */
export async function intentarFacturar(
  db: Base,
  io: ServidorIo | null,
  pedidoId: number,
  metodoPago: MetodoPago,
): Promise<void> {
  if (modoPropio(db)) return facturarAqui(db, io, pedidoId, metodoPago);
  if (!proveedorConfigurado(db)) return;
  const fila = encolar(db, pedidoId);
  if (fila) io?.emit('factura:actualizada', fila);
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

/** One row for each order, in the order of issue; it waits there for the provider. */
function encolar(db: Base, pedidoId: number): FilaEnvio | undefined {
  return transaccion(db, () => {
    if (!getFactura(db, pedidoId)) {
      db.sql.run`INSERT INTO facturas (pedido_id) SELECT id FROM pedidos WHERE id = ${pedidoId}`;
    }
    return getFactura(db, pedidoId);
  });
}
