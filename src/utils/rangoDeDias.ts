import { sumarDias } from '../../comun/dias.ts';
import { fechaHoraServidor, horaDeServidor } from './fechas.ts';

/** Local days as "YYYY-MM-DD"; either may be empty. */
export interface RangoDeDias {
  desde: string;
  hasta: string;
}

export const RANGO_VACIO: RangoDeDias = { desde: '', hasta: '' };

export const esRango = ({ desde, hasta }: RangoDeDias): boolean => desde !== hasta;

/** More than a month: too much to be read again at each sale. */
export const esLargo = ({ desde, hasta }: RangoDeDias): boolean =>
  Boolean(desde) && sumarDias(desde, 31) < hasta;

/** The head of a column of instants and their wording: the day is told only among several. */
export const cuandoEn = (dias: RangoDeDias) =>
  esRango(dias)
    ? { titulo: 'Día y hora', texto: fechaHoraServidor }
    : { titulo: 'Hora', texto: horaDeServidor };

/** The other end follows a changed day that would leave the range backwards or open. */
export function arrastrando({ desde, hasta }: RangoDeDias, cambiado: keyof RangoDeDias): RangoDeDias {
  if (cambiado === 'desde') return desde ? { desde, hasta: hasta < desde ? desde : hasta } : RANGO_VACIO;
  return hasta ? { desde: !desde || desde > hasta ? hasta : desde, hasta } : { desde, hasta: desde };
}
