/*
 * Drives the link monitor with fake timers and a ping whose answer the test changes, then checks
 * how `pingPrincipal` turns HTTP answers into notices. The first test is one timeline in which
 * each step starts from the state the previous one left.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AvisoDelPrincipal } from './baseApi.ts';
import { crearMonitorPrincipal, pingPrincipal } from './conexionPrincipal.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers().unstubAllGlobals());

test('only a cut of 90 s covers the screen, and a revocation is final', async () => {
  let aviso: AvisoDelPrincipal = { ok: false };
  const ping = vi.fn(async () => aviso);
  const cambios: string[] = [];
  const monitor = crearMonitorPrincipal({ ping, alCambiar: (estado) => cambios.push(estado) });
  monitor.iniciar();
  void monitor.comprobarAhora();
  await vi.advanceTimersByTimeAsync(89_000);
  // The start and the check by hand each ran a ping, yet one timer is left: the two did not become
  // two series.
  expect(vi.getTimerCount()).toBe(1);
  // One success starts the count afresh: the next failure comes at 90 s, so at 178 s the new cut
  // has lasted only 88 s.
  monitor.informar({ ok: true });
  await vi.advanceTimersByTimeAsync(89_000);
  expect(cambios).toEqual([]);

  await vi.advanceTimersByTimeAsync(60_000);
  // The loop assigns the outer `aviso`, so each round changes what the next ping answers, and 3 s
  // hold exactly one ping.
  for (aviso of [{ ok: false, noAutorizado: true }, { ok: true }, { ok: false, revocado: true }])
    await vi.advanceTimersByTimeAsync(3000);
  monitor.informar({ ok: true });
  expect(cambios).toEqual(['sin_conexion', 'no_autorizado', 'conectado', 'revocado']);
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  [[[200]], { ok: true }],
  [[[500]], { ok: false }],
  [[], { ok: false }],
  [[[403, 'TERMINAL_REVOCADO']], { ok: false, revocado: true }],
  [[[401, 'DISPOSITIVO_NO_AUTORIZADO']], { ok: false, noAutorizado: true }],
  [[[403, 'TERMINAL_INACTIVO'], [200], [401, 'TERMINAL_NO_AUTORIZADO']], { ok: false, noAutorizado: true }],
] as [[number, string?][], AvisoDelPrincipal][])('a ping answered %j gives %j', async (respuestas, aviso) => {
  vi.stubGlobal('fetch', async () => {
    const [status, codigo] = respuestas.shift() ?? [];
    // A missing answer plays a network failure.
    if (!status) throw new Error('sin red');
    return Response.json({ codigo }, { status });
  });
  expect(await pingPrincipal('http://principal', 'trm_1')).toEqual(aviso);
});
