import type { PedidoListado } from './tipos/pedido.ts';

/** What the customer of a paid order gets once it comes to `total`: his invoice's refund may have given it already. */
export const porDevolver = (antes: Pick<PedidoListado, 'total' | 'devuelto'>, total: number): number =>
  Math.max(0, antes.total - antes.devuelto - total);
