// Cash handed back for a cancelled invoice leaves the tills once. A sale that stops counting before its till is
// closed takes its own cash out of the sums: that much of the refund is no exit as well.
import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import type { FilaPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { leerJson } from '../../utils/json.ts';
import type { CopiaDePedido } from '../pedidos/auditoriaService.ts';
import { apuntarDevolucion, eliminarMovimiento } from './movimientosCaja.ts';
import type { FilaCobro } from './registrarCobro.ts';

interface Venta {
  pedido: FilaPedido;
  cobros: FilaCobro[];
  /** When it stopped counting: what a close-out had counted by then stays counted. */
  hasta?: string;
}

/** For an invoice that is being cancelled. */
export function devolverEfectivo(db: Base, factura: FilaFactura, nota: string): void {
  const retirada = ventaRetirada(db, factura);
  apuntarDevolucion(db, factura, factura.total - (retirada ? efectivoSinCerrar(db, retirada) : 0), nota);
}

/** Call it before orders are cancelled or deleted. */
export function retirarDevoluciones(db: Base, pedidosIds: readonly number[]): void {
  const salidas = db.sql.all<{ id: number; importe: number; pedido_id: number }>`
    SELECT s.id, s.importe, p.id AS pedido_id
    FROM salidas_caja s JOIN fact_facturas f ON f.id = s.factura_id JOIN pedidos p ON p.id = f.pedido_id
    WHERE s.factura_id IS NOT NULL AND s.cierre_id IS NULL AND p.estado <> 'cancelado'
      AND p.id IN (SELECT value FROM json_each(${lista(pedidosIds)})) ORDER BY s.id`;
  for (const [pedidoId, suyas] of Map.groupBy(salidas, ({ pedido_id }) => pedido_id)) {
    let efectivo = efectivoSinCerrar(db, leerVenta(db, pedidoId));
    for (const { id, importe } of suyas) {
      if (importe <= efectivo) eliminarMovimiento(db, id);
      else db.sql.run`UPDATE salidas_caja SET importe = importe - ${efectivo} WHERE id = ${id}`;
      efectivo = Math.max(0, efectivo - importe);
    }
  }
}

/** Call it once an order counts again: so does what was handed back for it. */
export function reponerDevoluciones(db: Base, pedidoId: number): void {
  const facturas = db.sql.all<FilaFactura & { falta: number }>`SELECT *, total_original
      - coalesce((SELECT sum(importe) FROM salidas_caja WHERE factura_id = f.id), 0) AS falta
    FROM fact_facturas f WHERE pedido_id = ${pedidoId} AND devolucion = 'salida_caja' ORDER BY id`;
  if (!facturas.length) return;
  let efectivo = efectivoSinCerrar(db, leerVenta(db, pedidoId));
  for (const factura of facturas) {
    const importe = Math.min(factura.falta, efectivo);
    apuntarDevolucion(db, factura, importe, factura.motivo ?? '');
    efectivo -= Math.max(0, importe);
  }
}

const leerVenta = (db: Base, pedidoId: number): Venta => ({
  pedido: db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${pedidoId}` as FilaPedido,
  cobros: db.sql.all<FilaCobro>`SELECT * FROM cobros_pedido WHERE pedido_id = ${pedidoId}`,
});

/** The sale of an invoice, when it counts no more. */
function ventaRetirada(db: Base, { id, pedido_id, emitida_at }: FilaFactura): Venta | null {
  const venta = pedido_id === null ? ventaBorrada(db, id, emitida_at) : leerVenta(db, pedido_id);
  if (venta?.pedido.estado !== 'cancelado') return pedido_id === null ? venta : null;
  return { ...venta, hasta: venta.pedido.estado_actualizado_en };
}

function ventaBorrada(db: Base, facturaId: number, emitidaAt: string): Venta | null {
  const borrado = db.sql.get<{ datos_json: string; anulado_at: string }>`SELECT datos_json, anulado_at
    FROM pedidos_anulados WHERE restaurado_en IS NULL AND anulado_at >= ${emitidaAt}
      AND ${facturaId} IN (SELECT value FROM json_each(datos_json, '$.facturas_propias'))`;
  const copia = leerJson<CopiaDePedido>(borrado?.datos_json);
  if (!borrado || !copia) return null;
  const cobros = (copia.tablas.cobros_pedido ?? []) as unknown as FilaCobro[];
  return { pedido: copia.pedido, cobros, hasta: borrado.anulado_at };
}

/** The cash of a sale that no close-out has counted. */
function efectivoSinCerrar(db: Base, { pedido, cobros, hasta = '9999' }: Venta): number {
  const { total, estado_pago, metodo_pago, cobrado_caja, pagado_at, updated_at, tras_cierre } = pedido;
  const deUnaVez = {
    ...{ importe: total, metodo: metodo_pago ?? 'efectivo', caja: cobrado_caja, tras_cierre },
    created_at: pagado_at ?? updated_at,
  };
  const partes = cobros.length ? cobros : estado_pago === 'pagado' ? [deUnaVez] : [];
  return partes
    .filter(({ metodo }) => metodo === 'efectivo')
    .filter(
      ({ caja, created_at, tras_cierre: tras }) =>
        !db.sql.get`SELECT 1 FROM cierres_caja WHERE caja = ${caja ?? 'principal'} AND hasta < ${hasta}
          AND iif(${tras ?? null} IS NULL, hasta >= ${created_at}, id > ${tras ?? null})`,
    )
    .reduce((suma, { importe }) => suma + importe, 0);
}
