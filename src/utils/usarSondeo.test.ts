/*
 * Drives `sondear` by a fake clock, with promises that the test settles by hand to decide when
 * each run ends.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { sondear } from './usarSondeo.ts';

afterEach(() => vi.useRealTimers());

test('a poll waits for a slow answer, outlives a failure, and ends also in the middle of a run', async () => {
  vi.useFakeTimers();
  const vueltas: PromiseWithResolvers<void>[] = [];
  const parar = sondear(() => {
    vueltas.push(Promise.withResolvers());
    return vueltas.at(-1)?.promise;
  }, 1000);
  await vi.advanceTimersByTimeAsync(5000);
  expect(vueltas).toHaveLength(1);
  vueltas[0]?.reject(new Error('sin red'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(vueltas).toHaveLength(2);
  parar();
  // This run ends after `parar`, so it must not set the timer for a third.
  vueltas[1]?.resolve();
  await vi.advanceTimersByTimeAsync(5000);
  expect(vueltas).toHaveLength(2);
});
