import { type ComponentType, lazy } from 'react';
import type { ClaveDeSeccion } from './pestanasAjustes.ts';

/** What the frame offers a section; most take nothing. */
export interface PropsDeSeccion {
  /** The schema's fields as they are on the screen, saved or not. */
  valores: Readonly<Record<string, string>>;
  /** Has the frame read the stored values again. */
  onCambiada(): void;
}

type Seccion = ComponentType<PropsDeSeccion>;

const seccion = (cargar: () => Promise<Seccion>) => lazy(async () => ({ default: await cargar() }));

/**
 * The module of each key of `PESTANAS_AJUSTES`, loaded when its tab is shown. A section draws a `Bloque`, or an
 * `Apartado` when it ends a group's block, and loads and saves its own data.
 */
export const SECCIONES: Readonly<Record<ClaveDeSeccion, Seccion>> = {
  // Datos
  reset: seccion(async () => (await import('./copias/SeccionResetFabrica.tsx')).SeccionResetFabrica),
  personales: seccion(
    async () => (await import('./datos/SeccionOpcionesPersonales.tsx')).SeccionOpcionesPersonales,
  ),
  usuarios: seccion(async () => (await import('./usuarios/SeccionUsuarios.tsx')).SeccionUsuarios),
  cargos: seccion(async () => (await import('./datos/SeccionCargos.tsx')).SeccionCargos),

  // Personal
  repartidores: seccion(async () => (await import('./reparto/SeccionRepartidores.tsx')).SeccionRepartidores),
  camareros: seccion(async () => (await import('./personal/ListaCamareros.tsx')).ListaCamareros),

  // Supervisores
  supervisores: seccion(async () => (await import('./personal/SeccionSupervisores.tsx')).SeccionSupervisores),
  acceso_repartidores: seccion(
    async () => (await import('./reparto/SeccionAccesoWebReparto.tsx')).SeccionAccesoWebReparto,
  ),

  // Impresoras
  impresora: seccion(async () => (await import('./impresoras/SeccionImpresora.tsx')).SeccionImpresora),
  equipos: seccion(async () => (await import('./equipos/SeccionEquipos.tsx')).SeccionEquipos),
  cocinas: seccion(async () => (await import('./impresoras/SeccionCocinas.tsx')).SeccionCocinas),
  impresion_pedidos: seccion(
    async () => (await import('./impresoras/SeccionImpresionPedidos.tsx')).SeccionImpresionPedidos,
  ),

  // Conexiones
  conexion: seccion(async () => (await import('./conexion/PanelConexionCentral.tsx')).PanelConexionCentral),
  red: seccion(async () => (await import('./equipos/SeccionRedLocal.tsx')).SeccionRedLocal),
  modo: seccion(async () => (await import('./equipos/SeccionModoEquipo.tsx')).SeccionModoEquipo),
  voz: seccion(async () => (await import('./telefono/SeccionAgenteVoz.tsx')).SeccionAgenteVoz),
  terminales: seccion(async () => (await import('./equipos/SeccionTerminales.tsx')).SeccionTerminales),
  gestion: seccion(async () => (await import('./gestion/SeccionGestion.tsx')).SeccionGestion),
  cartaweb: seccion(async () => (await import('./cartaWeb/SeccionCartaWeb.tsx')).SeccionCartaWeb),

  // Pantalla
  pantalla_cliente: seccion(
    async () => (await import('./pantalla/SeccionPantallaCliente.tsx')).SeccionPantallaCliente,
  ),

  // Teléfono y avisos
  telefono: seccion(async () => (await import('./telefono/SeccionTelefono.tsx')).SeccionTelefono),
  tiempo_entrega: seccion(
    async () => (await import('./telefono/SeccionTiempoEntrega.tsx')).SeccionTiempoEntrega,
  ),
  mensaje_de_prueba: seccion(async () => (await import('./telefono/MensajeDePrueba.tsx')).MensajeDePrueba),

  // Pagos y facturación
  facturacion: seccion(async () => (await import('./facturacion/SeccionFacturacion.tsx')).SeccionFacturacion),
  estado_verifactu: seccion(
    async () => (await import('./facturacion/PanelEstadoVerifactu.tsx')).PanelEstadoVerifactu,
  ),

  // Actualizaciones y copias
  copias: seccion(async () => (await import('./copias/SeccionCopias.tsx')).SeccionCopias),
};
