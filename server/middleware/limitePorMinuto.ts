// Slows down whoever guesses codes on a public route.
import type { Application, RequestHandler } from 'express';
import { ipDe } from '../services/equipos/origenPeticion.ts';
import { fallo } from '../utils/fallo.ts';

const UN_MINUTO_MS = 60_000;

/** At most `maximo` requests a minute from one address. */
export function limitePorMinuto(maximo: number, mensaje: string): RequestHandler {
  // Counts hang from the Express application, so two servers in one process never add up each
  // other's requests. The weak key lets a discarded server's counts go with it.
  const deCadaServidor = new WeakMap<Application, Map<string, number[]>>();
  return (req, _res, next) => {
    const ahora = Date.now();
    const intentos = deCadaServidor.getOrInsertComputed(req.app, () => new Map());
    for (const [ip, instantes] of intentos) {
      const recientes = instantes.filter((instante) => Math.abs(ahora - instante) < UN_MINUTO_MS);
      if (recientes.length) intentos.set(ip, recientes);
      else intentos.delete(ip);
    }
    const ip = ipDe(req) ?? '';
    const suyos = intentos.get(ip) ?? [];
    // A refused request is not recorded. With `maximo` 2 and calls at 0 s and 10 s, one at 30 s
    // gets 429 and one at 60 s passes.
    if (suyos.length >= maximo) throw fallo(mensaje, 429, 'DEMASIADOS_INTENTOS');
    intentos.set(ip, [...suyos, ahora]);
    next();
  };
}
