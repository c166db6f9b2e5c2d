import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';

export const sha256De = (datos: string | Uint8Array): string =>
  createHash('sha256').update(datos).digest('hex');

/** Sixteen characters that change with anything in the value's JSON text, the order of its fields included. */
export const huellaDeJson = (valor: unknown): string => sha256De(JSON.stringify(valor)).slice(0, 16);

export async function sha256Archivo(ruta: string): Promise<string> {
  const suma = createHash('sha256');
  for await (const trozo of createReadStream(ruta, { highWaterMark: 256 * 1024 })) suma.update(trozo);
  return suma.digest('hex');
}
