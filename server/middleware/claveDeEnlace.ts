// The door of the management web's API, which knows its caller by the link key alone, and its form of errors.
import type { ErrorRequestHandler, RequestHandler } from 'express';
import { baseDe } from '../compartidos.ts';
import { sinClave } from '../db/claveDePeticion.ts';
import type { Base } from '../db/sqlite.ts';
import { claveCoincide, estaHabilitada } from '../services/gestion/enlace.ts';
import { anotarConsulta } from '../services/gestion/rastro.ts';
import { type Fallo, fallo, mensajeDe } from '../utils/fallo.ts';
import { quedanDe } from '../utils/reloj.ts';
import { intentar } from '../utils/segundoPlano.ts';

/**
 * Twenty wrong keys within ten minutes close the door for the next ten.
 */
const FALLOS_MAX = 20;
const VENTANA_MS = 600_000;
const BLOQUEO_MS = 600_000;

/** One count for each server, so failures through the tunnel and on the local network add up. */
const limites = new WeakMap<Base, { fallos: number[]; bloqueadoHasta: number }>();

export const rutaInexistente = (): Fallo => fallo('Ruta inexistente.', 404, 'NO_ENCONTRADO');

export const exigirClaveDeEnlace: RequestHandler = (req, res, next) => {
  const db = baseDe(req);
  // A link that is switched off answers like a missing route, before the key is looked at or a
  // failure counted.
  if (!estaHabilitada(db)) throw rutaInexistente();

  const ahora = Date.now();
  const limite = limites.getOrInsert(db, { fallos: [], bloqueadoHasta: 0 });
  // This stands before the key is compared, so during a block even the right key gets 429.
  const quedan = quedanDe(BLOQUEO_MS, limite.bloqueadoHasta, ahora);
  if (quedan) {
    // Rounded up to whole seconds: 1,500 ms left gives 2, and a remainder under a second gives 1,
    // not 0.
    res.set('Retry-After', String(Math.ceil(quedan / 1000)));
    throw fallo(
      'Demasiados intentos con una clave incorrecta. Espera unos minutos.',
      429,
      'DEMASIADOS_INTENTOS',
    );
  }

  if (!claveCoincide(db, /^Bearer\s+(\S+)$/i.exec(req.get('Authorization') ?? '')?.[1])) {
    // Failures older than the window drop out as the new one is added. The twentieth still answers
    // 401, and the block shows from the next call. The fresh entry has no failures, so counting
    // starts over once the block ends.
    limite.fallos = [...limite.fallos.filter((instante) => ahora - instante <= VENTANA_MS), ahora];
    if (limite.fallos.length >= FALLOS_MAX)
      limites.set(db, { fallos: [], bloqueadoHasta: ahora + BLOQUEO_MS });
    throw fallo('La clave de enlace falta o no es correcta.', 401, 'CLAVE_INCORRECTA');
  }

  // One right key forgives the earlier failures of every caller of this server, as they share the
  // count.
  limite.fallos = [];
  intentar('[gestion] error:', () => sinClave(() => anotarConsulta(db, `${req.method} ${req.path}`)));
  next();
};

/**
 * Below 500 the caller gets the error's own code and message. From 500 up the message goes only to
 * the log, and the answer is a fixed text with status 500, even if the error said 503.
 */
export const errorDeGestion: ErrorRequestHandler = (error: Partial<Fallo>, _req, res, next) => {
  if (res.headersSent) return next(error);
  const { status = 500, codigo = 'PETICION_INVALIDA', message } = error;
  if (status < 500) return void res.status(status).json({ error: { code: codigo, message } });
  console.error('[gestion] error:', mensajeDe(error));
  res.status(500).json({ error: { code: 'ERROR_INTERNO', message: 'No se pudo atender la petición.' } });
};
