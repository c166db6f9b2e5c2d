// Products that share a folder name stand in the grid as one tile.
import { clave, colapsar } from '../../../comun/nombres.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';

/** What a tile reads of a product. */
export type ProductoDeRejilla = Pick<
  ProductoCompleto,
  | 'id'
  | 'nombre'
  | 'precio'
  | 'precio_libre'
  | 'foto_path'
  | 'disponible'
  | 'stock_gestionado'
  | 'stock_actual'
  | 'grupo_barra'
>;

export interface Carpeta<P> {
  clave: string;
  nombre: string;
  productos: P[];
}

export const esCarpeta = <P extends object>(pieza: P | Carpeta<P>): pieza is Carpeta<P> =>
  'productos' in pieza;

export const cuentaExistencias = (producto: ProductoDeRejilla, inventarioHabilitado: boolean): boolean =>
  inventarioHabilitado && Boolean(producto.stock_gestionado);

/** It can be sold now: neither switched off nor out of counted stock. */
export const sePuedeVender = (producto: ProductoDeRejilla, inventarioHabilitado: boolean): boolean =>
  Boolean(producto.disponible) &&
  !(cuentaExistencias(producto, inventarioHabilitado) && (producto.stock_actual ?? 0) <= 0);

/** A folder stands where its first product does; a name that only one product has makes no folder. */
export function agruparEnCarpetas<P extends ProductoDeRejilla>(productos: readonly P[]): (P | Carpeta<P>)[] {
  const porCarpeta = new Map<string, P[]>();
  for (const producto of productos) {
    const nombre = clave(producto.grupo_barra);
    porCarpeta.set(nombre, [...(porCarpeta.get(nombre) ?? []), producto]);
  }
  return productos.flatMap((producto): (P | Carpeta<P>)[] => {
    const nombre = clave(producto.grupo_barra);
    const juntos = porCarpeta.get(nombre) ?? [];
    if (!nombre || juntos.length < 2) return [producto];
    return juntos[0] === producto
      ? [{ clave: nombre, nombre: colapsar(producto.grupo_barra), productos: juntos }]
      : [];
  });
}

export function resumenCarpeta(productos: readonly ProductoDeRejilla[], inventarioHabilitado: boolean) {
  const precios = productos.map(({ precio }) => precio);
  const precio = Math.min(...precios);
  return {
    variantes: productos.length,
    precio,
    /** The prices differ. */
    desde: precios.some((otro) => otro !== precio),
    disponibles: productos.filter((producto) => sePuedeVender(producto, inventarioHabilitado)).length,
    foto: productos.find(({ foto_path }) => foto_path)?.foto_path ?? null,
  };
}
