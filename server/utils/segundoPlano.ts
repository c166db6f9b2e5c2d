// Work that a request starts but nobody waits for, and work that repeats.

import { AsyncLocalStorage } from 'node:async_hooks';
import { sinClave } from '../db/claveDePeticion.ts';

/**
 * Runs work as nobody's. Whatever is started inside a request (a timer, a socket, a child process) would
 * otherwise act as that request's user, and under its key, for ever.
 */
export const fueraDePeticion = AsyncLocalStorage.snapshot();

const pendientes = new Set<Promise<void>>();

/** Runs `trabajo` after the current turn; a failure is logged under its area and never reaches a request. */
export const enSegundoPlano = (area: string, trabajo: () => unknown): void =>
  vigilar(
    area,
    new Promise<void>((hecho) => setImmediate(hecho)).then(() => sinClave(trabajo)),
  );

/** As `enSegundoPlano`, but begins at once: no other request is served before the first wait of `trabajo`. */
export const enElActo = (area: string, trabajo: () => Promise<unknown>): void =>
  vigilar(
    area,
    sinClave(async () => trabajo()),
  );

function vigilar(area: string, trabajo: Promise<unknown>): void {
  const tarea = trabajo.then(
    () => {},
    (error: unknown) => console.error(`[${area}]`, error instanceof Error ? error.message : error),
  );
  pendientes.add(tarea);
  void tarea.finally(() => pendientes.delete(tarea));
}

/** Resolves when no background work is left, including what that work started. */
export async function segundoPlanoHecho(): Promise<void> {
  while (pendientes.size) await Promise.all(pendientes);
}

/** Repeats `trabajo` every `ms`; a run never overlaps the one before, and the timer keeps no process alive. */
export function cadaCierto(area: string, ms: number, trabajo: () => unknown): () => void {
  let ocupado = false;
  const reloj = setInterval(async () => {
    if (ocupado) return;
    ocupado = true;
    try {
      await fueraDePeticion(trabajo);
    } catch (error) {
      console.error(`[${area}]`, error instanceof Error ? error.message : error);
    } finally {
      ocupado = false;
    }
  }, ms);
  reloj.unref();
  return () => clearInterval(reloj);
}

/** For a note that nobody misses, such as when someone was last seen: with a full disk, reading goes on. */
export function anotarSiCabe(nota: () => unknown): void {
  try {
    nota();
  } catch {
    // The next one may fit.
  }
}

/** For a step whose failure is logged and must stop nothing else. */
export function intentar<T>(mensaje: string, trabajo: () => T): T | undefined {
  try {
    return trabajo();
  } catch (error) {
    console.error(mensaje, (error as Error).message);
    return undefined;
  }
}
