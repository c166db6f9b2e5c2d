// Delivery runs: an order is given a driver, leaves with him and ends delivered.
import type { FilaPedido, MetodoPago } from '../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../comun/tipos/reparto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { numeroDe, sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { nowUtc } from '../../utils/fechas.ts';
import { tieneCobros } from '../caja/cuentaPedido.ts';
import { cobrarPendiente } from '../caja/registrarCobro.ts';
import { aplicarCobro } from '../caja/reglaPago.ts';
import { exigirPrincipal } from '../equipos/enlaceMaster.ts';
import { apuntarAlReparto } from '../impresion/momentosImpresion.ts';
import { exigirPedido } from '../pedidos/cambios/cambiarPedido.ts';
import { apuntarEfectivoEnCaja } from '../pedidos/cambios/liberarRepartidor.ts';
import { obtener, pedidosPendientesDe } from './repartidoresService.ts';

/** What the screens have to be told. */
export interface Cambios {
  pedidosIds: number[];
  repartidoresIds: (number | null)[];
}

/** Without a driver it unassigns. One who is out can be given orders: they wait for his next departure. */
export function asignar(db: Base, pedidoId: number, repartidorId: unknown): Cambios {
  const { tipo, estado, repartidor_id: anterior } = exigirPedido(db, pedidoId);
  if (tipo !== 'delivery') throw fallo('Solo se puede asignar repartidor a pedidos a domicilio.', 400);
  if (!ESTADOS_PRE_SALIDA.includes(estado)) {
    throw fallo('Este pedido ya ha salido o está cerrado: no se puede cambiar su repartidor.', 409);
  }
  const nuevo = sinValor(repartidorId) ? null : exigirEnTurno(db, numeroDe(repartidorId));
  db.sql.run`UPDATE pedidos SET repartidor_id = ${nuevo}, estado_actualizado_en = datetime('now'),
    updated_at = datetime('now') WHERE id = ${pedidoId}`;
  return { pedidosIds: [pedidoId], repartidoresIds: [anterior, nuevo] };
}

/** Every order assigned to him leaves, however far the kitchen has got with it. */
export function salirARepartir(db: Base, repartidorId: number): Cambios {
  const { estado_turno } = obtener(db, repartidorId);
  if (estado_turno === 'fuera_turno') throw fallo('Ponlo en turno antes de salir a repartir.', 409);
  if (estado_turno === 'en_reparto') throw fallo('Ya está en reparto.', 409);
  const pedidosIds = pedidosPendientesDe(db, repartidorId);
  if (!pedidosIds.length) throw fallo('No tiene pedidos asignados.', 409);
  sacar(db, repartidorId, pedidosIds);
  return { pedidosIds, repartidoresIds: [repartidorId] };
}

/** One order leaves by itself, with the driver given or else with its own, who may be out already. */
export function sacarPedidoAReparto(
  db: Base,
  pedidoId: number,
  repartidorId?: unknown,
): Cambios & { con: number } {
  const { tipo, estado, repartidor_id: anterior } = exigirPedido(db, pedidoId);
  if (tipo !== 'delivery') throw fallo('Solo los pedidos a domicilio pueden salir a reparto.', 400);
  if (!ESTADOS_PRE_SALIDA.includes(estado)) throw fallo('Este pedido ya ha salido o está cerrado.', 409);
  const elegido = sinValor(repartidorId) ? anterior : numeroDe(repartidorId);
  if (!elegido) throw fallo('Elige quién lo reparte.', 409, 'SIN_REPARTIDOR');
  const con = exigirEnTurno(db, elegido);
  sacar(db, con, [pedidoId]);
  return { con, pedidosIds: [pedidoId], repartidoresIds: [con, anterior] };
}

function exigirEnTurno(db: Base, repartidorId: number): number {
  const { id, nombre, activo, estado_turno } = obtener(db, repartidorId);
  if (!activo || estado_turno === 'fuera_turno') throw fallo(`${nombre} no está en turno.`, 409);
  return id;
}

function sacar(db: Base, repartidorId: number, pedidosIds: readonly number[]): void {
  const ahora = nowUtc();
  transaccion(db, () => {
    db.sql
      .run`UPDATE pedidos SET repartidor_id = ${repartidorId}, estado = 'en_reparto', hora_salida = ${ahora},
        cierre_turno_id = iif(estado_pago = 'pagado', cierre_turno_id, NULL), estado_actualizado_en = ${ahora},
        updated_at = ${ahora}
      WHERE id IN (SELECT value FROM json_each(${lista(pedidosIds)}))`;
    apuntarEfectivoEnCaja(db, pedidosIds);
    db.sql
      .run`UPDATE repartidores SET estado_turno = 'en_reparto', updated_at = ${ahora} WHERE id = ${repartidorId}`;
    for (const id of pedidosIds) apuntarAlReparto(db, id);
  });
}

/** He is back with everything delivered and paid. `facturar` holds the orders that were charged just now. */
export function haVuelto(
  db: Base,
  repartidorId: number,
): Cambios & { facturar: { id: number; metodo_pago: MetodoPago }[] } {
  if (obtener(db, repartidorId).estado_turno !== 'en_reparto') throw fallo('No está en reparto.', 409);
  const ahora = nowUtc();
  return transaccion(db, () => {
    const pedidos = db.sql.all<Pick<FilaPedido, 'id' | 'estado_pago'>>`SELECT id, estado_pago FROM pedidos
      WHERE repartidor_id = ${repartidorId} AND estado = 'en_reparto' ORDER BY id`;
    const facturar = pedidos
      .filter(({ estado_pago }) => estado_pago !== 'pagado')
      .map(({ id }) => ({ id, metodo_pago: cobrarAlVolver(db, id) }));
    db.sql
      .run`UPDATE pedidos SET estado = 'entregado', hora_vuelta = ${ahora}, estado_actualizado_en = ${ahora},
      updated_at = ${ahora} WHERE repartidor_id = ${repartidorId} AND estado = 'en_reparto'`;
    db.sql
      .run`UPDATE repartidores SET estado_turno = 'disponible', updated_at = ${ahora} WHERE id = ${repartidorId}`;
    return { pedidosIds: pedidos.map(({ id }) => id), repartidoresIds: [repartidorId], facturar };
  });
}

/** What he brings is cash, whatever was paid by card before; of an order paid in part, only the rest. */
function cobrarAlVolver(db: Base, pedidoId: number): MetodoPago {
  exigirPrincipal(db);
  if (tieneCobros(db, pedidoId)) cobrarPendiente(db, pedidoId, 'efectivo');
  else aplicarCobro(db, pedidoId, { redsysConfirmado: false });
  return exigirPedido(db, pedidoId).metodo_pago ?? 'efectivo';
}
