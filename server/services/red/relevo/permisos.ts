// The permits that let a terminal take over. The principal gets them with each heartbeat and hands each terminal
// its own when it greets. No token is ever logged.
import type { Base } from '../../../db/sqlite.ts';
import { esRegistro, leerJson, textoDe } from '../../../utils/json.ts';
import { estadoSecreto, getConfig, revelarValor, setConfig } from '../../config/configService.ts';
import { verificadorPinSupervisor } from '../../personal/supervisorService.ts';
import type { Log } from '../../tunel/logger.ts';

export interface Permiso {
  /** This terminal's id at the central server. */
  id: string;
  token: string;
  url: string;
  slave_id: string;
  /** The central server allows a handover after this long without the principal. */
  minutos: number | null;
  /** The verifier of the supervisor PIN, which has to be checked while the principal is away. */
  pin_supervisor: string | null;
}

interface Bloque {
  activo: true;
  url: string;
  minutos: number;
  terminales: Pick<Permiso, 'id' | 'token'>[];
}

const CLAVE = 'relevo_permisos';

/** Anything but a valid block takes the permits away. It answers whether the handover is on. */
export function guardarDelHeartbeat(db: Base, recibido: unknown, log: Pick<Log, 'info'>): boolean {
  const bloque = leerBloque(
    recibido,
    `https://${getConfig(db, 'tunel_master_host')?.trim()}/api/reparto/relevo`,
  );
  const texto = bloque ? JSON.stringify(bloque) : '';
  const guardado = revelarValor(db, CLAVE);
  if (guardado.error || guardado.valor !== texto) {
    const antes = situacion(leerBloque(leerJson(guardado.valor)));
    setConfig(db, CLAVE, texto, { secret: true });
    if (situacion(bloque) !== antes) log.info(`relevo: ${situacion(bloque)}`);
  }
  return !!bloque;
}

const situacion = (bloque: Bloque | null): string =>
  bloque ? `activo para ${bloque.terminales.length} terminal(es), tras ${bloque.minutos} min` : 'desactivado';

const guardados = (db: Base): Bloque | null => leerBloque(leerJson(getConfig(db, CLAVE)));

export const relevoActivo = (db: Base): boolean => !!guardados(db);

/** It throws when the permits or the PIN cannot be read, which must never pass for there being none. */
export function permisoPara(db: Base, masterId: string | null): Permiso | null {
  if (estadoSecreto(db, CLAVE) === 'ilegible') throw new Error('se guardaron en otro equipo');
  const bloque = guardados(db);
  const suyo = bloque?.terminales.find(({ id }) => id === masterId);
  const slave_id = getConfig(db, 'slave_id')?.trim();
  if (!bloque || !suyo || !slave_id) return null;
  const { url, minutos } = bloque;
  return { ...suyo, url, slave_id, minutos, pin_supervisor: verificadorPinSupervisor(db) || null };
}

/** A permit as a terminal receives or keeps it; null when it lacks something. */
export function leerPermiso(valor: unknown): Permiso | null {
  if (!esRegistro(valor)) return null;
  const [id, token, slave_id] = [valor.id, valor.token, valor.slave_id].map(textoDe);
  const url = urlSegura(valor.url);
  if (!id || !token || !slave_id || !url) return null;
  const minutos = typeof valor.minutos === 'number' ? valor.minutos : null;
  return { id, token, url, slave_id, minutos, pin_supervisor: textoDe(valor.pin_supervisor) || null };
}

function leerBloque(valor: unknown, urlPorDefecto = ''): Bloque | null {
  if (!esRegistro(valor) || valor.activo !== true || !Array.isArray(valor.terminales)) return null;
  const url = urlSegura(valor.url || urlPorDefecto);
  const terminales = valor.terminales
    .filter(esRegistro)
    .map(({ id, token }) => ({
      id: typeof id === 'number' ? String(id) : textoDe(id),
      token: textoDe(token),
    }))
    .filter(({ id, token }) => id && id.length <= 60 && token && token.length <= 400)
    .slice(0, 100);
  const minutos = Math.round(Number(valor.minutos));
  if (!url || !terminales.length) return null;
  return { activo: true, url, minutos: minutos >= 1 && minutos <= 1440 ? minutos : 5, terminales };
}

/** The token travels to this address over the internet. */
function urlSegura(valor: unknown): string | null {
  const url = textoDe(valor).trim();
  return url.length <= 300 && URL.parse(url)?.protocol === 'https:' ? url.replace(/\/+$/, '') : null;
}
