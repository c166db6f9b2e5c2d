// The staff discount of a whole order, and the total that every change of an order ends with.
import { PORCENTAJE_CONSUMO, precioConDescuento } from '../../../../comun/consumoPersonal.ts';
import type { FilaLinea, FilaPedido, PedidoCompleto } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { exigirSinCobros } from '../../caja/cuentaPedido.ts';
import { cambiarPedido } from '../cambios/cambiarPedido.ts';
import { exigirCabida, exigirTotalRazonable } from '../lineas/limitesPedido.ts';

/** Brings the lines' prices and the total into line with the order; runs inside the caller's transaction. */
export function recalcularTotal(db: Base, pedidoId: number): void {
  aplicarDescuentoALineas(db, pedidoId);
  const [suma] = db.sql.all<{ lineas: number; total: number }>`SELECT count(*) AS lineas,
    total(cantidad * precio_unitario) AS total FROM items_pedido WHERE pedido_id = ${pedidoId}`;
  const { lineas = 0, total = 0 } = suma ?? {};
  exigirCabida(lineas);
  exigirTotalRazonable(total);
  db.sql.run`UPDATE pedidos SET updated_at = datetime('now'), total = ${total} WHERE id = ${pedidoId}`;
}

/** Always starts from the menu price, so it may run any number of times. Gifts are never reduced. */
function aplicarDescuentoALineas(db: Base, pedidoId: number): void {
  const pedido = db.sql.get<Pick<FilaPedido, 'descuento_personal'>>`
    SELECT descuento_personal FROM pedidos WHERE id = ${pedidoId}`;
  const porcentaje = pedido?.descuento_personal ?? 0;
  const lineas = db.sql.all<FilaLinea>`SELECT * FROM items_pedido WHERE pedido_id = ${pedidoId}
    AND (${porcentaje} > 0 OR precio_sin_dto IS NOT NULL)`;
  for (const linea of lineas) {
    const deCarta = precioDeCarta(linea);
    const conDescuento = porcentaje > 0 && !linea.invitacion_tipo && deCarta > 0;
    const sinDto = conDescuento ? deCarta : null;
    const precio = conDescuento
      ? precioConDescuento(deCarta, porcentaje)
      : linea.invitacion_tipo
        ? linea.precio_unitario
        : deCarta;
    if (precio === linea.precio_unitario && sinDto === linea.precio_sin_dto) continue;
    db.sql.run`UPDATE items_pedido SET precio_unitario = ${precio}, precio_sin_dto = ${sinDto}
      WHERE id = ${linea.id}`;
  }
}

/** What one unit costs without the order's staff discount. */
export const precioDeCarta = (linea: { precio_unitario: number; precio_sin_dto?: number | null }): number =>
  linea.precio_sin_dto ?? linea.precio_unitario;

export function ponerConsumoPersonal(db: Base, pedidoId: number, activo: boolean): PedidoCompleto {
  return cambiarPedido(db, pedidoId, ({ id, estado, estado_pago }) => {
    if (estado === 'cancelado') throw fallo('El pedido está cancelado', 409);
    if (estado_pago === 'pagado') {
      throw fallo('Este pedido ya está cobrado: no se puede cambiar su descuento', 409);
    }
    exigirSinCobros(db, id, 'cambiar el descuento');
    if (db.sql.get`SELECT 1 FROM fact_facturas WHERE pedido_id = ${id} AND estado = 'emitida'`) {
      throw fallo('Este pedido ya tiene factura: no se puede cambiar su descuento', 409);
    }
    db.sql
      .run`UPDATE pedidos SET descuento_personal = ${activo ? PORCENTAJE_CONSUMO : null} WHERE id = ${id}`;
    recalcularTotal(db, id);
  });
}

/** What the lines add up to without the staff discount, and the discount itself (0: show none). */
export function importesDescuento(
  lineas: Pick<FilaLinea, 'cantidad' | 'precio_unitario' | 'precio_sin_dto'>[] = [],
): { sinDescuento: number; descuento: number } {
  const sinDescuento = lineas.reduce((suma, linea) => suma + precioDeCarta(linea) * linea.cantidad, 0);
  const cobrado = lineas.reduce((suma, linea) => suma + linea.precio_unitario * linea.cantidad, 0);
  return { sinDescuento, descuento: sinDescuento - cobrado };
}
