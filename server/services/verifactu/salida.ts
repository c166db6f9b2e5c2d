// The one way out to the tax agency and to the invoicing provider.
import { request } from 'node:https';
import { text } from 'node:stream/consumers';
import type { Base } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { conTope, type Reloj, relojDelSistema } from '../../utils/reloj.ts';

export interface CosturasDeSalida {
  /** Where calls really go, and who vouches for that server. It is still checked against the real host name. */
  desvio?: { hostname: string; port: number; ca?: string };
  reloj?: Reloj;
}

interface Peticion {
  cabeceras: Record<string, string>;
  cuerpo: string;
  /** The client certificate with its key, as PEM. */
  identidad?: { cert: string; key: string };
}

/** The request left and what came of it is not known: the other side may have done the work. */
export class SinRespuesta extends Error {}

const TOPE_MS = 30_000;

const costuras = new WeakMap<Base, CosturasDeSalida>();

export const fijarSalida = (db: Base, dadas: CosturasDeSalida): void => void costuras.set(db, dadas);

/** One POST on a connection of its own. Any status is an answer, and no redirection is followed. */
export function enviar(
  db: Base,
  direccion: string,
  { cabeceras, cuerpo, identidad }: Peticion,
): Promise<{ ok: boolean; status: number; texto: string }> {
  const { desvio, reloj = relojDelSistema } = costuras.get(db) ?? {};
  const { host } = new URL(direccion);
  return conTope(reloj, TOPE_MS, (signal) => {
    const { promise, resolve, reject } = Promise.withResolvers<Awaited<ReturnType<typeof enviar>>>();
    let conectada = false;
    const fallar = (error: NodeJS.ErrnoException) => {
      const mensaje = signal.aborted
        ? `${host} no ha contestado en ${TOPE_MS / 1000} s`
        : // A host with several addresses fails with a code and no message.
          mensajeDe(error) || `${host}: ${error.code}`;
      reject(new (conectada ? SinRespuesta : Error)(mensaje, { cause: error }));
    };
    const opciones = { method: 'POST', headers: { ...cabeceras, Host: host }, agent: false, signal };
    request(direccion, { ...opciones, ...identidad, ...desvio }, (respuesta) => {
      const status = respuesta.statusCode ?? 0;
      const ok = status >= 200 && status < 300;
      text(respuesta).then(
        (texto) => resolve({ ok, status, texto }),
        (error) => (ok ? fallar(error) : resolve({ ok, status, texto: '' })),
      );
    })
      .on('socket', (socket) =>
        socket.once('secureConnect', () => {
          conectada = true;
        }),
      )
      .on('error', fallar)
      .end(cuerpo);
    return promise;
  });
}
