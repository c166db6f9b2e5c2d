// The base keeps instants as UTC text; people think in calendar days of this PC's time zone.

const dos = (n: number): string => String(n).padStart(2, '0');

/** "YYYY-MM-DD HH:MM:SS" in UTC, as the base's own clock writes it. */
export const textoUtc = (fecha: Date): string => fecha.toISOString().slice(0, 19).replace('T', ' ');

export const nowUtc = (): string => textoUtc(new Date());

export const ymdLocal = (fecha: Date): string =>
  `${fecha.getFullYear()}-${dos(fecha.getMonth() + 1)}-${dos(fecha.getDate())}`;

/** This PC's time as YYYY-MM-DD_HHMMSS. */
export const selloLocal = (momento = new Date()): string =>
  `${ymdLocal(momento)}_${momento.toTimeString().slice(0, 8).replaceAll(':', '')}`;

export const hoyYMD = (): string => ymdLocal(new Date());

/** Whether a text is a day of the calendar, written YYYY-MM-DD. */
export const esDia = (texto: string): boolean =>
  new Date(`${texto}T00:00:00Z`).toJSON()?.slice(0, 10) === texto;

/** The same instant in ISO 8601 with a trailing Z, as clock-ins, the stock and the central server write it. */
export const isoDeUtc = (instante: string): string => `${instante.replace(' ', 'T')}Z`;

/** The moment of an instant text of the base. */
export const fechaDeUtc = (instante: string): Date => new Date(isoDeUtc(instante));

export const ymdLocalDeUtc = (instante: string): string => ymdLocal(fechaDeUtc(instante));

/** «5/3/2026» */
export function fechaLocalDeUtc(instante: string): string {
  const fecha = fechaDeUtc(instante);
  return `${fecha.getDate()}/${fecha.getMonth() + 1}/${fecha.getFullYear()}`;
}

/** «09:05» */
export function horaLocalDeUtc(instante: string): string {
  const fecha = fechaDeUtc(instante);
  return `${dos(fecha.getHours())}:${dos(fecha.getMinutes())}`;
}

export function limiteDiaUtc(ymd: string, finDelDia: boolean): string {
  const [anio, mes, dia] = ymd.split('-').map(Number) as [number, number, number];
  return textoUtc(finDelDia ? new Date(anio, mes - 1, dia, 23, 59, 59, 999) : new Date(anio, mes - 1, dia));
}

interface RangoUtc {
  desdeUtc: string;
  hastaUtc: string;
  desdeYMD: string;
  hastaYMD: string;
}

/** A missing bound takes the other one; both missing mean today. */
export function rangoUtc(desde?: string | null, hasta?: string | null): RangoUtc {
  const desdeYMD = desde || hasta || hoyYMD();
  const hastaYMD = hasta || desdeYMD;
  return {
    desdeUtc: limiteDiaUtc(desdeYMD, false),
    hastaUtc: limiteDiaUtc(hastaYMD, true),
    desdeYMD,
    hastaYMD,
  };
}
