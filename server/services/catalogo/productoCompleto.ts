// The product record that every screen receives: its row and everything that hangs on it.
import type { GrupoDeProducto, Producto, ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { leerTitulosPasos } from '../../../comun/titulosPasos.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { alergenosDeProductos } from './alergenosService.ts';
import { extrasDeProductos } from './extrasService.ts';
import { gruposDeProductos } from './gruposService.ts';
import { ingredientesDeProductos } from './ingredientesService.ts';

export function productoCompleto(db: Base, id: number): ProductoCompleto | undefined {
  const fila = leerProducto(db, id);
  return fila && completarProductos(db, [fila])[0];
}

/** The bare row, eliminated or not. */
export const leerProducto = (db: Base, id: number): Producto | undefined =>
  db.sql.get<Producto>`SELECT * FROM productos WHERE id = ${id}`;

/** Each child table is read once for the whole list, however long it is. */
export function completarProductos(db: Base, filas: readonly Producto[]): ProductoCompleto[] {
  const ids = filas.map((fila) => fila.id);
  const opciones = opcionesDeProductos(db, ids);
  const grupos = gruposDeProductos(db, ids);
  const conEnlazados = [...new Set([...ids, ...enlazados(grupos.values())])];
  const ingredientes = ingredientesDeProductos(db, conEnlazados);
  const alergenos = alergenosDeProductos(db, conEnlazados);
  const extras = extrasDeProductos(db, ids);
  for (const opcion of [...grupos.values()].flat().flatMap((grupo) => grupo.opciones)) {
    if (opcion.producto_id === null) continue;
    opcion.ingredientes = ingredientes.get(opcion.producto_id) ?? [];
    opcion.alergenos = alergenos.get(opcion.producto_id) ?? [];
  }
  return filas.map((fila) => ({
    ...fila,
    opciones: opciones.get(fila.id) ?? [],
    grupos: grupos.get(fila.id) ?? [],
    ingredientes: ingredientes.get(fila.id) ?? [],
    alergenos: alergenos.get(fila.id) ?? [],
    extras_disponibles: extras.get(fila.id) ?? [],
    titulos_pasos: leerTitulosPasos(fila.titulos_pasos),
  }));
}

export function opcionesDeProductos(db: Base, ids: readonly number[]): Map<number, string[]> {
  const filas = db.sql.all<{ producto_id: number; texto: string }>`SELECT producto_id, texto
    FROM producto_opciones WHERE producto_id IN (SELECT value FROM json_each(${lista(ids)}))
    ORDER BY producto_id, orden, id`;
  const porProducto = Map.groupBy(filas, (fila) => fila.producto_id);
  return new Map([...porProducto].map(([id, suyas]) => [id, suyas.map((fila) => fila.texto)]));
}

const enlazados = (grupos: Iterable<GrupoDeProducto[]>): number[] =>
  [...grupos]
    .flat()
    .flatMap((grupo) => grupo.opciones.map((opcion) => opcion.producto_id))
    .filter((id) => id !== null);
