// Whether the restaurant's public address really reaches a server of this system.
import { esRegistro } from '../../../utils/json.ts';
import { conTope, type Reloj } from '../../../utils/reloj.ts';

const TTL_MS = 60_000;
const TIMEOUT_MS = 4000;

export interface UrlPublica {
  url: string | null;
  activa: boolean;
}

interface Dependencias {
  obtenerUrl(): string;
  fetchFn: typeof fetch;
  reloj: Reloj;
}

/** An answer, good or bad, serves for a minute. */
export function crearComprobadorUrlPublica({ obtenerUrl, fetchFn, reloj }: Dependencias) {
  let ultima: (UrlPublica & { en: number }) | undefined;

  const responde = (url: string): Promise<boolean> =>
    conTope(reloj, TIMEOUT_MS, async (signal) => {
      // This question may come straight back to this server, which must not take it for one of this PC's own.
      const headers = { 'ngrok-skip-browser-warning': '1', 'X-Forwarded-For': '127.0.0.1' };
      const respuesta = await fetchFn(`${url}/api/health`, { headers, signal });
      const cuerpo: unknown = await respuesta.json();
      return respuesta.ok && esRegistro(cuerpo) && cuerpo.ok === true;
    }).catch(() => false);

  return async (): Promise<UrlPublica> => {
    const url = obtenerUrl();
    if (!url) return { url: null, activa: false };
    if (ultima?.url !== url || reloj.ahora() - ultima.en >= TTL_MS) {
      ultima = { url, activa: await responde(url), en: reloj.ahora() };
    }
    return { url, activa: ultima.activa };
  };
}
