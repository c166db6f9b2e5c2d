// The floors of the server and of the screens: a file imports from its own floor and below, never from above.
import { globSync, readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import { expect, test } from 'vitest';

const RAIZ = join(import.meta.dirname, '..');

/**
 * The lowest floor comes first, and an area's place here plus one is its number: `stock` is on 2,
 * `caja` on 3. Number 0 is left for the database and the utilities.
 */
const PISOS_DEL_SERVIDOR = [
  'config equipos personal',
  'catalogo stock',
  'pedidos cocinas impresion caja facturacion verifactu clientes',
  'cartas informes pagos reparto telefono cartaWeb pantallaCliente copias copiaNube oficina gestion ' +
    'actualizaciones red tunel',
].map((piso) => piso.split(' '));

function pisoDelServidor(archivo: string): number {
  // No comparison with NaN is true, so this one file may import from any floor and be imported
  // from any.
  if (archivo === 'server/db/migraciones/pasosDeAreas.ts') return Number.NaN;
  if (/^server\/(db|utils)\//.test(archivo)) return 0;
  const area = /^server\/services\/([^/]+)\//.exec(archivo)?.[1];
  // Server code outside the services stands on top, on 5 with the four floors above, so it may
  // import from them all.
  if (!area) return PISOS_DEL_SERVIDOR.length + 1;
  const piso = PISOS_DEL_SERVIDOR.findIndex((areas) => areas.includes(area));
  if (piso < 0) throw new Error(`${archivo} is on no floor`);
  return piso + 1;
}

function pisoDePantallas(archivo: string): number {
  if (/^src\/(estilos\/|(utils|components)\/[^/]+$)/.test(archivo)) return 1;
  return /^src\/(utils|components)\//.test(archivo) ? 2 : 3;
}

/** Types are free, so `import type` does not count. */
function importados(archivo: string): string[] {
  const texto = readFileSync(join(RAIZ, archivo), 'utf8');
  // `[^;']*?` lets a list of names run over several lines. Only relative paths are caught, static
  // ones in the first group and late ones in the second.
  const rutas = texto.matchAll(/^(?:import|export) (?!type )[^;']*?from '(\.[^']+)'|import\('(\.[^']+)'\)/gm);
  return [...rutas].map(([, fija, tardia]) => posix.join(posix.dirname(archivo), fija ?? tardia ?? ''));
}

test.each([
  ['server', pisoDelServidor],
  ['src', pisoDePantallas],
])('no file of %s imports from a floor above its own', (carpeta, pisoDe) => {
  const flechas = globSync(`${carpeta}/**/*.{ts,tsx}`, { cwd: RAIZ })
    .map((archivo) => archivo.replaceAll('\\', '/'))
    .filter((archivo) => !archivo.includes('.test.'))
    .flatMap((archivo) => importados(archivo).map((otro) => [archivo, otro] as const))
    .filter(([, otro]) => otro.startsWith(`${carpeta}/`));
  // If the glob or the pattern found nothing, the next check would pass without having looked at
  // anything.
  expect(flechas).not.toEqual([]);
  expect(flechas.filter(([archivo, otro]) => pisoDe(otro) > pisoDe(archivo))).toEqual([]);
});
