// How the customer display looks until the owner changes it.
import type { EscalasDeVenta, EsperaPantalla } from './tipos/pantallaCliente.ts';

/**
 * All importers share this one object: copy it before changing a size.
 */
export const TAMANOS_VENTA_DEFECTO: EscalasDeVenta = {
  general: 100,
  lineas: 100,
  detalles: 100,
  total: 100,
  cabecera: 100,
};

export const COLORES_DEFECTO = { color: '#f4f1ea', acento: '#1f4d3a' };

/**
 * A shallow copy still shares `escalas`, so copy that too before changing it.
 */
export const ESPERA_DEFECTO: EsperaPantalla = {
  escalas: { nombre: 100, bienvenida: 100, hora: 100 },
  colores: null,
  fuente: 'predeterminada',
  fuente_todo: false,
  negrita_nombre: true,
};

/**
 * It has the same three keys as `escalas` above.
 */
export const COLORES_AUTOMATICOS = { nombre: null, bienvenida: null, hora: null };

/**
 * A CSS font list: the first one installed is used.
 */
export const FUENTE_DEFECTO =
  "'Segoe UI', system-ui, -apple-system, Roboto, 'Helvetica Neue', Arial, sans-serif";
