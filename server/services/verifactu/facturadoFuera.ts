import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';

export const SIN_CONFIRMAR =
  'La factura de este pedido está sin confirmar: comprueba si la tiene el proveedor de facturación y, si no, envíala otra vez desde el pedido';

/** The provider may have the order's invoice, and nobody has looked for it there yet. */
export const facturaEnDuda = (db: Base, pedidoId: number): boolean =>
  db.sql.get`SELECT en_duda FROM facturas WHERE pedido_id = ${pedidoId} ORDER BY id DESC LIMIT 1`?.en_duda ===
  1;

/** The order has a record for the tax agency, or the provider has taken it. */
export const facturadoFuera = (db: Base, pedidoId: number): boolean =>
  db.sql.get`SELECT 1 FROM facturas WHERE pedido_id = ${pedidoId} AND estado = 'enviado'
    UNION ALL SELECT 1 FROM verifactu_registros WHERE pedido_id = ${pedidoId}` !== undefined;

/** For what would leave that invoice wrong, or make a second one. */
export function exigirSinFacturaFuera(
  db: Base,
  pedidoId: number,
  facturado = 'El pedido ya está facturado en la AEAT o en el proveedor de facturación',
): void {
  if (facturadoFuera(db, pedidoId)) throw fallo(facturado, 409);
  if (facturaEnDuda(db, pedidoId)) throw fallo(SIN_CONFIRMAR, 409);
}
