// How the panels of the copies write dates, sizes and contents.
import { mb } from '../../../../comun/megas.ts';
import type { CopiaInspeccionada } from '../../../../comun/tipos/copias.ts';
import { fechaServidor, horaDeServidor } from '../../../utils/fechas.ts';

const MEGA = 1024 * 1024;

export const SE_GUARDA_EN = 'en la carpeta "antes-de-restaurar"';

/**
 * Zero is written like null, as nothing at all.
 */
export const megasConComa = (bytes: number | null): string => (bytes ? mb(bytes) : '');

/**
 * Swaps the decimal comma for a point, «1,5 MB» to «1.5 MB», with a dash for zero or null.
 */
export const megasDeRegistro = (bytes: number | null): string => (bytes ? mb(bytes).replace(',', '.') : '—');

/**
 * Up to one mega inclusive it counts in KB, and never below 1: 100 bytes give «1 KB». Zero falls
 * through to the dash.
 */
export const tamanoDeCopia = (bytes: number): string =>
  bytes && bytes <= MEGA ? `${Math.max(1, Math.round(bytes / 1024))} KB` : megasDeRegistro(bytes);

export function resumenDeCopia({ resumen, fotos }: CopiaInspeccionada): string {
  const tablas = ['pedidos', 'productos', 'clientes', 'facturas'] as const;
  // A table absent from the summary counts as 0, whereas photos are left out when there are none.
  const cuentas = tablas.map((tabla) => `${resumen[tabla] ?? 0} ${tabla}`);
  return [...cuentas, ...(fotos ? [`${fotos} fotos`] : [])].join(' · ');
}

/** «19/11/2026 23:00»; empty for what is no instant. */
export function fechaHoraNube(instante: string | null | undefined): string {
  if (!instante) return '';
  const fecha = fechaServidor(instante);
  return Number.isNaN(fecha.getTime())
    ? ''
    : `${fecha.toLocaleDateString('es-ES')} ${horaDeServidor(instante)}`;
}

export function esperaRestante(hasta: string | null, ahora: number): string {
  // A null or unreadable date gives NaN, which becomes 0; a past one is raised to 0.
  const segundos = Math.max(0, Math.round((Date.parse(hasta ?? '') - ahora) / 1000) || 0);
  if (segundos < 60) return `${segundos} s`;
  // 305 seconds give 5 minutes and a remainder of 5, padded to «05».
  return `${Math.floor(segundos / 60)} min ${String(segundos % 60).padStart(2, '0')} s`;
}

/**
 * Splits on both kinds of slash. A path that ends in one has an empty last part and is returned
 * whole.
 */
export const nombreDeArchivo = (ruta: string | null): string | null => ruta?.split(/[\\/]/).at(-1) || ruta;
