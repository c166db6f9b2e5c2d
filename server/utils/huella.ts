import { createHash } from 'node:crypto';

/** Sixteen characters that change with anything in the value's JSON text, the order of its fields included. */
export const huellaDeJson = (valor: unknown): string =>
  createHash('sha256').update(JSON.stringify(valor)).digest('hex').slice(0, 16);
