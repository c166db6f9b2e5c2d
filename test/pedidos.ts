// What people do with orders.
import type { LineaNueva, NuevoPedido, PedidoCompleto } from '../comun/tipos/pedido.ts';
import type { Cabeceras, Persona, Restaurante } from './restaurante.ts';

export interface ConPedidos {
  /** At the counter unless `tipo` says otherwise. */
  crearPedido(
    pedido: Partial<NuevoPedido> & { items: LineaNueva[] },
    cabeceras?: Cabeceras,
  ): Promise<PedidoCompleto>;
  pedido(id: number): Promise<PedidoCompleto>;
  ponerEstado(id: number, estado: PedidoCompleto['estado']): Promise<PedidoCompleto>;
  anadir(id: number, linea: LineaNueva): Promise<PedidoCompleto>;
  borrarPedido(id: number): Promise<void>;
}

/** A person of the restaurant who also takes orders. */
export function quienPide(local: Restaurante, nombre: string, cabeceras?: Cabeceras): Persona & ConPedidos {
  return conPedidos(local.persona(nombre, cabeceras));
}

/**
 * Adds the order calls to the very object it is given and returns that object, so whatever else
 * its type `P` offers can still be used.
 */
export function conPedidos<P extends Persona>(persona: P): P & ConPedidos {
  // Later called without its object, so it must not depend on `this`.
  const { lograr } = persona;
  return Object.assign(persona, {
    // The order is spread after `tipo`, so a `tipo` of its own replaces 'mesa', even one that is
    // written out as undefined.
    crearPedido: (pedido, extra) => lograr('POST', '/api/pedidos', { tipo: 'mesa', ...pedido }, extra),
    pedido: (id) => lograr('GET', `/api/pedidos/${id}`),
    ponerEstado: (id, estado) => lograr('PATCH', `/api/pedidos/${id}/estado`, { estado }),
    anadir: (id, linea) => lograr('POST', `/api/pedidos/${id}/items`, linea),
    borrarPedido: (id) => lograr('DELETE', `/api/pedidos/${id}`),
  } satisfies ConPedidos);
}
