/*
 * Builds a menu through the catalogue services and then a sales history directly in SQL. The menu
 * comes first, because the order lines draw on the ids it returns. Each order gets its day and
 * time from its position, and invoices, refunds, drawer openings and closures are derived from the
 * orders, so the tables agree with each other. The days count back from today and end yesterday.
 */
import { sumarDias } from '../../comun/dias.ts';
import { type Base, lista, transaccion } from '../../server/db/sqlite.ts';
import { crearFamilia } from '../../server/services/catalogo/familiasService.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { hoyYMD } from '../../server/utils/fechas.ts';

/**
 * Keep it a multiple of the orders per day: the number within the day is counted from the first
 * order and the day from the last, and otherwise they would not change together.
 */
export const PEDIDOS = 200_000;
const PEDIDOS_POR_DIA = 200;
export const PRODUCTOS = 400;

/** Half of the products have steps; gives the ids of the others, which can be ordered as they are. */
export function llenarCarta(base: Base): number[] {
  return transaccion(base, () => {
    const familias = Array.from({ length: 20 }, (_, n) => crearFamilia(base, { nombre: `Familia ${n}` }).id);
    const productos = Array.from({ length: PRODUCTOS }, (_, n) => {
      const opciones = Array.from({ length: 5 }, (_, o) => ({
        texto: `Opción ${n}-${o}`,
        suplemento: o * 50,
      }));
      // Odd products get three optional steps of five options each; even ones get none, which
      // leaves 200 of the 400 for the history.
      const pasos = n % 2 ? ['Tamaño', 'Masa', 'Salsa'] : [];
      return crearProducto(base, {
        categoria_id: familias[n % 20],
        nombre: `Producto ${n}`,
        precio: 500 + n,
        ingredientes: ['Queso', 'Tomate', `Salsa ${n % 30}`],
        alergenos: ['lacteos'],
        grupos: pasos.map((nombre) => ({ nombre, obligatorio: false, opciones })),
      });
    });
    return productos.filter(({ grupos }) => !grupos.length).map(({ id }) => id);
  });
}

/** Written straight into the tables: a thousand days of finished, paid and invoiced orders of three lines, a refund each. */
export function llenarHistoria(base: Base, productos: number[]): void {
  transaccion(base, () => {
    // Order 1 is number 1 of 1000 days ago, at 10:03; order 200000 is number 200 of yesterday, at
    // 20:00. No day runs past midnight, so grouping by date later gives one closure a day.
    base.sql.run`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${PEDIDOS})
      INSERT INTO pedidos (tipo, estado, estado_pago, metodo_pago, total, numero_dia, created_at, updated_at, pagado_at)
      SELECT 'mesa', 'entregado', 'pagado', iif(i % 3, 'efectivo', 'tarjeta'), 1500, numero, momento, momento, momento
      FROM (SELECT i, numero, datetime(${hoyYMD()}, -dias || ' days', (600 + numero * 3) || ' minutes') AS momento
        FROM (SELECT i, (i - 1) % ${PEDIDOS_POR_DIA} + 1 AS numero,
          1 + CAST((${PEDIDOS} - i) / ${PEDIDOS_POR_DIA} AS INTEGER) AS dias FROM n))`;
    // Three neighbouring places in the list, going round at its end: with 200 products, order 67
    // takes places 1, 2 and 3. Three lines at 500 make the 1500 of the order.
    base.sql.run`INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario, venta_nombre)
      SELECT p.id, ${lista(productos)} ->> CAST((p.id * 3 + linea.value) % ${productos.length} AS INTEGER), 1, 500,
        'Producto'
      FROM pedidos p CROSS JOIN json_each('[0, 1, 2]') linea`;
    // The order of the statements matters. The refund sets the invoice's total to 0, so the cash
    // outflow reads `total_original`. The closures must exist before the last two updates, which
    // give each movement the earliest closure that ends at or after it.
    base.exec(`INSERT INTO impresiones (pedido_id, estado) SELECT id, 'enviado' FROM pedidos;
      INSERT INTO fact_facturas (serie, anio, numero, numero_texto, tipo, pedido_id, fecha, emitida_at, forma_pago,
        base, iva, total, desglose_json)
      SELECT 'H', strftime('%Y', pagado_at), id, 'H-' || strftime('%Y', pagado_at) || '-' || id, 'simplificada', id,
        date(pagado_at), pagado_at, metodo_pago, 1364, 136, 1500, '[{"tipo":10,"base":1364,"cuota":136,"total":1500}]'
      FROM pedidos;
      UPDATE fact_facturas SET estado = 'anulada', devolucion = 'salida_caja', total_original = total, total = 0,
        base = 0, iva = 0, desglose_json = '[]' WHERE id % ${PEDIDOS_POR_DIA} = 1;
      INSERT INTO salidas_caja (concepto, importe, factura_id, created_at)
      SELECT 'Devolución', total_original, id, emitida_at FROM fact_facturas WHERE devolucion IS NOT NULL;
      INSERT INTO cajon_aperturas (motivo, tipo, importe, origen, created_at)
      SELECT 'Cobro', 'sin_movimiento', total, 'cobro', pagado_at FROM pedidos WHERE metodo_pago = 'efectivo';
      INSERT INTO cierres_caja (desde, hasta)
      SELECT min(pagado_at), max(pagado_at) FROM pedidos GROUP BY date(pagado_at);
      UPDATE cajon_aperturas SET cierre_id = (SELECT id FROM cierres_caja WHERE hasta >= cajon_aperturas.created_at
        ORDER BY hasta LIMIT 1);
      UPDATE salidas_caja SET cierre_id = (SELECT id FROM cierres_caja WHERE hasta >= salidas_caja.created_at
        ORDER BY hasta LIMIT 1)`);
  });
}

/**
 * `hace(1)` is the newest day with history and `hace(1000)` the oldest.
 */
export function hace(dias: number): string {
  return sumarDias(hoyYMD(), -dias);
}
