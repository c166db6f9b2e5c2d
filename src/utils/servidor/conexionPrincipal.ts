// Whether a terminal still reaches its principal, and is still known there.
import type { AvisoDelPrincipal } from './baseApi.ts';

export type EstadoDelPrincipal = 'conectado' | 'sin_conexion' | 'no_autorizado' | 'revocado';

/**
 * Counted from the end of one check to the start of the next, so a slow ping never overlaps its
 * successor.
 */
const INTERVALO_MS = 3000;
/**
 * Both this count and the time below must be reached: a single failure changes nothing, however
 * old it is.
 */
const FALLOS_PARA_CAER = 2;
/** A shorter cut covers nothing: what was half done stays in sight. */
const ESPERA_AVISO_MS = 90_000;
const TOPE_DEL_PING_MS = 2500;

interface OpcionesDelMonitor {
  ping(): Promise<AvisoDelPrincipal>;
  alCambiar(estado: EstadoDelPrincipal): void;
}

/**
 * Follows the link from two sources, its own pings and whatever the caller passes to `informar`,
 * and calls `alCambiar` only when the state really changes. It starts as 'conectado', so a first
 * success is not announced.
 */
export function crearMonitorPrincipal({ ping, alCambiar }: OpcionesDelMonitor) {
  let estado: EstadoDelPrincipal = 'conectado';
  let fallos = 0;
  let primerFallo = 0;
  let enMarcha = false;
  let proximo: ReturnType<typeof setTimeout> | undefined;

  function informar({ ok, revocado, noAutorizado }: AvisoDelPrincipal): void {
    // A revocation is final for this monitor: later notices are dropped and `sigue` stops the
    // pings.
    if (estado === 'revocado') return;
    const antes = estado;
    // Any definite answer, even a refusal, ends the run of failures, because the principal was
    // reached.
    if (ok || revocado || noAutorizado) {
      fallos = 0;
      estado = ok ? 'conectado' : revocado ? 'revocado' : 'no_autorizado';
    } else {
      // The time runs from the first failure in a row. With failures at 0 s, 87 s and 90 s, only
      // the last gives 90,000 ms and turns the state to 'sin_conexion'; until then the former
      // state stays.
      if (fallos++ === 0) primerFallo = Date.now();
      if (fallos >= FALLOS_PARA_CAER && Date.now() - primerFallo >= ESPERA_AVISO_MS) estado = 'sin_conexion';
    }
    if (estado !== antes) alCambiar(estado);
  }

  const sigue = () => enMarcha && estado !== 'revocado';

  async function comprobarAhora(): Promise<void> {
    clearTimeout(proximo);
    if (!sigue()) return;
    // A ping that throws counts as a plain failure. The monitor may be stopped or revoked during
    // the wait, so `sigue` is asked again before the next check is set.
    informar(await ping().catch(() => ({ ok: false })));
    // A check by hand may have run beside this one: there is still one series.
    clearTimeout(proximo);
    if (sigue()) proximo = setTimeout(comprobarAhora, INTERVALO_MS);
  }

  return {
    informar,
    comprobarAhora,
    iniciar(): void {
      enMarcha = true;
      void comprobarAhora();
    },
    detener(): void {
      enMarcha = false;
      clearTimeout(proximo);
    },
  };
}

export async function pingPrincipal(url: string, token: string): Promise<AvisoDelPrincipal> {
  // Without a token nothing is sent: the terminal cannot be known.
  if (!token) return { ok: false, noAutorizado: true };
  const { status, codigo } = await presentarse(url, token, TOPE_DEL_PING_MS);
  if (status === 403 && codigo === 'TERMINAL_REVOCADO') return { ok: false, revocado: true };
  if (status === 401 && ['TERMINAL_NO_AUTORIZADO', 'DISPOSITIVO_NO_AUTORIZADO'].includes(codigo))
    return { ok: false, noAutorizado: true };
  // Other refusals, such as a 404, still prove that the principal is there; no answer (0) or a 5xx
  // counts as a failure.
  return { ok: status > 0 && status < 500 };
}

/** Why this terminal cannot work with the principal at that address; empty when it can. */
export async function impedimentoDePrincipal(url: string, token: string): Promise<string> {
  const { status, codigo } = await presentarse(url, token, 4000);
  if (!status)
    return 'No se llega a esa dirección. Comprueba la IP, el puerto y que Tavol esté abierta en el PC principal.';
  if (status >= 500)
    return 'Ese PC contesta pero con un error. Comprueba que Tavol está abierta en el PC principal.';
  // Only 401 and 403 speak of the terminal itself, so any other status below 500 is no impediment.
  if (status !== 401 && status !== 403) return '';
  return codigo === 'TERMINAL_REVOCADO'
    ? 'Ese PC principal tiene este terminal revocado. Hay que darlo de alta de nuevo con un código de terminal nuevo del master.'
    : 'Ese PC principal no conoce este terminal. Para que lo reconozca hay que restaurar en él la copia de seguridad del local (Ajustes › Copias de seguridad); si no, da de alta este terminal de nuevo con un código de terminal del master.';
}

/** It asks a route that needs no user but checks the terminal's token. The status is 0 when nothing answered. */
async function presentarse(url: string, token: string, topeMs: number) {
  // The signal is made once and shared, so `topeMs` limits the whole exchange of up to three
  // requests, not each one.
  const opciones = {
    headers: token ? { 'X-Terminal-Token': token } : undefined,
    signal: AbortSignal.timeout(topeMs),
  };
  async function preguntar() {
    const respuesta = await fetch(`${url}/api/usuarios/lista`, opciones);
    const cuerpo: { codigo?: string } | null = await respuesta.json().catch(() => null);
    return { status: respuesta.status, codigo: cuerpo?.codigo ?? '' };
  }
  try {
    const primera = await preguntar();
    // An inactive terminal greets the principal and asks once more. The second answer is returned
    // whatever it says, so this cannot loop.
    if (primera.status !== 403 || primera.codigo !== 'TERMINAL_INACTIVO') return primera;
    await fetch(`${url}/api/terminal/contacto`, { ...opciones, method: 'POST' });
    return await preguntar();
  } catch {
    return { status: 0, codigo: '' };
  }
}
