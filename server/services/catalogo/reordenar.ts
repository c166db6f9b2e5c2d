import { type Base, lista } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';

/** Each row takes its place in the list of ids; those left out keep theirs. */
export function reordenar(db: Base, tabla: 'categorias' | 'productos' | 'insumos', ids: unknown): void {
  if (!Array.isArray(ids)) throw fallo('orden debe ser un array de ids', 400);
  db.prepare(
    `UPDATE ${tabla} SET orden = puesto, updated_at = datetime('now')
    FROM (SELECT value AS elegido, max(key) AS puesto FROM json_each(?) GROUP BY value) WHERE id = elegido`,
  ).run(lista(ids.map(Number)));
}
