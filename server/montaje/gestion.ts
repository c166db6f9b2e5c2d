import express from 'express';
import { compartir } from '../compartidos.ts';
import { errorDeGestion } from '../middleware/claveDeEnlace.ts';
import { leerJson } from '../middleware/cuerpos.ts';
import { gestionRouter } from '../routes/gestion.ts';
import { aplicarClaveMaster } from '../services/gestion/enlace.ts';
import type { Iniciador } from './servidor.ts';

/** The link's listener hands its requests to a second application, which serves the management web alone. */
export const montarGestion: Iniciador = ({ app, db }) => {
  const gestionPorListener = express().disable('x-powered-by');
  // Its shared objects are the first one's, also those that are shared later.
  Object.setPrototypeOf(gestionPorListener.settings, app.settings);
  gestionPorListener.use('/api/gestion', leerJson('5mb'), gestionRouter, errorDeGestion);
  compartir(app, {
    gestion: {
      aplicarClaveMaster: (clave, guardar) => aplicarClaveMaster(db, clave, guardar),
      manejarGestion: (req, res) => gestionPorListener(req, res),
    },
  });
  return undefined;
};
