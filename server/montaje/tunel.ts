/*
 * Starts the central link and shares it as `tunel`; the link looks other parts up when it asks for
 * them, so later ones are found too.
 */
import { compartir } from '../compartidos.ts';
import { parteDe } from '../partes.ts';
import { iniciarTunel } from '../services/tunel/iniciarTunel.ts';
import type { Iniciador } from './servidor.ts';

export const montarTunel: Iniciador = ({ app, db, io, dataDir, port, opciones }) => {
  const tunel = iniciarTunel({
    ...{ db, io, dataDir, port },
    servicio: (nombre) => parteDe(app, nombre),
    ...opciones.enlace,
  });
  compartir(app, { tunel });
  return () => void tunel.detener();
};
