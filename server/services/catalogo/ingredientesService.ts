// The ingredients of a product and what a customer may ask to leave out of it.
import { clave, limpiarIngrediente } from '../../../comun/nombres.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { ingredienteIds } from './idsEstables.ts';

export const MAX_INGREDIENTES = 60;

export const listarIngredientes = (db: Base, productoId: number): string[] =>
  ingredientesDeProductos(db, [productoId]).get(productoId) ?? [];

/** One query for any list; a product without ingredients is not in the map. */
export function ingredientesDeProductos(db: Base, ids: readonly number[]): Map<number, string[]> {
  const filas = db.sql.all<{ producto_id: number; texto: string }>`SELECT producto_id, texto
    FROM producto_ingredientes WHERE producto_id IN (SELECT value FROM json_each(${lista(ids)}))
    ORDER BY producto_id, orden, id`;
  const porProducto = Map.groupBy(filas, (fila) => fila.producto_id);
  return new Map([...porProducto].map(([id, suyos]) => [id, suyos.map((fila) => fila.texto)]));
}

export function normalizarIngredientes(valor: unknown): string[] {
  if (valor === undefined || valor === null) return [];
  if (!Array.isArray(valor)) throw fallo('ingredientes debe ser una lista de textos', 400);
  const ingredientes = new Map<string, string>();
  for (const dado of valor as unknown[]) {
    const texto = typeof dado === 'string' ? limpiarIngrediente(dado) : '';
    if (texto && !ingredientes.has(clave(texto))) ingredientes.set(clave(texto), texto);
  }
  return [...ingredientes.values()].slice(0, MAX_INGREDIENTES);
}

/** Replaces the whole list; each ingredient has its own id from this moment on. */
export function guardarIngredientes(db: Base, productoId: number, ingredientes: unknown): void {
  const textos = normalizarIngredientes(ingredientes);
  transaccion(db, () => {
    db.sql.run`DELETE FROM producto_ingredientes WHERE producto_id = ${productoId}`;
    db.sql.run`INSERT INTO producto_ingredientes (producto_id, texto, orden)
      SELECT ${productoId}, value, key FROM json_each(${lista(textos)}) ORDER BY key`;
    ingredienteIds(db, textos);
  });
}

/** «Sin queso» as a quick option says nothing new once cheese is an ingredient that can be taken off. */
function esOpcionSinIngrediente(opcion: unknown, ingredientes: readonly string[]): boolean {
  const nombre = clave(opcion);
  return nombre.startsWith('sin ') && ingredientes.some((texto) => clave(texto) === nombre.slice(4));
}

export const quitarOpcionesSobrantes = <O>(
  opciones: readonly O[],
  ingredientes: readonly string[] | null | undefined,
): O[] => opciones.filter((opcion) => !esOpcionSinIngrediente(opcion, ingredientes ?? []));

const sinLaPalabraSin = (texto: string): string => texto.replace(/^sin\s+/i, '');

/** Removals as the line's note writes them: "sin queso". What is no ingredient goes in all the same. */
export function textosSin(db: Base, productoId: number | null | undefined, sin: unknown): string[] {
  if (sin === undefined || sin === null) return [];
  const propios = productoId ? listarIngredientes(db, productoId) : [];
  const textos = new Map<string, string>();
  for (const pedido of Array.isArray(sin) ? (sin as unknown[]) : [sin]) {
    if (typeof pedido !== 'string') continue;
    const dicho = sinLaPalabraSin(limpiarIngrediente(pedido));
    const nombre = clave(dicho);
    if (!dicho || textos.has(nombre)) continue;
    const ingrediente = propios.find((texto) => clave(texto) === nombre) ?? dicho;
    textos.set(nombre, `sin ${ingrediente.toLowerCase()}`);
  }
  return [...textos.values()];
}

/**
 * Which removals (`sobran`) name nothing of what was ordered: the product and the products chosen in its
 * steps, whose ingredients are `lleva`. Without any ingredient nothing can be judged.
 */
export function sinQueNoSePuedenQuitar(
  db: Base,
  productoId: number,
  sinLista: unknown,
  productosElegidos: readonly number[] = [],
): { sobran: string[]; lleva: string[] } {
  const ids = [...new Set([productoId, ...productosElegidos].map(Number))];
  const deCada = ingredientesDeProductos(db, ids);
  const ingredientes = new Map<string, string>();
  for (const texto of ids.flatMap((id) => deCada.get(id) ?? [])) {
    if (!ingredientes.has(clave(texto))) ingredientes.set(clave(texto), texto);
  }
  const lleva = [...ingredientes.values()];
  if (!lleva.length || !Array.isArray(sinLista)) return { sobran: [], lleva };

  const loLleva = (texto: string): boolean => {
    const nombre = clave(texto);
    return [nombre, nombre.replace(/es$/, ''), nombre.replace(/s$/, '')].some(
      (n) => n && ingredientes.has(n),
    );
  };
  const sobran = (sinLista as unknown[]).flatMap((pedido) => {
    const texto = typeof pedido === 'string' ? nombreQuitado(pedido) : '';
    if (!texto || loLleva(texto)) return [];
    const trozos = texto.split(/\s+(?:ni|y|e)\s+/i);
    if (trozos.length === 1) return [texto];
    return trozos.map((trozo) => sinLaPalabraSin(trozo.trim())).filter((trozo) => trozo && !loLleva(trozo));
  });
  return { sobran, lleva };
}

/** «sin pollo (1/2 Barbacoa)» gives «pollo». */
const nombreQuitado = (pedido: string): string =>
  sinLaPalabraSin(limpiarIngrediente(pedido))
    .replace(/\s*\([^)]*\)\s*$/, '')
    .replace(/[\s.!?¡¿]+$/, '')
    .trim();
