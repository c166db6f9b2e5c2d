// Server times are UTC texts, "YYYY-MM-DD HH:MM:SS"; people read them in local time.

const HORA = new Intl.DateTimeFormat('es-ES', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
const FECHA_HORA = new Intl.DateTimeFormat('es-ES', { dateStyle: 'short', timeStyle: 'short' });
const FECHA_LARGA = new Intl.DateTimeFormat('es-ES', { dateStyle: 'full' });

type HoraDelServidor = string | null | undefined;

export function fechaServidor(texto: string): Date {
  const iso = texto.trim().replace(' ', 'T');
  return new Date(/Z|[+-]\d\d:?\d\d$/.test(iso) ? iso : `${iso}Z`);
}

export const horaDeServidor = (texto: HoraDelServidor): string =>
  texto ? HORA.format(fechaServidor(texto)) : '—';

export const fechaHoraServidor = (texto: HoraDelServidor): string =>
  texto ? FECHA_HORA.format(fechaServidor(texto)) : '—';

/** "YYYY-MM-DD" of a local date. */
export const fechaIso = (fecha: Date): string =>
  [fecha.getFullYear(), fecha.getMonth() + 1, fecha.getDate()]
    .map((n) => String(n).padStart(2, '0'))
    .join('-');

export const fechaHoy = (): string => fechaIso(new Date());

/** "Lunes, 21 de diciembre de 2026" of "2026-12-21". */
export function fechaLarga(dia: string): string {
  const texto = FECHA_LARGA.format(new Date(`${dia}T00:00:00`));
  return texto.charAt(0).toUpperCase() + texto.slice(1);
}

/** Whole minutes since a server time, never below 0. */
export const minutosDesde = (texto: string, ahora = Date.now()): number =>
  Math.max(0, Math.floor((ahora - fechaServidor(texto).getTime()) / 60_000));

/** "29/10" of a local date. */
export const diaYMes = (fecha: Date): string => fechaIso(fecha).split('-').slice(1).reverse().join('/');

/** How long ago: "ahora mismo", "hace 59 min", "hace 1 h 0 min". */
export function haceTexto(texto: string, ahora = Date.now()): string {
  const minutos = minutosDesde(texto, ahora);
  if (minutos < 1) return 'ahora mismo';
  return minutos < 60 ? `hace ${minutos} min` : `hace ${Math.floor(minutos / 60)} h ${minutos % 60} min`;
}

interface EscrituraDeEdad {
  /** Makes whole minutes, hours and days of their parts. */
  entero(numero: number): number;
  dias(numero: number): string;
}

/** How long ago in one unit: "hace 10 s", "hace 5 min", "hace 3 h", "hace 2 d". */
export function haceEnUnaUnidad(
  instante: string,
  ahora: number,
  { entero, dias }: EscrituraDeEdad = { entero: Math.round, dias: (numero) => `${numero} d` },
): string {
  const segundos = Math.max(0, Math.round((ahora - Date.parse(instante)) / 1000));
  if (segundos < 60) return `hace ${segundos} s`;
  if (segundos < 3600) return `hace ${entero(segundos / 60)} min`;
  return `hace ${segundos < 86_400 ? `${entero(segundos / 3600)} h` : dias(entero(segundos / 86_400))}`;
}
