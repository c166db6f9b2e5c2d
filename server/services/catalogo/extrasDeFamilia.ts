// What a family charges for extras: its own list, and the price table of its products' ingredients.
import { MAX_EXTRAS_FAMILIA, MAX_PRECIOS_TABLA, MAX_SUPLEMENTO_CENTIMOS } from '../../../comun/extras.ts';
import { clave, limpiarIngrediente } from '../../../comun/nombres.ts';
import type { ExtraDeFamilia, PrecioDeIngrediente, TablaExtras } from '../../../comun/tipos/extras.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';

export interface ExtrasDeFamilias {
  extras: Map<number, ExtraDeFamilia[]>;
  tablas: Map<number, TablaExtras>;
}

const tablaVacia = (): TablaExtras => ({ precio_defecto: null, precio_grande: null, precios: [] });
const vacio = (valor: unknown): boolean => valor === undefined || valor === null || valor === '';
const esObjeto = (valor: unknown): valor is Record<string, unknown> =>
  typeof valor === 'object' && valor !== null && !Array.isArray(valor);

/** Lists and tables of those families (all of them by default); every family asked for has both. */
export function extrasDeFamilias(db: Base, familiaIds?: readonly number[]): ExtrasDeFamilias {
  const familias = db.sql.all<{
    id: number;
    extra_precio: number | null;
    extra_precio_grande: number | null;
  }>`
    SELECT id, extra_precio, extra_precio_grande FROM categorias
    WHERE ${familiaIds ? 0 : 1} OR id IN (SELECT value FROM json_each(${lista(familiaIds ?? [])}))`;
  const ids = lista(familias.map(({ id }) => id));
  const extras = new Map<number, ExtraDeFamilia[]>();
  const tablas = new Map<number, TablaExtras>();
  for (const { id, extra_precio, extra_precio_grande } of familias) {
    extras.set(id, []);
    tablas.set(id, { precio_defecto: extra_precio, precio_grande: extra_precio_grande, precios: [] });
  }
  const filas = db.sql.all<ExtraDeFamilia & { categoria_id: number }>`
    SELECT categoria_id, texto, suplemento FROM categoria_extras
    WHERE categoria_id IN (SELECT value FROM json_each(${ids})) ORDER BY orden, id`;
  for (const { categoria_id, ...extra } of filas) extras.get(categoria_id)?.push(extra);
  const precios = db.sql.all<PrecioDeIngrediente & { categoria_id: number }>`
    SELECT categoria_id, texto AS ingrediente, precio, precio_grande FROM categoria_extra_precios
    WHERE categoria_id IN (SELECT value FROM json_each(${ids})) ORDER BY orden, id`;
  for (const { categoria_id, ...precio } of precios) tablas.get(categoria_id)?.precios.push(precio);
  return { extras, tablas };
}

export const listarExtrasDeFamilia = (db: Base, familiaId: number | null | undefined): ExtraDeFamilia[] =>
  (familiaId && extrasDeFamilias(db, [familiaId]).extras.get(Number(familiaId))) || [];

export const leerTablaExtras = (db: Base, familiaId: number | null | undefined): TablaExtras =>
  (familiaId && extrasDeFamilias(db, [familiaId]).tablas.get(Number(familiaId))) || tablaVacia();

export function normalizarExtrasDeFamilia(valor: unknown): ExtraDeFamilia[] {
  if (valor === undefined || valor === null) return [];
  if (!Array.isArray(valor)) throw fallo('extras debe ser una lista de { texto, suplemento }', 400);
  const extras = new Map<string, ExtraDeFamilia>();
  for (const entrada of valor as unknown[]) {
    const objeto = esObjeto(entrada) ? entrada : { texto: entrada };
    const texto = limpiarIngrediente(objeto.texto);
    if (!texto || extras.has(clave(texto))) continue;
    const suplemento = vacio(objeto.suplemento) ? 0 : Math.round(Number(objeto.suplemento));
    if (!(Math.abs(suplemento) <= MAX_SUPLEMENTO_CENTIMOS))
      throw fallo(`El suplemento de «${texto}» no es válido`, 400);
    extras.set(clave(texto), { texto, suplemento });
  }
  if (extras.size > MAX_EXTRAS_FAMILIA)
    throw fallo(`Hay demasiados extras (máximo ${MAX_EXTRAS_FAMILIA})`, 400);
  return [...extras.values()];
}

