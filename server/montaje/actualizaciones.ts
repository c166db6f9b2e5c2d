import { compartir } from '../compartidos.ts';
import { exigirParte } from '../partes.ts';
import { crearActualizaciones } from '../services/actualizaciones/principal.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import { versionDeLaApp } from '../utils/version.ts';
import type { Iniciador } from './servidor.ts';

/** It comes before the port listens: the first step of the start may pass at once and open the second. */
export const montarActualizaciones: Iniciador = ({ app, db, io, opciones }) => {
  const copias = exigirParte(app, 'copias');
  const { programa, reloj = relojDelSistema } = opciones.actualizaciones ?? {};
  const versionActual = opciones.versionDelCascaron ?? versionDeLaApp();
  const actualizaciones = crearActualizaciones({ db, io, copias, versionActual, programa, reloj });
  compartir(app, { actualizaciones, puertaDeActualizacion: actualizaciones.puerta });
  return actualizaciones.detener;
};
