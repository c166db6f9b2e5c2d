// SQLite cannot change a CHECK: a table whose list of allowed values has grown is made anew.
import type { Base } from '../sqlite.ts';

/** Whether the stored definition of the table lacks `marca`, a value that only the current one allows. */
export function leFalta(db: Base, tabla: string, marca: string): boolean {
  const actual = db.sql.get<{ sql: string }>`
    SELECT sql FROM sqlite_schema WHERE type = 'table' AND name = ${tabla}`;
  return !!actual && !actual.sql.includes(marca);
}

/**
 * Makes the table again with its definition in the schema text, keeping every row. Its indexes and triggers
 * go with the old table. Where others refer to it, foreign keys must be off.
 */
export function rehacerTabla(db: Base, esquema: string, tabla: string): void {
  const cabeza = `CREATE TABLE IF NOT EXISTS ${tabla} (`;
  const inicio = esquema.indexOf(cabeza);
  const definicion = inicio < 0 ? null : /^[\s\S]*?^\);/m.exec(esquema.slice(inicio))?.[0];
  if (!definicion) throw new Error(`No se encuentra la definición de "${tabla}" en schema.sql`);
  db.exec(definicion.replace(cabeza, `CREATE TABLE ${tabla}_nueva (`));

  const viejas = db.sql.all<{ name: string }>`SELECT name FROM pragma_table_info(${tabla})`;
  const nuevas = db.sql.all<{ name: string; notnull: number; dflt_value: string | null }>`
    SELECT name, "notnull", dflt_value FROM pragma_table_info(${`${tabla}_nueva`})`;
  const nombres = viejas.map(({ name }) => name);
  const valores = nombres.map((nombre) => {
    if (nombre === 'estado_actualizado_en') return `coalesce(${nombre}, created_at, datetime('now'))`;
    const nueva = nuevas.find(({ name }) => name === nombre);
    return nueva?.notnull && nueva.dflt_value !== null ? `coalesce(${nombre}, ${nueva.dflt_value})` : nombre;
  });
  // The counter of ids goes with the old table: without it, the id of a deleted last row would be used again.
  const contador = db.sql.get<{ seq: number }>`SELECT seq FROM sqlite_sequence WHERE name = ${tabla}`;
  db.exec(`INSERT INTO ${tabla}_nueva (${nombres.join(', ')}) SELECT ${valores.join(', ')} FROM ${tabla};
    DROP TABLE ${tabla};
    ALTER TABLE ${tabla}_nueva RENAME TO ${tabla}`);
  if (contador) {
    db.sql.run`DELETE FROM sqlite_sequence WHERE name = ${tabla}`;
    db.sql.run`INSERT INTO sqlite_sequence (name, seq) VALUES (${tabla}, ${contador.seq})`;
  }
}
