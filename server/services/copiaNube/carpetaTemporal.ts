// The folder of one copy on its way to the central server or back. It holds the whole base.
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { A_FONDO } from '../../utils/disco.ts';

const PREFIJOS = ['tavol-copia-nube-', 'tavol-copia-descargada-'] as const;
/** No copy takes as long, so whoever made that folder is gone. */
const ABANDONADA_MS = 3_600_000;

/** A folder that a virus scanner does not let go of stays until a later start. */
export async function carpetaTemporal(dentroDe: string, prefijo: (typeof PREFIJOS)[number]) {
  const carpeta = await mkdtemp(join(dentroDe, prefijo));
  return { carpeta, limpiar: () => rm(carpeta, A_FONDO).catch(() => {}) };
}

/** Removes what programs that were killed left there. */
export async function quitarAbandonadas(dentroDe: string): Promise<void> {
  for (const nombre of await readdir(dentroDe)) {
    if (!PREFIJOS.some((prefijo) => nombre.startsWith(prefijo))) continue;
    const carpeta = join(dentroDe, nombre);
    const cambiada = await stat(carpeta).catch(() => null);
    if (cambiada && Date.now() - cambiada.mtimeMs > ABANDONADA_MS) await rm(carpeta, A_FONDO).catch(() => {});
  }
}
