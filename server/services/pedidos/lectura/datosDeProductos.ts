/*
 * Reads in one query what order lines show of their products, keyed by product id; an id without a
 * row in productos has no entry in the map.
 */
import type { DatosDeProducto } from '../../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../../db/sqlite.ts';

/** What the lines of orders show of their products, as the menu holds them now. */
export function datosDeProductos(db: Base, productoIds: number[]): Map<number, DatosDeProducto> {
  // The product's own kitchen wins over its category's, and sin_cocina = 1 overrides both with
  // NULL.
  const filas = db.sql.all<DatosDeProducto & { id: number }>`
    SELECT p.id, p.nombre AS producto_nombre, p.iva_porcentaje AS producto_iva_porcentaje,
      CASE WHEN p.sin_cocina = 1 THEN NULL ELSE coalesce(p.cocina, c.cocina) END AS producto_cocina,
      p.sin_cocina AS producto_sin_cocina, c.en_sigue AS producto_en_sigue, c.sigue_json AS producto_sigue_json,
      coalesce(c.orden, 0) AS producto_familia_orden
    FROM productos p LEFT JOIN categorias c ON c.id = p.categoria_id
    WHERE p.id IN (SELECT value FROM json_each(${lista(productoIds)}))`;
  return new Map(filas.map(({ id, ...datos }) => [id, datos]));
}
