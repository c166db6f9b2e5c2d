// Tells every screen which area to read again after a write that succeeded.
import type { RequestHandler } from 'express';
import { ioDe } from '../compartidos.ts';
import { equipoDeReq } from '../services/equipos/equiposService.ts';
import { alResponder } from '../utils/respuestas.ts';

/** What a write under each prefix changes. Orders announce themselves. */
export const AMBITOS: Readonly<Record<string, string>> = {
  '/api/productos': 'catalogo',
  '/api/categorias': 'catalogo',
  '/api/canales': 'catalogo',
  '/api/insumos': 'catalogo',
  '/api/cargos': 'cargos',
  '/api/config': 'config',
  '/api/configuracion': 'config',
  '/api/usuarios': 'usuarios',
  '/api/clientes': 'clientes',
  '/api/camareros': 'camareros',
  '/api/equipos': 'equipos',
  '/api/cocinas': 'config',
  '/api/impresion-pedidos': 'config',
  '/api/proveedores': 'proveedores',
};

const SOLO_LEEN = new Set(['GET', 'HEAD', 'OPTIONS']);
/** Below `/api/usuarios`: they change no data. */
const SIN_CAMBIOS = new Set(['/login', '/logout', '/elevar']);

export const esEscritura = (metodo: string): boolean => !SOLO_LEEN.has(metodo);

/** To be mounted at that prefix. */
export function avisoDeCambios(rutaBase: string): RequestHandler {
  const ambito = AMBITOS[rutaBase];
  return (req, res, next) => {
    if (ambito && esEscritura(req.method) && !(ambito === 'usuarios' && SIN_CAMBIOS.has(req.path))) {
      const equipo = equipoDeReq(req);
      alResponder(res, () => {
        if (res.statusCode < 400) ioDe(req)?.emit('datos:cambio', { ambito, equipo });
      });
    }
    next();
  };
}
