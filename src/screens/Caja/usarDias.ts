import { fechaHoy } from '../../utils/fechas.ts';
import { recordarEstado } from '../../utils/memoria.ts';
import type { RangoDeDias } from '../../utils/rangoDeDias.ts';

/** The days on show. They count only on the day they were chosen: tomorrow opens on tomorrow. */
export function usarDias() {
  const [elegidos, guardar] = recordarEstado<(RangoDeDias & { dia: string }) | null>('caja_dias', null);
  const hoy = fechaHoy();
  const { desde, hasta } =
    elegidos?.dia === hoy && elegidos.desde && elegidos.hasta ? elegidos : { desde: hoy, hasta: hoy };
  return {
    hoy,
    dias: { desde, hasta },
    elegirDias: (dias: RangoDeDias) => guardar(dias.desde ? { ...dias, dia: fechaHoy() } : null),
    irAHoy: () => guardar(null),
  };
}
