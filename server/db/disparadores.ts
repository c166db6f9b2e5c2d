import type { Base } from './sqlite.ts';

/**
 * Makes the trigger `nombre`; `definicion` is what follows its name (AFTER … END). One that already stands
 * as defined costs no write. A trigger of another table must never name `pedidos`: SQLite then refuses to
 * rebuild that table.
 */
export function asegurarDisparador(db: Base, nombre: string, definicion: string): void {
  const sql = `CREATE TRIGGER ${nombre} ${definicion}`;
  const actual = db.sql.get<{ sql: string }>`
    SELECT sql FROM sqlite_schema WHERE type = 'trigger' AND name = ${nombre}`;
  if (actual?.sql !== sql) db.exec(`DROP TRIGGER IF EXISTS ${nombre}; ${sql}`);
}
