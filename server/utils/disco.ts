// Files that must be whole or absent, whenever the power fails.
import { closeSync, fsyncSync, openSync, renameSync, writeFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { setTimeout as esperar } from 'node:timers/promises';
import { mensajeDe } from './fallo.ts';

export const PARCIAL = '.parcial';

export const codigoDeArchivo = (error: unknown): string => (error as NodeJS.ErrnoException).code ?? '';

const SIN_ARCHIVO: Readonly<Record<string, string>> = {
  ENOENT: 'no se encuentra',
  EACCES: 'no se puede escribir en',
  EPERM: 'no se puede escribir en',
  EROFS: 'no se puede escribir en',
  ENOTDIR: 'no se puede escribir en',
  EBUSY: 'otro programa tiene abierto',
  ENOSPC: 'no queda sitio en el disco para',
};

/** The system refuses files in English: this is what the user can read. Undefined for other failures. */
export function motivoDeArchivo(error: unknown): string | undefined {
  const { code = '', path } = error as NodeJS.ErrnoException;
  // A file that is already open has no path here.
  if (code === 'ENOSPC' && !path) return 'no queda sitio en el disco';
  return SIN_ARCHIVO[code] && path && `${SIN_ARCHIVO[code]} ${path}`;
}

/** For a sentence that goes on with the reason. */
export const motivoLegible = (error: unknown): string => motivoDeArchivo(error) ?? mensajeDe(error);

export function escribirEntero(ruta: string, contenido: string | Uint8Array): void {
  writeFileSync(ruta + PARCIAL, contenido, { flush: true });
  renombrarYa(ruta + PARCIAL, ruta);
}

/** Windows flushes only a file that is open for writing. */
export function volcarAlDisco(ruta: string): void {
  const archivo = openSync(ruta, 'r+');
  try {
    fsyncSync(archivo);
  } finally {
    closeSync(archivo);
  }
}

const INTENTOS = 50;
const PAUSA_MS = 100;

/** For `rm`, whose pauses grow: a virus scanner, or a browser that is closing, holds files for some seconds. */
export const A_FONDO = { recursive: true, force: true, maxRetries: 10, retryDelay: PAUSA_MS } as const;

const estaRetenido = (error: unknown): boolean =>
  process.platform === 'win32' && ['EPERM', 'EBUSY'].includes(codigoDeArchivo(error));

export async function renombrar(origen: string, destino: string, intentos = INTENTOS): Promise<void> {
  try {
    await rename(origen, destino);
  } catch (error) {
    if (!intentos || !estaRetenido(error)) throw error;
    await esperar(PAUSA_MS);
    await renombrar(origen, destino, intentos - 1);
  }
}

/** As `renombrar`, but its waits hold the process. */
export function renombrarYa(origen: string, destino: string, intentos = INTENTOS): void {
  try {
    renameSync(origen, destino);
  } catch (error) {
    if (!intentos || !estaRetenido(error)) throw error;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSA_MS);
    renombrarYa(origen, destino, intentos - 1);
  }
}
