// Reads a request's body, once its caller is known to be welcome, and refuses what no route could work with.
import express, { type ErrorRequestHandler, type RequestHandler } from 'express';
import { fallo } from '../utils/fallo.ts';
import { estaBajo } from '../utils/rutas.ts';
import { esConocida } from './sesionUsuario.ts';

const MAX_PROFUNDIDAD = 40;
const DEMASIADO_LARGO =
  'Esto pesa demasiado para enviarlo desde este dispositivo: hazlo en el PC principal o en un terminal.';

declare global {
  namespace Express {
    interface Request {
      /** Signed webhooks are checked over the text as it came. */
      cuerpoCrudo?: string;
    }
  }
}

/** A compressed body is refused: a few kilobytes inflate to seconds of parsing. */
export const leerJson = (limit: string): RequestHandler[] => [
  express.json({
    limit,
    inflate: false,
    verify(req: express.Request, _res, cuerpo) {
      if (estaBajo(req.path, '/api/retell/inbound')) req.cuerpoCrudo = cuerpo.toString('utf8');
    },
  }),
  (req, _res, next) => {
    if (!esManejable(req.body, 0)) throw fallo('El contenido de la petición no es válido', 400);
    next();
  },
];

/** An object with a `toString` of its own cannot be read as text or number, and deep lists end the stack. */
function esManejable(valor: unknown, profundidad: number): boolean {
  if (typeof valor !== 'object' || valor === null) return true;
  if (profundidad > MAX_PROFUNDIDAD || Object.hasOwn(valor, 'toString')) return false;
  return Object.values(valor).every((dentro) => esManejable(dentro, profundidad + 1));
}

const demasiadoLargo: ErrorRequestHandler = (error, _req, _res, next) =>
  next(error.type === 'entity.too.large' ? fallo(DEMASIADO_LARGO, 413) : error);

const deDesconocidos = express.Router().use(leerJson('1mb'), demasiadoLargo);
/** A whole menu has to fit. */
export const deLaCasa = express.Router().use(leerJson('25mb'));

/** A long batch of the management web is read by its router, once the key is known to be right. */
const esLoteLargo = (req: express.Request): boolean =>
  estaBajo(req.path, '/api/gestion') && !(Number(req.get('Content-Length')) <= 2 ** 20);

export const leerCuerpo: RequestHandler[] = [
  (req, res, next) => {
    if (esLoteLargo(req)) return next();
    (req.pide === 'nada' || !esConocida(req) ? deDesconocidos : deLaCasa)(req, res, next);
  },
  express.urlencoded({ extended: false, inflate: false }),
];
