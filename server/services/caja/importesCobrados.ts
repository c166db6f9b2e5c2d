// What was collected for an order in each method, for tills and reports.
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';

export interface Importes {
  efectivo: number;
  tarjeta: number;
}

interface PagoDePedido {
  pedido_id: number;
  importe: number;
  metodo: MetodoPago;
  caja: string;
  equipo: string;
}

export const pagosDePedidos = (db: Base, pedidos: readonly { id: number }[]): Map<number, PagoDePedido[]> =>
  Map.groupBy(
    db.sql.all<PagoDePedido>`SELECT pedido_id, importe, metodo, caja, equipo FROM cobrado
      WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidos.map(({ id }) => id))}))`,
    ({ pedido_id }) => pedido_id,
  );

/** It counts what every till took, or one alone. */
export function sumarPagos(pagos: readonly PagoDePedido[] = [], caja: string | null = null): Importes {
  const suma: Importes = { efectivo: 0, tarjeta: 0 };
  for (const pago of pagos) if (!caja || pago.caja === caja) suma[pago.metodo] += pago.importe;
  return suma;
}
