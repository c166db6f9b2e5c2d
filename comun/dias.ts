// Calendar days written "YYYY-MM-DD". Their arithmetic counts in UTC, where no day has 23 or 25 hours.

export interface Dias {
  desde: string;
  hasta: string;
}

export const DIAS_SEMANA = [
  'Lunes',
  'Martes',
  'Miércoles',
  'Jueves',
  'Viernes',
  'Sábado',
  'Domingo',
] as const;

const MS_POR_DIA = 86_400_000;

/** The days of a named period, as of the day `hoy`. An unknown name is that day alone. */
export function diasDePeriodo(periodo: string | undefined, hoy: string): Dias {
  const lunes = lunesDe(hoy);
  const primero = `${hoy.slice(0, 7)}-01`;
  switch (periodo) {
    case 'ayer':
      return { desde: sumarDias(hoy, -1), hasta: sumarDias(hoy, -1) };
    case 'semana':
      return { desde: lunes, hasta: hoy };
    case 'semana_anterior':
      return { desde: sumarDias(lunes, -7), hasta: sumarDias(lunes, -1) };
    case 'mes':
      return { desde: primero, hasta: hoy };
    case 'mes_anterior':
      return { desde: primeroDeMes(hoy, -1), hasta: sumarDias(primero, -1) };
    case 'trimestre':
      return { desde: primeroDeTrimestre(hoy), hasta: hoy };
    case 'ano':
      return { desde: `${hoy.slice(0, 4)}-01-01`, hasta: hoy };
    default:
      return { desde: hoy, hasta: hoy };
  }
}

const escribir = (ms: number): string => new Date(ms).toISOString().slice(0, 10);

export const sumarDias = (dia: string, dias: number): string => escribir(Date.parse(dia) + dias * MS_POR_DIA);

/** Both ends count. */
export const contarDias = ({ desde, hasta }: Dias): number =>
  (Date.parse(hasta) - Date.parse(desde)) / MS_POR_DIA + 1;

export const cadaDia = (dias: Dias): string[] =>
  Array.from({ length: contarDias(dias) }, (_, n) => sumarDias(dias.desde, n));

/** As many days as these, ending the day before them. */
export const diasAnteriores = (dias: Dias): Dias => ({
  desde: sumarDias(dias.desde, -contarDias(dias)),
  hasta: sumarDias(dias.desde, -1),
});

/** Monday is 0. */
export const diaDeSemana = (dia: string): number => (new Date(dia).getUTCDay() + 6) % 7;

export const lunesDe = (dia: string): string => sumarDias(dia, -diaDeSemana(dia));

const mesDe = (dia: string): number => Number(dia.slice(5, 7)) - 1;

const primeroDeMes = (dia: string, mesesDespues: number): string =>
  escribir(Date.UTC(Number(dia.slice(0, 4)), mesDe(dia) + mesesDespues));

const primeroDeTrimestre = (dia: string): string => primeroDeMes(dia, -(mesDe(dia) % 3));

/** "2026-03-09" as "09/03/2026"; any other text stays as it is. */
export const fechaES = (dia: string): string => dia.replace(/^(\d{4})-(\d{2})-(\d{2})$/, '$3/$2/$1');

/** "09:00" */
export const horaEnPunto = (hora: number): string => `${String(hora).padStart(2, '0')}:00`;
