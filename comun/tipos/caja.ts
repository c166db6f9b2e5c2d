// The tills: cash movements, drawer openings, close-outs and what the till screen reads.
// Money is whole cents; instants are UTC texts "YYYY-MM-DD HH:MM:SS"; days are local "YYYY-MM-DD".
import type { Caja } from './equipo.ts';
import type { EstadoPedido, MetodoPago, TipoInvitacion, TipoPedido } from './pedido.ts';

export const TIPOS_MOVIMIENTO = ['salida', 'entrada'] as const;
export type TipoMovimiento = (typeof TIPOS_MOVIMIENTO)[number];

/** What is done when the drawer opens; also the kinds of remembered reasons. */
export const TIPOS_APERTURA = ['entrada', 'salida', 'sin_movimiento'] as const;
export type TipoApertura = (typeof TIPOS_APERTURA)[number];

/** Cash in or out of a drawer that is no sale. An entry with a driver is that driver's hand-over. */
export interface MovimientoCaja {
  id: number;
  concepto: string;
  importe: number;
  nota: string | null;
  repartidor_id: number | null;
  repartidor_nombre: string | null;
  /** The close-out that counted it. */
  cierre_id: number | null;
  created_at: string;
  tipo: TipoMovimiento;
  /** `cajon`: noted when the drawer was opened by hand; it cannot be deleted. */
  origen: 'caja' | 'cajon';
  usuario_nombre: string | null;
  caja: string;
  equipo: string | null;
  proveedor_id: number | null;
  proveedor_nombre: string | null;
  gseq: number | null;
}

/** A movement as its ticket needs it. */
export interface MovimientoDetallado extends MovimientoCaja {
  proveedor: { nombre: string; nif: string | null; telefono: string | null } | null;
  cierre: { id: number; hasta: string } | null;
}

export interface AperturaCajon {
  id: number;
  motivo: string;
  tipo: TipoApertura;
  importe: number;
  movimiento_id: number | null;
  /** 0: the printer failed and `error` says why. */
  abierto: number;
  error: string | null;
  usuario_nombre: string | null;
  cierre_id: number | null;
  created_at: string;
  origen: 'manual' | 'cobro' | 'movimiento';
  pedido_id: number | null;
  caja: string;
  equipo: string | null;
}

export interface MotivoCaja {
  id: number;
  tipo: TipoApertura;
  texto: string;
}

/** Body of POST /api/caja/movimientos. */
export interface NuevoMovimiento {
  tipo?: TipoMovimiento;
  concepto?: string;
  importe: number;
  nota?: string | null;
  repartidor_id?: number | null;
  proveedor_id?: number | null;
  proveedor_nombre?: string | null;
  caja?: string;
  quien?: string;
  guardar_motivo?: boolean;
}

/** Body of POST /api/caja/cajon/abrir. */
export interface NuevaApertura extends Omit<NuevoMovimiento, 'tipo' | 'concepto' | 'importe' | 'nota'> {
  tipo: TipoApertura;
  motivo: string;
  importe?: number;
  quien: string;
}

/** An opening had no printer to send its pulse to: nobody expects such a drawer to open by itself. */
export const SIN_IMPRESORA_DE_CAJON =
  'No hay impresora de tickets configurada (Ajustes > Impresoras): abre el cajón con la llave';

export interface ResultadoCajon {
  abierto: boolean;
  error: string | null;
}

export type MovimientoAnotado = MovimientoCaja & { cajon: ResultadoCajon };

export type AperturaHecha = ResultadoCajon & {
  apertura: AperturaCajon;
  movimiento: MovimientoCaja | null;
};

// ---- A period of a till

export interface ResumenVentas {
  pedidosContados: number;
  ventasEfectivo: number;
  ventasTarjeta: number;
  ventasTotal: number;
}

