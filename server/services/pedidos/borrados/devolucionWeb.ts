// A web order was paid online: when it is cancelled, or deleted before it was delivered, somebody has to give the money
// back by hand. What was rejected is owed from then on, whatever becomes of the order.
import type { FilaFactura } from '../../../../comun/tipos/factura.ts';
import { type Base, lista } from '../../../db/sqlite.ts';
import { leerDevuelto } from '../../caja/cuentaPedido.ts';
import { pedidoBorrado } from '../../caja/devoluciones.ts';

/** Call it before the orders go. Neither what was taken off them nor what their invoices gave back is owed. */
export function apuntarDevolucionWeb(db: Base, pedidosIds: readonly number[]): void {
  const yaDevuelto = [...leerDevuelto(db, pedidosIds)].map(([id, { efectivo, tarjeta }]) => [
    id,
    efectivo + tarjeta,
  ]);
  db.sql.run`UPDATE pedidos_web SET devolucion_pendiente = 1, total = debe, updated_at = datetime('now')
    FROM (SELECT p.id AS quitado, p.total - coalesce(d.value ->> 1, 0) AS debe
      FROM pedidos p LEFT JOIN json_each(${JSON.stringify(yaDevuelto)}) d ON d.value ->> 0 = p.id
      WHERE p.id IN (SELECT value FROM json_each(${lista(pedidosIds)})))
    WHERE pedido_id = quitado AND debe > 0 AND estado_web <> 'rechazado' AND NOT devuelto`;
}

/** An invoice that is cancelled after its order has gone gives back what was owed; the bin knows whose it was. */
export function descontarDevolucionWeb(db: Base, { id, pedido_id, total }: FilaFactura): void {
  const borrado = pedido_id === null ? pedidoBorrado(db, id) : undefined;
  db.sql.run`UPDATE pedidos_web SET devolucion_pendiente = total > ${total}, total = max(0, total - ${total}),
      updated_at = datetime('now')
    WHERE devolucion_pendiente = 1 AND (pedido_id = ${pedido_id} OR id IN (
      SELECT value FROM pedidos_anulados a, json_each(datos_json, '$.pedidos_web') WHERE a.id = ${borrado?.id ?? null}))`;
}

/** The order stands again. */
export function retirarDevolucionWeb(db: Base, pedidoId: number): void {
  db.sql.run`UPDATE pedidos_web SET devolucion_pendiente = 0, updated_at = datetime('now')
    WHERE pedido_id = ${pedidoId} AND estado_web <> 'rechazado' AND devolucion_pendiente = 1`;
}
