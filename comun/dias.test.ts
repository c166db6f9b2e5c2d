/*
 * Checks the first and last day of each named period against a fixed `hoy`, so no result depends
 * on the clock.
 */
import { expect, test } from 'vitest';
import { diasDePeriodo } from './dias.ts';

// 2026-10-25 is a Sunday and closes its week; the next day opens another. 2028 is a leap year, and
// «siglo» is an unknown name.
test.each([
  ['ayer', '2026-03-30', '2026-03-29', '2026-03-29'],
  ['semana', '2026-10-25', '2026-10-19', '2026-10-25'],
  ['semana', '2026-10-26', '2026-10-26', '2026-10-26'],
  ['semana_anterior', '2026-10-22', '2026-10-12', '2026-10-18'],
  ['mes', '2026-10-22', '2026-10-01', '2026-10-22'],
  ['mes_anterior', '2028-03-31', '2028-02-01', '2028-02-29'],
  ['mes_anterior', '2026-01-15', '2025-12-01', '2025-12-31'],
  ['trimestre', '2026-09-30', '2026-07-01', '2026-09-30'],
  ['ano', '2026-10-22', '2026-01-01', '2026-10-22'],
  ['siglo', '2026-10-22', '2026-10-22', '2026-10-22'],
])('%s as of %s is %s to %s', (periodo, hoy, desde, hasta) => {
  expect(diasDePeriodo(periodo, hoy)).toEqual({ desde, hasta });
});
