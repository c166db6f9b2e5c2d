// Products: the list of each channel, and a product's sheet.
import type { Producto, ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { estaSinGestion } from '../stock/sinInventarioService.ts';
import { alCambiarStockProducto, evaluarAuto, ponerAgotado } from '../stock/stockService.ts';
import { guardarAlergenos, normalizarAlergenos } from './alergenosService.ts';
import {
  COLUMNAS,
  type Cuerpo,
  exigirObligatorios,
  type ValoresDeProducto,
  valoresDeCambio,
  valoresDeNuevo,
} from './camposDeProducto.ts';
import { condicionSql } from './canalesService.ts';
import { guardarGrupos } from './gruposService.ts';
import { guardarIngredientes, normalizarIngredientes } from './ingredientesService.ts';
import { normalizarGrupos } from './normalizarGrupos.ts';
import { completarProductos, leerProducto, productoCompleto } from './productoCompleto.ts';
import { guardarTitulosPasos, normalizarTitulosPasos } from './titulosPasosService.ts';

/** Without a channel, everything that is not eliminated: system products and sold-out ones too. */
export function listarProductos(
  db: Base,
  { canal = null, categoriaId }: { canal?: string | null; categoriaId?: number } = {},
): ProductoCompleto[] {
  // Only one of two fixed texts enters the SQL; the id itself travels as a bound parameter.
  const deFamilia = categoriaId === undefined ? '1 = 1' : 'p.categoria_id = :familia';
  const consulta = db.prepare(`SELECT p.* FROM productos p JOIN categorias c ON c.id = p.categoria_id
    WHERE p.eliminado = 0 AND c.eliminado = 0 AND ${deFamilia} AND ${condicionSql(canal)}
    ORDER BY p.orden, p.id`);
  // The parameter is supplied only when the query mentions it.
  const filas = consulta.all(categoriaId === undefined ? {} : { familia: categoriaId });
  return completarProductos(db, filas as unknown as Producto[]);
}

/**
 * Columns and placeholders come from the same list, so a column added to COLUMNAS reaches both
 * statements and soloColumnas at once.
 */
const ALTA = `INSERT INTO productos (${COLUMNAS.join(', ')})
  VALUES (${COLUMNAS.map((columna) => `:${columna}`).join(', ')})`;
const CAMBIO = `UPDATE productos SET ${COLUMNAS.map((columna) => `${columna} = :${columna}`).join(', ')},
  updated_at = datetime('now') WHERE id = :id`;

/**
 * Validates the whole body before opening the transaction, then stores the row, its lists and its
 * automatic state together, so a failure midway leaves no half-made product.
 */
export function crearProducto(db: Base, cuerpo: Cuerpo): ProductoCompleto {
  exigirObligatorios(cuerpo);
  comprobarListas(cuerpo);
  const valores = valoresDeNuevo(db, cuerpo);
  return transaccion(db, () => {
    // The lists need this id, so the row goes in first.
    const id = Number(db.prepare(ALTA).run(soloColumnas(valores)).lastInsertRowid);
    guardarListas(db, id, cuerpo);
    if (valores.descuenta_de !== null) evaluarAuto(db, `p${id}`);
    // Read back after the lists are stored, so the caller receives them as normalised.
    return productoCompleto(db, id) as ProductoCompleto;
  });
}

/** A field that the body lacks keeps its stored value. */
export function actualizarProducto(db: Base, id: number, cuerpo: Cuerpo): ProductoCompleto {
  const actual = leerProducto(db, id);
  if (!actual) throw fallo('no encontrado', 404);
  comprobarListas(cuerpo);
  // The UPDATE writes every column, so the values must be complete: the stored row fills in what
  // the body lacks.
  const valores = valoresDeCambio(db, cuerpo, actual, estaSinGestion(db));
  return transaccion(db, () => {
    db.prepare(CAMBIO).run({ ...soloColumnas(valores), id: actual.id });
    // Takes the stock before and after the change; `actual` was read before the UPDATE and still
    // holds the old one.
    alCambiarStockProducto(db, actual.id, actual.stock_actual, valores.stock_actual);
    // By hand, as with the switch of its card: it wins over what its stock says.
    if (valores.disponible !== actual.disponible)
      ponerAgotado(db, `p${actual.id}`, !valores.disponible, false);
    // Reassessed only when the product changes what it draws its stock from, and after the manual
    // switch above has been applied.
    if (valores.descuenta_de !== actual.descuenta_de) evaluarAuto(db, `p${actual.id}`);
    guardarListas(db, actual.id, cuerpo);
    return productoCompleto(db, actual.id) as ProductoCompleto;
  });
}

/**
 * Narrows the values to exactly the named parameters of the statements.
 */
const soloColumnas = (valores: ValoresDeProducto): Record<string, string | number | null> =>
  Object.fromEntries(COLUMNAS.map((columna) => [columna, valores[columna]]));

/** Refuses before anything is written. */
function comprobarListas({ grupos, alergenos, ingredientes, titulos_pasos }: Cuerpo): void {
  // The results are discarded: these calls matter only for what they throw. Groups are skipped
  // when absent, while the other three receive undefined as it comes.
  if (grupos !== undefined) normalizarGrupos(grupos);
  normalizarAlergenos(alergenos);
  normalizarIngredientes(ingredientes);
  normalizarTitulosPasos(titulos_pasos);
}

/**
 * An absent list is left as stored, whereas an empty one is passed on to be saved. Runs inside the
 * caller's transaction.
 */
function guardarListas(db: Base, id: number, cuerpo: Cuerpo): void {
  const { opciones, grupos, ingredientes, alergenos, titulos_pasos } = cuerpo;
  if (opciones !== undefined) guardarOpciones(db, id, opciones);
  if (grupos !== undefined) guardarGrupos(db, id, grupos);
  if (ingredientes !== undefined) guardarIngredientes(db, id, ingredientes);
  if (alergenos !== undefined) guardarAlergenos(db, id, alergenos);
  guardarTitulosPasos(db, id, titulos_pasos);
}

/** The quick options that staff tick in place of typing a note. */
export function guardarOpciones(db: Base, id: number, opciones: unknown): void {
  // Anything that is not an array counts as an empty list, and so clears the stored options.
  const textos = (Array.isArray(opciones) ? opciones : []).map((opcion) => String(opcion ?? '').trim());
  // The list is replaced whole, so the option rows get new ids on each save.
  db.sql.run`DELETE FROM producto_opciones WHERE producto_id = ${id}`;
  // `orden` is the position in the list as sent, so a skipped blank leaves a gap: "a", "", "b" are
  // stored with 0 and 2, which still sort correctly.
  db.sql.run`INSERT INTO producto_opciones (producto_id, texto, orden)
    SELECT ${id}, value, key FROM json_each(${lista(textos)}) WHERE value <> '' ORDER BY key`;
}
