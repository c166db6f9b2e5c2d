// A settled bill with an invoice may be opened again. The mark makes its next settlement look at the invoice;
// without one nobody compares them, so an invoice edited by hand stays as it is.
import type { Base } from '../../db/sqlite.ts';

export function marcarReabierta(db: Base, pedidoId: number): void {
  db.sql.run`INSERT OR IGNORE INTO fact_reabiertas (pedido_id)
    SELECT pedido_id FROM fact_facturas WHERE pedido_id = ${pedidoId} AND estado = 'emitida'`;
}

/** Takes the mark away; true when there was one. */
export const quitarMarca = (db: Base, pedidoId: number): boolean =>
  db.sql.run`DELETE FROM fact_reabiertas WHERE pedido_id = ${pedidoId}`.changes > 0;
