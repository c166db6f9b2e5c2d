// The account of an order: what has been paid of it in parts, and what is still due.
import { eurosTexto } from '../../../comun/dinero.ts';
import type { CobroPedido, CuentaDePedido, EstadoPago, LineaCobrada } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { numeroDe, sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerJson } from '../../utils/json.ts';
import type { Importes } from './importesCobrados.ts';

export interface PedidoConCuenta {
  id: number;
  total: number;
  estado_pago: EstadoPago;
}

interface EstadoDePago {
  estado_pago: EstadoPago;
  total: number;
  pendiente: number;
}

export const estadoCuenta = (db: Base, pedido: PedidoConCuenta): CuentaDePedido & { total: number } => ({
  total: pedido.total,
  ...cuentaDe(pedido, listarCobros(db, pedido.id), leerDevuelto(db, [pedido.id])),
});

/** For a kiosk that asks again and again while its customer pays: no lines, no full order. */
export function estadoDePago(db: Base, pedidoId: number): EstadoDePago | null {
  const pedido = db.sql
    .get<PedidoConCuenta>`SELECT id, total, estado_pago FROM pedidos WHERE id = ${pedidoId}`;
  if (!pedido) return null;
  const { total, pendiente } = estadoCuenta(db, pedido);
  return { estado_pago: pedido.estado_pago, total, pendiente };
}

/** The account of each order of a list, with as many queries as that of one. */
export function adjuntarCobrado<P extends PedidoConCuenta>(db: Base, pedidos: P[]): (P & CuentaDePedido)[] {
  const ids = pedidos.map(({ id }) => id);
  const deCada = Map.groupBy(leerCobros(db, ids), ({ pedido_id }) => pedido_id);
  const devuelto = leerDevuelto(db, ids);
  return pedidos.map((pedido) =>
    Object.assign(pedido, cuentaDe(pedido, deCada.get(pedido.id) ?? [], devuelto)),
  );
}

const listarCobros = (db: Base, pedidoId: number): CobroPedido[] => leerCobros(db, [pedidoId]);

export const tieneCobros = (db: Base, pedidoId: number): boolean =>
  db.sql.get`SELECT 1 FROM cobros_pedido WHERE pedido_id = ${pedidoId} LIMIT 1` !== undefined;

/** Refuses an amount on show that is no longer what is due; whoever sends none is charged what there is. */
export function exigirPendienteVisto(db: Base, pedido: PedidoConCuenta, visto: unknown): void {
  if (sinValor(visto) || pedido.estado_pago === 'pagado') return;
  const { pendiente } = estadoCuenta(db, pedido);
  if (numeroDe(visto) === pendiente) return;
  throw fallo(
    `No se ha cobrado nada: la cuenta ha cambiado. Ahora quedan por cobrar ${eurosTexto(pendiente)}.`,
    409,
  );
}

/** What was ordered cannot shrink while somebody has already paid a part of it. */
export function exigirSinCobros(db: Base, pedidoId: number, accion = 'quitar o cambiar lo pedido'): void {
  if (!tieneCobros(db, pedidoId)) return;
  throw fallo(
    `Esta cuenta ya tiene cobros parciales: no se puede ${accion}. Deshaz antes los cobros si te equivocaste.`,
    409,
  );
}

function cuentaDe(
  pedido: PedidoConCuenta,
  cobros: CobroPedido[],
  devoluciones: ReadonlyMap<number, Importes>,
): CuentaDePedido {
  const suma = cobros.reduce((total, { importe }) => total + importe, 0);
  const pagado = pedido.estado_pago === 'pagado';
  const devuelto = devoluciones.get(pedido.id);
  const unidades_pagadas: Record<number, number> = {};
  for (const { item_id, unidades } of cobros.flatMap(({ lineas }) => lineas ?? [])) {
    unidades_pagadas[item_id] = (unidades_pagadas[item_id] ?? 0) + unidades;
  }
  return {
    cobros,
    cobrado: pagado && !cobros.length ? pedido.total : suma,
    pendiente: pagado ? 0 : Math.max(0, pedido.total - suma),
    unidades_pagadas,
    devuelto: devuelto ? devuelto.efectivo + devuelto.tarjeta : 0,
  };
}

const leerCobros = (db: Base, pedidoIds: number[]): CobroPedido[] =>
  db.sql.all<Omit<CobroPedido, 'lineas'>>`SELECT * FROM cobros_pedido
    WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidoIds)})) ORDER BY id`.map((cobro) => ({
    ...cobro,
    lineas: leerJson<LineaCobrada[]>(cobro.detalle_json),
  }));

/**
 * What customers have got back for cancelled invoices, by order. Cash is what its movements say: they shrink with the
 * sale. What a card terminal gave back counts for money that came by card: no till knows of it.
 */
export const leerDevuelto = (db: Base, pedidoIds: readonly number[]): Map<number, Importes> =>
  new Map(
    db.sql.all<Importes & { id: number }>`SELECT pedido_id AS id,
        coalesce(sum((SELECT sum(iif(tipo = 'entrada', -importe, importe)) FROM salidas_caja
          WHERE factura_id = f.id)), 0) AS efectivo,
        coalesce(sum(total_original) FILTER (WHERE devolucion = 'registrada' AND metodo_pago = 'tarjeta'), 0) AS tarjeta
      FROM fact_facturas f JOIN pedidos p ON p.id = f.pedido_id
      WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidoIds)})) AND devolucion IS NOT NULL
      GROUP BY pedido_id`.map(({ id, ...devuelto }) => [id, devuelto]),
  );
