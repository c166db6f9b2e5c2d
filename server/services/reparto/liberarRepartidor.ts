// A driver is out exactly while one of his orders is. Whoever takes an order off the street says so here.
import type { Base } from '../../db/sqlite.ts';
import { enSegundoPlano } from '../../utils/segundoPlano.ts';

const notificadores = new WeakMap<Base, (repartidorId: number) => void>();

/** It may run inside its caller's transaction: the screens are told afterwards. */
export function sincronizarRepartidor(db: Base, repartidorId: number): void {
  const enLaCalle = db.sql.get`SELECT 1 FROM pedidos
    WHERE repartidor_id = ${repartidorId} AND estado = 'en_reparto' LIMIT 1`;
  // An order that comes back from the recycle bin on the street takes its driver out again.
  const [antes, ahora] = enLaCalle ? ['disponible', 'en_reparto'] : ['en_reparto', 'disponible'];
  const { changes } = db.sql.run`UPDATE repartidores SET estado_turno = ${ahora}, updated_at = datetime('now')
    WHERE id = ${repartidorId} AND estado_turno = ${antes}`;
  if (changes) enSegundoPlano('repartidores', () => notificadores.get(db)?.(repartidorId));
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
