import type { PedidoListado } from '../../../comun/tipos/pedido.ts';

/** For tests: a table order just sent from the counter, with as much of it as the board's rules read. */
export const pedidoDePrueba = (datos: Partial<PedidoListado> = {}) =>
  ({
    id: 1,
    tipo: 'mesa',
    estado: 'pendiente',
    estado_pago: 'pendiente',
    origen: 'tpv',
    cocina_retenida: 0,
    aviso_menu: null,
    pago_previsto: null,
    cobrado: 0,
    created_at: '2026-10-29 11:00:00',
    estado_actualizado_en: '2026-10-29 11:00:00',
    updated_at: '2026-10-29 11:00:00',
    ...datos,
  }) as PedidoListado;
