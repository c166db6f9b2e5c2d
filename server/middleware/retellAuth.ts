// The outside voice agent proves itself with its own key.
import type { RequestHandler } from 'express';
import { baseDe } from '../compartidos.ts';
import { getConfig } from '../services/config/configService.ts';
import { tokenCoincide } from '../services/equipos/origenPeticion.ts';
import { fallo } from '../utils/fallo.ts';

export const retellAuth: RequestHandler = (req, _res, next) => {
  const clave = getConfig(baseDe(req), 'retell_api_key');
  // A key that is not configured is the server's own failure, hence 500 and not 401. It must come
  // first, so that no header is compared with a missing key.
  if (!clave) throw fallo('clave de llamadas no configurada', 500);
  if (!tokenCoincide(clave, req.headers['x-api-key'])) throw fallo('API key inválida', 401);
  next();
};
