// What was collected for an order in each method, for tills and reports.
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';

export interface Importes {
  efectivo: number;
  tarjeta: number;
}

/** In every till, or in one. */
export function importesDePedidos(
  db: Base,
  pedidos: readonly { id: number }[],
  caja: string | null = null,
): Map<number, Importes> {
  const importes = new Map(pedidos.map(({ id }): [number, Importes] => [id, { efectivo: 0, tarjeta: 0 }]));
  const ids = lista([...importes.keys()]);
  const pagos = db.sql.all<{ pedido_id: number; importe: number; metodo: MetodoPago; caja: string }>`
    SELECT pedido_id, importe, metodo, caja FROM cobrado
    WHERE pedido_id IN (SELECT value FROM json_each(${ids}))`;
  for (const pago of pagos) {
    const suyos = importes.get(pago.pedido_id);
    if (suyos && (!caja || pago.caja === caja)) suyos[pago.metodo] += pago.importe;
  }
  return importes;
}
