/*
 * Holds tables of fixed answers for the day bounds in UTC and for the two checks of tax ids. The
 * dates expect a time zone one hour ahead of UTC in winter and two in summer.
 */
import { expect, test } from 'vitest';
import { limiteDiaUtc, rangoUtc, ymdLocalDeUtc } from './fechas.ts';
import { validarNif, validarNifLibre } from './nif.ts';

test('a local day becomes its UTC bounds, also when the clocks change', () => {
  // The day in March spans 23 hours and the one in October 25, so adding 24 hours to the start
  // would miss both ends.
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

test('tax ids: the strict check wants the control character, the lenient one warns', () => {
  // Each row has the input, then the type that the strict and the lenient check must give, or
  // false where the input is refused.
  const casos: [texto: unknown, estricto: string | false, libre: string | false][] = [
    ['12.345.678-z', 'NIF', 'NIF'],
    ['12345678A', false, 'OTRO'],
    ['X1234567L', 'NIE', 'NIE'],
    ['Y1234567X', 'NIE', 'NIE'],
    ['B12345674', 'CIF', 'CIF'],
    ['B1234567D', false, 'OTRO'],
    ['P1234567D', 'CIF', 'CIF'],
    ['P12345674', false, 'OTRO'],
    ['C12345674', 'CIF', 'CIF'],
    ['C1234567D', 'CIF', 'CIF'],
    ['K12345674', false, 'OTRO'],
    ['FR83404833048', false, 'OTRO'],
    ['A1', false, false],
    ['???', false, false],
    [' .- ', false, false],
    [null, false, false],
  ];
  for (const [texto, estricto, libre] of casos) {
    const a = validarNif(texto);
    const b = validarNifLibre(texto);
    expect([a.valido && a.tipo, b.valido && b.tipo], String(texto)).toEqual([estricto, libre]);
  }
});
