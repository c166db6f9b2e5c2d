// What a line takes off the stock when it is sold, and gives back when it is taken off an order.
import type { FilaLinea } from '../../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { ajustarPorVentaDeOpcion, alAjustarProducto, consumosDeOpciones } from '../../stock/stockService.ts';

/** `unidades` below 0 is a sale. */
export function moverStockDeLinea(
  db: Base,
  linea: Pick<FilaLinea, 'producto_id' | 'detalle_json'> & { pedido_id?: number },
  unidades: number,
): void {
  if (stockYaDevuelto(db, linea.pedido_id)) return;
  ajustarStockProducto(db, linea.producto_id, unidades);
  ajustarStockOpciones(db, linea.detalle_json, linea.producto_id, unidades);
}

/** A rejected web order gave back all that it had taken: whatever becomes of its lines moves nothing any more. */
const stockYaDevuelto = (db: Base, pedidoId?: number): boolean =>
  pedidoId !== undefined &&
  db.sql.get`SELECT 1 FROM pedidos_web WHERE pedido_id = ${pedidoId} AND stock_devuelto` !== undefined;

export function ajustarStockProducto(db: Base, productoId: number, delta: number): void {
  if (!delta) return;
  const espejo = db.sql.get<{ descuenta_de: number | null }>`
    SELECT descuenta_de FROM productos WHERE id = ${productoId}`;
  const id = espejo?.descuenta_de ?? productoId;
  const { changes } = db.sql.run`UPDATE productos
    SET stock_actual = coalesce(stock_actual, 0) + ${delta}, updated_at = datetime('now')
    WHERE id = ${id} AND stock_gestionado = 1`;
  if (changes) alAjustarProducto(db, id, delta);
}

/** The articles behind the line's chosen options, all or none; a fault here never stops an order. */
function ajustarStockOpciones(db: Base, detalle: string | null, productoId: number, delta: number): void {
  if (!delta || !detalle) return;
  try {
    transaccion(db, () => {
      for (const [referencia, veces] of consumosDeOpciones(db, detalle, productoId)) {
        const producto = /^p(\d+)$/.exec(referencia)?.[1];
        if (producto) ajustarStockProducto(db, Number(producto), delta * veces);
        else ajustarPorVentaDeOpcion(db, referencia, delta * veces);
      }
    });
  } catch (error) {
    // The whole change is already undone (a full disk): what follows would be saved on its own.
    if (!db.isTransaction) throw error;
    console.error('[stock] no se pudieron descontar las opciones de una línea:', (error as Error).message);
  }
}
