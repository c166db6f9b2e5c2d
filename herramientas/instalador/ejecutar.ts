import { execFile } from 'node:child_process';

const TOPE_MS = 15 * 60_000;

/** A tool of the build: silent when it works, and with all that it said when it does not. */
export const ejecutar = (orden: string, argumentos: string[], cwd?: string): Promise<void> =>
  new Promise((resolver, rechazar) => {
    execFile(orden, argumentos, { cwd, timeout: TOPE_MS, maxBuffer: 2 ** 26 }, (error, salida) =>
      error ? rechazar(new Error(`${error.message}\n${salida}`)) : resolver(),
    );
  });
