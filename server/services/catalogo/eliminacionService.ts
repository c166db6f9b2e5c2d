// A product or family that is still named is never removed: it is marked and hidden everywhere. Past orders name it,
// and so do the steps of set menus, where it shows as sold out and goes on warning of its allergens.
import { type Base, esFalloDeRestriccion, lista } from '../../db/sqlite.ts';

/** Gives how many are gone for good; the others are marked. */
export function eliminarProductos(db: Base, productoIds: number[]): number {
  const nombrados = nombradosEnPedidos(db, productoIds).union(ofrecidosEnPasos(db, productoIds));
  return productoIds.filter((id) => {
    if (!nombrados.has(id) && seBorra(() => db.sql.run`DELETE FROM productos WHERE id = ${id}`)) return true;
    db.sql
      .run`UPDATE productos SET eliminado = 1, disponible = 0, visible_web = 0, updated_at = datetime('now')
      WHERE id = ${id}`;
    return false;
  }).length;
}

/** Also by those in the recycle bin, which come back with their lines. It is read once for all the products. */
function nombradosEnPedidos(db: Base, productoIds: number[]): Set<number> {
  const nombrados = db.sql.all<{ id: number }>`
    WITH borrados AS MATERIALIZED (
      SELECT iif(json_valid(datos_json), datos_json, '{}') AS copia, iif(json_valid(items_json), items_json, '[]') AS resumen
      FROM pedidos_anulados WHERE restaurado_en IS NULL
    ), en_papelera AS MATERIALIZED (
      SELECT linea.value ->> 'producto_id' AS id, NULL AS nombre
        FROM borrados, json_each(copia, '$.tablas.items_pedido') linea
      UNION SELECT NULL, linea.value ->> 'producto' FROM borrados, json_each(resumen) linea WHERE copia = '{}'
    )
    SELECT id FROM productos p WHERE id IN (SELECT value FROM json_each(${lista(productoIds)}))
      AND (EXISTS (SELECT 1 FROM items_pedido WHERE producto_id = p.id)
        OR id IN (SELECT id FROM en_papelera) OR nombre IN (SELECT nombre FROM en_papelera))`;
  return new Set(nombrados.map(({ id }) => id));
}

/** By products that are not being removed with them. */
function ofrecidosEnPasos(db: Base, productoIds: number[]): Set<number> {
  const ids = lista(productoIds);
  const ofrecidos = db.sql.all<{ id: number }>`SELECT o.producto_id AS id
    FROM producto_grupo_opciones o JOIN producto_grupos g ON g.id = o.grupo_id JOIN productos p ON p.id = g.producto_id
    WHERE o.producto_id IN (SELECT value FROM json_each(${ids}))
      AND p.eliminado = 0 AND p.id NOT IN (SELECT value FROM json_each(${ids}))`;
  return new Set(ofrecidos.map(({ id }) => id));
}

/** For a family whose products are gone already, or at least marked. Null when there is no such family. */
export function eliminarCategoria(db: Base, categoriaId: number): 'borrada' | 'marcada' | null {
  if (!db.sql.get`SELECT 1 FROM categorias WHERE id = ${categoriaId}`) return null;
  if (seBorra(() => db.sql.run`DELETE FROM categorias WHERE id = ${categoriaId}`)) return 'borrada';
  db.sql.run`UPDATE categorias SET eliminado = 1, activo = 0, updated_at = datetime('now')
    WHERE id = ${categoriaId}`;
  return 'marcada';
}

/** False when other rows still need this one; the base has then undone that one statement whole. */
function seBorra(borrar: () => unknown): boolean {
  try {
    borrar();
    return true;
  } catch (error) {
    if (esFalloDeRestriccion(error)) return false;
    throw error;
  }
}