export interface Movimientos {
  salidas: MovimientoCaja[];
  totalSalidas: number;
  entradas: MovimientoCaja[];
  totalEntradas: number;
  /** What drivers handed over; never part of the expected cash. */
  entregas: MovimientoCaja[];
  totalEntregas: number;
}

/** Own invoices issued in the period, by what became of them. */
export interface FacturasDePeriodo {
  emitidas: number;
  anuladas: number;
  modificadas: number;
}

export interface LineaInvitada {
  id: number;
  pedido: number;
  numero: number;
  fecha: string;
  producto: string;
  cantidad: number;
  notas: string | null;
  tipo: TipoInvitacion;
  /** Percent; only on lines under the staff discount. */
  descuento?: number;
  valor: number;
  quien: string | null;
  motivo: string | null;
  equipo: string;
  caja: string;
}

interface SumaInvitada {
  unidades: number;
  valor: number;
}

export interface Invitaciones extends SumaInvitada {
  lineas: LineaInvitada[];
  invitacion: SumaInvitada;
  consumo_personal: SumaInvitada;
}

/** What a period shows besides its money. */
interface DetalleDePeriodo {
  facturas: FacturasDePeriodo;
  aperturas: AperturaCajon[];
  invitaciones: Invitaciones;
}

export interface PeriodoPendiente extends Movimientos, DetalleDePeriodo {
  caja: string;
  cajaNombre: string;
  desde: string;
  hasta: string;
  efectivoInicialSugerido: number;
  cambioBilletesSugerido: number | null;
  resumen: ResumenVentas;
  turnos: { dia: number; noche: number };
  jornada: string;
}

// ---- Close-outs

/** The face values that are counted, in cents. */
export const BILLETES = [10000, 5000, 2000, 1000, 500] as const;
export const MONEDAS = [200, 100, 50, 20, 10, 5] as const;

/** Face value in cents to units. */
export type Recuento = Record<string, number>;

export interface FilaDeRecuento {
  valor: number;
  unidades: number;
  importe: number;
}

export interface RecuentoDetallado {
  billetes: FilaDeRecuento[];
  monedas: FilaDeRecuento[];
  totalBilletes: number;
  totalMonedas: number;
}

/** Body of POST /api/caja/cerrar. */
export interface NuevoCierre {
  efectivo_inicial?: number;
  efectivo_contado?: number;
  notas?: string | null;
  caja?: string;
  /** Replaces `efectivo_contado`. */
  recuento?: Recuento;
  cambio_billetes?: number;
  /** Start of the period that was counted: 409 when it is no longer the open one. */
  desde?: string;
}

export interface CierreCaja {
  id: number;
  /** Exclusive. */
  desde: string;
  /** Inclusive. */
  hasta: string;
  pedidos_contados: number;
  ventas_efectivo: number;
  ventas_tarjeta: number;
  ventas_total: number;
  efectivo_inicial: number;
  efectivo_esperado: number;
  efectivo_contado: number;
  /** Counted minus expected. */
  descuadre: number;
  notas: string | null;
  total_salidas: number;
  total_entradas: number;
  total_entregas: number;
  created_at: string;
  caja: string;
  usuario_nombre: string | null;
  /** These three are null when the cash was typed as a total. */
  cambio_billetes: number | null;
  cambio_apertura: number | null;
  retirado: number | null;
  /** Null, like the next two, on close-outs older than the column. */
  pedidos_dia: number | null;
  pedidos_noche: number | null;
  jornada: string | null;
  recuento: RecuentoDetallado | null;
}

export type CierreConDetalle = CierreCaja &
  Pick<Movimientos, 'salidas' | 'entradas' | 'entregas'> &
  DetalleDePeriodo;

// ---- What the till screen reads

interface CabeceraDeDia {
  caja: string;
  cajaNombre: string;
  fecha: string;
  esHoy: boolean;
}

