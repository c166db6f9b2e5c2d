/*
 * Checks the turn from calendar days to the base's UTC texts and back against fixed answers. They
 * hold only when the process runs in a time zone one hour ahead of UTC in winter and two in
 * summer.
 */
import { expect, test } from 'vitest';
import { limiteDiaUtc, rangoUtc, ymdLocalDeUtc } from './fechas.ts';

test('a local day becomes its UTC bounds, also when the clocks change', () => {
  const casos: [dia: string, inicio: string, fin: string][] = [
    ['2026-02-01', '2026-01-31 23:00:00', '2026-02-01 22:59:59'],
    ['2026-07-15', '2026-07-14 22:00:00', '2026-07-15 21:59:59'],
    ['2026-03-29', '2026-03-28 23:00:00', '2026-03-29 21:59:59'],
    ['2026-10-25', '2026-10-24 22:00:00', '2026-10-25 22:59:59'],
  ];
  for (const [dia, inicio, fin] of casos) {
    expect([limiteDiaUtc(dia, false), limiteDiaUtc(dia, true)], dia).toEqual([inicio, fin]);
    expect(ymdLocalDeUtc(inicio)).toBe(dia);
  }
  expect(rangoUtc(undefined, '2026-02-01')).toMatchObject({
    desdeYMD: '2026-02-01',
    desdeUtc: '2026-01-31 23:00:00',
  });
});
