// What the stock offers to the other areas, in one place.
export * from './agotados.ts';
export * from './articuloDeOpcion.ts';
export * from './articulos.ts';
export { asegurarCategorias, listarArticulos } from './inventario.ts';
export * from './movimientos.ts';
export * from './opciones.ts';