export type DiaDeCaja = CabeceraDeDia &
  (
    | { estado: 'cerrado'; cierres: CierreConDetalle[]; posterior: PeriodoPendiente | null }
    | { estado: 'abierto'; pendiente: PeriodoPendiente }
    | ({ estado: 'sin_cierre'; desde: string; hasta: string; resumen: ResumenVentas } & Movimientos &
        DetalleDePeriodo)
  );

export interface SaldoCaja {
  caja: string;
  nombre: string;
  principal: boolean;
  estado: Caja['estado'];
  desde: string;
  fondo: number;
  ventasEfectivo: number;
  ventasTarjeta: number;
  pedidos: number;
  entradas: number;
  entregas: number;
  salidas: number;
  efectivoEsperado: number;
  aperturas: number;
  aperturasPorCobro: number;
  ultimoCierre: { id: number; hasta: string; descuadre: number } | null;
}

export interface CajaFueraDeLista {
  caja: string;
  nombre: string;
  /** The device was revoked, or no longer carries a till. */
  motivo: 'baja' | 'sin_caja';
  efectivoEsperado: number;
}

/** What GET /api/caja/cajas answers. */
export interface CajasDelLocal {
  miCaja: string;
  cajas: Caja[];
  resumen: SaldoCaja[];
  fueraDeLista: CajaFueraDeLista[];
}

export interface PedidoSinPagar {
  id: number;
  numero_dia: number | null;
  tipo: TipoPedido;
  mesa_numero: string | null;
  estado: EstadoPedido;
  created_at: string;
  cliente_nombre: string | null;
  repartidor_nombre: string | null;
  pendiente: number;
}

export interface PagosPendientes {
  pedidos: PedidoSinPagar[];
  total: number;
}

/** Some days of one till, or of `todas`. */
export type DiasDeCaja = { desde: string; hasta: string; caja: string };

/** What a list of movements can be narrowed to. */
export type ClaseDeApunte = TipoMovimiento | 'entrega' | 'apertura';

export interface MovimientosDeDias extends Movimientos {
  caja: string;
  desde: string;
  hasta: string;
  aperturas: AperturaCajon[];
  /** How many openings come after these, when only the first ones were asked for. */
  faltan?: number;
}

export interface InvitacionesDeDias extends Invitaciones {
  desde: string;
  hasta: string;
  caja: string;
}

// ---- Money collected in some days

/** What the summary is asked with; an empty filter lets everything through. */
export type ConsultaDeResumen = DiasDeCaja & { metodo: string; origen: string; repartidor_id: string };

interface FiltrosResumen {
  desde: string;
  hasta: string;
  metodo: string | null;
  origen: string | null;
  repartidorId: number | null;
  /** Only on the way to the printer. */
  repartidorNombre?: string | null;
  caja: string;
}

export interface TotalesResumen {
  efectivoLocal: number;
  efectivoReparto: number;
  efectivoPorRepartidor: { repartidor_id: number | null; nombre: string; total: number; pedidos: number }[];
  tarjetaLocal: number;
  tarjetaReparto: number;
  total: number;
  pedidos: number;
}

export interface PedidoCobrado {
  id: number;
  numero_dia: number | null;
  tipo: TipoPedido;
  mesa_numero: string | null;
  direccion: string | null;
  total: number;
  estado: EstadoPedido;
  metodo_pago: MetodoPago;
  pagado_at: string;
  repartidor_id: number | null;
  repartidor_nombre: string | null;
  cobrado_caja: string | null;
  cobrado_equipo: string | null;
  importe_efectivo: number;
  importe_tarjeta: number;
  /** Names of the devices that collected it. */
  cobrado_en: string;
}

export interface ResumenDeDias {
  filtros: FiltrosResumen;
  resumen: TotalesResumen;
  invitaciones: Invitaciones;
  pedidos: PedidoCobrado[];
}

/** Both are server times. */
export interface RelojAtrasado {
  /** What the principal's clock says. */
  reloj: string;
  /** When the newest order, invoice or close-out was made. */
  ultimo: string;
}
