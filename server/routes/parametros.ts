// What several routers read from a request in the same way.
import type { Request } from 'express';
import type { Canal } from '../../comun/tipos/canales.ts';
import { normalizarCanal } from '../services/catalogo/canalesService.ts';
import { limitesDia } from '../services/config/jornadaService.ts';

/** Digits only, as the permissions judged the path: "7.0" is no id, and must not pass for 7. */
export function idDe(req: Request, parametro = 'id'): number {
  const texto = String(req.params[parametro]);
  return /^\d+$/.test(texto) ? Number(texto) : 0;
}

/** A local day of the query; what is no day is refused. */
export function diaDe(valor: unknown): string | undefined {
  if (!valor) return undefined;
  limitesDia(valor);
  return String(valor);
}

/** A kiosk can never pass for another channel, whatever its query or body say. */
export function canalDePeticion(req: Request, porDefecto: Canal | null = null): Canal | null {
  const cabecera = normalizarCanal(req.get('X-Canal'));
  if (cabecera === 'kiosco') return cabecera;
  return normalizarCanal(req.query.canal) ?? normalizarCanal(req.body?.canal) ?? cabecera ?? porDefecto;
}
