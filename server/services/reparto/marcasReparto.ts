// The queue of orders that the delivery web has still to see. The triggers fill it while the feed is active.
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { textoUtc } from '../../utils/fechas.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import { ESTADOS_DE_CALLE } from './cuerpoPedido.ts';

const HORA_MS = 60 * 60 * 1000;
const DIA_MS = 24 * HORA_MS;

const EN_MADRID = new Intl.DateTimeFormat('es-ES', {
  timeZone: 'Europe/Madrid',
  hour: 'numeric',
  hourCycle: 'h23',
});

export const estaActivo = (db: Base): boolean => getConfig(db, 'reparto_sync_activa') === 'si';

/** The feed follows the enrolment, and begins with the orders of the last 24 hours. Tells whether it is on. */
export function sincronizarActivacion(db: Base, ahora: number): boolean {
  const enAlta = masterConfigurado(db);
  if (enAlta === estaActivo(db)) return enAlta;
  transaccion(db, () => {
    setConfig(db, 'reparto_sync_activa', enAlta ? 'si' : 'no');
    if (!enAlta) db.sql.run`DELETE FROM reparto_marcas`;
    else if (getConfig(db, 'reparto_backfill') !== 'si') marcarDesde(db, textoUtc(new Date(ahora - DIA_MS)));
    setConfig(db, 'reparto_backfill', enAlta ? 'si' : '');
  });
  return enAlta;
}

/** Marks the orders since that instant which the delivery web should have, and counts them, marked before or not. */
export function marcarDesde(db: Base, desde: string): number {
  const ids = db.sql.all<{
    id: number;
  }>`SELECT id FROM pedidos p WHERE created_at >= ${desde} AND tipo = 'delivery'
    AND (+estado IN (SELECT value FROM json_each(${lista(ESTADOS_DE_CALLE)}))
      OR EXISTS (SELECT 1 FROM pagos_master WHERE pedido_id = p.id))`.map(({ id }) => id);
  marcar(db, ids);
  return ids.length;
}

/** Those that were on their way to the delivery web: a deleted one is in no other list. */
export const marcarDudosos = (db: Base): unknown =>
  db.sql.run`INSERT OR IGNORE INTO reparto_marcas (pedido_id)
    SELECT pedido_id FROM reparto_master WHERE en_duda IS NOT NULL`;

/** An order that is marked already keeps its place. */
export function marcar(db: Base, pedidosIds: readonly number[]): void {
  db.sql
    .run`INSERT OR IGNORE INTO reparto_marcas (pedido_id) SELECT value FROM json_each(${lista(pedidosIds)})`;
}

/** The last time that it was 06:00 in Madrid, whatever this PC's zone: the delivery web's day begins there. */
export function inicioJornadaUtc(ahora: number): string {
  let hora = Math.floor(ahora / HORA_MS) * HORA_MS;
  while (Number(EN_MADRID.format(hora)) !== 6) hora -= HORA_MS;
  return textoUtc(new Date(hora));
}
