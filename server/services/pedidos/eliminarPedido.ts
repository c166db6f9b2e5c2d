import { eurosSinSimbolo } from '../../../comun/dinero.ts';
import type { FilaLinea } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { listarCobros } from '../caja/cuentaPedido.ts';
import { registrarAnulacion } from '../informes/auditoriaService.ts';
import { exigirPedido } from './cambiarPedido.ts';
import { enganches } from './enganches.ts';
import { moverStockDeLinea } from './stockDePedido.ts';

/** The order goes to the recycle bin; what it had taken off the stock comes back. Its day number stays used. */
export function eliminarPedido(db: Base, pedidoId: number, { motivo }: { motivo?: string } = {}): void {
  transaccion(db, () => {
    const { id, repartidor_id } = exigirPedido(db, pedidoId);
    registrarAnulacion(db, id, motivoConCobros(db, id, motivo));
    const lineas = db.sql.all<FilaLinea>`SELECT * FROM items_pedido WHERE pedido_id = ${id}`;
    for (const linea of lineas) moverStockDeLinea(db, linea, linea.cantidad);
    db.sql.run`DELETE FROM pedidos WHERE id = ${id}`;
    if (repartidor_id) enganches.sincronizarRepartidor?.(db, repartidor_id);
  });
}

/** Money already taken in parts must show in the reports. */
function motivoConCobros(db: Base, pedidoId: number, motivo?: string): string {
  const cobrado = listarCobros(db, pedidoId).reduce((suma, { importe }) => suma + importe, 0);
  if (!cobrado) return motivo || 'Eliminado';
  const cuanto = `${eurosSinSimbolo(cobrado)} € ya cobrados`;
  return motivo ? `${motivo} (con ${cuanto})` : `Eliminado con ${cuanto}`;
}
