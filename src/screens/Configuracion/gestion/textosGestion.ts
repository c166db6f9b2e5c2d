/*
 * Words server instants for the management section, with an empty string for those that cannot be
 * parsed.
 */
import { pluralizar } from '../../../../comun/textos.ts';
import { haceEnUnaUnidad, horaDeServidor } from '../../../utils/fechas.ts';

export const fechaHoraGestion = (instante: string): string =>
  Number.isNaN(Date.parse(instante))
    ? ''
    : `${new Date(instante).toLocaleDateString('es-ES')} ${horaDeServidor(instante)}`;

/**
 * The current time comes in as milliseconds, and fractions of a unit are dropped.
 */
export const haceTiempo = (instante: string, ahora: number): string =>
  Number.isNaN(Date.parse(instante))
    ? ''
    : haceEnUnaUnidad(instante, ahora, {
        entero: Math.floor,
        dias: (numero) => pluralizar(numero, 'día', 'días'),
      });
