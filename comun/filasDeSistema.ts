// Products and families that carry order lines which are no menu articles.
import { clave } from './nombres.ts';

/** Its line holds, in its note, what was ordered by phone. */
export const PRODUCTO_TELEFONO = 'Pedido telefónico (automático)';

export const PRODUCTOS_DE_SISTEMA = [PRODUCTO_TELEFONO, 'Gastos de envío (web)', 'Coste extra'] as const;

export const CATEGORIAS_DE_SISTEMA = [
  'Pedidos por teléfono (no tocar)',
  'Pedidos de la web (no tocar)',
  'Costes extras (no tocar)',
] as const;

const clavesDeProducto = new Set(PRODUCTOS_DE_SISTEMA.map(clave));
const clavesDeCategoria = new Set(CATEGORIAS_DE_SISTEMA.map(clave));

export const esProductoDeSistema = (nombre: unknown): boolean => clavesDeProducto.has(clave(nombre));

export const esCategoriaDeSistema = (nombre: unknown): boolean =>
  clavesDeCategoria.has(clave(nombre)) || /\(\s*no tocar\s*\)/i.test(String(nombre ?? ''));
