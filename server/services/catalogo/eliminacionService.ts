// A product or family that past orders still name is never removed: it is marked and hidden everywhere.
import { type Base, esFalloDeRestriccion } from '../../db/sqlite.ts';

const estaEnPedidos = (db: Base, productoId: number): boolean =>
  db.sql.get`SELECT 1 FROM items_pedido WHERE producto_id = ${productoId} LIMIT 1` !== undefined;

/** Null when there is no such product. */
export function eliminarProducto(db: Base, productoId: number): 'borrado' | 'marcado' | null {
  if (!db.sql.get`SELECT 1 FROM productos WHERE id = ${productoId}`) return null;
  if (
    !estaEnPedidos(db, productoId) &&
    seBorra(() => db.sql.run`DELETE FROM productos WHERE id = ${productoId}`)
  ) {
    return 'borrado';
  }
  db.sql.run`UPDATE productos SET eliminado = 1, disponible = 0, visible_web = 0, updated_at = datetime('now')
    WHERE id = ${productoId}`;
  return 'marcado';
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
