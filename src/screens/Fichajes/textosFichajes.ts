/*
 * Writes the texts for a clocking, for a waiter's state and for the hours and shifts worked.
 */
import { pluralizar } from '../../../comun/textos.ts';
import {
  type CamareroQueFicha,
  ETIQUETAS_FICHAJE,
  type FichajeCamarero,
  type HorasDeCamarero,
} from '../../../comun/tipos/fichaje.ts';
import { horaDeServidor } from '../../utils/fechas.ts';

export type FichajeAnunciado = Pick<FichajeCamarero, 'tipo' | 'fecha_hora'> & { nombre: string };

export const textoFichaje = ({ nombre, tipo, fecha_hora }: FichajeAnunciado): string =>
  `${nombre} · ${ETIQUETAS_FICHAJE[tipo]} a las ${horaDeServidor(fecha_hora)}`;

/**
 * The same field serves both states: the time of coming in for a waiter inside, of leaving for one
 * outside. Without it, only "Fuera" is left.
 */
export function textoEstado({ estado, desde }: CamareroQueFicha): string {
  if (estado === 'dentro') return `Dentro desde las ${horaDeServidor(desde)}`;
  return desde ? `Salió a las ${horaDeServidor(desde)}` : 'Fuera';
}

/** "2 h 15 min", "2 h", "45 min", "0 min". */
export function duracionMinutos(valor: number): string {
  // NaN and negatives become 0. Rounding comes before the split, so 119.6 gives "2 h" and not "1 h
  // 60 min".
  const minutos = Math.max(0, Math.round(valor) || 0);
  if (minutos < 60) return `${minutos} min`;
  return `${Math.floor(minutos / 60)} h${minutos % 60 ? ` ${minutos % 60} min` : ''}`;
}

export const textoTurnos = ({ turnos, sin_salida }: HorasDeCamarero): string =>
  `${pluralizar(turnos, 'turno', 'turnos')}${sin_salida > 0 ? ` · ${sin_salida} sin salida (no suma)` : ''}`;
