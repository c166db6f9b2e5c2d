// The close-out reports of the tills. `base` is the amount without VAT; everything is whole cents.
import type { RecuentoDetallado } from './caja.ts';

/** In the order in which every report carries them. */
export const SECCIONES = ['arqueo', 'salones', 'tramos', 'articulos', 'familias', 'anulaciones'] as const;
export type Seccion = (typeof SECCIONES)[number];

export const TITULOS: Readonly<Record<Seccion, string>> = {
  arqueo: 'Arqueo',
  salones: 'Ventas por salones',
  tramos: 'Ventas por tramos horarios',
  articulos: 'Ventas por artículos',
  familias: 'Ventas por familias',
  anulaciones: 'Anulaciones',
};

interface FilaDeArqueo {
  caja: string;
  nombre: string;
  desde: string;
  hasta: string;
  pedidos: number;
  /** Null on close-outs older than the column, like the next one. */
  pedidos_dia: number | null;
  pedidos_noche: number | null;
  fondo: number;
  efectivo: number;
  tarjeta: number;
  total: number;
  entradas: number;
  salidas: number;
  entregas: number;
  esperado: number;
}

export interface CajaAbierta extends FilaDeArqueo {
  estado: 'abierta';
}

export interface CajaCerrada extends FilaDeArqueo {
  estado: 'cerrada';
  cierre: number;
  jornada: string;
  usuario: string | null;
  notas: string | null;
  contado: number;
  descuadre: number;
  recuento: RecuentoDetallado | null;
  cambio_billetes: number | null;
  cambio_apertura: number | null;
  retirado: number | null;
}

export const TOTALES_DE_ARQUEO = [
  'pedidos',
  'pedidos_dia',
  'pedidos_noche',
  'fondo',
  'efectivo',
  'tarjeta',
  'total',
  'entradas',
  'salidas',
  'entregas',
  'esperado',
  'contado',
  'descuadre',
  'cambio_apertura',
  'retirado',
] as const;

export interface Arqueo {
  cajas: (CajaAbierta | CajaCerrada)[];
  totales: Record<(typeof TOTALES_DE_ARQUEO)[number], number>;
}

export interface Valor {
  importe: number;
  base: number;
}

type PorPedidos = Valor & { pedidos: number };
type PorUnidades = Valor & { unidades: number };

export interface Anulada extends PorUnidades {
  fecha: string;
  tipo: string;
  pedido: number | null;
  articulo: string;
  quien: string | null;
  equipo: string | null;
  cobrado: boolean;
}

export interface SeccionesDeVentas {
  salones: { filas: (PorPedidos & { zona: string })[]; total: PorPedidos };
  tramos: { filas: (PorPedidos & { hora: number; tramo: string })[]; total: PorPedidos };
  articulos: { filas: (PorUnidades & { articulo: string; familia: string })[]; total: PorUnidades };
  familias: { filas: (PorUnidades & { familia: string })[]; total: PorUnidades };
  anulaciones: { filas: Anulada[]; total: PorUnidades };
}

interface Cobrado {
  /** What the tills took, parts of open bills included. */
  cobrado: number;
  /** The orders that became fully paid, with their whole total. */
  vendido: number;
}

/** Stored with every close-out: what was sold and voided in its period, as it was then. */
export type FotoDelPeriodo = { v: 1 } & SeccionesDeVentas & Cobrado;

export interface InformeCierre extends Partial<SeccionesDeVentas>, Cobrado {
  modo: 'parcial' | 'global' | 'cierre';
  /** Only in mode `cierre`. */
  cierre?: number;
  jornada: string;
  caja: string;
  cajaNombre: string;
  desde: string;
  hasta: string;
  secciones: Seccion[];
  arqueo?: Arqueo;
}

/** `false` prints that section without VAT. */
export type IvaPorSeccion = Partial<Record<Seccion, boolean>>;

/** A report that closes nothing; without `jornada`, the global one is of the business day that is running. */
export interface ConsultaDeInforme {
  modo: 'parcial' | 'global';
  caja: string;
  secciones: readonly Seccion[];
  jornada?: string;
}
