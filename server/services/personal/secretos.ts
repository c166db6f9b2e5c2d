// PINs and passwords are kept only as `scrypt$N$r$p$salt$key`, salt and key in base64.
import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';

const N = 16384;
const R = 8;
const P = 1;

/** Takes some 50 ms of the event loop: for saving a secret, never for checking one. */
export function hashSecreto(texto: string): string {
  const sal = randomBytes(16);
  const clave = scryptSync(texto, sal, 32, { N, r: R, p: P });
  return ['scrypt', N, R, P, sal.toString('base64'), clave.toString('base64')].join('$');
}

/** Derives off the event loop; whatever goes wrong only makes the answer false. */
export async function verificarSecreto(
  texto: unknown,
  guardado: string | null | undefined,
): Promise<boolean> {
  const [esquema, n, r, p, sal = '', clave = ''] = (guardado ?? '').split('$');
  const esperada = Buffer.from(clave, 'base64');
  if (esquema !== 'scrypt' || !esperada.length) return false;
  return new Promise((responder) => {
    try {
      const coste = { N: Number(n), r: Number(r), p: Number(p) };
      scrypt(String(texto ?? ''), Buffer.from(sal, 'base64'), esperada.length, coste, (error, derivada) =>
        responder(!error && timingSafeEqual(derivada, esperada)),
      );
    } catch {
      responder(false);
    }
  });
}

export const validarPin = (valor: unknown): boolean => /^\d{4}$/.test(String(valor ?? ''));
