// Asks the central server's public address directly: any answer at all means that it can be reached.
import type { Base } from '../../../db/sqlite.ts';
import { conTope, type Reloj } from '../../../utils/reloj.ts';
import { getConfig } from '../../config/configService.ts';
import { exigirOtroServidor } from '../../equipos/origenPeticion.ts';

const TIMEOUT_MS = 8000;
const RE_DOMINIO =
  /^(https:\/\/[a-z0-9]([a-z0-9.-]*[a-z0-9])?|http:\/\/(localhost|127\.0\.0\.1))(:\d{1,5})?$/;
const SIN_CONTACTO =
  'No se puede contactar con el servidor de alta. Comprueba la conexión a internet de este equipo.';

export type Sondeo = { ok: true } | { ok: false; motivo: string };

export const sinRespuestaEn = (ms: number): string =>
  `El servidor no ha respondido en ${ms / 1000} segundos.`;

/** The setting `master_url` stands in for a stored host that makes no valid address. */
export function sondearServidor(db: Base, fetchFn: typeof fetch, reloj: Reloj): Promise<Sondeo> {
  return conTope(reloj, TIMEOUT_MS, async (signal) => {
    try {
      const base =
        normalizarDominio(`https://${getConfig(db, 'tunel_master_host')?.trim() ?? ''}`) ??
        normalizarDominio(getConfig(db, 'master_url') ?? '');
      if (!base) return { ok: false, motivo: SIN_CONTACTO };
      exigirOtroServidor(db, base);
      const headers = { accept: 'text/html,application/json' };
      const respuesta = await fetchFn(`${base}/`, { headers, redirect: 'manual', signal });
      await respuesta.body?.cancel();
      return { ok: true };
    } catch {
      return { ok: false, motivo: signal.aborted ? sinRespuestaEn(TIMEOUT_MS) : SIN_CONTACTO };
    }
  });
}

function normalizarDominio(texto: string): string | null {
  const base = texto.trim().replace(/\/+$/, '').toLowerCase();
  return base.length <= 200 && RE_DOMINIO.test(base) ? base : null;
}
