// The inventory's list of everything that can be controlled.
import { esCategoriaDeSistema, esProductoDeSistema } from '../../../comun/filasDeSistema.ts';
import { clave } from '../../../comun/nombres.ts';
import type { ArticuloDeInventario } from '../../../comun/tipos/stock.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { articuloDe, type FilaDeArticulo, type LetraDeArticulo, SELECCION } from './articulos.ts';
import { categoriaSugerida } from './clasificacion.ts';

/** Ingredients in use, every supply, and the products sold as they come or all of them. */
export function listarArticulos(
  db: Base,
  { todosLosProductos = false }: { todosLosProductos?: boolean } = {},
): ArticuloDeInventario[] {
  const usos = usosDeIngredientes(db);
  const ingredientes = leer<FilaDeArticulo & { clave: string }>(db, 'i', 'ORDER BY nombre COLLATE NOCASE')
    .map((fila) => ({ ...articuloDe('i', fila), usos: usos.get(fila.clave) ?? 0 }))
    .filter((i) => i.usos || i.gestionar_stock || i.agotado || i.stock !== null);
  const insumos = leer(db, 's', 'ORDER BY orden, id').map((fila) => ({ ...articuloDe('s', fila), usos: 0 }));
  const dePaso = productosDelInventario(db);
  const productos = leer(db, 'p', 'ORDER BY orden, id').flatMap((fila) => {
    const simple = dePaso.get(fila.id);
    if (simple === undefined || !(todosLosProductos || simple || fila.gestionar_stock)) return [];
    return { ...articuloDe('p', fila), usos: 0, simple };
  });
  return [...ingredientes, ...insumos, ...productos];
}

const leer = <F extends FilaDeArticulo>(db: Base, letra: LetraDeArticulo, orden: string): F[] =>
  db.prepare(`${SELECCION[letra]} ${orden}`).all() as unknown as F[];

/** Name key → how many products carry the ingredient. */
function usosDeIngredientes(db: Base): Map<string, number> {
  const filas = db.sql.all<{ producto_id: number; texto: string }>`
    SELECT DISTINCT producto_id, texto FROM producto_ingredientes`;
  const productos = Map.groupBy(filas, ({ texto }) => clave(texto));
  return new Map([...productos].map(([k, suyas]) => [k, new Set(suyas.map((f) => f.producto_id)).size]));
}

/** Products that the inventory may show → whether they have neither ingredients nor steps. */
function productosDelInventario(db: Base): Map<number, boolean> {
  const filas = db.sql.all<{ id: number; nombre: string; familia: string | null; simple: number }>`
    SELECT p.id, p.nombre, c.nombre AS familia,
      NOT EXISTS (SELECT 1 FROM producto_ingredientes i WHERE i.producto_id = p.id)
        AND NOT EXISTS (SELECT 1 FROM producto_grupos g WHERE g.producto_id = p.id) AS simple
    FROM productos p LEFT JOIN categorias c ON c.id = p.categoria_id
    WHERE p.eliminado = 0 AND p.precio_libre = 0`;
  return new Map(
    filas
      .filter((fila) => !esProductoDeSistema(fila.nombre) && !esCategoriaDeSistema(fila.familia))
      .map((fila) => [fila.id, fila.simple === 1]),
  );
}

/** Once per base: ingredients whose name says that they are served as they come are shown among the products. */
export function asegurarCategorias(db: Base): void {
  if (getConfig(db, 'categoria_articulos_migrada') !== null) return;
  const ids = db.sql.all<{ id: number; nombre: string }>`
    SELECT id, nombre FROM ingredientes WHERE coalesce(clase, '') = ''`
    .filter(({ nombre }) => categoriaSugerida(nombre) === 'producto')
    .map(({ id }) => id);
  db.sql
    .run`UPDATE ingredientes SET clase = 'producto' WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`;
  setConfig(db, 'categoria_articulos_migrada', 'si');
}
