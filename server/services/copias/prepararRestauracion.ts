// A restore is checked and staged while the restaurant goes on working. The next start applies it.
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { CopiaInspeccionada, RestauracionPreparada } from '../../../comun/tipos/copias.ts';
import type { Base } from '../../db/sqlite.ts';
import { A_FONDO, motivoLegible } from '../../utils/disco.ts';
import { type Fallo, fallo } from '../../utils/fallo.ts';
import { marcarLista, quitarMarcas } from './aplicarRestauracion.ts';
import { BASE, FOTOS, PENDIENTE } from './archivos.ts';
import { ajustesDeEsteEquipo } from './clavesDeEsteEquipo.ts';
import { aparte, porTurno } from './entorno.ts';
import { extraerTavol, leerCabeceraTavol, principioDe } from './formatoTavol.ts';

/**
 * Sixteen bytes with the closing zero. A shorter file simply compares as different.
 */
const CABECERA_SQLITE = Buffer.from('SQLite format 3\0');

interface Datos {
  db: Base;
  dataDir: string;
}

/** Discards any restore that was staged before. After a refusal nothing is staged. */
export const prepararRestauracion = ({ db, dataDir }: Datos, ruta: string): Promise<RestauracionPreparada> =>
  porTurno(db, async () => {
    await exigirArchivo(ruta);
    const deLaNube = await esCopiaDeLaNube(ruta);
    const carpeta = join(dataDir, PENDIENTE);
    try {
      await descartar(dataDir);
      // It has to start empty, since the files are then written with `wx`, which fails on a name
      // that exists.
      await mkdir(carpeta);
      const copia = await (deLaNube ? prepararSqlite(db, ruta, carpeta) : prepararTavol(ruta, carpeta));
      // Last of all, once the thread has accepted the staged base: a cut before this leaves a
      // folder without its mark, which the next `descartar` removes.
      marcarLista(dataDir, { origen: ruta, tipo: deLaNube ? 'nube' : 'completa', creada: copia.creada });
      return { ok: true, ...copia, requiereReinicio: true };
    } catch (error) {
      // A failure while discarding is swallowed so that the first error is the one told.
      await descartar(dataDir).catch(() => {});
      throw comoRechazo(error, `No se pudo preparar la copia${deLaNube ? ' de la nube' : ''}`);
    }
  });

export const cancelarRestauracionPendiente = ({ db, dataDir }: Datos): Promise<void> =>
  porTurno(db, () => descartar(dataDir));

/** Changes nothing, and does not look for damage. */
export async function inspeccionarCopia(ruta: string): Promise<CopiaInspeccionada> {
  const tamano = await exigirArchivo(ruta);
  try {
    if (await esCopiaDeLaNube(ruta))
      return { ruta, origen: 'nube', tamano, ...(await aparte('inspeccionarSqlite', ruta)) };
    const { creada, version, resumen, fotos } = await leerCabeceraTavol(ruta);
    return { ruta, tamano, creada, version, resumen, fotos };
  } catch (error) {
    throw comoRechazo(error, 'No se pudo leer la copia');
  }
}

/**
 * A file that cannot be read gives false, so its error comes up when it is then read as a `.tavol`
 * file.
 */
export const esCopiaDeLaNube = (ruta: string): Promise<boolean> =>
  principioDe(ruta, CABECERA_SQLITE.length).then(
    (principio) => principio.equals(CABECERA_SQLITE),
    () => false,
  );

async function prepararTavol(ruta: string, carpeta: string) {
  // Extracting makes folders only for the files it finds, so a copy without photos would leave
  // this one missing.
  await mkdir(join(carpeta, FOTOS));
  const { creada } = await extraerTavol(ruta, carpeta);
  return { creada, resumen: await aparte('revisarBasePreparada', carpeta, creada) };
}

async function prepararSqlite(db: Base, ruta: string, carpeta: string) {
  // Not `copyFile`: the copy of a read-only file would be a base that takes no order.
  const traer = (sufijo: string) =>
    pipeline(
      createReadStream(ruta + sufijo),
      createWriteStream(join(carpeta, BASE + sufijo), { flags: 'wx', flush: true }),
    );
  // The suffix is kept in the staged name because SQLite looks for the log at the base's own path
  // plus `-wal`.
  await traer('');
  // A base that was put aside after a crash has its last sales in its log.
  if (await stat(`${ruta}-wal`).catch(() => null)) await traer('-wal');
  // A plain base has no header with its date, so the file's last change stands in. It is read from
  // the source, as the staged file has just been written.
  const escrita = (await stat(ruta)).mtime.toISOString();
  return {
    tipo: 'nube' as const,
    ...(await aparte('desplegarCopiaSqlite', carpeta, ajustesDeEsteEquipo(db), escrita)),
  };
}

async function descartar(dataDir: string): Promise<void> {
  // Marks go before the folder: a cut in between leaves files without a mark, not a mark for files
  // half erased.
  quitarMarcas(dataDir);
  await rm(join(dataDir, PENDIENTE), A_FONDO);
}

/** Gives its size. */
async function exigirArchivo(ruta: string): Promise<number> {
  // A missing path, a folder and a path that `stat` cannot reach all end in the same 404.
  const archivo = await stat(ruta).catch(() => null);
  if (!archivo?.isFile()) throw fallo('No se encuentra el archivo de la copia de seguridad', 404);
  return archivo.size;
}

/**
 * An error that already has a `status` keeps it with its own text, such as the 404 of
 * `exigirArchivo`; the rest become a 400 with the prefix.
 */
const comoRechazo = (error: unknown, prefijo: string): unknown =>
  (error as Fallo).status ? error : fallo(`${prefijo}: ${motivoLegible(error)}`, 400);
