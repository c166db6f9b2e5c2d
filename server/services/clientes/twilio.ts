// Messages to customers' phones, by SMS or WhatsApp.
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { estadoSecreto, getConfig } from '../config/configService.ts';
import { exigirOtroServidor } from '../equipos/origenPeticion.ts';

const DIRECCION = 'https://api.twilio.com';
const ESPERA_MS = 15_000;
const MAX_DETALLE = 300;

interface Mensaje {
  to: string | null | undefined;
  /** Anything but "whatsapp" goes by SMS. */
  canal?: unknown;
  texto: string;
}

const CUENTA = ['twilio_account_sid', 'twilio_auth_token', 'twilio_from_number'] as const;

/** Every list of orders asks: an account that this PC cannot read is none, and is not logged each time. */
export const hayMensajeria = (db: Base): boolean =>
  CUENTA.every((dato) => estadoSecreto(db, dato) === 'guardado');

/** The service takes a number only with its country code, and people write Spanish ones as they dial them. */
const numeroInternacional = (escrito: string): string =>
  escrito
    .replace(/[^\d+]/g, '')
    .replace(/^00/, '+')
    .replace(/^(?:34)?(?=[6-9]\d{8}$)/, '+34');

/** Sends one message; nothing is kept or tried again here. Resolves with the service's answer. */
export async function enviarMensaje(db: Base, { to, canal, texto }: Mensaje): Promise<unknown> {
  const [cuenta, clave, remitente] = CUENTA.map((dato) => getConfig(db, dato));
  if (!cuenta || !clave) {
    throw fallo('Twilio no está configurado (Account SID / Auth Token) — ve a Ajustes', 400);
  }
  if (!remitente) throw fallo('twilio_from_number no configurado (ve a Ajustes)', 400);
  const numero = numeroInternacional(to ?? '');
  if (!numero) throw fallo('El cliente no tiene teléfono', 400);

  const prefijo = canal === 'whatsapp' ? 'whatsapp:' : '';
  const base = getConfig(db, 'twilio_url')?.trim().replace(/\/+$/, '') || DIRECCION;
  exigirOtroServidor(db, base);
  const respuesta = await fetch(`${base}/2010-04-01/Accounts/${encodeURIComponent(cuenta)}/Messages.json`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/x-www-form-urlencoded',
      Authorization: `Basic ${Buffer.from(`${cuenta}:${clave}`).toString('base64')}`,
    },
    body: new URLSearchParams({ To: prefijo + numero, From: prefijo + remitente, Body: texto }).toString(),
    redirect: 'manual',
    signal: AbortSignal.timeout(ESPERA_MS),
  }).catch((error: Error) => {
    // "fetch failed" tells nobody anything: its cause does.
    throw error.cause instanceof Error && error.cause.message ? error.cause : error;
  });
  if (!respuesta.ok) {
    const detalle = await respuesta.text().catch(() => '');
    throw new Error(`Twilio respondió ${respuesta.status}: ${detalle.slice(0, MAX_DETALLE)}`);
  }
  return respuesta.json();
}
