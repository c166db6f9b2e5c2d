// Families of the menu, with what they charge for extras.
import { type CartaDeCanal, COLUMNAS_CARTA } from '../../../comun/cartas.ts';
import type { Familia, FamiliaCompleta } from '../../../comun/tipos/familia.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { bandera, type Cuerpo, ordenValido } from './camposDeProducto.ts';
import { condicionFamiliaSql } from './canalesService.ts';
import { eliminarCategoria } from './eliminacionService.ts';
import {
  type ExtrasDeUnaFamilia,
  extrasDeFamilias,
  guardarExtrasDeFamilia,
  guardarTablaExtras,
  normalizarExtrasDeFamilia,
  normalizarTablaExtras,
} from './extrasDeFamilia.ts';
import { reordenar } from './reordenar.ts';

/** Without a channel, every family that is not eliminated: the system's and the inactive ones too. */
export function listarFamilias(db: Base, canal: string | null = null): FamiliaCompleta[] {
  // The channel condition is a piece of SQL and not a value, so it is spliced into the text
  // instead of being bound.
  const consulta = db.prepare(`SELECT * FROM categorias
    WHERE eliminado = 0 AND ${condicionFamiliaSql(canal)} ORDER BY orden, id`);
  return conExtras(db, consulta.all() as unknown as Familia[]);
}

/** A new family is active and offered in every channel. */
export function crearFamilia(db: Base, cuerpo: Cuerpo): FamiliaCompleta {
  const nombre = nombreValido(cuerpo.nombre);
  const orden = ordenValido(cuerpo.orden ?? 0);
  // All checks come before the transaction, so a refused body creates no family.
  comprobarExtras(cuerpo);
  return transaccion(db, () => {
    const { lastInsertRowid } = db.sql
      .run`INSERT INTO categorias (nombre, orden) VALUES (${nombre}, ${orden})`;
    return guardarExtras(db, lastInsertRowid, cuerpo);
  });
}

export function actualizarFamilia(db: Base, id: number, cuerpo: Cuerpo): FamiliaCompleta {
  // Finds eliminated families as well, so they can still be edited; activo is then held at 0
  // below.
  const actual = leerFamilia(db, id);
  if (!actual) throw fallo('no encontrada', 404);
  // Only undefined keeps the stored flag. A null is passed to bandera, whereas for nombre, orden
  // and activo null also means unchanged.
  const canal = (columna: keyof Familia): number =>
    cuerpo[columna] === undefined ? Number(actual[columna]) : bandera(cuerpo[columna]);
  // An empty name is not null, so it does not fall back to the current one and is refused.
  const nombre = nombreValido(cuerpo.nombre ?? actual.nombre);
  const orden = ordenValido(cuerpo.orden ?? actual.orden);
  // An eliminated family is offered nowhere, whatever is written on it.
  const activo = actual.eliminado ? 0 : bandera(cuerpo.activo ?? actual.activo);
  comprobarExtras(cuerpo);
  return transaccion(db, () => {
    db.sql.run`UPDATE categorias SET nombre = ${nombre}, orden = ${orden}, activo = ${activo},
      canal_barra = ${canal('canal_barra')}, canal_kiosco = ${canal('canal_kiosco')},
      canal_web = ${canal('canal_web')}, canal_telefono = ${canal('canal_telefono')},
      canal_domicilio = ${canal('canal_domicilio')}, updated_at = datetime('now')
      WHERE id = ${actual.id}`;
    return guardarExtras(db, actual.id, cuerpo);
  });
}

/**
 * A product shows in a menu only when its family is in it too. Of a family that comes back to it, only those
 * products are on sale there: the others may still have the flag with which they left.
 */
export function ponerFamiliaEnCarta(
  db: Base,
  familiaId: number,
  carta: CartaDeCanal,
  productoIds: readonly number[],
): void {
  // Column names cannot be bound as parameters, so they come from this fixed table and are written
  // into the SQL.
  const { fam, prod } = COLUMNAS_CARTA[carta];
  // Thanks to the test for 0, changes is 1 only when the family was really out of this menu, and 0
  // when it was already in or does not exist.
  const { changes: vuelve } = db
    .prepare(`UPDATE categorias SET ${fam} = 1, updated_at = datetime('now') WHERE id = ? AND ${fam} = 0`)
    .run(familiaId);
  if (!vuelve) return;
  // Only switches flags off. With products 1, 2 and 3 flagged and productoIds [2], 1 and 3 leave
  // the menu and 2 stays; a listed product whose flag is 0 is not switched on here.
  db.prepare(
    `UPDATE productos SET ${prod} = 0, updated_at = datetime('now') WHERE categoria_id = ? AND ${prod} = 1
      AND id NOT IN (SELECT value FROM json_each(?))`,
  ).run(familiaId, lista(productoIds));
}

/**
 * Gives back the plain rows, without their extras, read in the same transaction as the new order.
 */
export function reordenarFamilias(db: Base, orden: unknown): Familia[] {
  return transaccion(db, () => {
    reordenar(db, 'categorias', orden);
    return db.sql.all<Familia>`SELECT * FROM categorias WHERE eliminado = 0 ORDER BY orden, id`;
  });
}

export function eliminarFamiliaVacia(db: Base, id: number): void {
  // Products that are only marked do not count here. If their rows still hold on to the family,
  // eliminarCategoria marks it instead of deleting it.
  if (db.sql.get`SELECT 1 FROM productos WHERE categoria_id = ${id} AND eliminado = 0 LIMIT 1`) {
    throw fallo('No se puede eliminar: la categoría tiene productos. Muévelos o elimínalos primero.', 409);
  }
  eliminarCategoria(db, id);
}

const leerFamilia = (db: Base, id: number): Familia | undefined =>
  db.sql.get<Familia>`SELECT * FROM categorias WHERE id = ${id}`;

function conExtras(db: Base, familias: readonly Familia[]): FamiliaCompleta[] {
  const extras = extrasDeFamilias(
    db,
    familias.map(({ id }) => id),
  );
  // The cast relies on the families having just been read from categorias: extrasDeFamilias makes
  // an entry for each id that has a row there.
  return familias.map((familia) => ({ ...familia, ...(extras.get(familia.id) as ExtrasDeUnaFamilia) }));
}

/** Refuses before anything is written. */
function comprobarExtras({ extras, extras_ingredientes }: Cuerpo): void {
  // The results are thrown away; only the exceptions matter here, and the save normalizes the
  // values again.
  normalizarExtrasDeFamilia(extras);
  normalizarTablaExtras(extras_ingredientes);
}

function guardarExtras(db: Base, id: number, { extras, extras_ingredientes }: Cuerpo): FamiliaCompleta {
  // A field left out keeps what is stored, while null clears it.
  if (extras !== undefined) guardarExtrasDeFamilia(db, id, extras);
  if (extras_ingredientes !== undefined) guardarTablaExtras(db, id, extras_ingredientes);
  // Read again after the writes, so that the answer carries the stored row and extras.
  return conExtras(db, [leerFamilia(db, id) as Familia])[0] as FamiliaCompleta;
}

function nombreValido(valor: unknown): string {
  // Trimmed only for the check; the name is returned as it was written, outer spaces included.
  if (typeof valor !== 'string' || !valor.trim()) throw fallo('nombre es obligatorio', 400);
  return valor;
}
