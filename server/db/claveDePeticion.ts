// Which request key, if any, the work in progress belongs to. The idempotency step opens it.
import { AsyncLocalStorage } from 'node:async_hooks';
import type { Base } from './sqlite.ts';

export interface ClaveEnCurso {
  clave: string;
  ruta: string;
  /** The status that the route has set so far. */
  estado: () => number;
  /** Set when the answer is known: work after the answer must not touch the key's row any more. */
  terminada: boolean;
}

export const claveEnCurso = new AsyncLocalStorage<ClaveEnCurso | null>();

/** Called inside the outermost transaction, just before its commit. */
export function alConfirmar(db: Base, resultado: unknown): void {
  const peticion = claveEnCurso.getStore();
  if (!peticion || peticion.terminada) return;
  const estado = peticion.estado();
  const cuerpo = estado === 204 ? '' : JSON.stringify(resultado ?? null);
  // A request may commit more than once: its first result is the one that it answers.
  db.sql.run`INSERT INTO idempotencia (clave, ruta, estado, cuerpo, created_at)
    VALUES (${peticion.clave}, ${peticion.ruta}, ${estado}, ${cuerpo}, ${Date.now()})
    ON CONFLICT (clave, ruta) DO UPDATE SET estado = excluded.estado, cuerpo = excluded.cuerpo
      WHERE cuerpo = 'null'`;
}

/**
 * For writes that a refusal leaves behind on purpose (counts of failed PINs): a retry of the refused
 * request has to run again, so these must not mark its key as done.
 */
export const sinClave = <T>(trabajo: () => T): T => claveEnCurso.run(null, trabajo);
