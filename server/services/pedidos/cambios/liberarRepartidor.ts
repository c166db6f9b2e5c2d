// A driver is out exactly while one of his orders is. Whoever takes an order off the street says so here.
import { type Base, lista } from '../../../db/sqlite.ts';
import { enSegundoPlano } from '../../../utils/segundoPlano.ts';

const notificadores = new WeakMap<Base, (repartidorId: number) => void>();

/**
 * It may run inside its caller's transaction: the screens are told afterwards, also when he stays out, since what he
 * carries has changed.
 */
export function sincronizarRepartidor(db: Base, repartidorId: number): void {
  const enLaCalle = db.sql.get`SELECT 1 FROM pedidos
    WHERE repartidor_id = ${repartidorId} AND estado = 'en_reparto' LIMIT 1`;
  // An order that comes back from the recycle bin on the street takes its driver out again.
  const [antes, ahora] = enLaCalle ? ['disponible', 'en_reparto'] : ['en_reparto', 'disponible'];
  db.sql.run`UPDATE repartidores SET estado_turno = ${ahora}, updated_at = datetime('now')
    WHERE id = ${repartidorId} AND estado_turno = ${antes}`;
  enSegundoPlano('repartidores', () => notificadores.get(db)?.(repartidorId));
}

/**
 * An order has come back, and may leave again with somebody else or be picked up: the cash that its driver collected
 * stays his to hand in, and what is still to pay is his no more.
 */
export function apuntarVuelta(db: Base, pedidoId: number): void {
  const suyo = db.sql.get<{ quien: number }>`SELECT r.id AS quien
    FROM pedidos p JOIN repartidores r ON r.id = p.repartidor_id AND p.hora_salida >= r.turno_inicio
    WHERE p.id = ${pedidoId} AND p.cierre_turno_id IS NULL`;
  const quien = suyo?.quien ?? null;
  db.sql.run`UPDATE cobros_pedido SET antes_de_salir = 1, en_mano_de = ${quien}
    WHERE pedido_id = ${pedidoId} AND metodo = 'efectivo' AND NOT antes_de_salir`;
  db.sql.run`UPDATE pedidos SET pagado_antes_de_salir = 1, en_mano_de = ${quien}
    WHERE id = ${pedidoId} AND estado_pago = 'pagado' AND metodo_pago = 'efectivo' AND NOT pagado_antes_de_salir
      AND NOT EXISTS (SELECT 1 FROM cobros_pedido WHERE pedido_id = pedidos.id)`;
  // Also when it is paid: that payment may be undone, and made again at a till.
  db.sql.run`UPDATE pedidos SET hora_salida = NULL WHERE id = ${pedidoId}`;
}

/**
 * Orders leave the premises, with a driver or over the counter. What a till already holds is none of his; what he has
 * confirmed himself is, though it came in earlier. Of the parts in cash, only his own have a source.
 */
export function apuntarEfectivoEnCaja(db: Base, pedidosIds: readonly number[]): void {
  const ids = lista(pedidosIds);
  db.sql.run`UPDATE pedidos SET pagado_antes_de_salir = estado_pago = 'pagado'
      AND (pagado_antes_de_salir OR cobro_repartidor_cobro_id IS NULL)
      AND NOT EXISTS (SELECT 1 FROM cobros_pedido WHERE pedido_id = pedidos.id)
    WHERE id IN (SELECT value FROM json_each(${ids}))`;
  db.sql.run`UPDATE cobros_pedido SET antes_de_salir = antes_de_salir OR fuente IS NULL
    WHERE pedido_id IN (SELECT value FROM json_each(${ids}))`;
}

/** The safety net for any path that leaves a driver out with nothing on the street. */
export function liberarRepartidoresOciosos(db: Base): void {
  const ociosos = db.sql.all<{ id: number }>`SELECT id FROM repartidores r WHERE estado_turno = 'en_reparto'
    AND NOT EXISTS (SELECT 1 FROM pedidos WHERE repartidor_id = r.id AND estado = 'en_reparto')`;
  for (const { id } of ociosos) sincronizarRepartidor(db, id);
}

export function fijarNotificadorDeRepartidores(db: Base, avisar: (repartidorId: number) => void): void {
  notificadores.set(db, avisar);
}
