import { createHash } from 'node:crypto';

export const sha256De = (datos: string | Uint8Array): string =>
  createHash('sha256').update(datos).digest('hex');

/** Sixteen characters that change with anything in the value's JSON text, the order of its fields included. */
export const huellaDeJson = (valor: unknown): string => sha256De(JSON.stringify(valor)).slice(0, 16);
