import type { EstadoTelefono } from '../../../comun/tipos/telefono.ts';
import { type Datos, usarDatos } from '../servidor/usarDatos.ts';
import { usarEvento } from '../servidor/usarEvento.ts';

const SONDEO_MS = 15_000;

export const TEXTO_SIN_CONEXION =
  'Sin conexión con el servidor: ahora no pueden llegar pedidos por teléfono. Se recupera solo al volver internet.';

/** The state of the phone line, kept current; after a failed read the last one stays. */
export function usarEstadoTelefono(): Datos<EstadoTelefono> {
  const linea = usarDatos((api) => api.getTelefonoEstado(), { ambitos: ['config'], cadaMs: SONDEO_MS });
  usarEvento('telefono:estado', (estado) => linea.poner(() => estado));
  return linea;
}
