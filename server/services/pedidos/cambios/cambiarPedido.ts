import type { FilaPedido, PedidoCompleto } from '../../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { tieneCobros } from '../../caja/cuentaPedido.ts';
import { getPedidoCompleto } from '../lectura/pedidoCompleto.ts';

/** Changes an order all or nothing, and gives it back as it is afterwards. */
export function cambiarPedido(
  db: Base,
  pedidoId: number,
  trabajo: (pedido: FilaPedido) => void,
): PedidoCompleto {
  return transaccion(db, () => {
    trabajo(exigirPedido(db, pedidoId));
    return getPedidoCompleto(db, pedidoId) as PedidoCompleto;
  });
}

export function exigirPedido(db: Base, pedidoId: number): FilaPedido {
  const pedido = db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${pedidoId}`;
  if (!pedido) throw fallo('pedido no encontrado', 404);
  return pedido;
}

/** For what may only be added while the account is open; `accion` completes the refusal. */
export function pedidoAbierto(db: Base, pedidoId: number, accion: string): FilaPedido {
  const pedido = exigirPedido(db, pedidoId);
  if (pedido.estado === 'cancelado') throw fallo('El pedido está cancelado', 409);
  exigirSinPagar(db, pedido, accion);
  return pedido;
}

/** Whatever a paid order grew by would count as money that was taken. */
export function exigirSinPagar(
  db: Base,
  { id, estado_pago }: Pick<FilaPedido, 'id' | 'estado_pago'>,
  accion: string,
): void {
  if (estado_pago !== 'pagado') return;
  // Only what was paid in parts can be undone.
  const salida = tieneCobros(db, id) ? 'deshaz antes los cobros para' : 'no se puede';
  throw fallo(`Esta cuenta ya está cobrada: ${salida} ${accion}`, 409);
}
