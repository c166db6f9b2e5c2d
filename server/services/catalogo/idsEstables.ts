// Text ids that never change their meaning, for everything outside that must find the same item again.
import { clave, colapsar } from '../../../comun/nombres.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';

export const idProducto = (id: number): string => `p${id}`;
export const idFamilia = (id: number): string => `f${id}`;
export const idIngrediente = (id: number): string => `i${id}`;
export const idEmpleado = (id: number): string => `u${id}`;
/** Steps and options are named by their uid: their row ids change at every save. */
export const idGrupo = (uid: number): string => `g${uid}`;
export const idOpcion = (uid: number): string => `o${uid}`;

/** The number in such an id; null for a text that is none of that prefix. */
export function idSinPrefijo(texto: unknown, prefijo: string): number | null {
  const id = typeof texto === 'string' ? texto.trim() : '';
  return id.startsWith(prefijo) && /^\d{1,12}$/.test(id.slice(prefijo.length))
    ? Number(id.slice(prefijo.length))
    : null;
}

/** The id of the ingredient that a text names, created on first sight; null for a blank text. */
export function ingredienteId(db: Base, texto: unknown): number | null {
  const buscada = clave(texto);
  if (!buscada) return null;
  const fila = db.sql.get<{ id: number }>`SELECT id FROM ingredientes WHERE clave = ${buscada}`;
  if (fila) return fila.id;
  return db.sql.run`INSERT INTO ingredientes (clave, nombre) VALUES (${buscada}, ${colapsar(texto)})`
    .lastInsertRowid;
}

/** Name key to ingredient id, creating the ingredients that are new. */
export function ingredienteIds(db: Base, textos: readonly unknown[]): Map<string, number> {
  const ids = new Map<string, number>();
  for (const texto of textos) {
    const nombre = clave(texto);
    if (ids.has(nombre)) continue;
    const id = ingredienteId(db, texto);
    if (id !== null) ids.set(nombre, id);
  }
  return ids;
}

/** Renames the ingredient in every product that lists it. Never merges two: false when the name is taken. */
export function renombrarIngrediente(db: Base, id: number, nombreNuevo: unknown): boolean {
  const nombre = colapsar(nombreNuevo);
  const nueva = clave(nombre);
  const actual = db.sql.get<{ clave: string }>`SELECT clave FROM ingredientes WHERE id = ${id}`;
  if (!actual || !nueva) return false;
  if (nueva === actual.clave) {
    db.sql.run`UPDATE ingredientes SET nombre = ${nombre} WHERE id = ${id} AND nombre <> ${nombre}`;
    return true;
  }
  if (db.sql.get`SELECT 1 FROM ingredientes WHERE clave = ${nueva}`) return false;
  return transaccion(db, () => {
    db.sql.run`UPDATE ingredientes SET clave = ${nueva}, nombre = ${nombre} WHERE id = ${id}`;
    const escritos = db.sql.all<{ texto: string }>`SELECT DISTINCT texto FROM producto_ingredientes`
      .map(({ texto }) => texto)
      .filter((texto) => clave(texto) === actual.clave);
    db.sql.run`UPDATE producto_ingredientes SET texto = ${nombre}
      WHERE texto IN (SELECT value FROM json_each(${lista(escritos)}))`;
    return true;
  });
}

/** For a menu file of this same installation: an ingredient that it gives another name keeps its id. */
export function vincularIngredientes(
  db: Base,
  textos: readonly string[],
  ids: readonly (string | null | undefined)[],
): void {
  textos.forEach((texto, i) => {
    const id = idSinPrefijo(ids[i], 'i');
    if (id) {
      const fila = db.sql.get<{ clave: string }>`SELECT clave FROM ingredientes WHERE id = ${id}`;
      if (fila && fila.clave !== clave(texto)) renombrarIngrediente(db, id, texto);
    }
  });
}
