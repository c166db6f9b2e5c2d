import { type ComponentType, lazy } from 'react';
import type { IdPantalla } from '../../comun/tipos/sesion.ts';
import type { MesaConAlergias } from '../utils/pedido/pedidoEnCurso.ts';
import type { ClaveDeSeccion } from './Configuracion/pestanasAjustes.ts';
import { NuevoPedidoScreen } from './Venta/NuevoPedidoScreen.tsx';

/** The settings block, or the field, that a notice leads to. */
export type AjusteInicial = { seccion: ClaveDeSeccion } | { campo: string };

export interface PropsDePantalla {
  /** The table that a new order is started for. */
  mesaInicial: MesaConAlergias | null;
  /** The sale has taken that table: it is handed over once. */
  onMesaTomada(): void;
  /** Each request is a new record. */
  ajusteInicial?: AjusteInicial | undefined;
}

type Pantalla = ComponentType<PropsDePantalla>;

const aparte = (cargar: () => Promise<Pantalla>) => lazy(async () => ({ default: await cargar() }));

/** The shell fetches it ahead: the board is opened with a queue waiting. */
export const traerTablero = () => import('./Cocina/PedidosScreen.tsx');

/** The screen for each id. All but the sale load with `lazy`. */
export const PANTALLAS: Readonly<Record<IdPantalla, Pantalla>> = {
  'nuevo-pedido': NuevoPedidoScreen,
  pedidos: aparte(async () => (await traerTablero()).PedidosScreen),
  mesas: aparte(async () => (await import('./Mesas/MesasScreen.tsx')).MesasScreen),
  historial: aparte(async () => (await import('./Historial/HistorialScreen.tsx')).HistorialScreen),
  caja: aparte(async () => (await import('./Caja/CajaScreen.tsx')).CajaScreen),
  fichajes: aparte(async () => (await import('./Fichajes/FichajesScreen.tsx')).FichajesScreen),
  clientes: aparte(async () => (await import('./Clientes/ClientesScreen.tsx')).ClientesScreen),
  informes: aparte(async () => (await import('./Informes/InformesScreen.tsx')).InformesScreen),
  analitica: aparte(async () => (await import('./Analitica/AnaliticaScreen.tsx')).AnaliticaScreen),
  facturas: aparte(async () => (await import('./Facturas/FacturasScreen.tsx')).FacturasScreen),
  productos: aparte(async () => (await import('./Carta/CartaScreen.tsx')).CartaScreen),
  actualizaciones: aparte(
    async () => (await import('./Actualizaciones/ActualizacionesScreen.tsx')).ActualizacionesScreen,
  ),
  ajustes: aparte(async () => (await import('./Configuracion/ConfigScreen.tsx')).ConfigScreen),
};
