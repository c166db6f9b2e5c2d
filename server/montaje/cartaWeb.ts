/*
 * Starts the web menu job on a clock of its own, shares it and hands back its stop function.
 */
import { compartir } from '../compartidos.ts';
import { iniciarCartaWeb } from '../jobs/cartaWeb.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import type { Iniciador } from './servidor.ts';

export const montarCartaWeb: Iniciador = (servidor) => {
  const { app, db, io, uploadsDir, opciones } = servidor;
  const reloj = opciones.relojDeCartaWeb ?? relojDelSistema;
  // The port is read at each call, so one that is set after mounting is seen.
  const cartaWeb = iniciarCartaWeb({ db, io, reloj, uploadsDir, puerto: () => servidor.port });
  compartir(app, { cartaWeb });
  return cartaWeb.detener;
};
