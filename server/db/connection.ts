// Opens the principal's base and brings it to the current schema.
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { leerColumnas } from './migraciones/columnas.ts';
import { migrar } from './migraciones/migrar.ts';
import { abrirArchivo, type Base, transaccion } from './sqlite.ts';

const leer = (archivo: string): string => readFileSync(join(import.meta.dirname, archivo), 'utf8');

export function openDatabase(ruta: string): Base {
  if (ruta !== ':memory:') mkdirSync(join(dirname(ruta), 'uploads'), { recursive: true });
  const db = abrirArchivo(ruta);
  try {
    db.exec('PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON');
    const esquema = leer('schema.sql');
    const anteriores = leerColumnas(db);
    transaccion(db, () => db.exec(esquema));
    migrar(db, esquema, leer('indices.sql'), anteriores);
    db.esNueva = !anteriores.has('configuracion');
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}
