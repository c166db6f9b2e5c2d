import type { EstadoPedido } from './pedido.ts';

/** A pager and the order that holds it. */
export interface AvisadorEnUso {
  avisador: number;
  pedido_id: number;
  numero_dia: number | null;
  estado: EstadoPedido;
  total: number;
}

export interface Avisadores {
  /** 0: the restaurant uses no pagers. */
  cantidad: number;
  en_uso: AvisadorEnUso[];
}
