import { setImmediate as otroTurno } from 'node:timers/promises';
import type { Response } from 'express';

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

/** Answers a text of any length as it is made. */
async function enviarPorTurnos(res: Response, trozos: Iterable<string>): Promise<void> {
  for await (const trozo of porTurnos(trozos)) {
    // Nobody waits for the rest any more.
    if (res.destroyed) return;
    res.write(trozo);
  }
  res.end();
}

/** Answers a JSON list of any length, given in batches. */
export function enviarLista(res: Response, tandas: Iterable<readonly unknown[]>): Promise<void> {
  return enviarPorTurnos(res.type('json'), comoJson(tandas));
}

export function* comoJson(tandas: Iterable<readonly unknown[]>): Generator<string, void> {
  let separador = '[';
  for (const tanda of tandas) {
    if (!tanda.length) continue;
    yield separador + JSON.stringify(tanda).slice(1, -1);
    separador = ',';
  }
  yield separador === '[' ? '[]' : ']';
}
