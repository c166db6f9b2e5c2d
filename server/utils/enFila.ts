// Attempts at the same thing, one after another: each decides when its turn comes whether there is still
// something to do.
import type { Base } from '../db/sqlite.ts';

const filas = new WeakMap<Base, Map<string, Promise<unknown>>>();

/** Starts at once when nobody is before it; a failed attempt does not stop the next one. */
export function enFila<T>(db: Base, clave: string, trabajo: () => Promise<T>): Promise<T> {
  const fila = filas.getOrInsertComputed(db, () => new Map());
  const anterior = fila.get(clave);
  const turno = anterior ? anterior.then(trabajo, trabajo) : trabajo();
  fila.set(clave, turno);
  const salir = () => {
    if (fila.get(clave) === turno) fila.delete(clave);
  };
  turno.then(salir, salir);
  return turno;
}

/** Somebody has begun it, or waits for his turn. */
export const hayFila = (db: Base, clave: string): boolean => filas.get(db)?.has(clave) === true;
