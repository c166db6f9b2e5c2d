// The link's own rotating log. No secret reaches it, and writing never fails its caller.
import { appendFileSync, existsSync, mkdirSync, readFileSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { mensajeDe } from '../../utils/fallo.ts';

export type Log = Record<'info' | 'warn' | 'error', (mensaje: unknown) => void>;

interface LogTunel extends Log {
  ruta: string;
  /** Whole lines, oldest first, across the rotated files. */
  leerUltimas(n?: number): string[];
}

interface Opciones {
  dir: string;
  nombre?: string;
  maxBytes?: number;
  /** The current file counts as one. */
  maxArchivos?: number;
  ahora?: () => number;
  /** Asked anew at every write. */
  secretos?: () => (string | null)[];
}

export function crearLogger({
  dir,
  nombre = 'tunel',
  maxBytes = 512 * 1024,
  maxArchivos = 5,
  ahora = Date.now,
  secretos = () => [],
}: Opciones): LogTunel {
  const ruta = join(dir, `${nombre}.log`);
  const archivo = (edad: number) => (edad ? `${ruta}.${edad}` : ruta);
  sinFallar(() => mkdirSync(dir, { recursive: true }));

  const escribir = (nivel: string) => (mensaje: unknown) =>
    void sinFallar(() => {
      const lineas = redactar(String(mensaje), secretos())
        .split(/\r?\n/)
        .filter((linea) => linea.trim());
      if (!lineas.length) return;
      // Windows keeps a log that somebody is reading from being renamed: it grows on meanwhile.
      sinFallar(rotar);
      const sello = new Date(ahora()).toISOString();
      appendFileSync(ruta, lineas.map((linea) => `${sello} ${nivel} ${linea}\n`).join(''));
    });

  function rotar(): void {
    if ((statSync(ruta, { throwIfNoEntry: false })?.size ?? 0) < maxBytes) return;
    for (let edad = maxArchivos - 1; edad >= 1; edad--) {
      if (existsSync(archivo(edad - 1))) renameSync(archivo(edad - 1), archivo(edad));
    }
  }

  function leerUltimas(n = 50): string[] {
    let lineas: string[] = [];
    for (let edad = 0; edad < maxArchivos && lineas.length < n; edad++) {
      const texto = sinFallar(() => readFileSync(archivo(edad), 'utf8')) ?? '';
      lineas = [...texto.split('\n').filter(Boolean), ...lineas];
    }
    return lineas.slice(-n);
  }

  return { ruta, info: escribir('INFO'), warn: escribir('WARN'), error: escribir('ERROR'), leerUltimas };
}

/** For a step whose failure goes to the log, after `siFalla`, and must stop nothing else. */
export async function intentarConLog(log: Log, siFalla: string, trabajo: () => unknown): Promise<void> {
  try {
    await trabajo();
  } catch (error) {
    log.error(`${siFalla}: ${mensajeDe(error)}`);
  }
}

function redactar(texto: string, secretos: (string | null)[]): string {
  return secretos
    .reduce<string>(
      (t, secreto) => (secreto && secreto.length >= 4 ? t.replaceAll(secreto, '***') : t),
      texto,
    )
    .replace(/(Bearer\s+)\S+/gi, '$1***')
    .replace(/((?:token|password|secret|api[_-]?key)["'\s:=]+)[^\s"']+/gi, '$1***');
}

/** A full disk or a missing folder costs lines of the log, never the tunnel. */
function sinFallar<T>(trabajo: () => T): T | undefined {
  try {
    return trabajo();
  } catch {
    return undefined;
  }
}

/** For what rides on the link but writes to the program's console. */
export const logEnConsola = (area: string): Log => ({
  info: (mensaje) => console.info(`[${area}]`, mensaje),
  warn: (mensaje) => console.warn(`[${area}]`, mensaje),
  error: (mensaje) => console.error(`[${area}]`, mensaje),
});
