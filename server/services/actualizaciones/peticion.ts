// What is downloaded here will run: every address is https, and the token goes to the list's own server alone.
import type { IncomingMessage } from 'node:http';
import { get } from 'node:https';

export interface Origen {
  /** The address of the list of releases. */
  lista: URL;
  /**
   * With null, requests go out without an Authorization header.
   */
  token: string | null;
}

const MAX_SALTOS = 5;
const REDIRECCIONES = [301, 302, 303, 307, 308];

/**
 * Redirects are followed by hand so that each new address is checked for https, and the token
 * decided again, before anything is sent to it.
 */
export async function pedir(
  origen: Origen,
  direccion: string | URL,
  accept: string,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  // A relative address is resolved against the list. One that cannot be parsed gives null, which
  // fails the https check below.
  let url = URL.parse(direccion, origen.lista);
  // Counts from 0 to 5: the first request and up to five redirects.
  for (let saltos = 0; saltos <= MAX_SALTOS; saltos++) {
    if (url?.protocol !== 'https:') throw direccionInsegura();
    // The origin is scheme, host and port together, so a redirect to another host or port goes
    // without the token.
    const conToken = origen.token && url.origin === origen.lista.origin;
    const respuesta = await abrir(url, signal, {
      'User-Agent': 'Tavol',
      Accept: accept,
      ...(conToken && { Authorization: `Bearer ${origen.token}` }),
    });
    const { statusCode = 0, headers } = respuesta;
    // The body is still unread here; the caller has to consume it or destroy the response.
    if (statusCode === 200) return respuesta;
    respuesta.destroy();
    if (!REDIRECCIONES.includes(statusCode) || !headers.location) throw negativa(statusCode);
    // Location may be relative, so it is resolved against the address that sent it.
    url = URL.parse(headers.location, url);
  }
  throw new Error('El servidor de actualizaciones redirige demasiadas veces.');
}

/** The body, piece by piece. */
export async function* trozosDe(respuesta: IncomingMessage): AsyncGenerator<Buffer> {
  try {
    yield* respuesta;
  } catch {
    throw new Error('Se ha cortado la conexión con el servidor de actualizaciones.');
  }
}

export const direccionInsegura = (): Error =>
  new Error('El servidor de actualizaciones no usa una dirección segura (https).');

const negativa = (status: number): Error =>
  new Error(
    [401, 403, 404].includes(status)
      ? `El servidor de actualizaciones no da acceso (${status}): revisa su dirección y el token en Ajustes.`
      : `El servidor de actualizaciones ha fallado (${status}).`,
  );

/**
 * Resolves as soon as the headers arrive. A failure before that, an abort included, rejects with
 * its code in the message.
 */
const abrir = (url: URL, signal: AbortSignal, headers: Record<string, string>): Promise<IncomingMessage> =>
  new Promise((resolver, rechazar) => {
    get(url, { agent: false, headers, signal }, resolver).on('error', ({ code }: NodeJS.ErrnoException) =>
      rechazar(new Error(`No se puede conectar con el servidor de actualizaciones (${code}).`)),
    );
  });
