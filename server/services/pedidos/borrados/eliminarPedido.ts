import { eurosTexto } from '../../../../comun/dinero.ts';
import type { EstadoPedido, FilaLinea } from '../../../../comun/tipos/pedido.ts';
import { type Base, lista, transaccion } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { retirarEfectivo } from '../../caja/devoluciones.ts';
import { sincronizarRepartidor } from '../cambios/liberarRepartidor.ts';
import { moverStockDeLinea } from '../lineas/stockDePedido.ts';
import { ELIMINADO, registrarAnulaciones } from './auditoriaService.ts';
import { apuntarDevolucionWeb } from './devolucionWeb.ts';

export const eliminarPedido = (db: Base, pedidoId: number, opciones?: { motivo?: string }): void =>
  eliminarPedidos(db, [pedidoId], opciones);

/**
 * All of them or none. They go to the recycle bin, and what they had taken off the stock comes back; their day
 * numbers stay used. However many they are, it takes the same few statements: nobody is served meanwhile.
 */
export function eliminarPedidos(
  db: Base,
  ids: readonly number[],
  { motivo }: { motivo?: string } = {},
): void {
  transaccion(db, () => {
    const pedidos = db.sql.all<{
      id: number;
      estado: EstadoPedido;
      repartidor_id: number | null;
      cobrado: number | null;
    }>`SELECT id, estado, repartidor_id, (SELECT sum(importe) FROM cobros_pedido WHERE pedido_id = p.id) AS cobrado
      FROM pedidos p WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`;
    if (pedidos.length < ids.length) throw fallo('pedido no encontrado', 404);
    retirarEfectivo(db, ids);
    apuntarDevolucionWeb(
      db,
      pedidos.filter(({ estado }) => estado !== 'entregado').map(({ id }) => id),
    );
    registrarAnulaciones(
      db,
      pedidos.map(({ id, cobrado }) => ({ id, motivo: motivoConCobros(motivo, cobrado) })),
    );
    const lineas = db.sql.all<FilaLinea>`SELECT producto_id, detalle_json, sum(cantidad) AS cantidad
      FROM items_pedido WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)}))
        AND NOT EXISTS (SELECT 1 FROM pedidos_web w WHERE w.pedido_id = items_pedido.pedido_id AND w.stock_devuelto)
      GROUP BY producto_id, detalle_json`;
    for (const linea of lineas) moverStockDeLinea(db, linea, linea.cantidad);
    db.sql.run`DELETE FROM pedidos WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`;
    for (const repartidor of new Set(pedidos.map(({ repartidor_id }) => repartidor_id))) {
      if (repartidor) sincronizarRepartidor(db, repartidor);
    }
  });
}

/** Money already taken in parts must show in the reports. */
function motivoConCobros(motivo: string | undefined, cobrado: number | null): string {
  if (!cobrado) return motivo || ELIMINADO;
  const cuanto = `${eurosTexto(cobrado)} ya cobrados`;
  return motivo ? `${motivo} (con ${cuanto})` : `${ELIMINADO} con ${cuanto}`;
}
