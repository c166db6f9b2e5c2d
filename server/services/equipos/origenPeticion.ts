// Tells this PC, a terminal, a phone and the internet apart, and keeps the optional device token.
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { isIPv4 } from 'node:net';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { hayIpPublica } from '../../utils/network.ts';
import { estadoSecreto, revelarValor, setConfig } from '../config/configService.ts';

export const CLAVE_TOKEN = 'dispositivos_token';
export const CABECERA_TOKEN = 'x-dispositivo-token';

const LOCALES = new Set(['127.0.0.1', '::1', '::ffff:127.0.0.1']);

export interface Origen {
  headers: Record<string, unknown>;
  socket: { remoteAddress?: string | undefined };
}

const llegaDeAqui = ({ socket }: Origen): boolean => LOCALES.has(socket?.remoteAddress ?? '');

/** A public tunnel forwards from 127.0.0.1 too, but adds this header. */
const esReenviada = ({ headers }: Origen): boolean => headers['x-forwarded-for'] !== undefined;

const NOMBRE_LOCAL = /^(https?:\/\/)?(([\w.-]+\.)?localhost|127(\.\d{1,3}){3}|\[::1\])(:\d+)?$/i;

const esAjeno = (nombre: unknown): boolean => nombre !== undefined && !NOMBRE_LOCAL.test(String(nombre));

/** An address, a name without dots, or one with an ending that nobody can register: no page of the internet has it. */
const NOMBRE_DE_CASA =
  /^(\[.+\]|[\d.]+|[^.]+|.+\.(local|lan|home|home\.arpa|internal|localdomain|intranet))$/;

/** In its one form, whatever its capitals, port, zone or last dot. */
const nombreEn = (direccion: string): string | undefined =>
  URL.parse(direccion.replace(/%[^\]]*\]/, ']'))?.hostname.replace(/\.$/, '');

/**
 * Any web page open on a device of the restaurant can call this PC, with whatever headers it likes. Its `Origin`
 * gives it away, or its `Host` when it has made its own name point here; the public address has a `Host` of its own.
 */
export const esPaginaAjena = (req: Origen, redAbierta: () => boolean): boolean =>
  llegaDeAqui(req) ? esAjenaAqui(req) : esAjenaEnLaRed(req.headers, redAbierta);

const esAjenaAqui = (req: Origen): boolean =>
  esAjeno(req.headers.origin) || (!esReenviada(req) && esAjeno(req.headers.host));

function esAjenaEnLaRed({ origin, host }: Origen['headers'], redAbierta: () => boolean): boolean {
  const pedido = nombreEn(`http://${host}`) ?? '';
  if (origin) {
    // The page of an app has no web address.
    if (!esAjeno(origin) || !/^https?:/i.test(String(origin))) return false;
    if (nombreEn(String(origin)) !== pedido) return true;
  }
  // Where devices need a token, the name says nothing: no such page knows one.
  return esAjeno(host) && !NOMBRE_DE_CASA.test(pedido) && redAbierta();
}

const TIPO_DE_FORMULARIO =
  /^\s*(application\/x-www-form-urlencoded|multipart\/form-data|text\/plain)\s*(;|$)/i;

/** A form of any web page can hide where it comes from. An app's own page has no origin either, but sends JSON. */
export const esFormularioSinOrigen = ({ headers }: Origen): boolean =>
  headers.origin === 'null' && TIPO_DE_FORMULARIO.test(String(headers['content-type']));

export const esPeticionLocal = (req: Origen): boolean =>
  llegaDeAqui(req) && !esReenviada(req) && !esAjenaAqui(req);

const puertos = new WeakMap<Base, number>();

export const anotarPuertoPropio = (db: Base, puerto: number): void => void puertos.set(db, puerto);

/** What this server asked of itself would count as asked on this PC. By any other name it is refused as foreign. */
export const llevaAEsteServidor = (db: Base, direccion: string): boolean => {
  const url = URL.parse(direccion);
  return !!url && !esAjeno(url.hostname) && Number(url.port || 80) === puertos.get(db);
};

/** For each request to an address that the settings give. */
export function exigirOtroServidor(db: Base, direccion: string): void {
  if (llevaAEsteServidor(db, direccion))
    throw fallo('Esa dirección es la de este mismo programa: escribe la del otro servicio.', 400);
}

export function exigirEsteEquipo(req: Origen): void {
  if (!esPeticionLocal(req))
    throw fallo('Esto solo se puede hacer desde el equipo donde está instalada la aplicación', 403);
}

/** The caller's address as people write it. */
export const ipDe = ({ socket }: Origen): string | null =>
  socket.remoteAddress?.replace(/^::ffff:/, '') || null;

/** Some proxies add the port. */
const sinPuerto = (escrita: string): string =>
  escrita.trim().replace(/^(?:\[(.+)\]|([\d.]+))(?::\d+)?$/, '$1$2');

/** Through the public address, or straight from one. A phone of the house may call from a public IPv6 address. */
export function vieneDeInternet(req: Origen): boolean {
  const directa = ipDe(req) ?? '';
  const reenviadaPor = esReenviada(req) ? String(req.headers['x-forwarded-for']).split(',') : [];
  return hayIpPublica([...(isIPv4(directa) ? [directa] : []), ...reenviadaPor.map(sinPuerto)]);
}

/** From a PC of the restaurant: this one or a paired terminal. */
export const esDesdeUnPc = (req: Origen & { terminal?: unknown }): boolean =>
  Boolean(req.terminal) || esPeticionLocal(req);

/** Every request asks: one that cannot be read is not logged each time. */
export const tokenDispositivos = (db: Base): string | null =>
  revelarValor(db, CLAVE_TOKEN).valor.trim() || null;

/** It was set on another PC: nobody can show it, but it still keeps strangers out. */
export const tokenIlegible = (db: Base): boolean => estadoSecreto(db, CLAVE_TOKEN) === 'ilegible';

export function tokenCoincide(esperado: string, recibido: unknown): boolean {
  if (typeof recibido !== 'string' || !recibido) return false;
  const a = Buffer.from(esperado);
  const b = Buffer.from(recibido);
  return a.length === b.length && timingSafeEqual(a, b);
}

export function generarTokenDispositivos(db: Base): string {
  const token = randomBytes(18).toString('base64url');
  setConfig(db, CLAVE_TOKEN, token, { secret: true });
  return token;
}

export const quitarTokenDispositivos = (db: Base): void => setConfig(db, CLAVE_TOKEN, '');
