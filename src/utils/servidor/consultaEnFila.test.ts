/*
 * Holds every request open until the test answers it, so that loads can be piled up while one is
 * under way. `contestar` settles the latest request and reads the state, and `cargas` tells which
 * loads really went out.
 */
import { expect, test } from 'vitest';
import { ErrorApi } from '../errores.ts';
import { type Carga, crearConsultaEnFila } from './consultaEnFila.ts';

function preparar() {
  const pedidas: (PromiseWithResolvers<string> & { carga: Carga })[] = [];
  const consulta = crearConsultaEnFila((carga) => {
    const espera = Promise.withResolvers<string>();
    pedidas.push({ ...espera, carga });
    return espera.promise;
  });
  /** Answers the last request, and gives what the screen shows then. */
  async function contestar(respuesta: string | Error) {
    if (respuesta instanceof Error) pedidas.at(-1)?.reject(respuesta);
    else pedidas.at(-1)?.resolve(respuesta);
    // A timer runs after the pending promise callbacks, so the state read next is already settled.
    await new Promise((seguir) => setTimeout(seguir));
    return consulta.estado.leer();
  }
  return { ...consulta, contestar, cargas: () => pedidas.map(({ carga }) => carga) };
}

test('whatever is asked while the server works becomes one more request; an outdated answer never shows', async () => {
  const { cargar, contestar, cargas } = preparar();
  // The first load goes out and the two silent ones merge into a single follow-up, which does not
  // hold back 'uno'.
  for (const carga of ['pedida', 'callada', 'callada'] as const) cargar(carga);
  expect(await contestar('uno')).toEqual({ datos: 'uno', cargando: false, error: '' });
  // The user's load takes the waiting place and the silent one cannot displace it. So 'dos' is
  // dropped, the screen keeps loading, and 'tres' is shown.
  for (const carga of ['pedida', 'callada'] as const) cargar(carga);
  expect(await contestar('dos')).toEqual({ datos: 'uno', cargando: true, error: '' });
  expect(await contestar('tres')).toEqual({ datos: 'tres', cargando: false, error: '' });
  expect(cargas()).toEqual(['pedida', 'callada', 'pedida']);
});

test.each([
  ['pedida', 'No'],
  ['deFondo', 'No'],
  ['callada', ''],
] as const)('a load %s that fails keeps the data and says «%s»', async (carga, error) => {
  const { cargar, contestar } = preparar();
  cargar('pedida');
  await contestar('uno');
  cargar(carga);
  expect(await contestar(new ErrorApi('No'))).toEqual({ datos: 'uno', cargando: false, error });
});
