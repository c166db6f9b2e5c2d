// The allergens of products, and the warnings for what a customer declared.
import {
  CLAVES_ALERGENOS,
  type ClaveAlergeno,
  claveAlergeno,
  nombresAlergenos,
  normalizarAlergias,
  ordenarAlergenos,
} from '../../../comun/alergenos.ts';
import type { AvisoAlergenos, FilaLinea } from '../../../comun/tipos/pedido.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerJson } from '../../utils/json.ts';
import { leerDetalleGuardado } from './detalleGuardado.ts';
import { idSinPrefijo } from './idsEstables.ts';

/** The recognised keys, in the official order; refuses a value that names none of the fourteen. */
export function normalizarAlergenos(valor: unknown): ClaveAlergeno[] {
  if (valor === undefined || valor === null) return [];
  if (!Array.isArray(valor)) throw fallo('alergenos debe ser una lista', 400);
  return ordenarAlergenos(
    (valor as unknown[]).map((dicho) => {
      const alergeno = claveAlergeno(dicho);
      if (alergeno) return alergeno;
      throw fallo(
        `"${typeof dicho === 'string' ? dicho : JSON.stringify(dicho)}" no es uno de los 14 alérgenos (${CLAVES_ALERGENOS.join(', ')})`,
        400,
      );
    }),
  );
}

export function guardarAlergenos(db: Base, productoId: number, alergenos: unknown): void {
  const claves = normalizarAlergenos(alergenos);
  transaccion(db, () => {
    db.sql.run`DELETE FROM producto_alergenos WHERE producto_id = ${productoId}`;
    db.sql.run`INSERT INTO producto_alergenos (producto_id, alergeno)
      SELECT ${productoId}, value FROM json_each(${lista(claves)})`;
  });
}

/** One query for any list; a product without allergens is not in the map. */
export function alergenosDeProductos(db: Base, ids: readonly number[]): Map<number, ClaveAlergeno[]> {
  const filas = db.sql.all<{ producto_id: number; alergeno: string }>`SELECT producto_id, alergeno
    FROM producto_alergenos WHERE producto_id IN (SELECT value FROM json_each(${lista(ids)}))`;
  const porProducto = Map.groupBy(filas, (fila) => fila.producto_id);
  return new Map(
    [...porProducto].map(([id, suyos]) => [id, ordenarAlergenos(suyos.map((fila) => fila.alergeno))]),
  );
}

/** What one unit of each line holds: the allergens of its product and of those chosen in its options. */
export function crearAlergenosDeLinea<L extends Pick<FilaLinea, 'producto_id' | 'detalle_json'>>(
  db: Base,
  lineas: readonly L[],
): (linea: L) => ClaveAlergeno[] {
  const contenidos = alergenosDeProductos(db, [...new Set(lineas.flatMap(productosDeLinea))]);
  return (linea) => ordenarAlergenos(productosDeLinea(linea).flatMap((id) => contenidos.get(id) ?? []));
}

function productosDeLinea({ producto_id, detalle_json }: Pick<FilaLinea, 'producto_id' | 'detalle_json'>) {
  const opciones = leerDetalleGuardado(detalle_json)?.opciones;
  const elegidos = Array.isArray(opciones) ? opciones : [];
  return [producto_id, ...elegidos.flatMap((opcion) => idSinPrefijo(opcion?.producto_id, 'p') ?? [])];
}

/** The text that an order stores, or null when nothing was declared. */
export function alergiasParaGuardar(valor: unknown): string | null {
  const alergias = normalizarAlergias(valor);
  return alergias.length ? JSON.stringify(alergias) : null;
}

/** From the order's row, or from the full order, which already holds the list. */
export function alergiasDePedido({ alergias }: { alergias?: string | string[] | null }): string[] {
  const leidas = Array.isArray(alergias) ? alergias : leerJson(alergias);
  return Array.isArray(leidas) ? leidas : [];
}

/** One warning for each product that holds a declared allergen; it never blocks anything. */
export function avisosAlergenos(
  db: Base,
  productoIds: readonly unknown[] | null | undefined,
  alergias: unknown,
): (AvisoAlergenos & { alergenos_nombres: string[] })[] {
  const declaradas = new Set(normalizarAlergias(alergias));
  if (!declaradas.size) return [];
  const ids = [...new Set(productoIds?.map(Number))];
  const nombres = new Map(
    db.sql.all<{ id: number; nombre: string }>`SELECT id, nombre FROM productos
        WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`.map(({ id, nombre }) => [id, nombre]),
  );
  const contenidos = alergenosDeProductos(db, ids);
  return ids.flatMap((id) => {
    const producto = nombres.get(id);
    const alergenos = (contenidos.get(id) ?? []).filter((alergeno) => declaradas.has(alergeno));
    if (producto === undefined || !alergenos.length) return [];
    return [{ producto_id: id, producto, alergenos, alergenos_nombres: nombresAlergenos(alergenos) }];
  });
}
