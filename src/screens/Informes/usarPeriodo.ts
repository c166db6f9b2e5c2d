import { type Dias, diasDePeriodo } from '../../../comun/dias.ts';
import { fechaHoy } from '../../utils/fechas.ts';
import { recordarEstado } from '../../utils/memoria.ts';

/** The days of the reports. While a shortcut is active they follow the calendar; typed ones stay as they are. */
export function usarPeriodo() {
  const [atajo, elegirAtajo] = recordarEstado('informes_atajo', 'hoy');
  const [desde, ponerDesde] = recordarEstado('informes_desde', fechaHoy);
  const [hasta, ponerHasta] = recordarEstado('informes_hasta', fechaHoy);
  return {
    dias: atajo ? diasDePeriodo(atajo, fechaHoy()) : { desde, hasta },
    atajo,
    elegirAtajo,
    teclear(dias: Dias) {
      ponerDesde(dias.desde);
      ponerHasta(dias.hasta);
      elegirAtajo('');
    },
  };
}
