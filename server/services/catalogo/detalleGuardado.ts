import type { DetalleGuardado } from '../../../comun/tipos/detalle.ts';
import { leerJson } from '../../utils/json.ts';

/** The stored detail of a line, from its column or already read; null when there is none or it is unreadable. */
export function leerDetalleGuardado(detalle: unknown): DetalleGuardado | null {
  const leido = typeof detalle === 'string' ? leerJson(detalle) : detalle;
  return leido !== null && typeof leido === 'object' && !Array.isArray(leido) ? leido : null;
}
