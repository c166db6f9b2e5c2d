// Copies of the whole base taken before a menu operation that removes things, a few of each kind kept.
import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { backup } from 'node:sqlite';
import type { Base } from '../../db/sqlite.ts';

export const PREFIJO_COPIA_CATEGORIA = 'pos.db.antes-de-borrar-categoria-';
export const MAX_COPIAS = 5;

/** Local time as YYYYMMDD-HHMMSS, so that names sort in time order. */
export function marcaDeTiempo(ahora: Date = new Date()): string {
  const partes = [
    [ahora.getFullYear(), ahora.getMonth() + 1, ahora.getDate()],
    [ahora.getHours(), ahora.getMinutes(), ahora.getSeconds()],
  ];
  return partes.map((numeros) => numeros.map((n) => String(n).padStart(2, '0')).join('')).join('-');
}

/** Copies the base while the server goes on, prunes that kind of copy and gives the new file's name. */
export async function copiarBase(
  db: Base,
  prefijo: string,
  { dataDir, ahora }: { dataDir?: string; ahora?: () => Date } = {},
): Promise<string> {
  const carpeta = dataDir ?? dirname(db.ruta);
  const nombre = reservarNombre(carpeta, prefijo, ahora?.() ?? new Date());
  try {
    await backup(db.conexion, join(carpeta, nombre));
  } catch (error) {
    rmSync(join(carpeta, nombre), { force: true });
    throw error;
  }
  podarCopias(carpeta, prefijo);
  return nombre;
}

/** Two copies of the same second never share a file: the later one lacks what the first was taken for. */
function reservarNombre(carpeta: string, prefijo: string, momento: Date): string {
  const nombre = `${prefijo}${marcaDeTiempo(momento)}.bak`;
  try {
    writeFileSync(join(carpeta, nombre), '', { flag: 'wx' });
    return nombre;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    return reservarNombre(carpeta, prefijo, new Date(momento.getTime() + 1000));
  }
}

export function podarCopias(carpeta: string, prefijo: string): void {
  try {
    const copias = readdirSync(carpeta).filter((nombre) => nombre.startsWith(prefijo));
    for (const vieja of copias.sort().slice(0, -MAX_COPIAS)) rmSync(join(carpeta, vieja));
  } catch {
    // An old copy that stays is no reason to stop.
  }
}
