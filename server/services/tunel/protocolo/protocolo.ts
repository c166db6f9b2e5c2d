// What both ends of protocol version 1 agree on: credentials, the canonical JSON text and the form of instants.
import { createHash } from 'node:crypto';
import { fechaDeUtc } from '../../../utils/fechas.ts';
import { esRegistro } from '../../../utils/json.ts';

export interface Credenciales {
  slaveId: string;
  token: string;
}

export const hashConfig = (config: unknown): string =>
  `sha256:${createHash('sha256').update(canonico(config)).digest('hex')}`;

/** The form of RFC 8785. The text is written by hand: an object would put keys that look like numbers first. */
export function canonico(valor: unknown): string {
  if (Array.isArray(valor)) return `[${valor.map(canonico).join(',')}]`;
  if (!esRegistro(valor)) return JSON.stringify(valor) ?? 'null';
  const miembros = Object.keys(valor)
    .filter((clave) => valor[clave] !== undefined)
    .sort()
    .map((clave) => `${JSON.stringify(clave)}:${canonico(valor[clave])}`);
  return `{${miembros.join(',')}}`;
}

/** An instant as the protocol writes it: UTC and whole seconds. It takes the base's form too. */
export function aIsoZ(fecha: Date | number): string;
export function aIsoZ(fecha: Date | number | string | null | undefined): string | null;
export function aIsoZ(fecha: Date | number | string | null | undefined): string | null {
  const instante = typeof fecha === 'string' ? leerInstante(fecha.trim()) : new Date(fecha ?? Number.NaN);
  return Number.isNaN(instante.getTime()) ? null : `${instante.toISOString().slice(0, 19)}Z`;
}

function leerInstante(texto: string): Date {
  if (/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/.test(texto)) return fechaDeUtc(texto);
  return new Date(/^\d{4}-\d\d-\d\dT/.test(texto) ? texto : Number.NaN);
}
