/*
 * Sorts row indexes by a column of keys in both directions, so the expected arrays list original
 * positions. In the first case both tens keep 0 before 3, and the null at 1 ends last.
 */
import { expect, test } from 'vitest';
import { type ClaveDeOrden, ordenarFilas } from './ordenarFilas.ts';

test.each<[ClaveDeOrden[], number[], number[]]>([
  [
    [10, null, 9, 10, 0],
    [4, 2, 0, 3, 1],
    [0, 3, 2, 4, 1],
  ],
  [
    ['Mesa 10', '', 'mesa 9', 'Ávila'],
    [3, 2, 0, 1],
    [0, 2, 3, 1],
  ],
])('%j: equal rows stay in order and empty ones go last, both ways', (claves, subiendo, bajando) => {
  const filas = [...claves.keys()];
  expect(ordenarFilas(filas, (i) => claves[i], 'asc')).toEqual(subiendo);
  expect(ordenarFilas(filas, (i) => claves[i], 'desc')).toEqual(bajando);
});
