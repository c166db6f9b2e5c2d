// The paid extras that a product offers, and those that a line asks for.
import {
  claveBase,
  esGrupoExtras,
  esProductoGrande,
  MAX_EXTRAS_LINEA,
  MAX_VECES,
  precioExtraDeIngrediente,
} from '../../../comun/extras.ts';
import { clave, limpiarIngrediente } from '../../../comun/nombres.ts';
import type { ExtraDeFamilia, ExtraOfrecido, ParteExtra } from '../../../comun/tipos/extras.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { extrasDeFamilias } from './extrasDeFamilia.ts';
import { ingredientesDeProductos } from './ingredientesService.ts';

interface ExtraPedido {
  texto: string;
  veces: number;
}

interface ExtrasResueltos {
  partes: ParteExtra[];
  /** Cents to add to one unit of the line. */
  suplemento: number;
}

const listarExtrasDeProducto = (db: Base, productoId: number): ExtraOfrecido[] =>
  extrasDeProductos(db, [productoId]).get(productoId) ?? [];

/**
 * What each product offers: its own ingredients that have a price, then the extras of its own step or, without
 * any there, of its family. The same few queries whatever the number of products.
 */
export function extrasDeProductos(db: Base, productoIds: readonly number[]): Map<number, ExtraOfrecido[]> {
  const productos = db.sql.all<{ id: number; nombre: string; categoria_id: number }>`
    SELECT id, nombre, categoria_id FROM productos WHERE id IN (SELECT value FROM json_each(${lista(productoIds)}))`;
  const deFamilias = extrasDeFamilias(db, [...new Set(productos.map((p) => p.categoria_id))]);
  const familias = new Map(
    [...deFamilias].map(([id, { extras, extras_ingredientes }]) => [
      id,
      { explicitos: conBase(extras), precioExtra: precioExtraDeIngrediente(extras_ingredientes) },
    ]),
  );
  const ingredientes = ingredientesDeProductos(
    db,
    productos.map(({ id }) => id),
  );
  const propios = extrasDelPasoPropio(db, productoIds);

  return new Map(
    productos.map(({ id, nombre, categoria_id }) => {
      const familia = familias.get(categoria_id);
      const delProducto = conBase(propios.get(id) ?? []);
      const explicitos = delProducto.length ? delProducto : (familia?.explicitos ?? []);
      const grande = esProductoGrande(nombre);
      const ofrecidos = new Map<string, ExtraOfrecido>();
      for (const texto of ingredientes.get(id) ?? []) {
        const suplemento =
          familia?.precioExtra(texto, grande) ??
          explicitos.find(({ base }) => base === clave(texto))?.extra.suplemento;
        if (suplemento !== undefined) ofrecidos.set(clave(texto), { texto, suplemento, ingrediente: true });
      }
      const otros = explicitos.filter(({ base }) => !ofrecidos.has(base)).map(({ extra }) => extra);
      return [id, [...ofrecidos.values(), ...otros]];
    }),
  );
}

const conBase = (extras: ExtraDeFamilia[]): { base: string; extra: ExtraDeFamilia }[] =>
  extras.map((extra) => ({ base: claveBase(extra.texto), extra }));

/** Options of each product's first step named as its list of extras, without those of a sold-out product. */
function extrasDelPasoPropio(db: Base, productoIds: readonly number[]): Map<number, ExtraDeFamilia[]> {
  const pasos = new Map<number, number>();
  const grupos = db.sql.all<{ id: number; producto_id: number; nombre: string }>`
    SELECT id, producto_id, nombre FROM producto_grupos
    WHERE producto_id IN (SELECT value FROM json_each(${lista(productoIds)})) ORDER BY orden, id`;
  for (const { id, producto_id, nombre } of grupos)
    if (!pasos.has(producto_id) && esGrupoExtras(nombre)) pasos.set(producto_id, id);
  const opciones = db.sql.all<ExtraDeFamilia & { grupo_id: number }>`
    SELECT o.grupo_id, o.texto, o.suplemento FROM producto_grupo_opciones o
    LEFT JOIN productos p ON p.id = o.producto_id
    WHERE o.grupo_id IN (SELECT value FROM json_each(${lista([...pasos.values()])}))
      AND COALESCE(p.disponible, 1) <> 0
    ORDER BY o.orden, o.id`;
  const porPaso = Map.groupBy(opciones, ({ grupo_id }) => grupo_id);
  return new Map(
    [...pasos].map(([productoId, paso]) => [
      productoId,
      (porPaso.get(paso) ?? []).map(({ texto, suplemento }) => ({ texto, suplemento })),
    ]),
  );
}

