/*
 * Settles which folders and template the copies use, and starts the automatic ones. The two path
 * helpers also serve the mounts for invoices and the cloud copy, so that all of them agree on the
 * places. A pending restore works from the options alone, and its failure is noted separately,
 * through a database that is already open.
 */
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { compartir } from '../compartidos.ts';
import type { Base } from '../db/sqlite.ts';
import { aplicarRestauracionPendiente } from '../services/copias/aplicarRestauracion.ts';
import { iniciarBackupsAutomaticos } from '../services/copias/copiaDiaria.ts';
import { crearCopias } from '../services/copias/copias.ts';
import { anotarCopia } from '../services/copias/entorno.ts';
import { elegirRutaPlantilla } from '../services/impresion/archivoPlantilla.ts';
import { type Reloj, relojDelSistema } from '../utils/reloj.ts';
import type { Iniciador, OpcionesServidor, Restauracion } from './servidor.ts';

/** What tests replace. The clock is not the link's: moving that one must not set copies going. */
export interface CosturasDeCopias {
  reloj?: Reloj;
  rutaPlantilla?: string;
  /** Where a cloud copy is made and downloaded. */
  directorioTemporal?: string;
}

export const montarCopias: Iniciador = ({ app, db, dataDir, opciones }) => {
  const entorno = { db, dataDir, documentos: documentosDe(opciones), rutaPlantilla: plantillaDe(opciones) };
  compartir(app, { copias: crearCopias(entorno) });
  return iniciarBackupsAutomaticos(entorno, opciones.copias?.reloj ?? relojDelSistema);
};

/** The user's documents folder. */
export const documentosDe = ({ documentos }: OpcionesServidor): string =>
  documentos || process.env.TAVOL_DOCUMENTOS || join(homedir(), 'Documents');

/**
 * Takes the path and not an open `Base`, because a restore concerns the very file that would be
 * open.
 */
export const restaurarAlArrancar = (opciones: OpcionesServidor): Restauracion =>
  aplicarRestauracionPendiente(opciones.dbPath, plantillaDe(opciones));

export function anotarRestauracionFallida(db: Base, { error }: Restauracion): void {
  // A result without an error writes nothing.
  if (error) anotarCopia(db, null, `No se ha restaurado la copia: ${error}`);
}

/**
 * A given template path wins. Otherwise the choice starts from the database's folder:
 * `/datos/local.db` gives `/datos`.
 */
export const plantillaDe = ({ copias, dbPath }: OpcionesServidor): string =>
  copias?.rutaPlantilla ?? elegirRutaPlantilla({ carpetaDatos: dirname(dbPath) });
