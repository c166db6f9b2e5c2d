// The sales of a period, each line with its share of what the order was charged.

import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import { PRINCIPAL } from '../../../comun/tipos/equipo.ts';
import type { TipoPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { ivaLocal } from '../config/datosLocal.ts';
import { type PeriodoDeCaja, pedidosContadosDelPeriodo } from './periodosCaja.ts';

/** Of one till, or of them all. */
export type PeriodoDeVentas = PeriodoDeCaja | { caja?: undefined; desde: string; hasta: string };

export interface Venta {
  id: number;
  numero_dia: number | null;
  tipo: TipoPedido;
  mesa_numero: string | null;
  total: number;
  created_at: string;
  /** Where it was settled. */
  caja: string;
  lineas: LineaVendida[];
}

interface LineaVendida {
  nombre: string;
  familia: string;
  cantidad: number;
  importe: number;
  /** Percent. */
  iva: number;
}

interface FilaVendida {
  pedido_id: number;
  cantidad: number;
  precio_unitario: number;
  nombre: string | null;
  familia: string | null;
  iva: number | null;
}

type FilaVenta = Omit<Venta, 'caja' | 'lineas'>;

/** Orders that became fully paid after `desde` and up to `hasta`, in any till or in one. */
export function ventasEntre(db: Base, periodo: PeriodoDeVentas): Venta[] {
  const { caja, desde, hasta } = periodo;
  const ids = (periodo.caja ? pedidosContadosDelPeriodo(db, periodo) : pagadosEntre(db, desde, hasta)).map(
    ({ id }) => id,
  );
  const ultimaCaja = cajasDondeSeSaldaron(db, ids);
  const lineas = Map.groupBy(leerLineas(db, ids), ({ pedido_id }) => pedido_id);
  const ivaPorDefecto = ivaLocal(db);
  return db.sql.all<FilaVenta>`SELECT id, numero_dia, tipo, mesa_numero, total, created_at
    FROM pedidos WHERE id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY id`
    .map((pedido) => ({
      ...pedido,
      caja: ultimaCaja.get(pedido.id) ?? PRINCIPAL,
      lineas: repartir(pedido.total, lineas.get(pedido.id) ?? [], ivaPorDefecto),
    }))
    .filter((venta) => !caja || venta.caja === caja);
}

const pagadosEntre = (db: Base, desde: string, hasta: string): { id: number }[] =>
  db.sql.all<{ id: number }>`SELECT id FROM pedidos WHERE estado_pago = 'pagado' AND estado <> 'cancelado'
    AND coalesce(pagado_at, updated_at) > ${desde} AND coalesce(pagado_at, updated_at) <= ${hasta}`;

/** Of a split bill, the till of its last part. */
const cajasDondeSeSaldaron = (db: Base, ids: number[]): Map<number, string> =>
  new Map(
    db.sql.all<{ pedido_id: number; caja: string }>`SELECT pedido_id, caja FROM cobrado
      WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY cuando, cobro_id`.map(
      ({ pedido_id, caja }) => [pedido_id, caja],
    ),
  );

const leerLineas = (db: Base, ids: number[]): FilaVendida[] =>
  db.sql.all<FilaVendida>`SELECT i.pedido_id, i.cantidad, i.precio_unitario,
      coalesce(i.venta_nombre, p.nombre) AS nombre, coalesce(i.venta_familia, c.nombre) AS familia,
      coalesce(i.venta_iva, p.iva_porcentaje) AS iva
    FROM items_pedido i LEFT JOIN productos p ON p.id = i.producto_id
      LEFT JOIN categorias c ON c.id = p.categoria_id
    WHERE i.pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY i.id`;

const SIN_FAMILIA = 'Sin familia';

/** The lines always add up to the order's total, whatever their prices say; the last one takes the remainder. */
function repartir(total: number, filas: FilaVendida[], ivaPorDefecto: number): LineaVendida[] {
  const valorDe = (fila: FilaVendida): number => fila.precio_unitario * fila.cantidad;
  const suma = filas.reduce((acumulado, fila) => acumulado + valorDe(fila), 0);
  let queda = suma > 0 ? total : 0;
  const lineas = filas.map((fila, indice): LineaVendida => {
    const parte = suma > 0 ? Math.round((valorDe(fila) * total) / suma) : 0;
    const importe = indice === filas.length - 1 ? queda : parte;
    queda -= importe;
    return { ...nombrar(fila), cantidad: fila.cantidad, importe, iva: fila.iva ?? ivaPorDefecto };
  });
  if (total && suma <= 0) {
    lineas.push({
      nombre: 'Sin desglose',
      familia: SIN_FAMILIA,
      cantidad: 1,
      importe: total,
      iva: ivaPorDefecto,
    });
  }
  return lineas;
}

const nombrar = ({ nombre, familia }: FilaVendida): { nombre: string; familia: string } =>
  nombre === PRODUCTO_TELEFONO
    ? { nombre: 'Pedido telefónico', familia: 'Teléfono' }
    : {
        nombre: nombre || 'Producto borrado',
        familia: (familia ?? '').replace(/\s*\(no tocar\)\s*$/i, '').trim() || SIN_FAMILIA,
      };
