// The only file that knows the SQLite module.
import { backup, DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import { alConfirmar } from './claveDePeticion.ts';

export type Valor = SQLInputValue;
type Plantilla = TemplateStringsArray;

/** Tagged templates: values are always bound, and the prepared statement is kept and reused. */
interface Sql {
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
}

/** A second connection may find the log locked for a moment, while it is being folded into the base. */
const ESPERA_DE_LECTURA_MS = 5000;

export function abrirArchivo(ruta: string, { soloLectura = false } = {}): Base {
  const conexion = new DatabaseSync(
    ruta,
    soloLectura ? { readOnly: true, timeout: ESPERA_DE_LECTURA_MS } : {},
  );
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
  };
}

/**
 * Writes one consistent state of the base to a file while the server goes on. It takes a connection of its own:
 * the last step holds its connection's lock while it flushes, which would stop every query.
 */
export async function instantanea(db: Pick<Base, 'ruta'>, destino: string): Promise<void> {
  const conexion = new DatabaseSync(db.ruta, { readOnly: true, timeout: ESPERA_DE_LECTURA_MS });
  try {
    await backup(conexion, destino, { rate: 2 ** 31 - 1 });
  } finally {
    conexion.close();
  }
}

let puntos = 0;

/**
 * Runs `trabajo` all or nothing; nested calls become savepoints. The outermost transaction of a request
 * with a request key also records that key, so that a retry after a crash never does the work twice:
 * `trabajo` should return the body that the route answers.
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

/** For a save whose route answers `{ ok: true }`, and that needs the work's own result for its events. */
export function guardarSinMas<T>(db: Base, trabajo: () => T): T {
  let resultado!: T;
  transaccion(db, () => {
    resultado = trabajo();
    return { ok: true };
  });
  return resultado;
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
