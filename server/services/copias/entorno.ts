// What every copy on this PC shares: where things are, the queue, the thread and the history.
import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { CopiaFallida, RegistroDeCopia } from '../../../comun/tipos/copias.ts';
import { type Base, motivoDeFallo } from '../../db/sqlite.ts';
import { motivoDeArchivo } from '../../utils/disco.ts';
import { enFila } from '../../utils/enFila.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { getConfig } from '../config/configService.ts';
import { enHilo } from './enHilo.ts';

export interface EntornoDeCopias {
  db: Base;
  dataDir: string;
  /** The user's documents folder. */
  documentos: string;
  rutaPlantilla: string;
}

export const aparte = enHilo<typeof import('./trabajos.ts')>(new URL('./trabajos.ts', import.meta.url));

/** Copies, the preparing of a restore and its cancelling go one at a time. */
export const porTurno = <T>(db: Base, trabajo: () => Promise<T>): Promise<T> => enFila(db, 'copias', trabajo);

export const carpetaPorDefecto = (documentos: string): string =>
  join(documentos, 'Tavol', 'Copias de seguridad');

export const carpetaDeCopias = ({ db, documentos }: EntornoDeCopias): string =>
  carpetaElegida(db) || carpetaPorDefecto(documentos);

export const carpetaElegida = (db: Base): string => getConfig(db, 'backup_carpeta')?.trim() ?? '';

/** Runs work that writes a `.parcial` file there. Neither its failure nor an earlier power cut leaves one. */
export async function enCarpetaDeCopias<T>(carpeta: string, trabajo: () => Promise<T>): Promise<T> {
  async function barrer(): Promise<void> {
    for (const nombre of await readdir(carpeta)) {
      const esResto = /^(pos-.*\.db|Tavol-.*\.tavol)\.parcial(-wal|-shm|-journal)?$/.test(nombre);
      if (esResto) await rm(join(carpeta, nombre), { force: true });
    }
  }
  await mkdir(carpeta, { recursive: true });
  await barrer();
  try {
    return await trabajo();
  } catch (error) {
    await barrer().catch(() => {});
    throw error;
  }
}

export const historialDeCopias = (db: Base, limite = 50): RegistroDeCopia[] =>
  db.sql.all<RegistroDeCopia>`SELECT * FROM copias_seguridad ORDER BY id DESC LIMIT ${limite}`;

/** A base that takes no row, because its disk is full or it has been closed, does not undo a copy. */
export function anotarCopia(
  db: Base,
  copia: { ruta: string; tamano: number } | null,
  detalle: string | null,
  /** Where a daily copy could not be made. */
  carpeta: string | null = null,
): void {
  intentar(
    '[copia] no se pudo anotar en el historial:',
    () => db.sql.run`INSERT INTO copias_seguridad (estado, ruta, tamano_bytes, detalle)
      VALUES (${copia ? 'ok' : 'error'}, ${copia?.ruta ?? carpeta}, ${copia?.tamano ?? null}, ${detalle})`,
  );
}

export function anotarFallo(db: Base, fallo: unknown, prefijo = '', carpeta?: string): CopiaFallida {
  const error = porQueFalla(fallo);
  console.error('[copia]', prefijo + error);
  anotarCopia(db, null, prefijo + error, carpeta);
  return { ok: false, error };
}

/** The own words of SQLite and of the system are English. */
export function porQueFalla(error: unknown): string {
  const deLaBase = motivoDeFallo(error);
  if (deLaBase) return `La copia de la base de datos ${deLaBase}.`;
  const deArchivo = motivoDeArchivo(error);
  return deArchivo ? `La copia no se puede guardar: ${deArchivo}.` : mensajeDe(error);
}
