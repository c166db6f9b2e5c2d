/*
 * Sends the same call from four execution contexts and checks which of them reach the operation.
 */
import { expect, test } from 'vitest';
import { crearEnlace, type PaginaEnlazada } from './enlace.ts';

test("whoever gets hold of the binding is heard only from the program's own origin", async () => {
  const pagina = {
    sesion: { enviar: async () => ({}) },
    opciones: { url: 'http://tavol.localhost/', argumentos: [] },
    origenes: new Map([
      [1, 'http://tavol.localhost'],
      [2, 'https://ajena.example'],
      [3, '://'],
    ]),
  } as unknown as PaginaEnlazada;
  const enlace = crearEnlace(() => [pagina]);
  const oidos: unknown[] = [];
  enlace.atender('posConfig.setDeviceSettings', (_, quien) => oidos.push(quien));

  // Context 2 has a foreign origin, 3 one that is no address, and 4 is not in the map at all.
  for (const contexto of [1, 2, 3, 4]) {
    const llamada = { id: 1, operacion: 'posConfig.setDeviceSettings', argumentos: [contexto] };
    await enlace.recibir(pagina, JSON.stringify(llamada), contexto);
  }

  expect(oidos).toEqual([1]);
  // Still 1: a refused call returns before the page's context is set.
  expect(pagina.contexto).toBe(1);
});
