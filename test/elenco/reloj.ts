// A clock that the test moves, for whatever waits.
import { setImmediate as otroTurno } from 'node:timers/promises';
import type { Reloj } from '../../server/utils/reloj.ts';
import { segundoPlanoHecho } from '../../server/utils/segundoPlano.ts';

export interface RelojDePrueba extends Reloj {
  /** Runs the timers that fall due, in order, and after each one the background work that it started. */
  avanzar(ms: number): Promise<void>;
  /** As `avanzar`, without waiting for that work: for a request that will never be answered. */
  saltar(ms: number): Promise<void>;
}

export function crearRelojDePrueba(ahora = Date.now()): RelojDePrueba {
  const esperas = new Set<{ cuando: number; trabajo: () => void }>();

  async function correr(ms: number, reposar: () => Promise<void>): Promise<void> {
    const fin = ahora + ms;
    for (;;) {
      await otroTurno();
      await reposar();
      const [proxima] = [...esperas].sort((a, b) => a.cuando - b.cuando);
      if (!proxima || proxima.cuando > fin) break;
      esperas.delete(proxima);
      ahora = proxima.cuando;
      proxima.trabajo();
    }
    ahora = fin;
  }

  return {
    ahora: () => ahora,
    programar(ms, trabajo) {
      const espera = { cuando: ahora + ms, trabajo };
      esperas.add(espera);
      return () => void esperas.delete(espera);
    },
    avanzar: (ms) => correr(ms, segundoPlanoHecho),
    saltar: (ms) => correr(ms, otroTurno),
  };
}
