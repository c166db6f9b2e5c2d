// The delivery drivers: their shifts, what they collect and what they hand in. Amounts are cents.
import type { EstadoPedido, FilaPedido } from './pedido.ts';

/** The states of a delivery order that has not left yet. */
export const ESTADOS_PRE_SALIDA: readonly EstadoPedido[] = [
  'pendiente',
  'aceptado',
  'en_preparacion',
  'listo',
];

export const FONDO_MAX = 100_000;

export interface FilaRepartidor {
  id: number;
  nombre: string;
  telefono: string | null;
  /** 0 once deactivated. */
  activo: number;
  estado_turno: 'disponible' | 'en_reparto' | 'fuera_turno';
  turno_inicio: string | null;
  fondo_turno: number;
  created_at: string;
  updated_at: string;
}

/** A driver with the figures of his open shift. */
export interface Repartidor extends FilaRepartidor {
  /** When the first of the orders that he has on the street left. */
  salida_at: string | null;
  pedidos_activos: number;
  efectivo_a_liquidar: number;
  pedidos_turno: number;
  /** Float and cash, less what he has already handed in; negative when he handed in more. */
  a_entregar: number;
  a_entregar_total: number;
  efectivo_entregado: number;
  pagos: PagosPorForma;
  propinas: Propinas;
}

/** What GET /api/repartidores answers. */
export interface ListaDeRepartidores {
  repartidores: Repartidor[];
  /** Minutes out after which the screens flag a driver. */
  aviso_minutos: number;
  /** The float offered to a driver who goes on shift. */
  fondo_diario: number;
}

export interface DatosDeRepartidor {
  nombre: string;
  telefono?: string | null;
}

// ---- Payments

export type FormaDePago = 'efectivo' | 'datafono' | 'tarjeta';

type PagosPorForma = Record<FormaDePago, { importe: number; cuenta: number }>;

/** The driver already holds those in cash, and is owed those paid by card. They are in no cash sum. */
export interface Propinas {
  efectivo: number;
  tarjeta: number;
  total: number;
}

export interface PagoDeRepartidor {
  pedido_id: number;
  numero_dia: number | null;
  hora: string | null;
  direccion: string;
  importe: number;
  forma: FormaDePago;
  propina: number;
}

export interface ResumenDePagos {
  pagos: PagoDeRepartidor[];
  totales: PagosPorForma & { propinas: Propinas };
}

export type AlcanceDePagos = 'turno' | 'dia';

export interface PagosDeRepartidor extends ResumenDePagos {
  repartidor: Pick<FilaRepartidor, 'id' | 'nombre'>;
  alcance: AlcanceDePagos;
  /** The local day, when that is the scope. */
  fecha?: string;
  desde: string | null;
  hasta: string;
}

// ---- Settlement

export interface PedidoLiquidado
  extends Pick<
    FilaPedido,
    | 'id'
    | 'numero_dia'
    | 'direccion'
    | 'total'
    | 'estado'
    | 'estado_pago'
    | 'metodo_pago'
    | 'hora_salida'
    | 'hora_vuelta'
    | 'efectivo_recibido'
    | 'efectivo_cambio'
  > {
  /** The driver hands in cash for it. */
  efectivo: boolean;
  /** How much; close-outs from before it was stored have the whole total. */
  a_entregar?: number;
  /** Some of it counts as cash before its payment is known. */
  estimado: boolean;
}

export interface LiquidacionDeTurno {
  repartidor_id: number;
  nombre: string;
  desde: string | null;
  pedidos: PedidoLiquidado[];
  pedidosContados: number;
  efectivoTotal: number;
  /** The part of `efectivoTotal` that is still unpaid on the street. */
  efectivoEstimado: number;
  fondo: number;
  propinas: Propinas;
  /** Handed in at the tills during the shift. */
  entregado: number;
}

export interface CierreDeTurno extends LiquidacionDeTurno {
  cierre_id: number;
  hasta: string;
}

/** The work stands whatever became of its paper. */
export type ResultadoDeImpresion = { ok: true } | { ok: false; error: string };

export interface SalidaHecha {
  ok: true;
  impresion: ResultadoDeImpresion;
}

export interface TurnoCerrado extends SalidaHecha {
  cierre: CierreDeTurno;
}

// ---- Statistics

export interface CifrasDeReparto {
  pedidos: number;
  efectivo: number;
  tarjeta: number;
  /** It also holds what was delivered and never paid. */
  total: number;
}

interface FilaDeEstadistica extends CifrasDeReparto {
  repartidor_id: number;
  nombre: string;
  dia: string | null;
}

export interface EstadisticasDeReparto {
  desde: string;
  hasta: string;
  porDia: boolean;
  filas: FilaDeEstadistica[];
  totales: CifrasDeReparto;
}
