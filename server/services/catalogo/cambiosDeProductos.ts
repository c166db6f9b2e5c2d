// Changes to products that are not an edit of the whole sheet.
import type { Producto } from '../../../comun/tipos/producto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import {
  alCambiarDisponibleProducto,
  alCambiarStockProducto,
  cantidadPedida,
} from '../stock/stockService.ts';
import { bandera, type Cuerpo } from './camposDeProducto.ts';
import { leerProducto } from './productoCompleto.ts';
import { reordenar } from './reordenar.ts';

/** By hand wins over the automatic sold-out state; mirror products follow. */
export function cambiarDisponible(db: Base, id: number, disponible: unknown): Producto {
  return transaccion(db, () => {
    const { changes } = db.sql
      .run`UPDATE productos SET disponible = ${bandera(disponible)} WHERE id = ${id} AND eliminado = 0`;
    if (!changes) throw fallo('no encontrado', 404);
    alCambiarDisponibleProducto(db, id);
    return leerProducto(db, id) as Producto;
  });
}

export function cambiarStock(db: Base, id: number, cuerpo: Cuerpo): Producto {
  return transaccion(db, () => {
    const producto = leerProducto(db, id);
    if (!producto) throw fallo('no encontrado', 404);
    if (!producto.stock_gestionado) throw fallo('este producto no tiene la gestión de stock activada', 409);
    const nuevo = cantidadPedida(producto.stock_actual, cuerpo);
    db.sql
      .run`UPDATE productos SET stock_actual = ${nuevo}, updated_at = datetime('now') WHERE id = ${producto.id}`;
    alCambiarStockProducto(db, producto.id, producto.stock_actual, nuevo);
    return leerProducto(db, producto.id) as Producto;
  });
}

/** Publishes many products online, or takes them off: those of the list, else a whole family's. */
export function publicarEnWeb(db: Base, { ids, categoria_id, visible }: Cuerpo): { cambios: number } {
  const enLista = Array.isArray(ids) && ids.length > 0;
  if (!enLista && !categoria_id) throw fallo('indica ids o categoria_id', 400);
  const elegidos = lista(enLista ? ids.map(Number) : []);
  const familia = enLista ? null : Number(categoria_id);
  // An eliminated product is never published, though it counts among the rows.
  const { changes } = db.sql.run`UPDATE productos
    SET visible_web = CASE WHEN eliminado = 1 THEN 0 ELSE ${bandera(visible)} END, updated_at = datetime('now')
    WHERE id IN (SELECT value FROM json_each(${elegidos})) OR categoria_id = ${familia}`;
  return { cambios: changes };
}

export function reordenarProductos(db: Base, orden: unknown): Producto[] {
  return transaccion(db, () => {
    reordenar(db, 'productos', orden);
    return db.sql.all<Producto>`SELECT * FROM productos WHERE eliminado = 0 ORDER BY orden, id`;
  });
}
