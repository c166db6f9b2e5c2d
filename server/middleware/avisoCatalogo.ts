// Tells every screen which area to read again after a write that succeeded.
import type { RequestHandler } from 'express';
import type { Ambito } from '../../comun/eventos.ts';
import { ioDe } from '../compartidos.ts';
import { equipoDeReq } from '../services/equipos/equiposService.ts';
import { alResponder } from '../utils/respuestas.ts';

const SOLO_LEEN = new Set(['GET', 'HEAD', 'OPTIONS']);
/** Below `/api/usuarios`: they change no data. */
const SIN_CAMBIOS = new Set(['/login', '/logout', '/elevar']);

export const esEscritura = (metodo: string): boolean => !SOLO_LEEN.has(metodo);

/** To be mounted at the prefix whose writes change that. */
export function avisoDeCambios(ambito: Ambito): RequestHandler {
  return (req, res, next) => {
    if (esEscritura(req.method) && !(ambito === 'usuarios' && SIN_CAMBIOS.has(req.path))) {
      const equipo = equipoDeReq(req);
      alResponder(res, () => {
        if (res.statusCode < 400) ioDe(req)?.emit('datos:cambio', { ambito, equipo });
      });
    }
    next();
  };
}
