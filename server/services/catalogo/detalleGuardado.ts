import type { DetalleGuardado } from '../../../comun/tipos/detalle.ts';

/** The stored detail of a line, from its column or already read; null when there is none or it is unreadable. */
export function leerDetalleGuardado(detalle: unknown): DetalleGuardado | null {
  let leido = detalle;
  if (typeof detalle === 'string') {
    try {
      leido = JSON.parse(detalle);
    } catch {
      return null;
    }
  }
  return leido !== null && typeof leido === 'object' && !Array.isArray(leido) ? leido : null;
}
