import type { PedidoListado } from './tipos/pedido.ts';

/**
 * What the customer of a paid order gets once it comes to `total`: the price of what was taken off, unless a refund of
 * its invoice has given him that already.
 */
export const porDevolver = (antes: Pick<PedidoListado, 'total' | 'devuelto'>, total: number): number =>
  Math.max(0, antes.total - Math.max(total, antes.devuelto));