/** What a line asks for, in any of the forms that clients send; the same extra asked twice is one with its count. */
function normalizarPeticion(extras: unknown): ExtraPedido[] {
  const entradas: unknown[] = Array.isArray(extras)
    ? extras
    : typeof extras === 'object' && extras !== null
      ? [extras]
      : typeof extras === 'string' || typeof extras === 'number'
        ? String(extras).split(/[,;\n\r]/)
        : [];
  const pedidos = new Map<string, ExtraPedido>();
  for (const entrada of entradas) {
    const { texto: escrito, veces } = leerEntrada(entrada);
    const texto = limpiarIngrediente(escrito).replace(/^\+\s*/, '');
    if (!texto) continue;
    const anterior = pedidos.get(claveBase(texto));
    if (anterior) anterior.veces += veces;
    else pedidos.set(claveBase(texto), { texto, veces });
  }
  return [...pedidos.values()];
}

function leerEntrada(entrada: unknown): { texto: unknown; veces: number } {
  if (typeof entrada !== 'object' || entrada === null)
    return { texto: typeof entrada === 'string' ? entrada : '', veces: 1 };
  const { texto, nombre, cantidad, veces } = entrada as Record<string, unknown>;
  const cuenta = Number(cantidad ?? veces ?? 1);
  return { texto: texto ?? nombre, veces: Number.isInteger(cuenta) && cuenta >= 1 ? cuenta : 1 };
}

/** Looks the requested extras up among those of the product; what it does not offer stays in the note, free. */
export function resolverExtras(db: Base, productoId: number, extras: unknown): ExtrasResueltos {
  const pedidos = normalizarPeticion(extras);
  if (!pedidos.length) return { partes: [], suplemento: 0 };
  const ofrecidos = listarExtrasDeProducto(db, productoId);
  // An exact name wins over a match by base key.
  const indice = new Map(ofrecidos.map((extra) => [clave(extra.texto), extra]));
  for (const extra of ofrecidos)
    if (!indice.has(claveBase(extra.texto))) indice.set(claveBase(extra.texto), extra);
  const simples = new Map(
    db.sql.all<{ texto: string }>`SELECT texto FROM producto_opciones WHERE producto_id = ${productoId}
      ORDER BY orden, id`.map(({ texto }) => [clave(texto), texto]),
  );

  const partes: ParteExtra[] = [];
  let usadas = 0;
  for (const pedido of pedidos) {
    const veces = Math.min(pedido.veces, MAX_VECES, MAX_EXTRAS_LINEA - usadas);
    if (veces < 1) continue;
    usadas += veces;
    const [nombre, base] = [clave(pedido.texto), claveBase(pedido.texto)];
    const extra = indice.get(nombre) ?? indice.get(base);
    const simple = simples.get(nombre) ?? simples.get(base);
    if (extra) partes.push({ texto: extra.texto, veces, suplemento: extra.suplemento, reconocido: true });
    else if (simple !== undefined)
      partes.push({ texto: simple, veces: 1, suplemento: 0, reconocido: true, modificacion: true });
    else partes.push({ texto: pedido.texto, veces, suplemento: 0, reconocido: false });
  }
  return { partes, suplemento: partes.reduce((suma, { suplemento, veces }) => suma + suplemento * veces, 0) };
}
