/*
 * Checks `vigilarCambios` without React, a server or real waiting. `pantalla` starts one watch on
 * hand-made emitters and event targets, and its `tras` sets something off, moves the fake clock on
 * and counts the reloads that followed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type PartesDeVigilancia, vigilarCambios } from './usarAvisoDeCambios.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function emisor() {
  const oyentes = new Map<string, Set<(datos?: unknown) => void>>();
  // `Map.set` returns the map, so the chained `get` yields the set that was just added.
  const de = (evento: string) => oyentes.get(evento) ?? oyentes.set(evento, new Set()).get(evento);
  return {
    on: (evento: string, oir: (datos?: unknown) => void) => de(evento)?.add(oir),
    off: (evento: string, oir: (datos?: unknown) => void) => de(evento)?.delete(oir),
    emit: (evento: string, datos?: unknown) => de(evento)?.forEach((oir) => void oir(datos)),
  };
}

function pantalla(ambitos: string[], eventos: string[] = []) {
  const socket = { ...emisor(), io: emisor() };
  const ventana = new EventTarget();
  const documento = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  const recargas = vi.fn();
  const parar = vigilarCambios(ambitos, eventos, recargas, {
    socket,
    ventana,
    documento,
  } as unknown as PartesDeVigilancia);
  /** How many reloads follow, once everything has settled. */
  const tras = (suceso: () => void, ms = 250) => {
    // Forgets earlier calls, so that the count belongs to this step alone.
    recargas.mockClear();
    suceso();
    vi.advanceTimersByTime(ms);
    return recargas.mock.calls.length;
  };
  return { socket, ventana, documento, tras, parar };
}

test('a burst of changes gives one reload; changes of other areas give none', () => {
  const { socket, tras } = pantalla(['usuarios'], ['caja:cerrada']);
  const rafaga = () => {
    // Ten changes 20 ms apart: each restarts the 250 ms wait, so the only reload falls 250 ms
    // after the last one.
    for (let n = 0; n < 10; n++) {
      socket.emit('datos:cambio', { ambito: 'usuarios' });
      vi.advanceTimersByTime(20);
    }
  };
  expect(tras(rafaga)).toBe(1);
  expect(tras(() => socket.emit('datos:cambio', { ambito: 'catalogo' }))).toBe(0);
  expect(tras(() => socket.emit('datos:cambio'))).toBe(1);
  expect(tras(() => socket.emit('caja:cerrada', {}))).toBe(1);
  const reconexion = () => {
    socket.emit('connect');
    socket.io.emit('reconnect');
  };
  expect(tras(reconexion)).toBe(1);
});

test('reloads every minute and on coming back, never while hidden, and not after it ends', () => {
  const { ventana, documento, socket, tras, parar } = pantalla([]);
  // The tick comes at 60,000 ms and its reload 250 ms later, hence 60,250.
  expect(tras(() => {}, 60_250)).toBe(1);
  documento.visibilityState = 'hidden';
  // Two ticks fall within these 120,000 ms, and both must be ignored.
  expect(tras(() => documento.dispatchEvent(new Event('visibilitychange')), 120_000)).toBe(0);
  documento.visibilityState = 'visible';
  expect(tras(() => documento.dispatchEvent(new Event('visibilitychange')))).toBe(1);
  expect(tras(() => ventana.dispatchEvent(new Event('focus')))).toBe(1);
  // Leaves a reload waiting, so that the next line also proves that ending the watch cancels it.
  socket.emit('connect');
  expect(tras(parar, 120_000)).toBe(0);
});
