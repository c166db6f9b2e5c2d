// The waiters' clock-ins by local days, and the hours they add up to.
import { compararNombres } from '../../../comun/orden.ts';
import {
  FICHAJES_POR_CONSULTA,
  type FichajeCamarero,
  type HorasDeCamarero,
  type ResumenDeHoras,
} from '../../../comun/tipos/fichaje.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { ymdLocal } from '../../utils/fechas.ts';
import { instante, leerFiltro, leerLimite, pasaDeTurno } from './registroHorario.ts';

interface FiltroDeDias {
  desde?: unknown;
  hasta?: unknown;
  camareroId?: unknown;
}

/** Newest first. */
export function listar(
  db: Base,
  { desde, hasta, camareroId, limite }: FiltroDeDias & { limite?: unknown },
  ahora = Date.now(),
): FichajeCamarero[] {
  const { desdeMs, hastaMs } = limitesDeDias(desde, hasta, ahora);
  const camarero = leerFiltro(camareroId);
  // Hours are stored to the second, so `seq` settles the order of records that share one.
  return db.sql.all<FichajeCamarero>`
    SELECT id, seq, camarero_id, camarero_nombre, tipo, fecha_hora, equipo, metodo
    FROM fichajes_camareros
    WHERE fecha_hora BETWEEN ${instante(desdeMs)} AND ${instante(hastaMs)}
      AND (${camarero} IS NULL OR camarero_id = ${camarero})
    ORDER BY fecha_hora DESC, seq DESC LIMIT ${leerLimite(limite, FICHAJES_POR_CONSULTA, 5000)}`;
}

/**
 * One row for each `entrada`. `siguiente` and `fin` come from the same later record, so both are
 * null when there is none, and `fin` is not an exit when `siguiente` is `entrada`.
 */
interface Turno {
  camarero_id: number;
  nombre: string;
  inicio: string;
  /** The waiter's next record, of any day. */
  siguiente: 'entrada' | 'salida' | null;
  fin: string | null;
  /** The waiter still works here. */
  activo: 0 | 1;
}

/** A shift counts whole on the day it began; one still open counts until now, one without its exit not at all. */
export function resumen(
  db: Base,
  { desde, hasta, camareroId }: FiltroDeDias,
  ahora = Date.now(),
): ResumenDeHoras {
  const { desdeMs, hastaMs } = limitesDeDias(desde, hasta, ahora);
  const camarero = leerFiltro(camareroId);
  // Each entry is paired with the same waiter's next `seq`. The dates limit only the entry, so a
  // shift that crosses midnight still finds its exit. The LEFT JOINs keep open shifts and waiters
  // whose row is gone, who count as not active.
  const turnos = db.sql.all<Turno>`
    SELECT e.camarero_id, e.camarero_nombre AS nombre, e.fecha_hora AS inicio,
      s.tipo AS siguiente, s.fecha_hora AS fin, coalesce(c.activo, 0) AS activo
    FROM fichajes_camareros e LEFT JOIN camareros c ON c.id = e.camarero_id
    LEFT JOIN fichajes_camareros s ON s.seq = (
      SELECT min(seq) FROM fichajes_camareros WHERE camarero_id = e.camarero_id AND seq > e.seq)
    WHERE e.tipo = 'entrada' AND e.fecha_hora BETWEEN ${instante(desdeMs)} AND ${instante(hastaMs)}
      AND (${camarero} IS NULL OR e.camarero_id = ${camarero})
    ORDER BY e.seq`;
  const porCamarero = new Map<number, HorasDeCamarero>();
  for (const turno of turnos) {
    const horas = porCamarero.get(turno.camarero_id) ?? sinHoras(turno.camarero_id);
    porCamarero.set(turno.camarero_id, horas);
    // Rows come in order of `seq`, so a waiter who was renamed appears under the latest name in
    // the range.
    horas.nombre = turno.nombre;
    horas.turnos++;
    const finMs = turno.fin ? Date.parse(turno.fin) : ahora;
    // Such a shift is still counted in `turnos`, but adds no minutes. Reaching 20 hours is enough
    // to land here, even when an exit was recorded.
    if (sinSalida(turno, finMs)) {
      horas.sin_salida++;
      continue;
    }
    // Each shift is rounded by itself: from 09:00:00 to 13:10:40 adds 251 minutes.
    horas.minutos += minutosEntre(turno.inicio, finMs);
    if (!turno.siguiente) horas.en_curso = true;
  }
  const camareros = [...porCamarero.values()].sort((a, b) => compararNombres(a.nombre, b.nombre));
  return { camareros, minutos_total: camareros.reduce((total, { minutos }) => total + minutos, 0) };
}

/** Whoever is removed can no longer clock out. */
const sinSalida = ({ siguiente, activo, inicio }: Turno, finMs: number): boolean =>
  siguiente === 'entrada' || (!siguiente && !activo) || pasaDeTurno(inicio, finMs);

/** Both ends included; without dates, today. */
function limitesDeDias(
  desde: unknown,
  hasta: unknown,
  ahora = Date.now(),
): { desdeMs: number; hastaMs: number } {
  const inicio = String(desde ?? '').trim();
  const fin = String(hasta ?? '').trim();
  const hoy = ymdLocal(new Date(ahora));
  // Only `hasta` reads from the beginning of time; only `desde`, given as a day, covers just that
  // day.
  const desdeMs = inicio || !fin ? limite(inicio || hoy, 0) : 0;
  const hastaMs = limite(fin || inicio || hoy, 1);
  if (hastaMs < desdeMs) throw fallo('«Hasta» no puede ser antes que «desde»', 400);
  return { desdeMs, hastaMs };
}

/**
 * A day is taken in local time, and its end is the next midnight less one millisecond, which also
 * holds on days of 23 or 25 hours. For 2024-01-31 as an end, day 32 of January becomes 1 February
 * 00:00, and the result is 31 January 23:59:59.999. Any other readable date is used as the exact
 * instant at both ends.
 */
function limite(texto: string, esFinal: 0 | 1): number {
  const [, anio, mes, dia] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(texto) ?? [];
  const ms = anio
    ? new Date(Number(anio), Number(mes) - 1, Number(dia) + esFinal).getTime() - esFinal
    : Date.parse(texto);
  if (Number.isNaN(ms)) throw fallo('La fecha no es válida (usa AAAA-MM-DD)', 400);
  return ms;
}

const sinHoras = (camarero_id: number): HorasDeCamarero => ({
  camarero_id,
  nombre: '',
  turnos: 0,
  minutos: 0,
  en_curso: false,
  sin_salida: 0,
});

/**
 * An exit dated before its entry, as when the clock was set back, counts as 0 and does not
 * subtract from the total.
 */
const minutosEntre = (inicio: string, finMs: number): number =>
  Math.max(0, Math.round((finMs - Date.parse(inicio)) / 60_000));
