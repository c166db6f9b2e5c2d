/*
 * Pins the exact texts the copy panels show for sizes, waits and instants.
 */
import { expect, test } from 'vitest';
import { esperaRestante, fechaHoraNube, megasConComa, megasDeRegistro, tamanoDeCopia } from './textos.ts';

test.each([
  [0, '', '—', '—'],
  [100, '0,0 MB', '1 KB', '0.0 MB'],
  [1_048_576, '1,0 MB', '1024 KB', '1.0 MB'],
  [1_572_864, '1,5 MB', '1.5 MB', '1.5 MB'],
])('%i bytes in the cloud panel, the full copy and the history', (bytes, ...textos) => {
  // The three texts of a row follow the order of these functions.
  expect([megasConComa, tamanoDeCopia, megasDeRegistro].map((escribir) => escribir(bytes))).toEqual(textos);
});

test('waits count down to nothing, and an instant that cannot be read is not shown', () => {
  const hasta = '2026-11-19T23:00:04Z';
  const aFaltaDe = (ms: number) => esperaRestante(hasta, Date.parse(hasta) - ms);
  // Rounding comes before the split: 59.4 s stays «59 s», while 59.6 s becomes 60 and reads «1 min
  // 00 s».
  expect([-5000, 59_400, 59_600, 305_000].map(aFaltaDe)).toEqual(['0 s', '59 s', '1 min 00 s', '5 min 05 s']);
  expect([hasta, 'ayer', null].map(fechaHoraNube)).toEqual(['20/11/2026 00:00', '', '']);
});
