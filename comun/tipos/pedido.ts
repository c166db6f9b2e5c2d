// An order as it travels between server and screens. Money is whole cents; flags are 0 or 1;
// instants are UTC texts "YYYY-MM-DD HH:MM:SS".
import type { Canal } from './canales.ts';
import type { Cliente } from './cliente.ts';

/** In the order of an order's life. */
export const ESTADOS = [
  'pendiente',
  'aceptado',
  'en_preparacion',
  'listo',
  'en_reparto',
  'entregado',
  'cancelado',
] as const;
export type EstadoPedido = (typeof ESTADOS)[number];

export const TIPOS_PEDIDO = ['mesa', 'recogida', 'delivery'] as const;
export type TipoPedido = (typeof TIPOS_PEDIDO)[number];

export const ETIQUETAS_TIPO_PEDIDO: Readonly<Record<TipoPedido, string>> = {
  mesa: 'Mesa',
  recogida: 'Recogida',
  delivery: 'Delivery',
};

/** As the board's tabs name them; so do the till and the recycle bin. */
export const DESTINOS_DE_PEDIDO: Readonly<Record<TipoPedido, string>> = {
  mesa: 'Local',
  recogida: 'Recogida',
  delivery: 'Domicilio',
};

const ORIGENES = ['tpv', 'retell', 'web', 'kiosko', 'camarero'] as const;
export type OrigenPedido = (typeof ORIGENES)[number];

export const ETIQUETAS_ORIGEN: Readonly<Record<OrigenPedido, string>> = {
  tpv: 'Manual',
  retell: 'Teléfono',
  web: 'Web',
  kiosko: 'Kiosko',
  camarero: 'Camarero',
};

export const TIPOS_INVITACION = ['invitacion', 'consumo_personal'] as const;
/** A treat for the customer, or staff consumption at cost 0. */
export type TipoInvitacion = (typeof TIPOS_INVITACION)[number];

export type EstadoPago = 'pendiente' | 'pagado' | 'fallido';
export const METODOS = ['efectivo', 'tarjeta'] as const;
export type MetodoPago = (typeof METODOS)[number];
export type EstadoEnvio = 'pendiente' | 'enviado' | 'error';

/** The order's own row. */
export interface FilaPedido {
  id: number;
  tipo: TipoPedido;
  mesa_numero: string | null;
  cliente_id: number | null;
  estado: EstadoPedido;
  estado_pago: EstadoPago;
  total: number;
  notas: string | null;
  direccion: string | null;
  origen: OrigenPedido;
  /** The number people call it by; null on orders older than day numbers: then the id. */
  numero_dia: number | null;
  repartidor_id: number | null;
  hora_salida: string | null;
  hora_vuelta: string | null;
  metodo_pago: MetodoPago | null;
  pagado_at: string | null;
  cierre_turno_id: number | null;
  /** An account that stays open until it is charged. */
  evento: 'cumpleanos' | null;
  evento_nombre: string | null;
  avisador: number | null;
  pago_previsto: MetodoPago | null;
  /** 1: nothing of it prints by itself until it is released. */
  cocina_retenida: number;
  /** JSON text; the full object carries the list. */
  alergias: string | null;
  efectivo_recibido: number | null;
  efectivo_cambio: number | null;
  cobro_repartidor_cobro_id: string | null;
  paga_con: number | null;
  /** For the driver; never part of the total. */
  propina: number;
  voz_llamada_id: string | null;
  impresion_diferida: number;
  aviso_menu: 'corregido' | 'revisar' | 'sin' | null;
  total_agente: number | null;
  tiempo_estimado_min: number | null;
  /** Staff discount of the whole order, in percent. */
  descuento_personal: number | null;
  camarero_id: number | null;
  equipo: string | null;
  cobrado_equipo: string | null;
  cobrado_caja: string | null;
  /** The close-out whose end the clock had not reached when it was paid. */
  tras_cierre: number | null;
  usuario_id: number | null;
  cobrado_usuario_id: number | null;
  estado_actualizado_en: string;
  created_at: string;
  updated_at: string;
}

