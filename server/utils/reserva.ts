// What counts at once although a full disk has no room for it: who is in, and how often a PIN was wrong.
import { type Base, motivoDeFallo } from '../db/sqlite.ts';

/** Each value is kept in memory, under its key, until it can be written or the program ends. */
export function crearReserva<Valor>() {
  const deCadaBase = new WeakMap<Base, Map<string, Valor>>();
  const de = (db: Base): Map<string, Valor> => deCadaBase.getOrInsertComputed(db, () => new Map());
  return {
    de,
    guardar(db: Base, clave: string, valor: Valor, escribir: () => unknown): void {
      try {
        escribir();
        de(db).delete(clave);
      } catch (error) {
        if (!motivoDeFallo(error)) throw error;
        de(db).set(clave, valor);
      }
    },
  };
}
