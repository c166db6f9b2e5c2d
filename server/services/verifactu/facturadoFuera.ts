import type { Base } from '../../db/sqlite.ts';

/** The order has a record for the tax agency, or the provider has taken it. */
export const facturadoFuera = (db: Base, pedidoId: number): boolean =>
  db.sql.get`SELECT 1 FROM facturas WHERE pedido_id = ${pedidoId} AND estado = 'enviado'
    UNION ALL SELECT 1 FROM verifactu_registros WHERE pedido_id = ${pedidoId}` !== undefined;