/** A line's own row. */
export interface FilaLinea {
  id: number;
  pedido_id: number;
  producto_id: number;
  cantidad: number;
  /** What one unit is charged: after the staff discount, 0 for a gift. */
  precio_unitario: number;
  notas: string | null;
  invitacion_tipo: TipoInvitacion | null;
  /** What one unit of a gift was worth. */
  precio_original: number | null;
  /** Menu price of one unit while the staff discount applies. */
  precio_sin_dto: number | null;
  /** Units added later that their kitchen has not printed yet. */
  pendiente_cocina: number;
  /** Units that their kitchen got on a ticket of additions while the order's own is still to come there. */
  adelantado_cocina: number;
  invitacion_usuario_id: number | null;
  invitacion_motivo: string | null;
  detalle_json: string | null;
  venta_nombre: string | null;
  venta_familia: string | null;
  venta_iva: number | null;
  /** The rate on its invoice, once the tax agency's record or the outside provider has it. */
  iva_facturado: number | null;
}

/** What a line shows of its product as the menu holds it now. */
export interface DatosDeProducto {
  producto_nombre: string;
  producto_iva_porcentaje: number | null;
  /** Effective kitchen: the product's own, else its family's. */
  producto_cocina: number | null;
  producto_sin_cocina: number;
  producto_en_sigue: number | null;
  producto_sigue_json: string | null;
  producto_familia_orden: number;
}

export interface LineaPedido extends FilaLinea, DatosDeProducto {
  ingredientes: string[];
  alergenos: string[];
  /** The line holds something the customer declared an allergy to. */
  alergia_cliente: boolean;
  /** Kitchen whose ticket prints it. */
  cocina: number | null;
  /** It has no kitchen of its own and rides on another one's ticket. */
  cocina_prestada?: boolean;
  /** Positions of the note's parts chosen in an extras step; in the full order only. */
  partes_extra?: number[];
  /** Those chosen in any other step. */
  partes_elegidas?: number[];
}

/** A line taken off the order; it counts nowhere and can be brought back once. */
export interface LineaAnulada
  extends Omit<FilaLinea, 'precio_sin_dto' | 'venta_nombre' | 'venta_familia' | 'venta_iva'>,
    DatosDeProducto {
  /** 1 once the kitchen has been told on paper. */
  impreso: number;
  usuario_nombre: string | null;
  created_at: string;
  cocina: number | null;
  partes_extra?: number[];
  partes_elegidas?: number[];
}

export interface AvisoAlergenos {
  producto_id: number;
  producto: string;
  alergenos: string[];
}

export interface EventoPedido {
  id: number;
  evento: string;
  detalle: string;
  created_at: string;
}

/** The latest customer-ticket print of the order. */
export interface ImpresionTicket {
  id: number;
  pedido_id: number;
  estado: EstadoEnvio;
  intentos: number;
  ultimo_error: string | null;
  impresora_nombre: string | null;
  equipo: string | null;
  created_at: string;
  updated_at: string;
}

export interface ImpresionCocina {
  cocina: number;
  estado: EstadoEnvio;
  intentos: number;
  ultimo_error: string | null;
  /** The kitchen has its ticket: what has not come out is another copy, asked for by hand. */
  repetida?: true;
}

/** The latest ready notice to the customer. */
export interface NotificacionPedido {
  id: number;
  pedido_id: number;
  canal: 'sms' | 'whatsapp';
  estado: EstadoEnvio;
  intentos: number;
  ultimo_error: string | null;
  created_at: string;
  updated_at: string;
}

export interface FacturaDePedido {
  id: number;
  pedido_id: number;
  estado: EstadoEnvio;
  referencia_externa: string | null;
  /** Only on the system's own invoices. */
  tipo?: string;
  propia?: true;
  /** Only on invoices of an outside provider. */
  url_pdf?: string | null;
  intentos?: number;
  ultimo_error?: string | null;
  /** 1 on a failed one that the provider may have issued all the same. */
  en_duda?: number;
  /** The tax agency has refused its record. */
  rechazada?: true;
}

/** What a part of a split bill paid for, when it was paid by lines. */
export interface LineaCobrada {
  item_id: number;
  producto: string;
  unidades: number;
  importe: number;
}

/** One part of a split bill. */
export interface CobroPedido {
  id: number;
  pedido_id: number;
  importe: number;
  metodo: MetodoPago;
  origen: 'manual' | 'redsys';
  pago_id: number | null;
  comensal: string | null;
  detalle_json: string | null;
  created_at: string;
  usuario_id: number | null;
  fuente: string | null;
  master_pago_id: string | null;
  equipo: string | null;
  caja: string | null;
  /** The close-out whose end the clock had not reached: the part belongs to the period after it. */
  tras_cierre: number | null;
  lineas: LineaCobrada[] | null;
}

