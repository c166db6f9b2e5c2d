import { setImmediate as otroTurno } from 'node:timers/promises';

const TURNO_MS = 20;

/** Goes through a long list in short turns: whoever else asks something is served in between. */
export async function* porTurnos<T>(valores: Iterable<T>): AsyncGenerator<T, void> {
  let inicio = performance.now();
  for (const valor of valores) {
    yield valor;
    if (performance.now() - inicio < TURNO_MS) continue;
    await otroTurno();
    inicio = performance.now();
  }
}
