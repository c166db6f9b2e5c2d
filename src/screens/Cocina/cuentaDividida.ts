// The arithmetic of a bill paid in parts, in whole cents.
import type { LineaPedido } from '../../../comun/tipos/pedido.ts';

export const MAX_PARTES = 30;

type Linea = Pick<LineaPedido, 'id' | 'cantidad' | 'precio_unitario'>;
/** Line id to units. */
export type Unidades = Readonly<Record<number, number>>;

/** The parts add up to the amount; the cents that are left over go to the first ones. */
export function repartirEnPartes(importe: number, n: number): number[] {
  const partes = Math.max(1, Math.floor(n));
  const total = Math.max(0, Math.round(importe));
  const base = Math.floor(total / partes);
  return Array.from({ length: partes }, (_, i) => base + (i < total % partes ? 1 : 0));
}

/** Nobody pays less than a cent. */
export const partesEfectivas = (pedidas: number, pendiente: number): number =>
  Math.max(1, Math.min(pedidas, MAX_PARTES, pendiente));

export const unidadesLibres = ({ id, cantidad }: Pick<Linea, 'id' | 'cantidad'>, pagadas: Unidades): number =>
  Math.max(0, cantidad - (pagadas[id] ?? 0));

export const importeSeleccion = (lineas: readonly Linea[], seleccion: Unidades): number =>
  lineas.reduce((suma, { id, precio_unitario }) => suma + precio_unitario * (seleccion[id] ?? 0), 0);

export const lineasDeSeleccion = (seleccion: Unidades): { item_id: number; unidades: number }[] =>
  Object.entries(seleccion)
    .filter(([, unidades]) => unidades > 0)
    .map(([id, unidades]) => ({ item_id: Number(id), unidades }))
    .sort((a, b) => a.item_id - b.item_id);

export const esCobrable = ({ precio_unitario }: Pick<Linea, 'precio_unitario'>): boolean =>
  precio_unitario > 0;

/** Cut to what can still be paid; the very same object when nothing changes. */
export function recortarSeleccion(
  seleccion: Unidades,
  cobrables: readonly Linea[],
  pagadas: Unidades,
): Unidades {
  const recortada = Object.fromEntries(
    cobrables
      .map((linea) => [linea.id, Math.min(seleccion[linea.id] ?? 0, unidadesLibres(linea, pagadas))] as const)
      .filter(([, unidades]) => unidades > 0),
  );
  const igual =
    Object.keys(seleccion).length === Object.keys(recortada).length &&
    Object.entries(recortada).every(([id, unidades]) => seleccion[Number(id)] === unidades);
  return igual ? seleccion : recortada;
}
