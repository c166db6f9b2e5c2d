// What a family charges for extras: its own list, and the price table of its products' ingredients.
import { MAX_EXTRAS_FAMILIA, MAX_PRECIOS_TABLA, MAX_SUPLEMENTO_CENTIMOS } from '../../../comun/extras.ts';
import { clave, limpiarIngrediente } from '../../../comun/nombres.ts';
import type { ExtraDeFamilia, PrecioDeIngrediente, TablaExtras } from '../../../comun/tipos/extras.ts';
import type { FamiliaCompleta } from '../../../comun/tipos/familia.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { esRegistro } from '../../utils/json.ts';

/**
 * What extrasDeFamilias gathers for one family; familiasService spreads it over the family's row.
 */
export type ExtrasDeUnaFamilia = Pick<FamiliaCompleta, 'extras' | 'extras_ingredientes'>;

/**
 * A function and not a constant, so that each caller gets its own precios array to fill. Null in
 * the first two fields means that no default price is set, which is not the same as a price of 0.
 */
export const tablaVacia = (): TablaExtras => ({ precio_defecto: null, precio_grande: null, precios: [] });

/** The empty table without an id, or for a family that does not exist. */
const leerTablaExtras = (db: Base, familiaId: number | null | undefined): TablaExtras =>
  (familiaId && extrasDeFamilias(db, [familiaId]).get(familiaId)?.extras_ingredientes) || tablaVacia();

/** By family, with the same few queries whatever their number. */
export function extrasDeFamilias(db: Base, familiaIds: readonly number[]): Map<number, ExtrasDeUnaFamilia> {
  // One text with all the ids, which json_each unpacks in the three queries below.
  const ids = lista(familiaIds);
  const familias = new Map<number, ExtrasDeUnaFamilia>();
  const defectos = db.sql.all<Omit<TablaExtras, 'precios'> & { id: number }>`
    SELECT id, extra_precio AS precio_defecto, extra_precio_grande AS precio_grande FROM categorias
    WHERE id IN (SELECT value FROM json_each(${ids}))`;
  // Only families with a row get an entry, so an unknown id is missing from the map, while a
  // family without extras has empty lists. Eliminated families are read too.
  for (const { id, ...tabla } of defectos)
    familias.set(id, { extras: [], extras_ingredientes: { ...tabla, precios: [] } });
  const extras = db.sql.all<ExtraDeFamilia & { categoria_id: number }>`
    SELECT categoria_id, texto, suplemento FROM categoria_extras
    WHERE categoria_id IN (SELECT value FROM json_each(${ids})) ORDER BY orden, id`;
  // Rows arrive sorted by orden, so pushing them keeps the saved order within each family.
  for (const { categoria_id, ...extra } of extras) familias.get(categoria_id)?.extras.push(extra);
  const precios = db.sql.all<PrecioDeIngrediente & { categoria_id: number }>`
    SELECT categoria_id, texto AS ingrediente, precio, precio_grande FROM categoria_extra_precios
    WHERE categoria_id IN (SELECT value FROM json_each(${ids})) ORDER BY orden, id`;
  for (const { categoria_id, ...precio } of precios)
    familias.get(categoria_id)?.extras_ingredientes.precios.push(precio);
  return familias;
}

export function normalizarExtrasDeFamilia(valor: unknown): ExtraDeFamilia[] {
  // Null and undefined both give an empty list, so a caller that wants to keep the stored extras
  // must not come this far with undefined.
  if (valor === undefined || valor === null) return [];
  if (!Array.isArray(valor)) throw fallo('extras debe ser una lista de { texto, suplemento }', 400);
  const extras = new Map<string, ExtraDeFamilia>();
  for (const entrada of valor as unknown[]) {
    // A bare text is taken as an entry without a suplemento of its own.
    const objeto = esRegistro(entrada) ? entrada : { texto: entrada };
    const texto = limpiarIngrediente(objeto.texto);
    // The first of two entries with the same key wins. The later one is skipped before its
    // suplemento is looked at, so a bad amount there is not refused.
    if (!texto || extras.has(clave(texto))) continue;
    const suplemento = sinValor(objeto.suplemento) ? 0 : Math.round(Number(objeto.suplemento));
    // Written as a negated comparison so that NaN fails too: "abc" becomes NaN, and NaN <= max is
    // false. Negative amounts within the limit pass, so an extra may lower the price.
    if (!(Math.abs(suplemento) <= MAX_SUPLEMENTO_CENTIMOS))
      throw fallo(`El suplemento de «${texto}» no es válido`, 400);
    extras.set(clave(texto), { texto, suplemento });
  }
  // Counted after blanks and repeats are dropped, so those do not use up the limit.
  if (extras.size > MAX_EXTRAS_FAMILIA)
    throw fallo(`Hay demasiados extras (máximo ${MAX_EXTRAS_FAMILIA})`, 400);
  return [...extras.values()];
}

