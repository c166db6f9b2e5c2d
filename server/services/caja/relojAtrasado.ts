// The clock may stand before the end of a till's last close-out: it was set back, or it ran ahead when the till was
// closed. No period holds that time any more, so what the till takes meanwhile is marked with that close-out, and
// belongs to the period that follows it.
import type { RelojAtrasado } from '../../../comun/tipos/caja.ts';
import type { Base } from '../../db/sqlite.ts';

/** For the column `tras_cierre` of money taken now: null while the clock is right. */
export const trasCierre = (db: Base, caja: string): number | null =>
  db.sql.get<{ id: number }>`SELECT id FROM cierres_caja
    WHERE id = (SELECT max(id) FROM cierres_caja WHERE caja = ${caja}) AND hasta >= datetime('now')`?.id ??
  null;

/** Null unless what was saved last lies more than an hour ahead. Each of the three is the end of an index. */
export function comprobarReloj(db: Base): RelojAtrasado | null {
  const { reloj, ultimo, atrasado } = db.sql.get`SELECT datetime('now') AS reloj, ultimo,
    ultimo > datetime('now', '+1 hour') AS atrasado
    FROM (SELECT max(
      coalesce((SELECT max(created_at) FROM pedidos), ''),
      coalesce((SELECT max(emitida_at) FROM fact_facturas), ''),
      coalesce((SELECT max(hasta) FROM cierres_caja), '')
    ) AS ultimo)` as RelojAtrasado & { atrasado: number };
  return atrasado ? { reloj, ultimo } : null;
}
