// The settings screen of the channels: which families and products each one may sell.
import { CATEGORIAS_DE_SISTEMA, PRODUCTOS_DE_SISTEMA } from '../../../comun/filasDeSistema.ts';
import {
  CANALES,
  type Canal,
  type FamiliaDeCumpleanos,
  type FlagsDeCanal,
  type MatrizCanales,
} from '../../../comun/tipos/canales.ts';
import type { Familia } from '../../../comun/tipos/familia.ts';
import type { Producto } from '../../../comun/tipos/producto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { esRegistro } from '../../utils/json.ts';
import { asegurarFamilia } from './asegurarFamilia.ts';

/**
 * Handed to asegurarFamilia, whose answer carries `creada` besides the id.
 */
const NOMBRE_CATEGORIA_CUMPLEANOS = 'Cumpleaños';

/**
 * Products keep their web flag in `visible_web`, while every other channel follows the `canal_`
 * pattern. Families have no such exception: theirs is `canal_web`, so a column name built for one
 * table can't be reused for the other.
 */
type ColumnaDeProducto = 'visible_web' | `canal_${Exclude<Canal, 'web'>}`;

export const columnaDeProducto = (canal: Canal): ColumnaDeProducto =>
  canal === 'web' ? 'visible_web' : `canal_${canal}`;

export function matrizCanales(db: Base): MatrizCanales {
  const familias = db.sql.all<Familia>`SELECT * FROM categorias WHERE eliminado = 0
    AND nombre NOT IN (SELECT value FROM json_each(${lista(CATEGORIAS_DE_SISTEMA)})) ORDER BY orden, id`;
  const productos = db.sql.all<Producto>`SELECT * FROM productos WHERE eliminado = 0
    AND nombre NOT IN (SELECT value FROM json_each(${lista(PRODUCTOS_DE_SISTEMA)})) ORDER BY orden, id`;
  // Grouped once in memory, in place of a query for each family. A product whose `categoria_id` is
  // not among the listed families, for instance because its family was deleted, drops out of the
  // matrix.
  const porFamilia = Map.groupBy(productos, ({ categoria_id }) => categoria_id);
  return {
    canales: CANALES,
    categorias: familias.map((familia) => ({
      id: familia.id,
      nombre: familia.nombre,
      canales: flags((canal) => familia[`canal_${canal}`]),
      productos: (porFamilia.get(familia.id) ?? []).map((producto) => ({
        id: producto.id,
        nombre: producto.nombre,
        canales: flags((canal) => producto[columnaDeProducto(canal)]),
      })),
    })),
  };
}

/**
 * Strictly 1 counts as open; 0 or null in the column reads as closed.
 */
const flags = (valor: (canal: Canal) => number): FlagsDeCanal =>
  Object.fromEntries(CANALES.map((canal) => [canal, valor(canal) === 1])) as FlagsDeCanal;

/** Changes only the flags that it is given. */
export function guardarCanales(
  db: Base,
  cuerpo: { categorias?: unknown; productos?: unknown },
): MatrizCanales {
  // Both lists are read before the transaction opens, so a malformed one ends in a 400 with
  // nothing written.
  const familias = leerEntradas(cuerpo.categorias, 'categorias');
  const productos = leerEntradas(cuerpo.productos, 'productos');
  return transaccion(db, () => {
    // The column changes with the channel, so each one takes its own UPDATE per table. Looping
    // over CANALES also means that a key in `canales` naming no known channel is ignored.
    for (const canal of CANALES) {
      escribirFlag(db, 'categorias', `canal_${canal}`, canal, familias);
      escribirFlag(db, 'productos', columnaDeProducto(canal), canal, productos);
    }
    // Read inside the same transaction, so the answer shows the flags just written.
    return matrizCanales(db);
  });
}

interface Entrada {
  id: number;
  canales: Record<string, unknown>;
}

/**
 * A missing or null list counts as empty, which lets a caller send only families or only products.
 * An id that is no number becomes NaN, which JSON writes as null, and so it matches no row.
 */
function leerEntradas(valor: unknown, campo: string): Entrada[] {
  const entradas = valor ?? [];
  if (!Array.isArray(entradas) || !entradas.every((e) => esRegistro(e) && esRegistro(e.canales)))
    throw fallo(`${campo} debe ser una lista de { id, canales }`, 400);
  return entradas.map((entrada) => ({ id: Number(entrada.id), canales: entrada.canales }));
}

/**
 * Table and column go into the SQL text because names can't be bound as parameters; callers must
 * pass only names fixed in code, as guardarCanales does. Ids and values travel in the bound JSON.
 */
function escribirFlag(db: Base, tabla: string, columna: string, canal: Canal, entradas: Entrada[]): void {
  // An own key is what tells "close it" from "not mentioned": { id: 7, canales: { barra: false } }
  // gives [7, 0] for barra and nothing for the other channels.
  const cambios = entradas
    .filter(({ canales }) => Object.hasOwn(canales, canal))
    .map(({ id, canales }) => [id, canales[canal] ? 1 : 0]);
  // Without changes no row gets a new `updated_at`.
  if (!cambios.length) return;
  db.prepare(
    `UPDATE ${tabla} SET ${columna} = cambio.valor, updated_at = datetime('now')
    FROM (SELECT value ->> 0 AS id, value ->> 1 AS valor FROM json_each(?)) cambio
    WHERE ${tabla}.id = cambio.id AND eliminado = 0`,
  ).run(JSON.stringify(cambios));
}

/** A family that only the bar sells from; pressing the button again closes whatever was opened since. */
export function crearCategoriaCumpleanos(db: Base): FamiliaDeCumpleanos {
  return transaccion(db, () => {
    const { id, creada } = asegurarFamilia(db, NOMBRE_CATEGORIA_CUMPLEANOS);
    db.sql.run`UPDATE categorias SET canal_barra = 1, canal_kiosco = 0, canal_web = 0, canal_telefono = 0,
      canal_domicilio = 0, updated_at = datetime('now') WHERE id = ${id}`;
    // The spread adds `canales` and `categorias`, so `id` and `creada` still speak of the birthday
    // family.
    return { id, creada, ...matrizCanales(db) };
  });
}