export function guardarExtrasDeFamilia(db: Base, familiaId: number, valor: unknown): ExtraDeFamilia[] {
  const extras = normalizarExtrasDeFamilia(valor);
  transaccion(db, () => {
    db.sql.run`DELETE FROM categoria_extras WHERE categoria_id = ${familiaId}`;
    for (const [orden, { texto, suplemento }] of extras.entries())
      db.sql.run`INSERT INTO categoria_extras (categoria_id, texto, suplemento, orden)
        VALUES (${familiaId}, ${texto}, ${suplemento}, ${orden})`;
  });
  return extras;
}

function precioOpcional(valor: unknown, nombre: string): number | null {
  if (vacio(valor)) return null;
  const precio = Math.round(Number(valor));
  if (!(precio >= 0 && precio <= MAX_SUPLEMENTO_CENTIMOS)) throw fallo(`${nombre} no es válido`, 400);
  return precio;
}

/** Undefined in, undefined out: the stored table stays. Null is the empty table. */
export function normalizarTablaExtras(valor: unknown): TablaExtras | undefined {
  if (valor === undefined) return undefined;
  if (valor === null) return tablaVacia();
  if (!esObjeto(valor))
    throw fallo('extras_ingredientes debe ser un objeto { precio_defecto, precio_grande, precios }', 400);
  const filas = valor.precios ?? [];
  if (!Array.isArray(filas))
    throw fallo('precios debe ser una lista de { ingrediente, precio, precio_grande }', 400);
  const precios = new Map<string, PrecioDeIngrediente>();
  for (const entrada of filas as unknown[]) {
    const fila = esObjeto(entrada) ? entrada : { ingrediente: entrada };
    const ingrediente = limpiarIngrediente(fila.ingrediente ?? fila.texto);
    if (!ingrediente || precios.has(clave(ingrediente))) continue;
    const precio = precioOpcional(fila.precio, `El precio de «${ingrediente}»`);
    if (precio === null) continue;
    const precio_grande = precioOpcional(fila.precio_grande, `El precio grande de «${ingrediente}»`);
    precios.set(clave(ingrediente), { ingrediente, precio, precio_grande });
  }
  if (precios.size > MAX_PRECIOS_TABLA)
    throw fallo(`Hay demasiados precios de extras (máximo ${MAX_PRECIOS_TABLA})`, 400);
  return {
    precio_defecto: precioOpcional(valor.precio_defecto, 'El precio por defecto'),
    precio_grande: precioOpcional(valor.precio_grande, 'El precio por defecto de los grandes'),
    precios: [...precios.values()],
  };
}

export function guardarTablaExtras(db: Base, familiaId: number, valor: unknown): TablaExtras {
  const tabla = normalizarTablaExtras(valor);
  if (!tabla) return leerTablaExtras(db, familiaId);
  transaccion(db, () => {
    db.sql.run`UPDATE categorias SET extra_precio = ${tabla.precio_defecto},
      extra_precio_grande = ${tabla.precio_grande}, updated_at = datetime('now') WHERE id = ${familiaId}`;
    db.sql.run`DELETE FROM categoria_extra_precios WHERE categoria_id = ${familiaId}`;
    for (const [orden, { ingrediente, precio, precio_grande }] of tabla.precios.entries())
      db.sql.run`INSERT INTO categoria_extra_precios (categoria_id, texto, precio, precio_grande, orden)
        VALUES (${familiaId}, ${ingrediente}, ${precio}, ${precio_grande}, ${orden})`;
  });
  return tabla;
}
