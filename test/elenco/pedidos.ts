// What people do with orders.
import type { LineaNueva, NuevoPedido, PedidoCompleto } from '../../comun/tipos/pedido.ts';
import type { Lograr } from './restaurante.ts';

/**
 * Each verb goes through the `lograr` it is handed, so it carries that person's headers and
 * rejects on a status of 400 or more.
 */
export const conPedidos = (lograr: Lograr) => ({
  /** At the counter unless `tipo` says otherwise. */
  crearPedido: (pedido: Partial<NuevoPedido> & { items: LineaNueva[] }): Promise<PedidoCompleto> =>
    lograr('POST', '/api/pedidos', { tipo: 'mesa', ...pedido }),
  pedido: (id: number): Promise<PedidoCompleto> => lograr('GET', `/api/pedidos/${id}`),
  // The body holds the new state alone; the order's other fields are not sent.
  ponerEstado: (id: number, estado: PedidoCompleto['estado']): Promise<PedidoCompleto> =>
    lograr('PATCH', `/api/pedidos/${id}/estado`, { estado }),
  anadir: (id: number, linea: LineaNueva): Promise<PedidoCompleto> =>
    lograr('POST', `/api/pedidos/${id}/items`, linea),
  borrarPedido: (id: number): Promise<void> => lograr('DELETE', `/api/pedidos/${id}`),
});
