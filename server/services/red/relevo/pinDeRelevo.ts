// The terminal checks the supervisor PIN by itself: the principal, which keeps it, is what is missing.
import { quedanDe, type Reloj } from '../../../utils/reloj.ts';
import { validarPin, verificarSecreto } from '../../personal/secretos.ts';
import type { NegativaDeRelevo } from './solicitud.ts';

const PIN_MAX_FALLOS = 5;
const PIN_BLOQUEO_MS = 300_000;

/** The check gives its refusal, or nothing when the PIN is good. */
export function crearComprobadorDePin(reloj: Reloj) {
  let fallos = 0;
  let bloqueadoHasta = 0;

  function bloqueado(ms: number): NegativaDeRelevo {
    const minutos = Math.ceil(ms / 60_000);
    return { ok: false, codigo: 'PIN_BLOQUEADO', error: `Demasiados intentos. Espera ${minutos} min.` };
  }

  return async (verificador: string | null, pin: unknown): Promise<NegativaDeRelevo | undefined> => {
    if (!verificador) return undefined;
    const quedan = quedanDe(PIN_BLOQUEO_MS, bloqueadoHasta, reloj.ahora());
    if (quedan) return bloqueado(quedan);
    if (!validarPin(pin))
      return { ok: false, codigo: 'PIN_REQUERIDO', error: 'Hace falta el PIN de supervisor.' };
    fallos = (await verificarSecreto(pin, verificador)) ? 0 : fallos + 1;
    if (!fallos) return undefined;
    if (fallos < PIN_MAX_FALLOS) {
      const intentosRestantes = PIN_MAX_FALLOS - fallos;
      return {
        ok: false,
        codigo: 'PIN_INCORRECTO',
        error: 'PIN de supervisor incorrecto.',
        intentosRestantes,
      };
    }
    fallos = 0;
    bloqueadoHasta = reloj.ahora() + PIN_BLOQUEO_MS;
    return bloqueado(PIN_BLOQUEO_MS);
  };
}
