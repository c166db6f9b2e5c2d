// What was voided in a range: orders that were deleted or cancelled, and the restaurant's own invoices.
import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import type { MetodoPago, TipoPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { leerJson } from '../../utils/json.ts';
import { type LineaBorrada, leerLineasBorradas } from '../pedidos/borrados/pedidosBorrados.ts';
import type { Filtros, Rango } from './piezas.ts';

/** What a voided order and a cancelled invoice both tell. */
export interface Anulacion {
  fecha: string;
  /** The order's; an invoice may have outlived it. */
  numero: number | null;
  tipo: TipoPedido | null;
  mesa: string | null;
  cliente: string;
  total: number;
  /** 1 when the order was paid in full. */
  cobrado: number;
  factura: string;
  motivo: string;
}

interface FilaAnulada extends Anulacion {
  creado: string | null;
  metodo_pago: MetodoPago | null;
}

export interface PedidoAnulado extends FilaAnulada {
  items: LineaBorrada[];
  /** Ids of the own invoices that it had. */
  propias: number[];
}

interface LineaDeFactura {
  producto: string;
  cantidad: number;
  precio_unitario: number;
  total: number;
}

export interface FacturaAnulada extends Anulacion, Pick<FilaFactura, 'id' | 'forma_pago' | 'devolucion'> {
  facturaTipo: FilaFactura['tipo'];
  items: LineaDeFactura[];
}

/** Oldest first. One that the recycle bin brought back is no void. */
export function cargarAnulados(db: Base, r: Rango, { tipo }: Filtros = {}): PedidoAnulado[] {
  const borrados = db.sql.all<FilaAnulada & { items_json: string; propias: string | null }>`
    SELECT anulado_at AS fecha, coalesce(numero_dia, pedido_id) AS numero, pedido_creado_en AS creado, tipo,
      mesa_numero AS mesa, coalesce(nullif(cliente_nombre, ''), cliente_telefono, '') AS cliente, total,
      estado_pago IS 'pagado' AS cobrado, metodo_pago, coalesce(factura, '') AS factura, motivo, items_json,
      datos_json -> '$.facturas_propias' AS propias
    FROM pedidos_anulados WHERE restaurado_en IS NULL AND anulado_at >= ${r.inicio} AND anulado_at < ${r.fin}
    ORDER BY anulado_at, id`;
  const cancelados = db.sql.all<FilaAnulada & { id: number; propias: string }>`
    SELECT p.id, p.updated_at AS fecha, coalesce(p.numero_dia, p.id) AS numero, p.created_at AS creado, p.tipo,
      p.mesa_numero AS mesa, coalesce(nullif(c.nombre, ''), c.telefono, '') AS cliente, p.total,
      p.estado_pago = 'pagado' AS cobrado, p.metodo_pago, '' AS factura, 'Cancelado' AS motivo,
      (SELECT json_group_array(id) FROM fact_facturas WHERE pedido_id = p.id) AS propias
    FROM pedidos p LEFT JOIN clientes c ON c.id = p.cliente_id
    WHERE p.estado = 'cancelado' AND p.updated_at >= ${r.inicio} AND p.updated_at < ${r.fin}
    ORDER BY p.updated_at, p.id`;
  const lineas = Map.groupBy(
    db.sql.all<LineaBorrada & { pedido_id: number }>`
      SELECT i.pedido_id, p.nombre AS producto, i.cantidad, i.precio_unitario, i.notas, i.precio_original
      FROM items_pedido i JOIN productos p ON p.id = i.producto_id
      WHERE i.pedido_id IN (SELECT value FROM json_each(${lista(cancelados.map(({ id }) => id))})) ORDER BY i.id`,
    ({ pedido_id }) => pedido_id,
  );
  return porFecha([
    ...borrados.map(({ items_json, ...pedido }) => ({ ...pedido, items: leerLineasBorradas(items_json) })),
    ...cancelados.map(({ id, ...pedido }) => ({ ...pedido, items: lineas.get(id) ?? [] })),
  ])
    .filter((pedido) => !tipo || pedido.tipo === tipo)
    .map((pedido) => ({ ...pedido, propias: leerJson<number[]>(pedido.propias) ?? [] }));
}

/** Oldest first, each with what it was worth before. */
export function cargarFacturasAnuladas(db: Base, r: Rango, { tipo }: Filtros = {}): FacturaAnulada[] {
  const facturas = db.sql.all<Omit<FacturaAnulada, 'items'>>`
    SELECT f.id, f.anulada_at AS fecha, f.numero_texto AS factura, f.tipo AS facturaTipo,
      coalesce(p.numero_dia, f.pedido_id) AS numero, p.tipo, p.mesa_numero AS mesa,
      coalesce(f.cliente_nombre, '') AS cliente, coalesce(f.total_original, 0) AS total,
      p.estado_pago IS 'pagado' AS cobrado, f.forma_pago, coalesce(f.motivo, '') AS motivo, f.devolucion
    FROM fact_facturas f LEFT JOIN pedidos p ON p.id = f.pedido_id
    WHERE f.estado = 'anulada' AND f.anulada_at >= ${r.inicio} AND f.anulada_at < ${r.fin}
    ORDER BY f.anulada_at, f.id`.filter((factura) => !tipo || factura.tipo === tipo);
  const lineas = Map.groupBy(
    db.sql.all<LineaDeFactura & { factura_id: number }>`
      SELECT factura_id, descripcion AS producto, cantidad, precio_unitario, total FROM fact_lineas
      WHERE factura_id IN (SELECT value FROM json_each(${lista(facturas.map(({ id }) => id))})) ORDER BY orden, id`,
    ({ factura_id }) => factura_id,
  );
  return facturas.map((factura) => ({ ...factura, items: lineas.get(factura.id) ?? [] }));
}

/** Those of the same instant keep the order that they came in. */
export const porFecha = <A extends Anulacion>(anulaciones: A[]): A[] =>
  anulaciones.toSorted((a, b) => Number(a.fecha > b.fecha) - Number(a.fecha < b.fecha));
