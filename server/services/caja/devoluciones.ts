// Cash goes back to a customer once. A sale that is undone, lowered, cancelled or deleted before its till is closed
// takes its cash out of the sums: what was handed back for its cancelled invoice is then no exit as well.
import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import type { EstadoPago, EstadoPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { apuntarDevolucion, eliminarMovimiento } from './movimientosCaja.ts';

/** For an invoice that is being cancelled. */
export function devolverEfectivo(db: Base, factura: FilaFactura, nota: string): void {
  apuntarDevolucion(db, factura, factura.total - yaDevuelto(db, factura), nota);
}

/** Call it before orders are cancelled or deleted; their copies in the bin have to know of it. */
export function retirarEfectivo(db: Base, pedidosIds: readonly number[]): void {
  const enPie = db.sql.all<{ id: number }>`SELECT id FROM pedidos
    WHERE estado <> 'cancelado' AND id IN (SELECT value FROM json_each(${lista(pedidosIds)}))`;
  const efectivo = efectivoSinContar(
    db,
    enPie.map(({ id }) => id),
  );
  db.sql.run`UPDATE pedidos SET efectivo_devuelto = e.value ->> 1
    FROM json_each(${JSON.stringify([...efectivo])}) e WHERE pedidos.id = e.value ->> 0`;
  const conSalida = db.sql.all<{ id: number }>`SELECT DISTINCT f.pedido_id AS id
    FROM salidas_caja s JOIN fact_facturas f ON f.id = s.factura_id
    WHERE s.factura_id IS NOT NULL AND s.cierre_id IS NULL`;
  for (const { id } of conSalida) recortarSalidas(db, id, efectivo.get(id) ?? 0);
}

/** Call it once an order counts again: so does what was handed back for it. */
export function reponerEfectivo(db: Base, pedidoId: number): void {
  db.sql.run`UPDATE pedidos SET efectivo_devuelto = NULL WHERE id = ${pedidoId}`;
  const facturas = db.sql.all<FilaFactura & { falta: number }>`SELECT *, total_original
      - coalesce((SELECT sum(importe) FROM salidas_caja WHERE factura_id = f.id), 0) AS falta
    FROM fact_facturas f WHERE pedido_id = ${pedidoId} AND devolucion = 'salida_caja' ORDER BY id`;
  let queda = efectivoDe(db, pedidoId);
  for (const factura of facturas) {
    const importe = Math.max(0, Math.min(factura.falta, queda));
    apuntarDevolucion(db, factura, importe, factura.motivo ?? '');
    queda -= importe;
  }
}

/** For work that may lower what an order that stands has paid. */
export function conDevolucionesAlDia(db: Base, pedidoId: number, trabajo: () => void): void {
  const antes = efectivoDe(db, pedidoId);
  trabajo();
  recortarSalidas(db, pedidoId, antes - efectivoDe(db, pedidoId));
}

function recortarSalidas(db: Base, pedidoId: number, efectivo: number): void {
  let queda = efectivo;
  const salidas = db.sql.all<{ id: number; importe: number }>`SELECT s.id, s.importe
    FROM fact_facturas f JOIN salidas_caja s ON s.factura_id = f.id
    WHERE f.pedido_id = ${pedidoId} AND s.factura_id IS NOT NULL AND s.cierre_id IS NULL ORDER BY s.id`;
  for (const { id, importe } of salidas) {
    if (queda <= 0) return;
    if (importe <= queda) eliminarMovimiento(db, id);
    else db.sql.run`UPDATE salidas_caja SET importe = importe - ${queda} WHERE id = ${id}`;
    queda -= importe;
  }
}

/** What the customer got back when the sale was undone, cancelled or deleted. */
function yaDevuelto(db: Base, { id, total, pedido_id }: FilaFactura): number {
  if (pedido_id === null) return devueltoAlBorrar(db, id);
  const { estado, estado_pago, efectivo_devuelto, cobrado } = db.sql.get`SELECT estado, estado_pago,
      efectivo_devuelto, (SELECT coalesce(sum(importe), 0) FROM cobros_pedido WHERE pedido_id = p.id) AS cobrado
    FROM pedidos p WHERE id = ${pedido_id}` as {
    estado: EstadoPedido;
    estado_pago: EstadoPago;
    efectivo_devuelto: number | null;
    cobrado: number;
  };
  if (estado === 'cancelado') return efectivo_devuelto ?? 0;
  return estado_pago === 'pagado' ? 0 : Math.max(0, total - cobrado);
}

/** The bin knows the invoices that the order had: this one may have taken the place of one of them since. */
const devueltoAlBorrar = (db: Base, facturaId: number): number =>
  db.sql.get<{ efectivo: number | null }>`WITH RECURSIVE antes AS (
      SELECT id, emitida_at, rectifica_id, rehecha_de_id FROM fact_facturas WHERE id = ${facturaId}
      UNION SELECT f.id, f.emitida_at, f.rectifica_id, f.rehecha_de_id
      FROM antes JOIN fact_facturas f ON f.id IN (antes.rectifica_id, antes.rehecha_de_id))
    SELECT datos_json ->> '$.pedido.efectivo_devuelto' AS efectivo FROM pedidos_anulados
    WHERE restaurado_en IS NULL AND anulado_at >= (SELECT datetime(min(emitida_at), '-2 days') FROM antes)
      AND EXISTS (SELECT 1 FROM json_each(datos_json, '$.facturas_propias') WHERE value IN (SELECT id FROM antes))
    `?.efectivo ?? 0;

const efectivoDe = (db: Base, pedidoId: number): number =>
  efectivoSinContar(db, [pedidoId]).get(pedidoId) ?? 0;

/** By order, the cash that it has paid and that no close-out has counted. */
const efectivoSinContar = (db: Base, pedidosIds: readonly number[]): Map<number, number> =>
  new Map(
    db.sql.all<{ id: number; efectivo: number }>`WITH pagos_en_caja AS (
        SELECT pedido_id AS id, importe, metodo, coalesce(caja, 'principal') AS caja, created_at AS cuando, tras_cierre
        FROM cobros_pedido WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidosIds)}))
        UNION ALL SELECT id, total, coalesce(metodo_pago, 'efectivo'), coalesce(cobrado_caja, 'principal'),
          coalesce(pagado_at, updated_at), tras_cierre
        FROM pedidos p WHERE id IN (SELECT value FROM json_each(${lista(pedidosIds)}))
          AND estado_pago = 'pagado' AND NOT EXISTS (SELECT 1 FROM cobros_pedido WHERE pedido_id = p.id))
      SELECT id, sum(importe) AS efectivo FROM pagos_en_caja p
      WHERE metodo = 'efectivo' AND NOT coalesce(
        (SELECT iif(p.tras_cierre IS NULL, hasta >= p.cuando, id > p.tras_cierre) FROM cierres_caja
          WHERE caja = p.caja ORDER BY id DESC LIMIT 1), 0)
      GROUP BY id`.map(({ id, efectivo }) => [id, efectivo]),
  );
