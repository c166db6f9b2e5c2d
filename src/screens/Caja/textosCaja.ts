// How the sections of the till screen word the same things.
import { formatoEuros, formatoEurosConSigno } from '../../../comun/dinero.ts';
import type { MovimientoCaja } from '../../../comun/tipos/caja.ts';
import type { Caja } from '../../../comun/tipos/equipo.ts';

export type CajaConNombre = Pick<Caja, 'id' | 'nombre'>;
export type NombreEquipo = (id: string | null) => string;

/** The result of an action, for a band. */
export interface Mensaje {
  ok: boolean;
  texto: string;
}

export const TICKET_ENVIADO = 'Ticket enviado a la impresora.';
export const SIN_RESPUESTA = 'La impresora no respondió';

const SIN_EQUIPO: Readonly<Record<string, string>> = {
  master: 'Master / repartidor',
  online: 'Pago online',
  principal: 'PC principal',
  '': 'PC principal',
};

/**
 * Takes the device list once and returns the lookup. A name from the list wins over the fixed
 * ones, and an id found in neither is shown as it is, so a removed device still has some label.
 */
export const nombrarEquipos =
  (equipos: readonly CajaConNombre[]): NombreEquipo =>
  (id) =>
    equipos.find((equipo) => equipo.id === id)?.nombre ?? SIN_EQUIPO[id ?? ''] ?? String(id);

/**
 * The sign is fixed text in front of the amount, so callers pass the size of the movement, not a
 * negative number.
 */
export const entra = (centimos: number): string => `+${formatoEuros(centimos)}`;
export const sale = (centimos: number): string => `−${formatoEuros(centimos)}`;
/**
 * Null means there is no amount and gives a dash; zero is a real amount and is formatted.
 */
export const eurosONada = (centimos: number | null): string =>
  centimos === null ? '—' : formatoEuros(centimos);

export const textoDiferencia = (centimos: number): string =>
  centimos === 0 ? 'Cuadra' : formatoEurosConSigno(centimos);

export const conceptoMovimiento = ({ concepto, repartidor_nombre }: MovimientoCaja): string =>
  repartidor_nombre ? `${concepto}: ${repartidor_nombre}` : concepto;

/**
 * Compares as text, so both values must share a format whose alphabetical order is also time
 * order. "10:00" against "09:15" gives 1 - 0 = 1, and equal values give 0.
 */
export const porHora = (a: { created_at: string }, b: { created_at: string }): number =>
  Number(a.created_at > b.created_at) - Number(a.created_at < b.created_at);

/**
 * A null counts as zero and an empty list gives 0: 500, null and 250 add up to 750.
 */
export const sumar = <F>(filas: readonly F[], de: (fila: F) => number | null): number =>
  filas.reduce((suma, fila) => suma + (de(fila) ?? 0), 0);
