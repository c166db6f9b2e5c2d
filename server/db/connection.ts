// Opens the principal's base and brings it to the current schema.
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { migrar } from './migraciones/migrar.ts';
import { abrirArchivo, type Base } from './sqlite.ts';

const ESQUEMA = join(import.meta.dirname, 'schema.sql');

export function openDatabase(ruta: string): Base {
  if (ruta !== ':memory:') mkdirSync(join(dirname(ruta), 'uploads'), { recursive: true });
  const db = abrirArchivo(ruta);
  try {
    db.exec('PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON');
    const esquema = existsSync(ESQUEMA) ? readFileSync(ESQUEMA, 'utf8') : '';
    const esNueva = !db.sql.get`SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = 'configuracion'`;
    db.exec(esquema);
    migrar(db, esquema);
    db.esNueva = esNueva;
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}
