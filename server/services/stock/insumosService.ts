// Supplies: dough, beer kegs, napkins. Counted, never sold.
import type { Insumo } from '../../../comun/tipos/stock.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { type Cuerpo, ordenValido } from '../catalogo/camposDeProducto.ts';
import { reordenar } from '../catalogo/reordenar.ts';
import { cantidadPedida, numeroValido } from './articulos.ts';
import { alCambiarStockInsumo } from './movimientos.ts';

/**
 * Keeps the table of supplies, listed by their order and then by id. The two functions that change
 * an existing quantity follow one path inside a transaction: read the row, write it, pass the old
 * and new quantities to alCambiarStockInsumo, and read the row back. That call must follow the
 * UPDATE because it looks at the stored article. Creating a supply registers no movement, even
 * with an opening quantity.
 */
export const listarInsumos = (db: Base): Insumo[] =>
  db.sql.all<Insumo>`SELECT * FROM insumos ORDER BY orden, id`;

export function crearInsumo(db: Base, cuerpo: Cuerpo): Insumo {
  const { nombre, unidad, stock } = leerCuerpo(cuerpo);
  const orden = sinValor(cuerpo.orden) ? 0 : ordenValido(cuerpo.orden);
  return transaccion(db, () => {
    const { lastInsertRowid } = db.sql.run`INSERT INTO insumos (nombre, unidad, stock_actual, orden)
      VALUES (${nombre}, ${unidad}, ${stock}, ${orden})`;
    return exigir(db, lastInsertRowid);
  });
}

/** Name, unit and quantity together: what does not come is emptied. */
export function actualizarInsumo(db: Base, id: number, cuerpo: Cuerpo): Insumo {
  return transaccion(db, () => {
    // The old quantity has to be read before the UPDATE overwrites it: going from 5 to 8 is
    // recorded as a difference of 3.
    const anterior = exigir(db, id);
    const { nombre, unidad, stock } = leerCuerpo(cuerpo);
    db.sql.run`UPDATE insumos SET nombre = ${nombre}, unidad = ${unidad}, stock_actual = ${stock},
      updated_at = datetime('now') WHERE id = ${id}`;
    alCambiarStockInsumo(db, id, anterior.stock_actual, stock);
    return exigir(db, id);
  });
}

export function cambiarStockDeInsumo(db: Base, id: number, cuerpo: Cuerpo): Insumo {
  return transaccion(db, () => {
    const { stock_actual: antes } = exigir(db, id);
    // An `ajuste` wins over `stock_actual`: with 5 in store, an adjustment of 3 gives 8, while a
    // stock_actual of 3 gives 3.
    const despues = cantidadPedida(antes, cuerpo);
    db.sql.run`UPDATE insumos SET stock_actual = ${despues}, updated_at = datetime('now') WHERE id = ${id}`;
    alCambiarStockInsumo(db, id, antes, despues);
    return exigir(db, id);
  });
}

export function reordenarInsumos(db: Base, orden: unknown): Insumo[] {
  return transaccion(db, () => {
    reordenar(db, 'insumos', orden);
    return listarInsumos(db);
  });
}

/**
 * An unknown id deletes nothing and raises no error, unlike the updates, which answer 404.
 */
export const eliminarInsumo = (db: Base, id: number): void => {
  db.sql.run`DELETE FROM insumos WHERE id = ${id}`;
};

function exigir(db: Base, id: number): Insumo {
  const insumo = db.sql.get<Insumo>`SELECT * FROM insumos WHERE id = ${id}`;
  if (!insumo) throw fallo('no encontrado', 404);
  return insumo;
}

/**
 * A missing quantity becomes 0, not null, and a blank unit becomes null.
 */
function leerCuerpo({ nombre, unidad, stock_actual }: Cuerpo) {
  if (typeof nombre !== 'string' || !nombre.trim()) throw fallo('El nombre es obligatorio', 400);
  return {
    nombre: nombre.trim(),
    unidad: String(unidad ?? '').trim() || null,
    stock: sinValor(stock_actual) ? 0 : numeroValido(stock_actual, 'La cantidad'),
  };
}
