// Makes the indexes of indices.sql, anew where an older version defined one of them otherwise.
import type { Base } from '../sqlite.ts';

export function asegurarIndices(db: Base, indices: string): void {
  const filas = db.sql.all<{ name: string; sql: string }>`
    SELECT name, sql FROM sqlite_schema WHERE type = 'index' AND sql IS NOT NULL`;
  const actuales = new Map(filas.map(({ name, sql }) => [name, sql]));
  for (const [definicion, nombre = ''] of indices.matchAll(
    /^CREATE (?:UNIQUE )?INDEX IF NOT EXISTS (\w+)[^;]+/gm,
  )) {
    const actual = actuales.get(nombre);
    if (actual === definicion.replace('IF NOT EXISTS ', '')) continue;
    if (actual) db.exec(`DROP INDEX ${nombre}`);
    db.exec(definicion);
  }
}
