import { type ComponentType, lazy } from 'react';
import type { IdPantalla } from '../../comun/tipos/sesion.ts';
import { NuevoPedidoScreen } from './Venta/NuevoPedidoScreen.tsx';

export interface PropsDePantalla {
  /** The table chosen on the tables screen for a new order; empty without one. */
  mesaInicial: string;
  /** Starts a new order for a free table. */
  onIrANuevoPedido(mesa: string | number): void;
}

/** The shell fetches it ahead: the board is opened with a queue waiting. */
export const traerTablero = () => import('./Cocina/PedidosScreen.tsx');

/** The screen for each id. All but the sale load with `lazy`. */
export const PANTALLAS: Readonly<Record<IdPantalla, ComponentType<PropsDePantalla>>> = {
  'nuevo-pedido': NuevoPedidoScreen,
  pedidos: lazy(async () => ({ default: (await traerTablero()).PedidosScreen })),
  mesas: lazy(async () => ({ default: (await import('./Mesas/MesasScreen.tsx')).MesasScreen })),
  historial: lazy(() =>
    import('./Historial/HistorialScreen.tsx').then((m) => ({ default: m.HistorialScreen })),
  ),
  caja: lazy(async () => ({ default: (await import('./Caja/CajaScreen.tsx')).CajaScreen })),
  fichajes: lazy(async () => ({ default: (await import('./Fichajes/FichajesScreen.tsx')).FichajesScreen })),
  clientes: lazy(async () => ({ default: (await import('./Clientes/ClientesScreen.tsx')).ClientesScreen })),
  informes: lazy(() => import('./Informes/InformesScreen.tsx').then((m) => ({ default: m.InformesScreen }))),
  analitica: lazy(() =>
    import('./Analitica/AnaliticaScreen.tsx').then((m) => ({ default: m.AnaliticaScreen })),
  ),
  facturas: lazy(async () => ({ default: (await import('./Facturas/FacturasScreen.tsx')).FacturasScreen })),
  productos: lazy(() => import('./Carta/CartaScreen.tsx').then((m) => ({ default: m.CartaScreen }))),
  actualizaciones: lazy(() =>
    import('./Actualizaciones/ActualizacionesScreen.tsx').then((m) => ({ default: m.ActualizacionesScreen })),
  ),
  ajustes: lazy(() => import('./Configuracion/ConfigScreen.tsx').then((m) => ({ default: m.ConfigScreen }))),
};
