/*
 * Checks when notices merge: a repeated passing failure replaces its first notice, while lasting
 * or good news piles up.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { avisar, avisos, cerrarAviso } from './avisos.ts';

afterEach(() => {
  // The list is shared by the tests, so it is emptied after each one.
  for (const { id } of avisos.leer()) cerrarAviso(id);
  vi.useRealTimers();
});

const textos = () => avisos.leer().map(({ texto }) => texto);

test('a failure that comes again while it is on show is one notice, which stays its whole time from then on', () => {
  vi.useFakeTimers();
  avisar('error', 'Horno apagado', 30_000);
  vi.advanceTimersByTime(20_000);
  avisar('error', 'Horno apagado', 30_000);
  expect(textos()).toEqual(['Horno apagado']);
  vi.advanceTimersByTime(20_000);
  expect(textos()).toEqual(['Horno apagado']);
  // The second notice came at 20 s and lasts 30, so it leaves at 50 s.
  vi.advanceTimersByTime(10_000);
  expect(textos()).toEqual([]);
});

test('equal news of money is told each time', () => {
  avisar('error', 'Pago repetido, 5,00 €', 0);
  avisar('error', 'Pago repetido, 5,00 €', 0);
  avisar('ok', 'Pagado con QR, 5,00 €');
  avisar('ok', 'Pagado con QR, 5,00 €');
  expect(textos()).toHaveLength(4);
});
