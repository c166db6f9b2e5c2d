// What people do at the moment of paying.
import type { ParteCobrada, PedidoCompleto } from '../comun/tipos/pedido.ts';
import type { ParteAPagar } from '../server/services/caja/cobrosService.ts';
import type { Persona } from './restaurante.ts';

export interface ConCobros {
  /** «Abrir caja»: the whole order, or what is left of it, in cash. */
  cobrar(id: number): Promise<PedidoCompleto>;
  cobrarParte(id: number, metodo: 'efectivo' | 'tarjeta', parte: ParteAPagar): Promise<ParteCobrada>;
  /** One part, or all of them. */
  deshacer(id: number, cobroId?: number): Promise<PedidoCompleto>;
}

export function conCobros<P extends Persona>(persona: P): P & ConCobros {
  const { lograr } = persona;
  return Object.assign(persona, {
    cobrar: (id) => lograr('POST', `/api/pedidos/${id}/marcar-pagado`),
    cobrarParte: (id, metodo, parte) => lograr('POST', `/api/pedidos/${id}/cobros`, { ...parte, metodo }),
    deshacer: (id, cobroId) =>
      lograr('DELETE', `/api/pedidos/${id}/cobros${cobroId === undefined ? '' : `/${cobroId}`}`),
  } satisfies ConCobros);
}
