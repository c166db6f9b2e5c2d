// The service offers a paid order until it is acknowledged. Stored first and acknowledged after, none is lost.
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { enElActo, enSegundoPlano } from '../../utils/segundoPlano.ts';
import { imprimirAlEntrar } from '../impresion/momentosImpresion.ts';
import { intentarFacturar } from '../verifactu/facturaService.ts';
import { type ClienteCartaWeb, ErrorCartaWeb } from './cartaWebCliente.ts';
import { crearPedidoWeb, type PedidoDeLaWeb } from './pedidosWeb.ts';

const MAX_ACKS_POR_PASADA = 20;

/** An order that was here before is acknowledged again, even when its local order has been deleted. */
export async function procesarPedidoWeb(
  db: Base,
  io: ServidorIo,
  cliente: ClienteCartaWeb,
  web: PedidoDeLaWeb,
  puerto: number,
): Promise<{ nuevo: boolean }> {
  const { nuevo, pedido, fila } = crearPedidoWeb(db, web, cliente.destino);
  if (nuevo && pedido) {
    io.emit('pedido:nuevo', pedido);
    // The invoice begins first, so that the ticket carries its number.
    enElActo('cartaweb', () => intentarFacturar(db, io, pedido.id, 'tarjeta'));
    enSegundoPlano('cartaweb', () => imprimirAlEntrar(db, io, pedido.id, puerto));
  }
  await enviarAck(db, cliente, fila.externo_id);
  return { nuevo };
}

/** Only those of the present link: at another shop the same id may be an order that is not stored yet. */
export async function reintentarAcks(db: Base, cliente: ClienteCartaWeb): Promise<void> {
  const debidos = db.sql.all<{ externo_id: number }>`SELECT externo_id FROM pedidos_web
    WHERE ack_pendiente = 1 AND destino = ${cliente.destino} ORDER BY id LIMIT ${MAX_ACKS_POR_PASADA}`;
  for (const { externo_id } of debidos) await enviarAck(db, cliente, externo_id);
}

/** After a failure it stays owed, unless the service no longer knows the order. */
async function enviarAck(db: Base, cliente: ClienteCartaWeb, externoId: number): Promise<void> {
  const saldado = await cliente.ack(externoId).then(
    () => true,
    (error: unknown) => error instanceof ErrorCartaWeb && error.status === 404,
  );
  if (!saldado) return;
  db.sql.run`UPDATE pedidos_web SET ack_pendiente = 0, updated_at = datetime('now')
    WHERE externo_id = ${externoId} AND destino = ${cliente.destino} AND ack_pendiente = 1`;
}
