// The installer has a version check itself before it takes the place of the one that works.
// Any failure ends the process with a code other than 0, and leaves the folder without its mark.
import { hash } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { codigoDeArchivo, volcarAlDisco } from '../server/utils/disco.ts';

/** The installer waits for this process without a limit of its own. */
const TOPE_MS = 5 * 60_000;

const raiz = join(import.meta.dirname, '..');
const marca = join(raiz, 'completa');

setTimeout(() => process.exit(1), TOPE_MS);
rmSync(marca, { force: true });

await import('../server/index.ts');
await import('./programa.ts');
await import('./cascaron/cascaron.ts');
await import('./cascaron/windows.ts');

const huellas: Record<string, string> = JSON.parse(readFileSync(join(raiz, 'archivos.json'), 'utf8'));
for (const [nombre, huella] of Object.entries(huellas)) {
  const ruta = join(raiz, nombre);
  if (hash('sha256', readFileSync(ruta)) !== huella) throw new Error(`${nombre} no está entero.`);
  try {
    volcarAlDisco(ruta);
  } catch (error) {
    // A library that is loaded cannot be opened for writing.
    if (!['EBUSY', 'EPERM', 'EACCES'].includes(codigoDeArchivo(error))) throw error;
  }
}
writeFileSync(marca, '', { flush: true });
process.exit(0);
