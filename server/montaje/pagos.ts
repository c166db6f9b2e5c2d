import { compartir } from '../compartidos.ts';
import { crearAvisosDeDinero } from '../services/pagos/avisosDeDinero.ts';
import type { Iniciador } from './servidor.ts';

/** The bank's notices and the central server's payments share the warnings that wait for a screen. */
export const montarAvisosDeDinero: Iniciador = ({ app, io }) =>
  void compartir(app, { avisarDeDinero: crearAvisosDeDinero(io) });
