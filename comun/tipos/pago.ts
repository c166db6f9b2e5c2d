// What screens hear about money that arrives from outside the till: the card gateway, links and drivers.

export interface AvisoDePedido {
  pedido_id: number;
  numero_dia?: number | null;
}

export interface PagoRecibido extends AvisoDePedido {
  importe: number;
  repartidor_id?: number | null;
}

/** Money was taken that the order did not expect. */
export interface PagoDiscrepante extends PagoRecibido {
  motivo: string;
}

export interface CobroDeRepartidor extends PagoRecibido {
  cobro_id?: string;
  recibido?: number | null;
  cambio?: number | null;
  propina?: number;
  pagado_at?: string;
  repartidor?: { id?: unknown; nombre?: string } | null;
}

/** An order that this PC does not know is named by the central server's own texts. */
export interface FalloDeCobro {
  cobro_id?: string;
  pedido_id: number | string;
  numero_dia?: number | string | null;
  importe?: number | null;
  repartidor?: string | null;
  codigo?: string;
  motivo: string;
}
