// Decides which devices may call the principal, over HTTP and on the real-time channel.
import type { Request, RequestHandler } from 'express';
import type { Socket } from 'socket.io';
import type { Terminal } from '../../comun/tipos/terminal.ts';
import { baseDe } from '../compartidos.ts';
import type { Base } from '../db/sqlite.ts';
import {
  CABECERA_TOKEN,
  esPaginaAjena,
  esPeticionLocal,
  ipDe,
  sinPrefijoIPv4,
  tokenCoincide,
  tokenDispositivos,
} from '../services/equipos/origenPeticion.ts';
import { autenticar, hayTerminales } from '../services/equipos/terminalesService.ts';
import { fallo } from '../utils/fallo.ts';
import { estaBajo } from '../utils/rutas.ts';

export const CABECERA_TERMINAL = 'x-terminal-token';

declare global {
  namespace Express {
    interface Request {
      terminal?: Terminal;
    }
  }
}

/** They authenticate in their own way or need no authentication. */
const RUTAS_PUBLICAS: readonly string[] = [
  '/pago',
  '/uploads',
  '/api/health',
  '/api/redsys/notificacion',
  '/api/twilio',
  '/api/pedidos-retell',
  '/api/carta',
  '/api/cliente',
  '/api/voz',
  '/api/gestion',
  '/api/terminal/alta',
  '/api/terminal/comprobar',
  '/api/terminal/info',
  '/api/retell/inbound',
  '/pantalla-cliente',
  '/api/pantalla-cliente/publico',
];

/** A settings button among the messaging service's own webhooks: it spends the owner's money. */
export const PRUEBA_DE_MENSAJES = '/api/twilio/test';

export const esRutaPublica = (ruta: string): boolean =>
  ruta !== PRUEBA_DE_MENSAJES && RUTAS_PUBLICAS.some((prefijo) => estaBajo(ruta, prefijo));

const RECHAZOS = {
  TERMINAL_REVOCADO: [403, 'Este terminal ha sido desconectado por el master.'],
  TERMINAL_NO_AUTORIZADO: [401, 'Terminal no autorizado: el token no es válido.'],
  DISPOSITIVO_NO_AUTORIZADO: [
    401,
    'Dispositivo no autorizado: falta o no es válido el token (X-Dispositivo-Token).',
  ],
} as const;

type Veredicto = { rechazo: keyof typeof RECHAZOS } | { terminal?: Terminal };

interface Credenciales {
  ip: string | null;
  tokenTerminal: unknown;
  tokenDispositivo: unknown;
  contacto?: boolean;
}

function juzgar(db: Base, deConfianza: boolean, credenciales: () => Credenciales): Veredicto {
  if (deConfianza) return {};
  const token = tokenDispositivos(db);
  if (!token && !hayTerminales(db)) return {};
  const { ip, tokenTerminal, tokenDispositivo, contacto = false } = credenciales();
  if (tokenTerminal) {
    const visto = autenticar(db, tokenTerminal, { ip, contacto });
    if (visto.ok) return { terminal: visto.terminal };
    return { rechazo: visto.revocado ? 'TERMINAL_REVOCADO' : 'TERMINAL_NO_AUTORIZADO' };
  }
  if (token && tokenCoincide(token, tokenDispositivo)) return {};
  return { rechazo: 'DISPOSITIVO_NO_AUTORIZADO' };
}

export function crearMiddlewareDispositivo(): RequestHandler {
  return function dispositivoToken(req: Request, _res, next) {
    const publica = esRutaPublica(req.path);
    if (!publica && esPaginaAjena(req)) throw fallo('Una página web ajena no puede usar este equipo.', 403);
    const deConfianza = publica || esPeticionLocal(req);
    const veredicto = juzgar(baseDe(req), deConfianza, () => ({
      ip: ipDe(req),
      tokenTerminal: req.headers[CABECERA_TERMINAL],
      tokenDispositivo: req.headers[CABECERA_TOKEN],
      contacto: req.method === 'POST' && req.path === '/api/terminal/contacto',
    }));
    if ('rechazo' in veredicto) {
      const [status, mensaje] = RECHAZOS[veredicto.rechazo];
      throw fallo(mensaje, status, veredicto.rechazo);
    }
    if (veredicto.terminal) req.terminal = veredicto.terminal;
    next();
  };
}

export function crearAutorizacionSocket(db: Base) {
  return function autorizarSocket(socket: Socket, next: (error?: Error) => void): void {
    const { address, headers, auth } = socket.handshake;
    const veredicto = juzgar(db, esPeticionLocal({ socket: { remoteAddress: address }, headers }), () => ({
      ip: sinPrefijoIPv4(address),
      tokenTerminal: headers[CABECERA_TERMINAL] || auth.terminalToken,
      tokenDispositivo: headers[CABECERA_TOKEN] || auth.token,
    }));
    if ('rechazo' in veredicto) {
      next(new Error(veredicto.rechazo));
      return;
    }
    if (veredicto.terminal) socket.data = { ...socket.data, terminalId: veredicto.terminal.id };
    next();
  };
}
