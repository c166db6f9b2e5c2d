/*
 * Reduces a product's two kitchen fields to one choice, with sin_cocina overriding cocina.
 */
import type { Producto } from '../../../comun/tipos/producto.ts';

/** Null: that of its family. */
export type CocinaElegida = number | 'ninguna' | null;

export const cocinaDe = (producto: Pick<Producto, 'cocina' | 'sin_cocina'>): CocinaElegida =>
  producto.sin_cocina ? 'ninguna' : producto.cocina;
