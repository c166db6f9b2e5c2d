// Opens the principal's base and brings it to the current schema.
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { leerColumnas } from './migraciones/columnas.ts';
import { migrar } from './migraciones/migrar.ts';
import { abrirArchivo, type Base, motivoDeFallo, transaccion } from './sqlite.ts';
import { ponerVistas } from './vistas.ts';

const leer = (archivo: string): string => readFileSync(join(import.meta.dirname, archivo), 'utf8');

/** `alCrear` adds what a base has from its first moment: only the opening that creates the base runs it. */
export function openDatabase(ruta: string, alCrear?: (db: Base) => void): Base {
  if (ruta !== ':memory:') mkdirSync(join(dirname(ruta), 'uploads'), { recursive: true });
  let db: Base | undefined;
  try {
    db = abrirArchivo(ruta);
    ponerAlDia(db, alCrear);
    ponerVistas(db);
    return db;
  } catch (error) {
    db?.close();
    const motivo = motivoDeFallo(error);
    throw motivo ? new Error(`la base de datos ${motivo} (${ruta}).`, { cause: error }) : error;
  }
}

function ponerAlDia(db: Base, alCrear?: (db: Base) => void): void {
  db.exec('PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON');
  const esquema = leer('schema.sql');
  const anteriores = leerColumnas(db);
  db.esNueva = !anteriores.has('configuracion');
  const trabajo = () => {
    transaccion(db, () => db.exec(esquema));
    migrar(db, esquema, leer('indices.sql'), anteriores);
    if (db.esNueva) alCrear?.(db);
  };
  // A power cut leaves a whole new base or none. An old one may need its orders table made anew, which has to
  // switch the foreign keys off outside of any transaction.
  if (anteriores.size) trabajo();
  else transaccion(db, trabajo);
}
