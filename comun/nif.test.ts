/*
 * Runs every text through both checks and compares the type that each one returns, or false where
 * it refuses.
 */
import { expect, test } from 'vitest';
import { validarNif, validarNifLibre } from './nif.ts';

test('tax ids: the strict check wants the control character, the lenient one warns', () => {
  // The number 1234567 yields the control digit 4 or its letter D, and the first letter decides
  // which is accepted: B wants the digit, P the letter, C takes either.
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
