// What prints by itself, and when: the settings of each order type, and what screens hear about printing.
import type { ImpresionTicket, TipoPedido } from './pedido.ts';

/** In the order of an order's life; `reparto` exists for deliveries only. */
export const MOMENTOS = ['entrar', 'preparar', 'reparto', 'manual'] as const;
export type MomentoImpresion = (typeof MOMENTOS)[number];
/** `no`: that kitchen never prints orders of the type by itself. */
export type MomentoCocina = MomentoImpresion | 'no';
export type SiNo = 'si' | 'no';

/** The rule of one order type as the settings show, send and store it. */
export interface AjustesImpresion {
  ticket: SiNo;
  ticket_cuando: MomentoImpresion;
  ticket_pagados: SiNo;
  ticket_copias: number;
  /** Empty: the usual ticket printer. */
  impresora: string;
  qr: 'heredar' | SiNo;
  cocina1_cuando: MomentoCocina;
  cocina2_cuando: MomentoCocina;
  cocinas_copias: number;
}

export type ReglaImpresion = AjustesImpresion & { id: TipoPedido; nombre: string };

/** What GET /api/impresion-pedidos answers. */
export interface ImpresionPedidos {
  tipos: ReglaImpresion[];
  cocinas: { id: number; nombre: string; impresora: string }[];
  defectos: AjustesImpresion;
  copias_max: number;
}

/** Event `impresion:actualizada`: only the order's id when it has no print row. */
export type ImpresionActualizada = Partial<ImpresionTicket> & { pedido_id: number };

/** A line of the narrow tickets: route sheets, settlements, cash movements, close-outs. */
export interface LineaTicket {
  texto: string;
  centrado?: boolean;
  negrita?: boolean;
}

/** What GET /api/pedidos/:id/ticket answers. */
export interface TicketDePedido {
  /** With the template's format marks and `{{qr}}` left in place. */
  texto: string;
  qr_url: string | null;
  escpos_base64: string;
}
