// The floor staff that orders are taken by: only a name, no PIN and no session.
import { clave, colapsar } from '../../../comun/nombres.ts';
import { compararNombres } from '../../../comun/orden.ts';
import type { Camarero } from '../../../comun/tipos/camarero.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { numeroDe, sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { recortar } from '../../utils/recortar.ts';

const MAX_NOMBRE = 40;

/**
 * `activo` is 0 or 1 here, as SQLite stores it; `publico` turns it into a boolean.
 */
interface FilaCamarero {
  id: number;
  nombre: string;
  activo: number;
}

interface ConCamarero {
  camarero_id?: number | null;
  camarero_nombre?: string | null;
}

/** The waiter id to store in an order; null for none. */
export function camareroParaPedido(db: Base, valor: unknown): number | null {
  // No value is a valid answer, an order without a waiter. Anything else must be a positive whole
  // number that names a waiter who is still active: an unknown id ends in 404 inside
  // `obtenerCamarero`, a removed one in 409.
  if (sinValor(valor)) return null;
  const id = numeroDe(valor);
  if (!Number.isSafeInteger(id) || id <= 0) throw fallo('camarero_id no es válido', 400);
  if (!obtenerCamarero(db, id).activo) throw fallo('Ese camarero está dado de baja', 409);
  return id;
}

/** Sets `camarero_nombre` on the orders themselves, with one query for all; removed waiters keep their name. */
export function adjuntarCamareros<T extends ConCamarero | ConCamarero[]>(db: Base, pedidos: T): T {
  const todos: ConCamarero[] = Array.isArray(pedidos) ? pedidos : [pedidos];
  // Orders without a waiter become 0 and are filtered out, and repeated ids are merged: 3, null,
  // 3, 5 leaves 3 and 5.
  const ids = [...new Set(todos.map((pedido) => pedido.camarero_id ?? 0))].filter((id) => id);
  // The ids travel as one JSON parameter, so the statement stays the same however many there are.
  // Without ids there is no query.
  const filas = ids.length
    ? db.sql.all<FilaCamarero>`SELECT id, nombre FROM camareros
        WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`
    : [];
  const nombres = new Map(filas.map(({ id, nombre }) => [id, nombre]));
  for (const pedido of todos) pedido.camarero_nombre = nombres.get(pedido.camarero_id ?? 0) ?? null;
  return pedidos;
}

export function listarCamareros(db: Base, { incluirBajas = false } = {}): Camarero[] {
  // With `incluirBajas` the second condition is 1 and lets every row through. Sorting happens here
  // and not in SQL, to use the shared name order; equal names fall back to the id.
  return db.sql
    .all<FilaCamarero>`SELECT id, nombre, activo FROM camareros WHERE activo = 1 OR ${incluirBajas ? 1 : 0}`
    .sort((a, b) => compararNombres(a.nombre, b.nombre) || a.id - b.id)
    .map(publico);
}

export function crearCamarero(db: Base, nombre: unknown): Camarero {
  const limpio = exigirNombre(nombre);
  // The check and the insert share one transaction, so no other write can take the name between
  // them.
  return transaccion(db, () => {
    exigirNombreLibre(db, limpio);
    const { lastInsertRowid } = db.sql.run`INSERT INTO camareros (nombre) VALUES (${limpio})`;
    return publico(obtenerCamarero(db, lastInsertRowid));
  });
}

export function actualizarCamarero(db: Base, id: number, nombre: unknown): Camarero {
  return transaccion(db, () => {
    const { activo } = obtenerCamarero(db, id);
    const limpio = exigirNombre(nombre);
    // A removed waiter may be given a name in use, since names have to differ just among the
    // active ones. Passing the id keeps the waiter from clashing with their own row.
    if (activo) exigirNombreLibre(db, limpio, id);
    db.sql.run`UPDATE camareros SET nombre = ${limpio}, updated_at = datetime('now') WHERE id = ${id}`;
    return publico(obtenerCamarero(db, id));
  });
}

/** The row stays for the orders and clock-ins that name it; its personal code is free again. */
export function darDeBaja(db: Base, id: number): Camarero {
  return transaccion(db, () => {
    // Called for its 404, before anything is written.
    obtenerCamarero(db, id);
    db.sql
      .run`UPDATE camareros SET activo = 0, codigo_hash = NULL, updated_at = datetime('now') WHERE id = ${id}`;
    return publico(obtenerCamarero(db, id));
  });
}

/**
 * Also finds removed waiters, so callers that need an active one must check `activo` themselves.
 */
export function obtenerCamarero(db: Base, id: number): FilaCamarero {
  const fila = db.sql.get<FilaCamarero>`SELECT id, nombre, activo FROM camareros WHERE id = ${id}`;
  if (!fila) throw fallo('Ese camarero no existe', 404);
  return fila;
}

const publico = ({ id, nombre, activo }: FilaCamarero): Camarero => ({ id, nombre, activo: activo === 1 });

/**
 * Spaces are collapsed before the cut, so they do not use up the 40 characters, and emptiness is
 * checked last: a name of blanks is refused.
 */
function exigirNombre(valor: unknown): string {
  const nombre = recortar(colapsar(valor), MAX_NOMBRE);
  if (!nombre) throw fallo('El nombre es obligatorio', 400);
  return nombre;
}

/**
 * Names are compared by `clave` in code because SQL equality would tell «Ñoño» from «nono». The
 * default 0 leaves nobody out, as row ids start at 1.
 */
function exigirNombreLibre(db: Base, nombre: string, propio = 0): void {
  const otro = db.sql
    .all<FilaCamarero>`SELECT id, nombre, activo FROM camareros WHERE activo = 1 AND id <> ${propio}`.find(
    (camarero) => clave(camarero.nombre) === clave(nombre),
  );
  if (otro) throw fallo(`Ya hay un camarero que se llama «${otro.nombre}»`, 409);
}
