import { emitirCambios } from '../services/reparto/emitirReparto.ts';
import {
  fijarNotificadorDeRepartidores,
  liberarRepartidoresOciosos,
} from '../services/reparto/liberarRepartidor.ts';
import { cadaCierto } from '../utils/segundoPlano.ts';
import type { Iniciador } from './servidor.ts';

const LIMPIEZA_MS = 60_000;

export const montarRepartidores: Iniciador = ({ db, io }) => {
  fijarNotificadorDeRepartidores(db, (id) => emitirCambios(io, db, { repartidoresIds: [id] }));
  return cadaCierto('repartidores', LIMPIEZA_MS, () => liberarRepartidoresOciosos(db));
};
