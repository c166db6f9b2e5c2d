// Invoices in the plural: the list, its sums, and the orders that still wait for one.
import type { FacturaCompleta, FilaFactura, TipoFactura } from './factura.ts';
import type { EstadoPedido, MetodoPago, TipoPedido } from './pedido.ts';
import type { FacturacionDeFuera } from './verifactu.ts';

/** Texts, as a query carries them; an empty one does not filter. */
export type FiltrosDeFacturas = Record<
  'desde' | 'hasta' | 'tipo' | 'forma_pago' | 'serie' | 'cliente' | 'q',
  string
>;

export const CAMPOS_DE_LISTA = [
  'id',
  'serie',
  'anio',
  'numero',
  'numero_texto',
  'tipo',
  'estado',
  'fecha',
  'emitida_at',
  'cliente_nombre',
  'cliente_nif',
  'base',
  'iva',
  'total',
  'total_original',
  'forma_pago',
  'pedido_id',
  'motivo',
  'nota',
  'rectifica_id',
  'reemplazada_por_id',
  'origen',
  'editada_veces',
] as const;

export type FacturaDeLista = Pick<
  FacturaCompleta,
  (typeof CAMPOS_DE_LISTA)[number] | 'pedido_numero' | 'rectifica_numero' | 'reemplazada_por_numero'
>;

export interface PaginaDeFacturas {
  facturas: FacturaDeLista[];
  /** How many the filters keep, on whatever page. */
  total: number;
}

export type FacturaElegida = Pick<FilaFactura, 'id' | 'numero_texto' | 'total' | 'estado'>;

export interface SumaDeFacturas {
  n: number;
  total: number;
}

export interface ResumenDeFacturas {
  hoy: SumaDeFacturas;
  mes: SumaDeFacturas;
  periodo: {
    desde: string;
    hasta: string;
    /** Their total is what they were worth before. */
    anuladas: SumaDeFacturas;
    modificadas: number;
    facturado: SumaDeFacturas;
  };
}

export interface FacturasDeUnPedido {
  vigente: FacturaCompleta | null;
  facturas: FacturaCompleta[];
  /** Only when the order's invoices are not the own ones. */
  fuera?: FacturacionDeFuera;
}

interface PedidoDeLista {
  id: number;
  numero_dia: number | null;
  tipo: TipoPedido;
  total: number;
  created_at: string;
  cliente_id: number | null;
  cliente_nombre: string | null;
}

export interface PedidoPendienteDeFactura extends PedidoDeLista {
  metodo_pago: MetodoPago | null;
  pagado_at: string | null;
  /** Why an outside provider once refused it. */
  error_antiguo: string | null;
  factura_numero: string | null;
  factura_tipo: TipoFactura | null;
}

export interface PedidoSinCobrar extends PedidoDeLista {
  estado: EstadoPedido;
}

/** The order's own fields are null once it is deleted. */
export interface PedidoSinFactura {
  pedido_id: number;
  motivo: string | null;
  usuario_nombre: string | null;
  created_at: string;
  numero_dia: number | null;
  total: number | null;
  pagado_at: string | null;
}

export interface PendientesDeFactura {
  pendientes: PedidoPendienteDeFactura[];
  sin_factura: PedidoSinFactura[];
  sin_cobrar: PedidoSinCobrar[];
}

export interface LoteDeFacturas {
  emitidas: { pedido_id: number; factura_id: number; numero: string; yaExistia: boolean }[];
  fallidas: { pedido_id: number; error: string }[];
}
