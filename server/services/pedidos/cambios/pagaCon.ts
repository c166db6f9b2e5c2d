/*
 * Stores the amount in cash that a delivery customer says they will pay with. It is checked
 * against what the order still owes before anything is written, so a refused amount throws and
 * leaves the stored one as it was.
 */
import { centimosDeTexto, eurosTexto } from '../../../../comun/dinero.ts';
import type { FilaPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { sinValor } from '../../../utils/entradas.ts';
import { fallo } from '../../../utils/fallo.ts';
import { estadoCuenta } from '../../caja/cuentaPedido.ts';
import { exigirPedido } from './cambiarPedido.ts';

const MAX_PAGA_CON_CENTIMOS = 1_000_000;
const PAGA_CON_SOLO_A_DOMICILIO = '«El cliente paga con…» solo se puede indicar en un pedido a domicilio';

/** Cents stored, or null when cleared: what the driver works the change out from. */
export function guardarPagaCon(db: Base, pedidoId: number, euros: unknown): number | null {
  const pedido = exigirPedido(db, pedidoId);
  // Clearing skips the checks below, so it also goes through on an order that is already paid.
  const centimos = sinValor(euros) ? null : comprobarPagaCon(db, pedido, euros);
  if (centimos !== pedido.paga_con) {
    db.sql
      .run`UPDATE pedidos SET paga_con = ${centimos}, updated_at = datetime('now') WHERE id = ${pedidoId}`;
  }
  return centimos;
}

function comprobarPagaCon(db: Base, pedido: FilaPedido, euros: unknown): number {
  if (pedido.tipo !== 'delivery') throw fallo(PAGA_CON_SOLO_A_DOMICILIO, 400);
  if (pedido.estado_pago === 'pagado') throw fallo('El pedido ya está pagado', 409);
  const centimos = centimosDeTexto(String(euros), { min: 1, max: MAX_PAGA_CON_CENTIMOS });
  if (centimos === null) throw fallo('Indica con cuánto paga el cliente (en euros)', 400);
  const { pendiente } = estadoCuenta(db, pedido);
  // The floor is what is still pending, not the order's total: with 1250 cents pending, 1250
  // passes and 1249 is refused.
  if (centimos < pendiente) {
    throw fallo(`El cliente tiene que pagar con al menos ${eurosTexto(pendiente)}`, 400);
  }
  return centimos;
}
