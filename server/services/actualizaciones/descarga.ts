// The folder of downloads: one installer, whole and checked, and the version that was last tried.
import { createHash } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { escribirEntero, PARCIAL, renombrar } from '../../utils/disco.ts';
import { sha256Archivo } from '../../utils/huella.ts';
import { crearAlarma, type Reloj } from '../../utils/reloj.ts';
import { pedir, trozosDe } from './peticion.ts';
import { nombreDeInstalador, type Publicada } from './publicadas.ts';

interface Descarga {
  carpeta: string;
  reloj: Reloj;
  /**
   * The caller's own way to stop the download, separate from the stop for lack of progress.
   */
  corte: AbortSignal;
  /** Called at each whole per cent, up to 99. */
  alAvanzar(progreso: number): void;
}

const TOPE_SIN_AVANZAR_MS = 90_000;
/**
 * This note shares the folder with the installer, so the clean-up has to spare it by name.
 */
const INTENTO = 'intento';

/** Gives the path of the installer. */
export async function descargar(publicada: Publicada, descarga: Descarga): Promise<string> {
  const { carpeta } = descarga;
  const nombre = nombreDeInstalador(publicada.version);
  const ruta = join(carpeta, nombre);
  await mkdir(carpeta, { recursive: true });
  // Installers of other versions and partial files left by an interrupted run are removed, so the
  // folder does not grow with each version.
  for (const otro of await readdir(carpeta))
    if (![nombre, INTENTO].includes(otro)) await borrar(join(carpeta, otro));
  // An installer already here with the published hash is used without a new download. A missing
  // file gives null, which does not match.
  if ((await sha256Archivo(ruta).catch(() => null)) === publicada.huella) return ruta;
  try {
    await traer(publicada, ruta + PARCIAL, descarga);
    // The final name is given only after traer has checked size and hash, so a half-written
    // download does not appear under it.
    await renombrar(ruta + PARCIAL, ruta);
  } catch (error) {
    await borrar(ruta + PARCIAL);
    throw error;
  }
  return ruta;
}

export const anotarIntento = (carpeta: string, version: string): void =>
  escribirEntero(join(carpeta, INTENTO), version);

/** The version whose installer was started and left another one running. One that took its place is forgotten. */
export function intentoFallido(carpeta: string, versionActual: string): string | null {
  // With 1.4.0 running, a note that says 1.5.0 means that installer did not take over, and 1.5.0
  // is returned. A note that says 1.4.0 means it did, so the note is deleted and the result is
  // null.
  try {
    const version = readFileSync(join(carpeta, INTENTO), 'utf8');
    if (version !== versionActual) return version;
    olvidarIntento(carpeta);
  } catch {
    // Nothing has been tried.
  }
  return null;
}

export const olvidarIntento = (carpeta: string): void => rmSync(join(carpeta, INTENTO), { force: true });

/** The installer that has just opened this program may still be in use. */
const borrar = (ruta: string) => rm(ruta, { force: true }).catch(() => {});

/**
 * Streams the body to disk while counting and hashing it, so the file is neither held in memory
 * nor read a second time.
 */
async function traer(publicada: Publicada, destino: string, { reloj, corte, alAvanzar }: Descarga) {
  const parada = new AbortController();
  const alarma = crearAlarma(reloj);
  // Called before the request and again for each accepted piece, so the 90 seconds limit the time
  // without data and not the whole download.
  const vigilar = () => alarma.poner(TOPE_SIN_AVANZAR_MS, () => parada.abort());

  async function* comprobados(trozos: AsyncIterable<Buffer>) {
    const huella = createHash('sha256');
    let [bytes, progreso] = [0, 0];
    for await (const trozo of trozos) {
      bytes += trozo.length;
      // More bytes than announced end the reading at once; the size check below then fails.
      if (bytes > publicada.tamano) break;
      vigilar();
      huella.update(trozo);
      yield trozo;
      // With a size of 200 bytes, 101 received give 50, and all 200 give 99 because of the cap.
      // The file is still unchecked at that point, so 100 is left to the caller.
      const ahora = Math.min(99, Math.floor((100 * bytes) / publicada.tamano));
      if (ahora > progreso) alAvanzar(ahora);
      progreso = ahora;
    }
    // Throwing inside the generator makes writeFile reject, which leads descargar to delete the
    // partial file.
    if (bytes !== publicada.tamano || huella.digest('hex') !== publicada.huella)
      throw new Error('La descarga está dañada.');
  }

  vigilar();
  try {
    const signal = AbortSignal.any([corte, parada.signal]);
    const respuesta = await pedir(publicada.origen, publicada.url, 'application/octet-stream', signal);
    // The response is destroyed however the writing ends, so stopping early does not leave the
    // connection open.
    await writeFile(destino, comprobados(trozosDe(respuesta)), { flush: true }).finally(() =>
      respuesta.destroy(),
    );
  } catch (error) {
    // Both stops abort the same request, so the stall is told apart by its own signal. An abort by
    // the caller keeps its original error.
    throw parada.signal.aborted ? new Error('La descarga se ha quedado parada.') : error;
  } finally {
    alarma.quitar();
  }
}
