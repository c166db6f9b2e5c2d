import type { PedidoListado } from './tipos/pedido.ts';

/**
 * What the customer of a paid order gets once it comes to `total`: the price of what was taken off, unless a refund of
 * its invoice has given him that already, of which an older principal says nothing.
 */
export const porDevolver = (
  { total: antes, devuelto = 0 }: Pick<PedidoListado, 'total' | 'devuelto'>,
  total: number,
): number => Math.max(0, antes - Math.max(total, devuelto));
