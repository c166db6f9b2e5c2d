// Everything in one file: the base, the photos and the ticket's template.
import { access, mkdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { EstadoCopiaCompleta, ResultadoCopiaCompleta } from '../../../comun/tipos/copias.ts';
import { type Base, guardarSinMas } from '../../db/sqlite.ts';
import { A_FONDO, PARCIAL, renombrar } from '../../utils/disco.ts';
import { fallo, mensajeDe } from '../../utils/fallo.ts';
import { selloLocal } from '../../utils/fechas.ts';
import { versionDeLaApp } from '../../utils/version.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { hayRestauracionPendiente } from './aplicarRestauracion.ts';
import { BASE, EN_CURSO, FOTOS, listarFotos, PLANTILLA } from './archivos.ts';
import { BASE_VACIA, estaVacia } from './baseSuelta.ts';
import {
  anotarCopia,
  anotarFallo,
  aparte,
  carpetaDeCopias,
  carpetaPorDefecto,
  type EntornoDeCopias,
  enCarpetaDeCopias,
  porQueFalla,
  porTurno,
} from './entorno.ts';
import { escribirTavol } from './formatoTavol.ts';
import { inspeccionarCopia } from './prepararRestauracion.ts';
import { hayResetPendiente, marcarReset } from './reset.ts';

/**
 * With `.parcial` added, both names must still match the pattern swept by `enCarpetaDeCopias`, so
 * keep the `Tavol-` start and the `.tavol` end.
 */
const ACTUAL = 'Tavol-copia-completa.tavol';
const ANTERIOR = 'Tavol-copia-completa-anterior.tavol';
const DETALLE = 'Copia completa';
const AL_CERRAR = 'backup_al_cerrar';

/** Never rejects. The copy that was there stays as the previous generation. */
export const hacerCopiaCompleta = (entorno: EntornoDeCopias): Promise<ResultadoCopiaCompleta> =>
  porTurno(entorno.db, () => renovarCopia(entorno));

/** Never rejects. Data that are about to be replaced or erased do not take the place of a copy. */
export const copiaAlCerrar = (entorno: EntornoDeCopias): Promise<ResultadoCopiaCompleta> =>
  porTurno(entorno.db, async () => {
    const { db, dataDir } = entorno;
    // Comes first because the next check reads a setting from the base.
    if (!db.isOpen) return { ok: false, error: 'La base de datos ya está cerrada' };
    if (!seCopiaAlCerrar(db)) return omitida('La copia al cerrar está desactivada');
    // Asked inside the turn, so a restore or reset that was queued ahead has already left its mark
    // by now.
    if (hayRestauracionPendiente(dataDir)) return omitida('Hay una restauración pendiente');
    if (hayResetPendiente(dataDir)) return omitida('Hay un reset de fábrica pendiente');
    return renovarCopia(entorno);
  });

/** Makes the final copy and only then leaves the mark that has the next start erase everything. */
export const prepararReset = (entorno: EntornoDeCopias): Promise<{ ok: true; copia: string }> =>
  porTurno(entorno.db, async () => {
    // The default folder, even when another one is chosen. The stamp in the name keeps it apart
    // from the two generations that `renovarCopia` rotates.
    const copia = join(carpetaPorDefecto(entorno.documentos), `Tavol-antes-del-reset-${selloLocal()}.tavol`);
    try {
      await conInstantanea(entorno, ({ escribir }) => escribir(copia));
    } catch (error) {
      throw fallo(
        `No se ha podido hacer la copia final, así que no se borra nada: ${porQueFalla(error)}`,
        500,
      );
    }
    marcarReset(entorno.dataDir, { copia });
    return { ok: true, copia };
  });

export const rutaCopia = (entorno: EntornoDeCopias): string => join(carpetaDeCopias(entorno), ACTUAL);

/**
 * Takes no turn, so it can run in the middle of a copy: between the two renames of `escribir`,
 * `existe` is false while `anterior` is true. A copy that cannot be read gives its error in `info`
 * instead of a rejection.
 */
export async function estadoCopiaCompleta(entorno: EntornoDeCopias): Promise<EstadoCopiaCompleta> {
  const ruta = rutaCopia(entorno);
  const carpeta = carpetaDeCopias(entorno);
  const alCerrar = seCopiaAlCerrar(entorno.db);
  const existe = await hay(ruta);
  return {
    ...{ carpeta, ruta, alCerrar, existe },
    anterior: await hay(join(carpeta, ANTERIOR)),
    info: existe ? await inspeccionarCopia(ruta).catch((error) => ({ error: mensajeDe(error) })) : null,
    restauracionPendiente: hayRestauracionPendiente(entorno.dataDir),
  };
}

export const ponerCopiaAlCerrar = (db: Base, activo: boolean): void =>
  guardarSinMas(db, () => setConfig(db, AL_CERRAR, activo ? 'si' : 'no'));

/**
 * Only a stored `no` turns it off, so a base without this setting does copy at closing.
 */
const seCopiaAlCerrar = (db: Base): boolean => getConfig(db, AL_CERRAR) !== 'no';

/**
 * A skipped copy is still `ok`: whoever needs to know that a file was written must look at
 * `omitida` too.
 */
const omitida = (motivo: string) => ({ ok: true, omitida: true, motivo }) as const;

/** The folder may be on the network, so nothing waits for it on the loop. */
const hay = (ruta: string): Promise<boolean> =>
  access(ruta).then(
    () => true,
    () => false,
  );

async function renovarCopia(entorno: EntornoDeCopias): Promise<ResultadoCopiaCompleta> {
  try {
    const ruta = rutaCopia(entorno);
    return await conInstantanea(entorno, async ({ creada, resumen, escribir }) => {
      const existe = await hay(ruta);
      // An empty base never pushes out a copy that is there, but it is written when there is none
      // yet.
      if (existe && estaVacia(resumen)) return omitida(BASE_VACIA);
      // With copies A and B in place as previous and current, writing C leaves B as previous and C
      // as current, and A is gone. Without a current file there is nothing to move, and renaming
      // it would fail.
      const tamano = await escribir(ruta, existe ? join(dirname(ruta), ANTERIOR) : undefined);
      // The detail is what keeps this row from counting as the daily copy in `ultimaDiaria`.
      anotarCopia(entorno.db, { ruta, tamano }, DETALLE);
      return { ok: true, ruta, tamano, resumen, creada };
    });
  } catch (error) {
    return anotarFallo(entorno.db, error, `${DETALLE}: `);
  }
}

/**
 * Lends `trabajo` a snapshot that lasts only until its promise settles. The work folder has one
 * fixed name, so callers must hold the turn of `porTurno`, or one would erase the other's
 * snapshot.
 */
async function conInstantanea<T>(
  entorno: EntornoDeCopias,
  trabajo: (tomada: Awaited<ReturnType<typeof tomar>>) => Promise<T>,
): Promise<T> {
  const taller = join(entorno.dataDir, EN_CURSO);
  await rm(taller, A_FONDO);
  await mkdir(taller);
  try {
    // Without this `await`, the `finally` would erase the snapshot while `trabajo` still reads it.
    return await trabajo(await tomar(entorno, join(taller, BASE)));
  } finally {
    // A failed clean-up does not spoil a finished copy; the next call erases the folder before
    // using it.
    await rm(taller, A_FONDO).catch(() => {});
  }
}

async function tomar({ db, dataDir, rutaPlantilla }: EntornoDeCopias, base: string) {
  const creada = new Date().toISOString();
  const resumen = await aparte('tomarInstantanea', db.ruta, base);

  /** Gives the size. The file that was there is moved to `anterior` once the new one is whole. */
  const escribir = (ruta: string, anterior?: string): Promise<number> =>
    enCarpetaDeCopias(dirname(ruta), async () => {
      // Listed when writing, not with the snapshot. A photo erased after this is left out by
      // `escribirTavol`, so the header's count can be higher than what the file holds.
      const fotos = await listarFotos(join(dataDir, FOTOS));
      await escribirTavol(
        ruta + PARCIAL,
        { creada, version: versionDeLaApp(), resumen, fotos: fotos.length },
        [{ nombre: BASE, origen: base }, { nombre: PLANTILLA, origen: rutaPlantilla }, ...fotos],
      );
      // Until here a failure leaves the current copy untouched. A cut between the two renames
      // leaves the older one under `anterior`, and the next copy, finding no current file, does
      // not replace it.
      if (anterior) await renombrar(ruta, anterior);
      await renombrar(ruta + PARCIAL, ruta);
      return (await stat(ruta)).size;
    });

  return { creada, resumen, escribir };
}