/** The account of an order: what has been paid and what is still due. */
export interface CuentaDePedido {
  cobros: CobroPedido[];
  cobrado: number;
  pendiente: number;
  /** Line id to units already paid by parts that were paid by lines. */
  unidades_pagadas: Record<number, number>;
  /** What the customer has got back for cancelled invoices of it, in cash or on his card. */
  devuelto: number;
}

/** What charging a part of an order answers. */
export interface ParteCobrada {
  pedido: PedidoCompleto;
  /** Null when there was nothing to collect. */
  cobro: Omit<CobroPedido, 'lineas'> | null;
  /** True once, for the part that settles the order. */
  liquidada: boolean;
  pendiente: number;
}

/** A part of an order that a customer is to pay by scanning its link. */
export interface CobroQr {
  pagoId: number;
  importe: number;
  pendiente: number;
  url: string;
  qrDataUrl: string;
}

export interface DatosWeb {
  codigo: string | null;
  estado_web: 'recibido' | 'aceptado' | 'rechazado';
  devolucion_pendiente: boolean;
  minutos: number | null;
  motivo_rechazo: string | null;
  /** What the customer wrote about the whole order. */
  observaciones: string | null;
}

/** An order as boards and lists carry it. */
export interface PedidoListado extends Omit<FilaPedido, 'alergias'>, CuentaDePedido {
  items: LineaPedido[];
  /** Allergen keys or free texts the customer declared. */
  alergias: string[];
  avisos_alergenos: AvisoAlergenos[];
  items_anulados: LineaAnulada[];
  cliente?: Cliente | null;
  impresion?: ImpresionTicket;
  notificacion?: NotificacionPedido;
  factura?: FacturaDePedido;
  /** Kitchens whose ticket prints for this order, ascending. */
  cocinas: number[];
  web: DatosWeb | null;
  camarero_nombre: string | null;
  impresiones_cocina: ImpresionCocina[];
  /** Kitchens that have dishes on paper with another note than now, or under other allergies. */
  notas_sin_imprimir: number[];
  /** A kitchen ticket that should be on paper is not, or no longer says what is wanted. */
  comanda_sin_imprimir: boolean;
  /** Made in the business day that was running when it was read. */
  de_esta_jornada: boolean;
}

/** The one shape in which answers, events, tickets and feeds carry an order. */
export interface PedidoCompleto extends PedidoListado {
  historial: EventoPedido[];
  /** Absent without a customer. */
  cliente?: Cliente;
  /** Only in the answer to a creation: removals that the dish does not hold. */
  avisos_sin?: string[];
  /** Only there too, for a till: the kitchens with a printer and dishes of it that never print orders of its type. */
  cocinas_sin_comanda?: string[];
}

/** What GET /api/pedidos/tablero answers. */
export interface Tablero {
  pedidos: PedidoListado[];
  /** Finished and paid orders of earlier days that were left out. */
  anteriores: number;
}

type LineaSimple = FilaLinea & DatosDeProducto;

/** An order of the history: with its lines and customer only. */
export interface PedidoDeHistorial extends FilaPedido {
  items: LineaSimple[];
  cliente: Cliente | null;
  web: DatosWeb | null;
  camarero_nombre: string | null;
}

/** What the history shows of an order. */
export type FilaDeHistorial = Pick<
  PedidoDeHistorial,
  | 'id'
  | 'created_at'
  | 'tipo'
  | 'mesa_numero'
  | 'evento'
  | 'evento_nombre'
  | 'origen'
  | 'direccion'
  | 'total'
  | 'estado'
> & {
  items: Pick<LineaSimple, 'producto_nombre' | 'cantidad' | 'notas'>[];
  cliente: Pick<Cliente, 'nombre' | 'telefono'> | null;
  web: Pick<DatosWeb, 'codigo' | 'devolucion_pendiente'> | null;
};

/** The newest orders of some days, beside what all of those days add up to. */
export interface PaginaDeHistorial {
  pedidos: FilaDeHistorial[];
  cuantos: number;
  /** Cents, without the cancelled orders. */
  facturado: number;
}

/** An order of the delivery list. */
export interface PedidoDeReparto extends FilaPedido {
  items: LineaSimple[];
  cliente: Cliente | null;
  repartidor_nombre: string | null;
  forma_cobro: 'pendiente' | 'datafono' | 'tarjeta' | 'efectivo';
}

