// Files that must be whole or absent, whenever the power fails. Terminals load this too: it needs no base.
import { closeSync, fsyncSync, openSync, renameSync, writeFileSync } from 'node:fs';
import { readdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as esperar } from 'node:timers/promises';
import { ymdLocal } from '../../utils/fechas.ts';

export const PARCIAL = '.parcial';

/** Names inside the data folder. The first three are also those inside a full copy and a staged restore. */
export const BASE = 'pos.db';
export const FOTOS = 'uploads';
export const PLANTILLA = 'ticket-plantilla.txt';
export const EN_CURSO = 'copia-en-curso';
export const PENDIENTE = 'restauracion-pendiente';
export const ANTES_DE_RESTAURAR = 'antes-de-restaurar';
export const ANTES_DE_SER_TERMINAL = 'antes-de-pasar-a-terminal';

/** Local time as YYYY-MM-DD_HHMMSS. */
export const selloLocal = (momento = new Date()): string =>
  `${ymdLocal(momento)}_${momento.toTimeString().slice(0, 8).replaceAll(':', '')}`;

export const codigoDeArchivo = (error: unknown): string => (error as NodeJS.ErrnoException).code ?? '';

/** A path inside a copy, joined by «/», that cannot leave the folder into which it is written. */
export const esRutaSegura = (ruta: string): boolean =>
  ruta.split('/').every((tramo) => !['', '.', '..'].includes(tramo) && !/[\\:\0]/.test(tramo));

export const esRutaDeFoto = (ruta: string): boolean => ruta.startsWith(`${FOTOS}/`) && esRutaSegura(ruta);

export interface ArchivoDeCopia {
  /** Its path inside the copy. */
  nombre: string;
  origen: string;
}

/** Every regular file at any depth. A folder that cannot be read gives nothing. */
export async function listarFotos(carpeta: string, prefijo = FOTOS): Promise<ArchivoDeCopia[]> {
  const fotos: ArchivoDeCopia[] = [];
  for (const entrada of await readdir(carpeta, { withFileTypes: true }).catch(() => [])) {
    const nombre = `${prefijo}/${entrada.name}`;
    const origen = join(carpeta, entrada.name);
    if (entrada.isDirectory()) fotos.push(...(await listarFotos(origen, nombre)));
    else if (entrada.isFile() && esRutaSegura(nombre)) fotos.push({ nombre, origen });
  }
  return fotos;
}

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
