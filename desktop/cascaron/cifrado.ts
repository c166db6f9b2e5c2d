/*
 * Seals texts with AES-256-GCM and opens them again. Sealing and opening share one 32-byte key,
 * read from its file at first use and then kept in memory. Each sealed value carries its own nonce
 * and tag, so opening it needs only the key besides.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Cifrado } from '../../server/services/config/configService.ts';

const NONCE = 12;
const SELLO = 16;

/** Where the system lends no encryption of its own: a random key in a file that only this user may read. */
export function crearCifradoDeFichero(fichero: string): Cifrado {
  let guardada: Buffer | undefined;
  const clave = () => {
    guardada ??= leerOCrear(fichero);
    return guardada;
  };
  return {
    disponible() {
      try {
        return clave().length === 32;
      } catch {
        return false;
      }
    },
    cifrar(texto) {
      const nonce = randomBytes(NONCE);
      const cifra = createCipheriv('aes-256-gcm', clave(), nonce);
      const datos = Buffer.concat([cifra.update(texto, 'utf8'), cifra.final()]);
      // Nonce, tag, text: `abc` becomes 12 + 16 + 3 = 31 bytes, and `descifrar` cuts at the same
      // places.
      return Buffer.concat([nonce, cifra.getAuthTag(), datos]);
    },
    descifrar(datos) {
      const cifra = createDecipheriv('aes-256-gcm', clave(), datos.subarray(0, NONCE));
      cifra.setAuthTag(datos.subarray(NONCE, NONCE + SELLO));
      // `final` throws when key, nonce, tag or data do not match.
      return Buffer.concat([cifra.update(datos.subarray(NONCE + SELLO)), cifra.final()]).toString();
    },
  };
}

function leerOCrear(fichero: string): Buffer {
  mkdirSync(dirname(fichero), { recursive: true });
  try {
    // `wx` fails on an existing file, so a key in use is never replaced.
    writeFileSync(fichero, randomBytes(32), { mode: 0o600, flag: 'wx' });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  return readFileSync(fichero);
}
