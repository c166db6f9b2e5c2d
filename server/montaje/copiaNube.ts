/*
 * Mounts the cloud copy on the tunnel's client and log, so `tunel` has to be shared earlier. The
 * service and the step that prepares a copy get the same folders and version from `comun`, and
 * both take their time from one clock.
 */
import { tmpdir } from 'node:os';
import { compartir } from '../compartidos.ts';
import { exigirParte } from '../partes.ts';
import { crearCopiaNube } from '../services/copiaNube/copiaNube.ts';
import { prepararCopia } from '../services/copiaNube/prepararCopia.ts';
import { relevoActivo } from '../services/red/relevo/permisos.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import { versionDeLaApp } from '../utils/version.ts';
import { plantillaDe } from './copias.ts';
import type { Iniciador } from './servidor.ts';

export const montarCopiaNube: Iniciador = ({ app, db, io, dataDir, uploadsDir, opciones }) => {
  const { cliente, log } = exigirParte(app, 'tunel');
  const { reloj = relojDelSistema, directorioTemporal = tmpdir() } = opciones.copias ?? {};
  const comun = { dataDir, directorioTemporal, versionApp: versionDeLaApp() };
  const rutaPlantilla = plantillaDe(opciones);

  const copiaNube = crearCopiaNube({
    ...{ ...comun, db, io, cliente, log, reloj },
    // Only `origen` changes from copy to copy; the rest is settled at mounting.
    preparar: (origen) =>
      prepararCopia(db, { ...comun, uploadsDir, rutaPlantilla, origen, ahora: reloj.ahora }),
    // Asked anew at each call, so a change in the database counts without a restart.
    relevoActivo: () => relevoActivo(db),
  });
  compartir(app, { copiaNube });
  copiaNube.iniciar();
  return copiaNube.detener;
};
