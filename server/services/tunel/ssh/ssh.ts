// The operating system's OpenSSH programs: where they are, how they are run, and their fingerprints.
import { type ChildProcess, execFile, execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fallo } from '../../../utils/fallo.ts';

/** Gives the program's output. Its failure carries `stderr`, and `code` ENOENT when there is no such program. */
export type Ejecutar = (programa: string, argumentos: string[], limiteMs?: number) => Promise<string>;

const LIMITE_MS = 15_000;

/** Windows installs its client in a folder that is often missing from the PATH. */
export function rutaBinario(nombre: 'ssh' | 'ssh-keygen' | 'ssh-keyscan'): string {
  if (process.platform !== 'win32') return nombre;
  const ruta = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'OpenSSH', `${nombre}.exe`);
  return existsSync(ruta) ? ruta : nombre;
}

export const ejecutarPrograma: Ejecutar = (programa, argumentos, timeout = LIMITE_MS) =>
  new Promise((listo, fallar) => {
    execFile(programa, argumentos, { timeout, windowsHide: true }, (error, salida, stderr) =>
      error ? fallar(Object.assign(error, { stderr })) : listo(salida),
    ).stdin?.end();
  });

/** Holds the event loop, so it is only for the start, when nobody is being served yet. */
export const ejecutarBloqueando: Ejecutar = async (programa, argumentos, timeout = LIMITE_MS) =>
  execFileSync(programa, argumentos, { timeout, windowsHide: true, encoding: 'utf8', stdio: 'pipe' });

/**
 * Starts a child that ends with this process, also when this one is killed. Windows sees to that for every
 * attached child; Linux has to be asked.
 */
export function lanzarAtado(programa: string, argumentos: string[]): ChildProcess {
  // A missing program is started bare, so that it fails as missing.
  const [orden, previos] =
    process.platform === 'linux' && enElPath('setpriv') && enElPath(programa)
      ? ['setpriv', ['--pdeathsig', 'TERM', programa]]
      : [programa, []];
  return spawn(orden, [...previos, ...argumentos], {
    stdio: ['ignore', 'ignore', 'pipe'],
    windowsHide: true,
  });
}

const enElPath = (programa: string): boolean =>
  (process.env.PATH ?? '').split(delimiter).some((carpeta) => existsSync(join(carpeta, programa)));

export const faltaElPrograma = (error: unknown): boolean =>
  (error as NodeJS.ErrnoException).code === 'ENOENT';

export const SSH_NO_DISPONIBLE = 'SSH_NO_DISPONIBLE';

export const sinOpenSsh = (cause: unknown): Error =>
  Object.assign(
    fallo(
      'No se encuentra el cliente OpenSSH (ssh-keygen). Instálalo desde "Características opcionales" de Windows.',
      500,
      SSH_NO_DISPONIBLE,
    ),
    { cause },
  );

/** The text that `ssh-keygen -l` prints for a public key. */
export function huellaDeBlob(base64: string): string {
  const blob = Buffer.from(base64, 'base64');
  if (!blob.length) throw new Error('clave pública no válida');
  return `SHA256:${createHash('sha256').update(blob).digest('base64').replace(/=+$/, '')}`;
}

export const RE_HUELLA = /^SHA256:[A-Za-z0-9+/]{43}$/;

export const ultimaLinea = (texto: string): string => texto.trim().split('\n').at(-1)?.trim() ?? '';
