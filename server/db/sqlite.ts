// The only file that knows the SQLite module.
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import { alConfirmar } from './claveDePeticion.ts';

export type Valor = SQLInputValue;
type Plantilla = TemplateStringsArray;

/** Tagged templates: values are always bound, and the prepared statement is kept and reused. */
export interface Sql {
  get<F = Record<string, unknown>>(texto: Plantilla, ...valores: Valor[]): F | undefined;
  all<F = Record<string, unknown>>(texto: Plantilla, ...valores: Valor[]): F[];
  run(texto: Plantilla, ...valores: Valor[]): { changes: number; lastInsertRowid: number };
}

export interface Base {
  sql: Sql;
  /** For SQL whose table or column names the code itself chooses; never for outside text. */
  prepare(texto: string): StatementSync;
  exec(texto: string): void;
  close(): void;
  readonly isOpen: boolean;
  readonly isTransaction: boolean;
  /** Path of the base file, or an empty text for a base in memory. */
  ruta: string;
  /** True only when this opening created the base. */
  esNueva: boolean;
  /** The module's own handle, for the online backup. */
  conexion: DatabaseSync;
}

export function abrirArchivo(ruta: string): Base {
  const conexion = new DatabaseSync(ruta);
  return {
    sql: conexion.createTagStore(2000) as unknown as Sql,
    prepare: (texto) => conexion.prepare(texto),
    exec: (texto) => conexion.exec(texto),
    close: () => conexion.close(),
    get isOpen() {
      return conexion.isOpen;
    },
    get isTransaction() {
      return conexion.isTransaction;
    },
    ruta: ruta === ':memory:' ? '' : ruta,
    esNueva: false,
    conexion,
  };
}

let puntos = 0;

/**
 * Runs `trabajo` all or nothing; nested calls become savepoints. The outermost transaction of a request
 * with a request key also records that key, so that a retry after a crash never does the work twice:
 * `trabajo` should return what the route answers, or the id of the order it answers with.
 */
export function transaccion<T>(db: Base, trabajo: () => T): T {
  const anidada = db.isTransaction;
  const punto = `p${++puntos}`;
  db.exec(anidada ? `SAVEPOINT ${punto}` : 'BEGIN IMMEDIATE');
  try {
    const resultado = trabajo();
    if (resultado instanceof Promise) throw new Error('Una transacción no puede esperar');
    // A full disk undoes everything so far, also when the work caught that failure and went on.
    if (!db.isTransaction)
      throw new Error('La base de datos ha deshecho el guardado: ¿queda sitio en el disco?');
    if (!anidada) alConfirmar(db, resultado);
    db.exec(anidada ? `RELEASE ${punto}` : 'COMMIT');
    return resultado;
  } catch (error) {
    if (db.isTransaction) {
      if (anidada) db.exec(`ROLLBACK TO ${punto}; RELEASE ${punto}`);
      else db.exec('ROLLBACK');
    }
    throw error;
  }
}

/** A list as one bound value: `WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`. */
export const lista = (valores: readonly (number | string)[]): string => JSON.stringify(valores);

const CODIGOS_DE_RESTRICCION = new Set([275, 787, 1299, 1555, 1811, 2067]);

/** True for a failed CHECK, NOT NULL, UNIQUE, primary key or foreign key. */
export const esFalloDeRestriccion = (error: unknown): boolean =>
  CODIGOS_DE_RESTRICCION.has((error as { errcode?: number } | null)?.errcode ?? 0);

const MOTIVOS: Readonly<Record<number, string>> = {
  8: 'no deja escribir',
  10: 'está en un disco que falla',
  11: 'está dañada',
  13: 'no tiene sitio en el disco',
  14: 'no se puede abrir',
  26: 'está dañada',
};

/** What the user can read about a file that cannot be used: «la base de datos …». Undefined for other failures. */
export const motivoDeFallo = (error: unknown): string | undefined =>
  MOTIVOS[((error as { errcode?: number } | null)?.errcode ?? 0) & 0xff];
