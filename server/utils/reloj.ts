// Time for the parts that wait: they are given a clock, so that their tests move it instead of sleeping.
import { fueraDePeticion } from './segundoPlano.ts';

type Cancelar = () => void;

export interface Reloj {
  /** Milliseconds since the epoch. */
  ahora(): number;
  /** Runs `trabajo` once, after `ms`. */
  programar(ms: number, trabajo: () => void): Cancelar;
}

/** The longest wait that a timer holds; a longer one would fire at once. */
const MAX_ESPERA_MS = 2 ** 31 - 1;

/** Its timers belong to no request and keep no process alive. */
export const relojDelSistema: Reloj = {
  ahora: () => Date.now(),
  programar(ms, trabajo) {
    const temporizador = fueraDePeticion(() => setTimeout(trabajo, Math.min(ms, MAX_ESPERA_MS)).unref());
    return () => clearTimeout(temporizador);
  },
};

export const pausa = (reloj: Reloj, ms: number): Promise<void> =>
  new Promise((seguir) => reloj.programar(ms, seguir));

/**
 * What is left, in milliseconds, of something that lasts `duracion` and was stored with its end. A longer rest than
 * that was stored while the PC's clock was ahead, and counts as over.
 */
export function quedanDe(duracion: number, hasta: number, ahora: number): number {
  const quedan = hasta - ahora;
  return quedan > 0 && quedan <= duracion ? quedan : 0;
}

/** One wait that is either pending or not: setting it again replaces it. */
export function crearAlarma(reloj: Reloj) {
  let cancelar: Cancelar | undefined;
  const quitar = () => {
    cancelar?.();
    cancelar = undefined;
  };
  return {
    poner(ms: number, trabajo: () => void): void {
      quitar();
      cancelar = reloj.programar(ms, () => {
        cancelar = undefined;
        trabajo();
      });
    },
    quitar,
    puesta: (): boolean => !!cancelar,
  };
}

/** Aborts the signal of `trabajo` after `ms`; no timer outlives the work. */
export async function conTope<T>(
  reloj: Reloj,
  ms: number,
  trabajo: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const corte = new AbortController();
  const cancelar = reloj.programar(ms, () => corte.abort());
  try {
    return await trabajo(corte.signal);
  } finally {
    cancelar();
  }
}
