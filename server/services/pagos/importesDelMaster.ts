// The central server speaks in euros, and nothing that it sends has been checked.
import { sinValor } from '../../utils/entradas.ts';
import type { Registro } from '../../utils/json.ts';
import type { Log } from '../tunel/logger.ts';

const PROPINA_MAX_EUROS = 1000;

export const centimos = (euros: number): number => Math.round(euros * 100);

/** A JSON number from 0 to `maximo`; a text that holds one is none. */
export const esImporte = (valor: unknown, maximo: number): valor is number =>
  typeof valor === 'number' && valor >= 0 && valor <= maximo;

/** In cents; null without one. A malformed tip never costs the payment that it came with. */
export function propinaDe({ propina }: Registro, log: Log, etiqueta: string): number | null {
  if (esImporte(propina, PROPINA_MAX_EUROS)) return centimos(propina);
  if (!sinValor(propina)) log.warn(`${etiqueta}: propina no válida (${JSON.stringify(propina)}): se ignora`);
  return null;
}

export const comoTexto = (valor: unknown): string =>
  typeof valor === 'object' ? JSON.stringify(valor) : String(valor);
