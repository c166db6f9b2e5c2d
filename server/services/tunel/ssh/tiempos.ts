// The supervisor's waits and counts.

export const DEFECTOS = {
  intervaloSaludMs: 30_000,
  /** Failed checks in a row after which a living ssh is given up. */
  fallosParaZombi: 3,
  sondeoConexionMs: 1000,
  /** The local port opens before the central server has answered whether it grants the remote ones. */
  estabilizacionMs: 2000,
  tiempoConexionMs: 25_000,
  esperaAlDetenerMs: 2000,
  backoffBaseMs: 1000,
  backoffMaxMs: 60_000,
  /** After a restart the central server can keep this PC's port busy for about 90 s. */
  falloReenvioGraveMs: 180_000,
  reevaluarSinConfigMs: 15_000,
  esperaWebhookNoPermitidoMs: 300_000,
  intentosAntesDeEsperarClaveRevocada: 5,
  esperaClaveRevocadaMs: 300_000,
  maxCambiosPuertoLocal: 5,
};

/** The wait after failure number `n`. What an early retry cannot cure waits for minutes. */
export function esperaTrasFallo(n: number, causa: string, random: () => number): number {
  if (causa === 'webhook_no_permitido') return DEFECTOS.esperaWebhookNoPermitidoMs;
  if (causa === 'clave_rechazada' && n >= DEFECTOS.intentosAntesDeEsperarClaveRevocada) {
    return DEFECTOS.esperaClaveRevocadaMs;
  }
  return retrasoBackoff(n, random);
}

/** The jitter keeps all the restaurants that lost the central server together from coming back together. */
function retrasoBackoff(n: number, random: () => number): number {
  const { backoffBaseMs, backoffMaxMs } = DEFECTOS;
  const espera = Math.min(backoffMaxMs, backoffBaseMs * 2 ** (n - 1));
  return Math.min(backoffMaxMs, Math.round(espera * (0.8 + 0.4 * random())));
}

export function formatearDuracion(ms: number): string {
  const s = Math.round(ms / 1000);
  if (s < 60) return `${s} s`;
  const min = Math.floor(s / 60);
  return s < 3600 ? `${min} min ${s % 60} s` : `${Math.floor(min / 60)} h ${min % 60} min`;
}
