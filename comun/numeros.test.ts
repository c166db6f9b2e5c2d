/*
 * Checks typed numbers with both readers, above all the ones that must give null because they are
 * ambiguous or hold more than a number.
 */
import { expect, test } from 'vitest';
import { enteroDeTexto, numeroDeTexto } from './numeros.ts';

// In «1.200,5» the comma proves that the point groups thousands.
test.each([
  ['2,5', 2.5, null],
  [' 2.5 ', 2.5, null],
  ['−3', -3, -3],
  ['+24', 24, 24],
  [',5', 0.5, null],
  ['0.125', 0.125, null],
  ['1.200,5', 1200.5, null],
  ['1.200.000', 1_200_000, 1_200_000],
  // It could be 1200 or 1,2.
  ['1.200', null, null],
  ['1,200.5', null, null],
  ['24 latas', null, null],
  ['1e3', null, null],
  ['', null, null],
])('the typed text «%s»', (texto, numero, entero) => {
  expect([numeroDeTexto(texto), enteroDeTexto(texto)]).toEqual([numero, entero]);
});