export function guardarExtrasDeFamilia(db: Base, familiaId: number, valor: unknown): ExtraDeFamilia[] {
  // Runs before the transaction, so refused input leaves the stored list untouched.
  const extras = normalizarExtrasDeFamilia(valor);
  transaccion(db, () => {
    db.sql.run`DELETE FROM categoria_extras WHERE categoria_id = ${familiaId}`;
    // The position in the list becomes orden, counted from 0, and the read sorts by it.
    for (const [orden, { texto, suplemento }] of extras.entries())
      db.sql.run`INSERT INTO categoria_extras (categoria_id, texto, suplemento, orden)
        VALUES (${familiaId}, ${texto}, ${suplemento}, ${orden})`;
  });
  return extras;
}

function precioOpcional(valor: unknown, nombre: string): number | null {
  if (sinValor(valor)) return null;
  const precio = Math.round(Number(valor));
  // Unlike a suplemento, a price here cannot be negative: 120.4 is kept as 120, -5 is refused, and
  // NaN fails both comparisons.
  if (!(precio >= 0 && precio <= MAX_SUPLEMENTO_CENTIMOS)) throw fallo(`${nombre} no es válido`, 400);
  return precio;
}

/** Undefined in, undefined out: the stored table stays. Null is the empty table. */
export function normalizarTablaExtras(valor: unknown): TablaExtras | undefined {
  if (valor === undefined) return undefined;
  if (valor === null) return tablaVacia();
  if (!esRegistro(valor))
    throw fallo('extras_ingredientes debe ser un objeto { precio_defecto, precio_grande, precios }', 400);
  // An object without precios counts as one with no rows, so saving it empties the stored rows.
  const filas = valor.precios ?? [];
  if (!Array.isArray(filas))
    throw fallo('precios debe ser una lista de { ingrediente, precio, precio_grande }', 400);
  const precios = new Map<string, PrecioDeIngrediente>();
  for (const entrada of filas as unknown[]) {
    const fila = esRegistro(entrada) ? entrada : { ingrediente: entrada };
    const ingrediente = limpiarIngrediente(fila.ingrediente ?? fila.texto);
    if (!ingrediente || precios.has(clave(ingrediente))) continue;
    const precio = precioOpcional(fila.precio, `El precio de «${ingrediente}»`);
    // A row without a price is dropped without reserving its key, so a later row for the same
    // ingredient can still set one: of Queso without price and Queso at 150, the second stays. Its
    // precio_grande is not checked.
    if (precio === null) continue;
    const precio_grande = precioOpcional(fila.precio_grande, `El precio grande de «${ingrediente}»`);
    precios.set(clave(ingrediente), { ingrediente, precio, precio_grande });
  }
  if (precios.size > MAX_PRECIOS_TABLA)
    throw fallo(`Hay demasiados precios de extras (máximo ${MAX_PRECIOS_TABLA})`, 400);
  return {
    precio_defecto: precioOpcional(valor.precio_defecto, 'El precio por defecto'),
    precio_grande: precioOpcional(valor.precio_grande, 'El precio por defecto de los grandes'),
    precios: [...precios.values()],
  };
}

export function guardarTablaExtras(db: Base, familiaId: number, valor: unknown): TablaExtras {
  const tabla = normalizarTablaExtras(valor);
  // Only undefined gets here; null has become the empty table and goes on to clear what is stored.
  if (!tabla) return leerTablaExtras(db, familiaId);
  // The defaults live on the family's row and the prices in their own table; the transaction
  // changes both or neither.
  transaccion(db, () => {
    db.sql.run`UPDATE categorias SET extra_precio = ${tabla.precio_defecto},
      extra_precio_grande = ${tabla.precio_grande}, updated_at = datetime('now') WHERE id = ${familiaId}`;
    db.sql.run`DELETE FROM categoria_extra_precios WHERE categoria_id = ${familiaId}`;
    for (const [orden, { ingrediente, precio, precio_grande }] of tabla.precios.entries())
      db.sql.run`INSERT INTO categoria_extra_precios (categoria_id, texto, precio, precio_grande, orden)
        VALUES (${familiaId}, ${ingrediente}, ${precio}, ${precio_grande}, ${orden})`;
  });
  return tabla;
}
