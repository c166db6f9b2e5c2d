/*
 * Builds the Spanish texts shown while the principal is away: the offer to take over, with the age
 * of the last copy, and the countdown before that.
 */
import type { EstadoRelevo } from '../../../../comun/tipos/puente.ts';
import { fechaHoraServidor, fechaServidor } from '../../../utils/fechas.ts';

export function textosOfertaRelevo({ ausenteS = 0, ultimaCopia }: EstadoRelevo) {
  const instante = ultimaCopia?.recibida ?? ultimaCopia?.tomada;
  // A date that cannot be read gives NaN from getTime, which counts as false, so the brackets are
  // left out.
  const fecha = instante && fechaServidor(instante).getTime() ? ` (${fechaHoraServidor(instante)})` : '';
  return {
    ausencia: `El PC principal no responde desde hace ${Math.max(1, Math.round(ausenteS / 60))} min.`,
    aviso: `Se restaurarán los datos de la última copia${fecha}: lo hecho después NO se recuperará.`,
  };
}

export function textoCuentaRelevo(minutos: number, ausenteS: number): string {
  // With 5 minutes and 200.4 seconds away, 99.6 rounds up to 100 and the text shows 1:40.
  const quedan = Math.ceil(minutos * 60 - ausenteS);
  if (quedan <= 0) return 'Comprobando con el master si se puede tomar el relevo…';
  const segundos = String(quedan % 60).padStart(2, '0');
  return `Si el principal no vuelve, podrás tomar el relevo en ${Math.floor(quedan / 60)}:${segundos}`;
}
