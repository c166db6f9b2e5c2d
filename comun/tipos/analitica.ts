// The sales analytics of a period. Money is cents and, like the percentages, is not rounded.
import type { Dias } from '../dias.ts';

export interface FiltrosAnalitica {
  periodo?: string;
  /** These two count only for the period `personalizado`. */
  desde?: string;
  hasta?: string;
  comparar?: string;
}

export type Granularidad = 'hora' | 'dia' | 'semana' | 'mes';

export interface ResumenDeAnalitica {
  ventas: number;
  numPedidos: number;
  ticketMedio: number;
  costeProducto: number;
  foodCostPct: number;
  margen: number;
  margenPct: number;
  /** How many of the units sold have a known cost: all, some, none; or nothing was sold. */
  costeInfo: 'real' | 'parcial' | 'estimado' | 'sin_datos';
  ventasSinIva: number;
  foodCostSinIvaPct: number;
  /** How many lines take their cost from the management web: all, some or none. */
  origenCoste: 'gestion' | 'mixto' | 'manual';
  /** The lines whose cost is estimated. */
  sinCoste: { lineas: number; lineasTotal: number; ventas: number; pctVentas: number };
}

export interface VentasYPedidos {
  ventas: number;
  pedidos: number;
  ticketMedio: number;
}

export interface VentasConCoste extends VentasYPedidos {
  coste: number;
  margen: number;
  foodCostPct: number;
}

/** The key is "09:00", a day, the Monday of a week or "2026-03". */
export type TramoDeEvolucion = VentasConCoste & { clave: string };

export interface ProductoVendido {
  id: number;
  nombre: string;
  categoria: string;
  unidades: number;
  ventas: number;
  coste: number;
  /** No line of it has an estimated cost. */
  costeReal: boolean;
  /** Some line of it takes its cost from the management web. */
  costeGestion: boolean;
  margen: number;
  pctVentas: number;
}

export interface CategoriaVendida {
  nombre: string;
  ventas: number;
  unidades: number;
  coste: number;
  margen: number;
  pct: number;
}

export type CanalDeVenta = VentasYPedidos & { nombre: string; pct: number };

export interface Analitica {
  rango: Dias;
  rangoComparado: Dias | null;
  granularidad: Granularidad;
  resumen: ResumenDeAnalitica;
  resumenComparado: ResumenDeAnalitica | null;
  /** In percent. */
  variaciones: Record<'ventas' | 'pedidos' | 'ticketMedio' | 'costeProducto' | 'margen', number> | null;
  evolucion: TramoDeEvolucion[];
  ventasPorHora: (VentasYPedidos & { hora: number })[];
  productos: ProductoVendido[];
  categorias: CategoriaVendida[];
  canales: CanalDeVenta[];
  origenes: CanalDeVenta[];
  diaSemana: { nombre: string; ventas: number; pedidos: number }[];
  mesas: {
    mesasTotales: number;
    ocupadasAhora: number;
    disponiblesAhora: number;
    pctOcupacionAhora: number;
    ticketMedioMesa: number;
    tiempoMedioMin: number | null;
    rotacion: number;
  };
  clientes: {
    clientesUnicos: number;
    nuevos: number;
    recurrentes: number;
    pctRecurrentes: number;
    pedidosPorCliente: number;
    ticketMedio: number;
  };
  costes: Pick<
    ResumenDeAnalitica,
    'foodCostPct' | 'margen' | 'margenPct' | 'ventasSinIva' | 'foodCostSinIvaPct' | 'sinCoste'
  > & {
    total: number;
    estadoDatos: ResumenDeAnalitica['costeInfo'];
    origen: ResumenDeAnalitica['origenCoste'];
    porCategoria: CategoriaVendida[];
    evolucion: TramoDeEvolucion[];
  };
  /** The days with orders, newest first. */
  tablaDetallada: (VentasConCoste & { fecha: string })[];
  insights: string[];
}
