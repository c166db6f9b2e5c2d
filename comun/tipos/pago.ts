// What screens hear about money that arrives from outside the till: the card gateway, links and drivers.

export interface AvisoDePedido {
  pedido_id: number;
  numero_dia?: number | null;
}

export interface PagoRecibido extends AvisoDePedido {
  importe: number;
}

/** Money was taken that the order did not expect. */
export interface PagoDiscrepante extends PagoRecibido {
  motivo: string;
}

export interface CobroDeRepartidor extends PagoRecibido {
  recibido?: number | null;
  cambio?: number | null;
  repartidor?: { nombre?: string } | null;
}

export interface FalloDeCobro extends AvisoDePedido {
  importe?: number | null;
  repartidor?: string | null;
  motivo: string;
}
