/*
 * Gives the SHA-256 of a file in hex, reading 256 KiB at a time.
 */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';

export async function sha256Archivo(ruta: string): Promise<string> {
  const suma = createHash('sha256');
  for await (const trozo of createReadStream(ruta, { highWaterMark: 256 * 1024 })) suma.update(trozo);
  return suma.digest('hex');
}
