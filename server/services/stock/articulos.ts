// Stock articles: their references, records, quantities and units.
import { colapsar } from '../../../comun/nombres.ts';
import type { ArticuloStock } from '../../../comun/tipos/stock.ts';
import type { Base, Valor } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { isoDeUtc, nowUtc } from '../../utils/fechas.ts';

export type LetraDeArticulo = 'i' | 's' | 'p';

/** Columns of the three tables under one set of names. */
export interface FilaDeArticulo {
  id: number;
  nombre: string;
  unidad: string | null;
  stock: number | null;
  gestionar_stock: number;
  agotado: number;
  agotado_propio: number;
  agotado_auto: number;
  minimo: number | null;
  recuento_at: string | null;
  nivel_at: string | null;
  clase: string | null;
}

export const MAX_STOCK = 1e9;

const COMUNES = 'id, nombre, stock_actual AS stock, agotado_auto, minimo, recuento_at';
const CONTADAS = `${COMUNES}, unidad, gestionar_stock, agotado, agotado AS agotado_propio, nivel_at`;

/** For `SELECT`; the caller adds its own condition and order. */
export const SELECCION: Record<LetraDeArticulo, string> = {
  i: `SELECT ${CONTADAS}, clase, clave FROM ingredientes`,
  s: `SELECT ${CONTADAS}, NULL AS clase FROM insumos`,
  p: `SELECT ${COMUNES}, 'ud' AS unidad, stock_gestionado AS gestionar_stock, disponible = 0 AS agotado,
    disponible = 0 AND agotado_tavol = 1 AS agotado_propio, NULL AS nivel_at, NULL AS clase FROM productos`,
};

const TIPO = { i: 'ingrediente', s: 'insumo', p: 'producto' } as const;
const CATEGORIA = { i: 'ingrediente', s: 'inventario', p: 'producto' } as const;

export function partirRef(ref: unknown): { tipo: LetraDeArticulo; id: number } | null {
  const leida = /^([isp])(\d{1,12})$/.exec(String(ref ?? '').trim());
  return leida && { tipo: leida[1] as LetraDeArticulo, id: Number(leida[2]) };
}

export function leerArticulo(db: Base, ref: unknown): ArticuloStock | null {
  const partes = partirRef(ref);
  if (!partes) return null;
  const { tipo, id } = partes;
  const vivo = tipo === 'p' ? 'AND eliminado = 0' : '';
  const fila = db.prepare(`${SELECCION[tipo]} WHERE id = ? ${vivo}`).get(id);
  return fila ? articuloDe(tipo, fila as unknown as FilaDeArticulo) : null;
}

export const articuloDe = (letra: LetraDeArticulo, fila: FilaDeArticulo): ArticuloStock => ({
  ref: `${letra}${fila.id}`,
  tipo: TIPO[letra],
  categoria: fila.clase === 'producto' ? 'producto' : CATEGORIA[letra],
  id: fila.id,
  nombre: fila.nombre,
  unidad: fila.unidad || 'ud',
  unidad_guardada: fila.unidad || null,
  stock: fila.stock,
  gestionar_stock: fila.gestionar_stock === 1,
  agotado: fila.agotado === 1,
  agotado_propio: fila.agotado_propio === 1,
  agotado_auto: fila.agotado_auto === 1,
  minimo: fila.minimo,
  recuento_at: fila.recuento_at || null,
  nivel_at: fila.nivel_at || null,
});

const TABLA: Record<LetraDeArticulo, string> = { i: 'ingredientes', s: 'insumos', p: 'productos' };

/** Writes columns of the article's own row, by the names that its table gives them, and nothing else. */
export function escribirArticulo(db: Base, ref: unknown, cambios: Record<string, Valor>): void {
  const partes = partirRef(ref);
  const columnas = Object.keys(cambios).map((columna) => `${columna} = ?`);
  if (!partes || !columnas.length) return;
  const { tipo, id } = partes;
  if (tipo === 'p') columnas.push("updated_at = datetime('now')");
  db.prepare(`UPDATE ${TABLA[tipo]} SET ${columnas.join(', ')} WHERE id = ?`).run(
    ...Object.values(cambios),
    id,
  );
}

/** Stores a quantity and nothing else: the caller has rounded it and registers the movement. */
export function guardarStock(
  db: Base,
  ref: unknown,
  valor: number,
  { recuento = false }: { recuento?: boolean } = {},
): void {
  escribirArticulo(db, ref, { stock_actual: valor, ...(recuento && { recuento_at: ahoraIso() }) });
}

/** Instants of the stock: ISO 8601 with "Z" and no fraction, unlike the base's own clock. */
export const ahoraIso = (): string => isoDeUtc(nowUtc());

export const redondear = (valor: number): number => Math.round(valor * 1e6) / 1e6;

/** `nombre` is the field as the message calls it: «La cantidad». */
export function numeroValido(valor: unknown, nombre: string): number {
  const numero = String(valor ?? '').trim() === '' ? Number.NaN : Number(valor);
  if (!(Math.abs(numero) <= MAX_STOCK)) throw fallo(`${nombre} no es un número válido.`, 400);
  return numero;
}

/** The quantity that a stock route asks for: `ajuste` adds (goods received), `stock_actual` replaces (a count). */
export const cantidadPedida = (
  antes: number | null,
  { ajuste, stock_actual }: { ajuste?: unknown; stock_actual?: unknown },
): number =>
  ajuste === undefined || ajuste === null
    ? numeroValido(stock_actual, 'La cantidad')
    : redondear((antes ?? 0) + numeroValido(ajuste, 'La cantidad'));

/** As the owner typed it; null when there is none. */
export const leerUnidad = (valor: unknown): string | null =>
  String(valor ?? '')
    .trim()
    .slice(0, 12) || null;

const UNIDADES = new Map(
  Object.entries({
    ud: ['ud', 'uds', 'u', 'unidad', 'unidades'],
    kg: ['kg', 'kilo', 'kilos'],
    l: ['l', 'lt', 'litro', 'litros'],
    g: ['g', 'gr', 'gramos'],
    ml: ['ml'],
  }).flatMap(([normal, escritas]) => escritas.map((escrita) => [escrita, normal] as const)),
);

/** Only for comparing: the unit stays stored as the owner typed it. */
export function normalizarUnidad(unidad: unknown): string {
  const escrita = colapsar(unidad).toLowerCase().replace(/[.\s]/g, '');
  return UNIDADES.get(escrita) ?? escrita;
}
