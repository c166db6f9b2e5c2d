// Nobody chooses how an order paid in one go was paid: by card when the gateway confirmed it, else in cash.
import type { EstadoPago, MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { origenDeCobro } from '../equipos/equiposService.ts';
import { equipoActual, usuarioIdActual } from '../personal/usuarioContexto.ts';
import { trasCierre } from './relojAtrasado.ts';

interface CobroAplicado {
  metodo_pago: MetodoPago;
  /** True when an unpaid order became paid now: only then is it invoiced. */
  nuevo: boolean;
}

export const resolverMetodoPago = (redsysConfirmado: boolean): MetodoPago =>
  redsysConfirmado ? 'tarjeta' : 'efectivo';

export const pagoRedsysConfirmado = (db: Base, pedidoId: number): boolean =>
  db.sql.get`SELECT 1 FROM pagos WHERE pedido_id = ${pedidoId} AND estado = 'autorizado' LIMIT 1` !==
  undefined;

/** A payment by card is never turned into cash; an order already paid keeps its instant, device and till. */
export function aplicarCobro(
  db: Base,
  pedidoId: number,
  { redsysConfirmado }: { redsysConfirmado: boolean },
): CobroAplicado {
  const pedido = db.sql.get<{ estado_pago: EstadoPago; metodo_pago: MetodoPago | null }>`
    SELECT estado_pago, metodo_pago FROM pedidos WHERE id = ${pedidoId}`;
  if (!pedido) throw fallo('pedido no encontrado', 404);
  const nuevo = pedido.estado_pago !== 'pagado';
  if (!nuevo && !redsysConfirmado) return { metodo_pago: pedido.metodo_pago ?? 'efectivo', nuevo };

  const metodo_pago = resolverMetodoPago(redsysConfirmado);
  if (redsysConfirmado) {
    const { equipo, caja } = origenDeCobro(db, { origen: 'redsys' });
    db.sql.run`UPDATE pedidos SET estado_pago = 'pagado', metodo_pago = ${metodo_pago},
        pagado_at = coalesce(pagado_at, datetime('now')), cobrado_equipo = coalesce(cobrado_equipo, ${equipo}),
        cobrado_caja = coalesce(cobrado_caja, ${caja}), updated_at = datetime('now'),
        tras_cierre = iif(estado_pago = 'pagado', tras_cierre, ${trasCierre(db, caja)})
      WHERE id = ${pedidoId}`;
  } else {
    const { equipo, caja } = origenDeCobro(db, { equipo: equipoActual() });
    db.sql.run`UPDATE pedidos SET estado_pago = 'pagado', metodo_pago = ${metodo_pago},
        pagado_at = datetime('now'), cobrado_usuario_id = coalesce(${usuarioIdActual()}, cobrado_usuario_id),
        cobrado_equipo = ${equipo}, cobrado_caja = ${caja}, updated_at = datetime('now'),
        tras_cierre = ${trasCierre(db, caja)}
      WHERE id = ${pedidoId}`;
  }
  return { metodo_pago, nuevo };
}
