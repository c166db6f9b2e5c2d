import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';

export async function sha256Archivo(ruta: string, desde = 0): Promise<string> {
  const suma = createHash('sha256');
  for await (const trozo of createReadStream(ruta, { start: desde, highWaterMark: 256 * 1024 }))
    suma.update(trozo);
  return suma.digest('hex');
}

/** SQLite keeps change counters in the first 100 bytes. */
export const huellaContenido = (ruta: string): Promise<string> => sha256Archivo(ruta, 100);
