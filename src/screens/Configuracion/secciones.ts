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
export const SECCIONES: Readonly<Partial<Record<ClaveDeSeccion, Seccion>>> = {
  // Datos
  cargos: seccion(async () => (await import('./datos/SeccionCargos.tsx')).SeccionCargos),

  // Personal

  // Supervisores

  // Impresoras

  // Conexiones
  conexion: seccion(async () => (await import('./conexion/PanelConexionCentral.tsx')).PanelConexionCentral),

  // Pantalla

  // Teléfono y avisos
  mensaje_de_prueba: seccion(async () => (await import('./telefono/MensajeDePrueba.tsx')).MensajeDePrueba),

  // Pagos y facturación

  // Actualizaciones y copias
};
