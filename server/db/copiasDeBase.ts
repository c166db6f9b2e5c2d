// Copies of the whole base, taken before something that removes a lot at once.
import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { type Base, instantanea } from './sqlite.ts';

const MAX_COPIAS = 5;

/** Local time as YYYYMMDD-HHMMSS, so that names sort in time order. */
function marcaDeTiempo(momento: Date): string {
  const partes = [
    [momento.getFullYear(), momento.getMonth() + 1, momento.getDate()],
    [momento.getHours(), momento.getMinutes(), momento.getSeconds()],
  ];
  return partes.map((numeros) => numeros.map((n) => String(n).padStart(2, '0')).join('')).join('-');
}

export interface OpcionesDeCopia {
  /** The base's own folder when absent. */
  dataDir?: string;
  /** The clock that names the copy. */
  ahora?: () => Date;
}

/** A new copy of that kind, of which only the latest stay. */
export async function copiarYPodar(db: Base, prefijo: string, opciones: OpcionesDeCopia): Promise<string> {
  const nombre = await copiarBase(db, prefijo, opciones);
  podarCopias(opciones.dataDir ?? dirname(db.ruta), prefijo, nombre);
  return nombre;
}

/** Copies the base while the server goes on, and gives the new file's name. */
export async function copiarBase(
  db: Base,
  prefijo: string,
  { dataDir = dirname(db.ruta), ahora = () => new Date() }: OpcionesDeCopia = {},
): Promise<string> {
  const nombre = reservarNombre(dataDir, prefijo, ahora());
  try {
    await instantanea(db, join(dataDir, nombre));
  } catch (error) {
    rmSync(join(dataDir, nombre), { force: true });
    throw error;
  }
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

/** The new copy stays whatever its name: after the clock is put back, it sorts before the old ones. */
function podarCopias(carpeta: string, prefijo: string, nueva: string): void {
  try {
    const otras = readdirSync(carpeta).filter((nombre) => nombre.startsWith(prefijo) && nombre !== nueva);
    for (const vieja of otras.sort().slice(0, 1 - MAX_COPIAS)) rmSync(join(carpeta, vieja));
  } catch {
    // An old copy that stays is no reason to stop.
  }
}
