import { pluralizar } from '../../../../comun/textos.ts';
import { horaDeServidor } from '../../../utils/fechas.ts';

export const fechaHoraGestion = (instante: string): string =>
  Number.isNaN(Date.parse(instante))
    ? ''
    : `${new Date(instante).toLocaleDateString('es-ES')} ${horaDeServidor(instante)}`;

export function haceTiempo(instante: string, ahora: number): string {
  const segundos = Math.max(0, Math.round((ahora - Date.parse(instante)) / 1000));
  if (Number.isNaN(segundos)) return '';
  if (segundos < 60) return `hace ${segundos} s`;
  if (segundos < 3600) return `hace ${Math.floor(segundos / 60)} min`;
  if (segundos < 86_400) return `hace ${Math.floor(segundos / 3600)} h`;
  return `hace ${pluralizar(Math.floor(segundos / 86_400), 'día', 'días')}`;
}
