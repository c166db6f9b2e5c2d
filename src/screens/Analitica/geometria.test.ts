/*
 * Checks the exact text of the area's path from the raw values, with negative values, a single
 * point and no points among the cases.
 */
import { expect, test } from 'vitest';
import { puntosGrafico, trazoArea } from './geometria.ts';

test.each([
  [[0, 50, 100], 'M 24.0 236.0 L 450.0 130.0 L 876.0 24.0 L 876.0 236 L 24.0 236 Z'],
  [[-50, 50], 'M 24.0 236.0 L 876.0 24.0 L 876.0 236 L 24.0 236 Z'],
  [[0], 'M 24.0 236.0 L 24.0 236 L 24.0 236 Z'],
  [[], ''],
])('the area under %j', (valores, trazo) => {
  expect(trazoArea(puntosGrafico(valores))).toBe(trazo);
});
