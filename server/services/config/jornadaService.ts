// The business day ends in the early morning, not at midnight, and is split into day and night.
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { fechaDeUtc, hoyYMD, textoUtc, ymdLocal } from '../../utils/fechas.ts';
import { getConfig } from './configService.ts';

export const CLAVE_FIN = 'jornada_fin';
export const CLAVE_NOCHE = 'jornada_noche';
const POR_DEFECTO = { [CLAVE_FIN]: '06:00', [CLAVE_NOCHE]: '17:00' } as const;

interface Horas {
  fin: string;
  noche: string;
  finMin: number;
  nocheMin: number;
}

interface Limites {
  inicio: string;
  fin: string;
}

type Instante = string | Date;

const UN_DIA_MIN = 24 * 60;
const FORMATO_FECHA = 'La fecha debe tener el formato AAAA-MM-DD';

/** Minutes since 00:00 of an hour text, or null when it is none. */
function aMinutos(valor: unknown): number | null {
  const partes = /^\s*([01]?\d|2[0-3]):([0-5]\d)\s*$/.exec(String(valor ?? ''));
  return partes ? Number(partes[1]) * 60 + Number(partes[2]) : null;
}

const aTexto = (minutos: number): string =>
  `${String(Math.floor(minutos / 60)).padStart(2, '0')}:${String(minutos % 60).padStart(2, '0')}`;

/** The hour as two-digit HH:MM, or the empty text (the default hour) for an empty value. */
export function validarHora(valor: unknown): string {
  if (valor === null || valor === undefined || String(valor).trim() === '') return '';
  const minutos = aMinutos(valor);
  if (minutos === null) throw fallo('Escribe la hora como HH:MM (por ejemplo 06:00)', 400);
  return aTexto(minutos);
}

export function leerHoras(db: Base): Horas {
  const leer = (clave: typeof CLAVE_FIN | typeof CLAVE_NOCHE): number =>
    aMinutos(getConfig(db, clave)) ?? (aMinutos(POR_DEFECTO[clave]) as number);
  const finMin = leer(CLAVE_FIN);
  const nocheMin = leer(CLAVE_NOCHE);
  return { fin: aTexto(finMin), noche: aTexto(nocheMin), finMin, nocheMin };
}

const fechaDe = (instante: Instante): Date =>
  typeof instante === 'string' ? fechaDeUtc(instante) : instante;

const minutosLocales = (fecha: Date): number => fecha.getHours() * 60 + fecha.getMinutes();

/** The business day, YYYY-MM-DD, to which an instant belongs. */
export function jornadaDe(db: Base, instante: Instante = new Date(), horas: Horas = leerHoras(db)): string {
  const fecha = fechaDe(instante);
  const retraso = minutosLocales(fecha) < horas.finMin ? 1 : 0;
  return ymdLocal(new Date(fecha.getFullYear(), fecha.getMonth(), fecha.getDate() - retraso));
}

export function esNoche(db: Base, instante: Instante, horas: Horas = leerHoras(db)): boolean {
  const desdeElFin = (minutos: number): number => (minutos - horas.finMin + UN_DIA_MIN) % UN_DIA_MIN;
  return desdeElFin(minutosLocales(fechaDe(instante))) >= desdeElFin(horas.nocheMin);
}

export function limitesJornada(db: Base, ymd: string, horas: Horas = leerHoras(db)): Limites {
  const dia = leerDia(ymd);
  if (!dia?.existe) throw fallo(FORMATO_FECHA, 400);
  return limites(dia, horas.finMin);
}

/** When the business day began that is running now. */
export const inicioDeJornada = (db: Base): string => {
  const horas = leerHoras(db);
  return limitesJornada(db, jornadaDe(db, new Date(), horas), horas).inicio;
};

/** The plain local calendar day, midnight to midnight: [inicio, fin). */
export function limitesDia(ymd: unknown): Limites {
  const dia = leerDia(ymd);
  if (!dia) throw fallo(FORMATO_FECHA, 400);
  if (!dia.existe) throw fallo('La fecha no es válida', 400);
  return limites(dia, 0);
}

/** Bounds of a range of local days, both included; a missing one takes the other, and both missing mean today. */
export function limitesDeDias(desde: unknown, hasta: unknown): Limites & { desde: string; hasta: string } {
  const primero = desde || hasta || hoyYMD();
  const ultimo = hasta || primero;
  const { inicio } = limitesDia(primero);
  const { fin } = limitesDia(ultimo);
  return { inicio, fin, desde: String(primero), hasta: String(ultimo) };
}

interface Dia {
  anio: number;
  mes: number;
  dia: number;
  existe: boolean;
}

function leerDia(ymd: unknown): Dia | null {
  const partes = /^(\d{4})-(\d{2})-(\d{2})$/.exec(typeof ymd === 'string' ? ymd : '');
  if (!partes) return null;
  const [anio, mes, dia] = partes.slice(1).map(Number) as [number, number, number];
  return { anio, mes: mes - 1, dia, existe: ymdLocal(new Date(anio, mes - 1, dia)) === ymd };
}

const limites = ({ anio, mes, dia }: Dia, minutos: number): Limites => ({
  inicio: textoUtc(new Date(anio, mes, dia, 0, minutos)),
  fin: textoUtc(new Date(anio, mes, dia + 1, 0, minutos)),
});
