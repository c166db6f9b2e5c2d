import { createHmac } from 'node:crypto';
import { tokenCoincide } from '../equipos/origenPeticion.ts';

const TOLERANCIA_MS = 5 * 60_000;

/** The header is «v=<milliseconds>,d=<HMAC-SHA256 of the body as it came, followed by those milliseconds>». */
export function verificarFirma(
  cuerpo: string | undefined,
  clave: string,
  cabecera: string | undefined,
  ahora = Date.now(),
): boolean {
  const [, instante, firma] = /^v=(\d+),d=([\da-fA-F]+)$/.exec(cabecera ?? '') ?? [];
  if (cuerpo === undefined || !firma || Math.abs(ahora - Number(instante)) > TOLERANCIA_MS) return false;
  const esperada = createHmac('sha256', clave).update(`${cuerpo}${instante}`).digest('hex');
  return tokenCoincide(esperada, firma.toLowerCase());
}
