// Answers the pages' requests that never leave this PC: the built screens and the blocked addresses.
import { readFile } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';
import type { Sesion } from './protocolo.ts';

/** One address on every PC, so that what the page remembers hangs on neither port nor role. */
export const ORIGEN_PANTALLAS = 'http://tavol.localhost';

const TIPOS: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
};

/** The browser lets no filter see a WebSocket, so the page asks here before it opens one. */
const CONSULTA_DE_BLOQUEO = `${ORIGEN_PANTALLAS}/.bloqueo?`;

export type Filtro = (url: string) => boolean;

/** With a filter, only outside addresses pay for it: hosts of this PC have no dot. */
export async function vigilarPeticiones(sesion: Sesion, filtro: Filtro | undefined): Promise<void> {
  const patrones = [`${ORIGEN_PANTALLAS}/*`, ...(filtro ? ['http://*.*', 'https://*'] : [])];
  await sesion.enviar('Fetch.enable', { patterns: patrones.map((urlPattern) => ({ urlPattern })) });
}

export async function responderPeticion(
  sesion: Sesion,
  { requestId, url }: { requestId: string; url: string },
  carpeta: string,
  cancelar: Filtro | undefined,
): Promise<void> {
  if (url.startsWith(CONSULTA_DE_BLOQUEO)) {
    const bloqueada = cancelar?.(decodeURIComponent(url.slice(CONSULTA_DE_BLOQUEO.length)));
    await sesion.enviar('Fetch.fulfillRequest', {
      requestId,
      responseCode: bloqueada ? 403 : 204,
      responseHeaders: [{ name: 'Access-Control-Allow-Origin', value: '*' }],
      body: '',
    });
  } else if (url.startsWith(`${ORIGEN_PANTALLAS}/`)) {
    const archivo = await leerPantalla(carpeta, new URL(url).pathname);
    await sesion.enviar('Fetch.fulfillRequest', {
      requestId,
      responseCode: archivo ? 200 : 404,
      responseHeaders: [
        { name: 'Content-Type', value: archivo?.tipo ?? 'text/plain' },
        { name: 'Cache-Control', value: 'no-store' },
      ],
      body: archivo?.cuerpo.toString('base64') ?? '',
    });
  } else if (cancelar?.(url)) {
    await sesion.enviar('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
  } else {
    await sesion.enviar('Fetch.continueRequest', { requestId });
  }
}

async function leerPantalla(
  carpeta: string,
  pedida: string,
): Promise<{ tipo: string; cuerpo: Buffer } | null> {
  try {
    const ruta = normalize(join(carpeta, decodeURIComponent(pedida === '/' ? '/index.html' : pedida)));
    if (!ruta.startsWith(normalize(carpeta + sep))) return null;
    return { tipo: TIPOS[extname(ruta)] ?? 'application/octet-stream', cuerpo: await readFile(ruta) };
  } catch {
    return null;
  }
}

/** Runs in every frame before its own scripts. The question has to be synchronous: a socket connects as it is made. */
export const GUION_DE_SOCKETS = `globalThis.WebSocket = new Proxy(WebSocket, {
  construct(Nativo, argumentos, destino) {
    const consulta = new XMLHttpRequest();
    try {
      consulta.open('GET', '${CONSULTA_DE_BLOQUEO}' + encodeURIComponent(new URL(argumentos[0], location.href)), false);
      consulta.send();
    } catch {}
    if (consulta.status === 403) throw new DOMException('Dirección bloqueada', 'SecurityError');
    return Reflect.construct(Nativo, argumentos, destino);
  },
});`;
