// What both kinds of clock-in share. The law asks to keep these records for four years: nothing changes them.
import type { Base } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { isoDeUtc, textoUtc, ymdLocal } from '../../utils/fechas.ts';

/** UTC to the second with a trailing Z, so that the order of the texts is that of time. */
export const instante = (ms: number): string => isoDeUtc(textoUtc(new Date(ms)));

const TURNO_MAXIMO_MS = 20 * 3_600_000;

/** Nobody works that long: the exit was forgotten. */
export const pasaDeTurno = (entrada: string, hastaMs: number): boolean =>
  hastaMs - Date.parse(entrada) >= TURNO_MAXIMO_MS;

/** `<prefijo>-YYYYMMDD-NNNN`, counted for each local day. Call it in the transaction that inserts. */
export function siguienteId(
  db: Base,
  tabla: 'fichajes' | 'fichajes_camareros',
  prefijo: string,
  ahora: number,
): string {
  const delDia = `${prefijo}-${ymdLocal(new Date(ahora)).replaceAll('-', '')}-`;
  const fila = db
    .prepare(`SELECT max(CAST(substr(id, ?) AS INTEGER)) AS ultimo FROM ${tabla} WHERE id >= ? AND id < ?`)
    .get(delDia.length + 1, delDia, `${delDia}:`);
  return delDia + String(Number(fila?.ultimo ?? 0) + 1).padStart(4, '0');
}

/** The whole number at the start of a text; `siFalta` when there is none or it is zero. */
export const leerLimite = (valor: unknown, siFalta: number, maximo = Number.MAX_SAFE_INTEGER): number =>
  Math.min(maximo, Math.max(1, Number.parseInt(String(valor), 10) || siFalta));

/** An optional id from outside as a value to filter with: null for all, 0 (nobody) for what is no number. */
export const leerFiltro = (valor: unknown): number | null => (sinValor(valor) ? null : Number(valor) || 0);
