// What people do at the moment of paying.
import type { ParteCobrada, PedidoCompleto } from '../../comun/tipos/pedido.ts';
import type { ParteAPagar } from '../../server/services/caja/registrarCobro.ts';
import type { Lograr } from './restaurante.ts';

export const conCobros = (lograr: Lograr) => ({
  /** «Abrir caja»: the whole order, or what is left of it, in cash. `pendiente`: what the screen shows. */
  cobrar: (id: number, pendiente?: number): Promise<PedidoCompleto> =>
    lograr('POST', `/api/pedidos/${id}/marcar-pagado`, { pendiente }),
  cobrarParte: (id: number, metodo: 'efectivo' | 'tarjeta', parte: ParteAPagar): Promise<ParteCobrada> =>
    lograr('POST', `/api/pedidos/${id}/cobros`, { ...parte, metodo }),
  /** One part, or all of them. */
  deshacer: (id: number, cobroId?: number): Promise<PedidoCompleto> =>
    lograr('DELETE', `/api/pedidos/${id}/cobros${cobroId === undefined ? '' : `/${cobroId}`}`),
});
