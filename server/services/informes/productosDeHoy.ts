import type { Base } from '../../db/sqlite.ts';

export interface ProductoDeHoy {
  id: number;
  nombre: string;
  /** Cents for each unit; 0 is a cost too. */
  coste: number | null;
  /** Null for the general rate. */
  iva: number | null;
  categoria: string | null;
}

/** Reads the catalogue once, deleted products too: a product that was ever sold keeps its row. */
export function leerProductos(db: Base): (id: number) => ProductoDeHoy {
  const filas = db.sql.all<ProductoDeHoy>`SELECT p.id, p.nombre, p.coste, p.iva_porcentaje AS iva,
      c.nombre AS categoria
    FROM productos p LEFT JOIN categorias c ON c.id = p.categoria_id`;
  const productos = new Map(filas.map((fila) => [fila.id, fila]));
  return (id) => productos.get(id) as ProductoDeHoy;
}
