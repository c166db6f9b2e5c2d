import { expect, test } from 'vitest';
import { numeroDeTexto } from './numeros.ts';

const LECTURAS = [{}, { principio: true }, { soloPunto: true }, { completo: true, min: 0 }];

test.each([
  // Whole text, its beginning, point only, a count.
  ['2,5', 2.5, 2.5, null, 2.5],
  [' 2.5 ', 2.5, 2.5, 2.5, 2.5],
  ['-3', -3, -3, -3, null],
  [',5', 0.5, 0.5, null, null],
  ['12 kg', null, 12, null, null],
  ['1,2,3', null, 1.2, null, null],
  ['1e3', null, 1, null, null],
  ['', null, null, null, null],
])('the typed text «%s»', (texto, ...esperados) => {
  expect(LECTURAS.map((lectura) => numeroDeTexto(texto, lectura))).toEqual(esperados);
});
