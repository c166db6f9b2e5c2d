import type { Base } from '../../db/sqlite.ts';

/** The family of that name; when there is none, a new one behind all the others. */
export function asegurarFamilia(db: Base, nombre: string): { id: number; creada: boolean } {
  const familia = db.sql.get<{ id: number }>`SELECT id FROM categorias
    WHERE nombre = ${nombre} AND eliminado = 0 ORDER BY id`;
  if (familia) return { id: familia.id, creada: false };
  // The system's own families stand at 999, behind every other.
  const { lastInsertRowid } = db.sql.run`INSERT INTO categorias (nombre, orden)
    SELECT ${nombre}, COALESCE(MAX(orden), 0) + 1 FROM categorias WHERE orden < 999`;
  return { id: lastInsertRowid, creada: true };
}
