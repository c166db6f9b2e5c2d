import type { Base } from '../../db/sqlite.ts';
import type { Rango } from './piezas.ts';

interface VentaSinFactura {
  id: number;
  cobrado_at: string;
  /** 1 when the owner chose not to invoice it. */
  descartada: number;
}

/** The sales of a range that never had an invoice: none of our own in any state, none sent, none registered. */
export const ventasSinFactura = (db: Base, r: Rango): VentaSinFactura[] =>
  db.sql.all<VentaSinFactura>`SELECT id, coalesce(pagado_at, updated_at) AS cobrado_at,
      EXISTS (SELECT 1 FROM fact_sin_factura WHERE pedido_id = p.id) AS descartada
    FROM pedidos p WHERE estado_pago = 'pagado' AND estado <> 'cancelado'
      AND coalesce(pagado_at, updated_at) >= ${r.inicio} AND coalesce(pagado_at, updated_at) < ${r.fin}
      AND NOT EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = p.id)
      AND NOT EXISTS (SELECT 1 FROM facturas f WHERE f.pedido_id = p.id AND f.estado = 'enviado')
      AND NOT EXISTS (SELECT 1 FROM verifactu_registros WHERE pedido_id = p.id)`;