/** What the screens show, search and add up of it. */
export type FilaDeReparto = Pick<
  PedidoDeReparto,
  | 'id'
  | 'tipo'
  | 'numero_dia'
  | 'created_at'
  | 'estado'
  | 'estado_pago'
  | 'metodo_pago'
  | 'pago_previsto'
  | 'pagado_at'
  | 'origen'
  | 'direccion'
  | 'notas'
  | 'total'
  | 'propina'
  | 'hora_salida'
  | 'hora_vuelta'
  | 'repartidor_nombre'
  | 'forma_cobro'
> & {
  items: Pick<LineaSimple, 'producto_nombre' | 'notas'>[];
  cliente: Pick<Cliente, 'nombre' | 'telefono'> | null;
};

export interface CuentaAbierta {
  id: number;
  numero_dia: number | null;
  evento: 'cumpleanos';
  evento_nombre: string | null;
  mesa_numero: string | null;
  total: number;
  created_at: string;
  /** Absent from an older principal. */
  alergias?: string[];
}

/** A product as it is ordered: prices always come from the menu. */
export interface LineaNueva {
  producto_id: number;
  /** 1 when absent. */
  cantidad?: number;
  /** Ids of the chosen step options, repeated for several of one. */
  selecciones?: (number | string)[];
  notas?: string | null;
  /** Ingredients to leave out. */
  sin?: string | string[];
  /** Paid extras by name. */
  extras?: (string | { texto: string; veces?: number })[];
  /** Cents; only for the free-price product. */
  precio_libre?: number;
  invitacion?: TipoInvitacion | null;
}

export interface CosteExtra {
  concepto: string;
  importe: number;
}

/** Body of POST /api/pedidos. */
export interface NuevoPedido {
  tipo: TipoPedido;
  items: LineaNueva[];
  mesa_numero?: string | null;
  cliente?: { nombre?: string | null; telefono?: string | null } | null;
  notas?: string | null;
  direccion?: string | null;
  origen?: 'tpv' | 'kiosko' | 'camarero';
  canal?: Canal;
  evento?: string | null;
  evento_nombre?: string | null;
  extras?: CosteExtra[];
  avisador?: number | string | null;
  pago_previsto?: MetodoPago | null;
  alergias?: string[] | string | null;
  /** Euros. */
  paga_con?: number | string | null;
  camarero_id?: number | null;
  descuento_personal?: boolean;
  /** Kiosk and waiter orders: hold the kitchen tickets. */
  retener_cocina?: boolean;
  /** Counter orders: print nothing until it is charged. */
  cobrar_antes_de_imprimir?: boolean;
}

/** An order of the recycle bin. */
export interface PedidoBorrado {
  /** The bin row's own id: the one that brings it back. */
  id: number;
  pedido_id: number;
  numero_dia: number | null;
  tipo: TipoPedido | null;
  mesa_numero: string | null;
  cliente_nombre: string | null;
  cliente_telefono: string | null;
  total: number;
  estado_previo: EstadoPedido | null;
  estado_pago: EstadoPago | null;
  metodo_pago: MetodoPago | null;
  factura: string | null;
  pedido_creado_en: string | null;
  anulado_at: string;
  motivo: string;
  usuario_nombre: string | null;
  restaurado_en: string | null;
  restaurado_pedido_id: number | null;
  /** A full copy is kept: it comes back with everything it had. */
  completo: boolean;
  lineas: { producto: string; cantidad: number; precio_unitario: number; notas: string | null }[];
}

export interface Papelera {
  total: number;
  pendientes: number;
  pedidos: PedidoBorrado[];
}

export interface PedidoRecuperado {
  pedido: PedidoCompleto;
  avisos: string[];
  completo: boolean;
}

export interface RecuperacionDeTodos {
  recuperados: number;
  parciales: number;
  /** Complete ones that came back with something to look at. */
  avisos: number;
  fallidos: { numero: number | null; error: string }[];
}

/** What has to be typed to delete many orders at once. */
export const PALABRA_DE_CONFIRMACION = 'BORRAR';

export interface BorradoDePedidos {
  borrados: number;
  /** File name of the copy of the base; null when there was nothing to delete. */
  copia: string | null;
}

export interface FinalizacionDePedidos {
  finalizados: number;
}

/** Another device that has an order open. */
export interface EquipoEditando {
  equipo: string;
  nombre: string;
}
