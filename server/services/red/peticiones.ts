// Requests to another PC or to the handover endpoint. None fails, and none follows a redirection: what they carry
// is meant for that address alone.
import { lookup } from 'node:dns/promises';
import type { DireccionEnRed } from '../../../comun/tipos/puente.ts';
import { esRegistro, leerJson, type Registro, textoDe } from '../../utils/json.ts';

export interface Contestacion {
  ok: boolean;
  /** It is 0 when nothing answered. */
  status: number;
  /** It is null when the body is not a JSON object. */
  json: Registro | null;
}

export function postJson(
  fetchFn: typeof fetch,
  url: string,
  cuerpo: object,
  { timeoutMs = 8000, cabeceras = {} }: { timeoutMs?: number; cabeceras?: Record<string, string> } = {},
): Promise<Contestacion> {
  const headers = { 'Content-Type': 'application/json', Accept: 'application/json', ...cabeceras };
  return pedir(fetchFn, url, timeoutMs, { method: 'POST', headers, body: JSON.stringify(cuerpo) });
}

export const urlDeTerminal = ({ ip, puerto }: DireccionEnRed, ruta: string): string =>
  `http://${ip.includes(':') ? `[${ip}]` : ip}:${puerto}/api/terminal/${ruta}`;

/** The numbers behind a name, which may have several; an address is its own. */
export const direccionesDe = async ({ ip, puerto }: DireccionEnRed): Promise<DireccionEnRed[]> =>
  (await lookup(ip, { all: true }).catch(() => [])).map(({ address }) => ({ ip: address, puerto }));

/** What a principal tells anybody about itself. */
export const pedirInfo = (fetchFn: typeof fetch, donde: DireccionEnRed, timeoutMs: number) =>
  pedir(fetchFn, urlDeTerminal(donde, 'info'), timeoutMs);

async function pedir(
  fetchFn: typeof fetch,
  url: string,
  timeoutMs: number,
  opciones: RequestInit = {},
): Promise<Contestacion> {
  try {
    const signal = AbortSignal.timeout(timeoutMs);
    const respuesta = await fetchFn(url, { ...opciones, redirect: 'manual', signal });
    const json = leerJson(await respuesta.text());
    return { ok: respuesta.ok, status: respuesta.status, json: esRegistro(json) ? json : null };
  } catch {
    return { ok: false, status: 0, json: null };
  }
}

/** The central server words its error code in several ways. */
export function codigoDe(json: Registro | null): string | null {
  const error = json?.error;
  const formas = esRegistro(error) ? [error.code, error.codigo] : [json?.code, json?.codigo, error];
  return formas.map(textoDe).find(Boolean) ?? null;
}
