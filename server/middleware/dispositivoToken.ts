// Decides which devices may call the principal, over HTTP and on the real-time channel.
import type { Request, RequestHandler } from 'express';
import type { Socket } from 'socket.io';
import type { Terminal } from '../../comun/tipos/terminal.ts';
import { baseDe } from '../compartidos.ts';
import type { Base } from '../db/sqlite.ts';
import {
  CABECERA_TOKEN,
  esFormularioSinOrigen,
  esPaginaAjena,
  esPeticionLocal,
  ipDe,
  type Origen,
  tokenCoincide,
  tokenDispositivos,
  tokenIlegible,
  vieneDeInternet,
} from '../services/equipos/origenPeticion.ts';
import { autenticar, hayTerminales } from '../services/equipos/terminalesService.ts';
import { fallo } from '../utils/fallo.ts';
import type { ServidorIo } from '../utils/io.ts';
import { estaBajo } from '../utils/rutas.ts';
import type { Puertas } from './puertas.ts';

export const CABECERA_TERMINAL = 'x-terminal-token';

declare global {
  namespace Express {
    interface Request {
      terminal?: Terminal;
      /** It comes from this PC, or its token was checked; an open network lets the others in too. */
      acreditada?: boolean;
    }
  }
}

const RECHAZOS = {
  TERMINAL_REVOCADO: [403, 'Este terminal ha sido desconectado por el master.'],
  TERMINAL_NO_AUTORIZADO: [401, 'Terminal no autorizado: el token no es válido.'],
  DISPOSITIVO_NO_AUTORIZADO: [
    401,
    'Dispositivo no autorizado: falta o no es válido el token (X-Dispositivo-Token).',
  ],
} as const;

type Veredicto = { rechazo: keyof typeof RECHAZOS } | { acreditada: boolean; terminal?: Terminal };

interface Llamada extends Origen {
  /** What a real-time connection shows in place of headers. */
  auth?: Socket['handshake']['auth'];
  contacto?: boolean;
}

/** While there is no token, whoever calls from the restaurant is let in. */
function juzgar(db: Base, llamada: Llamada): Veredicto {
  const token = tokenDispositivos(db);
  const abierta = !token && !hayTerminales(db) && !tokenIlegible(db);
  if (abierta && !vieneDeInternet(llamada)) return { acreditada: false };
  const { headers, auth = {}, contacto = false } = llamada;
  const tokenTerminal = headers[CABECERA_TERMINAL] || auth.terminalToken;
  if (tokenTerminal) {
    const visto = autenticar(db, tokenTerminal, { ip: ipDe(llamada), contacto });
    if (visto.ok) return { acreditada: true, terminal: visto.terminal };
    return { rechazo: visto.revocado ? 'TERMINAL_REVOCADO' : 'TERMINAL_NO_AUTORIZADO' };
  }
  if (token && tokenCoincide(token, headers[CABECERA_TOKEN] || auth.token)) return { acreditada: true };
  return { rechazo: 'DISPOSITIVO_NO_AUTORIZADO' };
}

/** Whoever calls from the restaurant is let in, and shows nothing. */
export const redAbierta = (db: Base): boolean => !('rechazo' in juzgar(db, { headers: {}, socket: {} }));

/** Photos are sent as a form, also by an app. */
const FOTOS = '/api/uploads';

export function crearMiddlewareDispositivo(puertas: Puertas): RequestHandler {
  return function dispositivoToken(req: Request, _res, next) {
    req.pide = puertas(req.path);
    const publica = req.pide === 'nada';
    const ajena = () =>
      esPaginaAjena(req, () => redAbierta(baseDe(req))) ||
      (esFormularioSinOrigen(req) && !estaBajo(req.path, FOTOS));
    if (!publica && ajena()) throw fallo('Una página web ajena no puede usar este equipo.', 403);
    req.acreditada = esPeticionLocal(req);
    if (publica || req.acreditada) return next();
    const veredicto = juzgar(baseDe(req), {
      headers: req.headers,
      socket: req.socket,
      contacto: req.method === 'POST' && req.path === '/api/terminal/contacto',
    });
    if ('rechazo' in veredicto) {
      const [status, mensaje] = RECHAZOS[veredicto.rechazo];
      throw fallo(mensaje, status, veredicto.rechazo);
    }
    req.acreditada = veredicto.acreditada;
    if (veredicto.terminal) req.terminal = veredicto.terminal;
    next();
  };
}

function juzgarSocket(db: Base, { address, headers, auth }: Socket['handshake']): Veredicto {
  const origen = { socket: { remoteAddress: address }, headers };
  return esPeticionLocal(origen) ? { acreditada: true } : juzgar(db, { ...origen, auth });
}

export function crearAutorizacionSocket(db: Base) {
  return function autorizarSocket(socket: Socket, next: (error?: Error) => void): void {
    const veredicto = juzgarSocket(db, socket.handshake);
    if ('rechazo' in veredicto) {
      next(new Error(veredicto.rechazo));
      // The refusal leaves a turn later, and the connection under it would stay open for ever.
      setImmediate(() => socket.conn.close());
      return;
    }
    if (veredicto.terminal) socket.data = { ...socket.data, terminalId: veredicto.terminal.id };
    next();
  };
}

/** After the device token has changed, or the first terminal has closed an open network. */
export function cerrarSocketsSinPermiso(db: Base, io: ServidorIo): void {
  for (const socket of [...io.sockets.sockets.values()]) {
    // Their program calls again by itself, and is told why it may not come in.
    if ('rechazo' in juzgarSocket(db, socket.handshake)) socket.conn.close();
  }
}
