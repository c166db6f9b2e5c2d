/*
 * Checks how server times and local days become Spanish text. The expected hours need a local zone
 * one hour ahead of UTC in winter, so 23:40 reads as 00:40.
 */
import { expect, test } from 'vitest';
import {
  fechaHoraServidor,
  fechaIso,
  fechaLarga,
  fechaServidor,
  haceTexto,
  horaDeServidor,
} from './fechas.ts';

test('server times are read as UTC and shown in local time', () => {
  expect(horaDeServidor('2026-12-21 23:40:00')).toBe('00:40');
  expect(fechaHoraServidor('2026-01-05 08:05:00')).toBe('5/1/26, 9:05');
  expect(fechaServidor('2026-06-01T10:00:00Z')).toEqual(fechaServidor('2026-06-01 10:00:00'));
  expect([horaDeServidor(null), fechaHoraServidor('')]).toEqual(['—', '—']);
});

test('local days', () => {
  expect(fechaIso(new Date(2026, 0, 5, 0, 30))).toBe('2026-01-05');
  expect(fechaLarga('2026-12-21')).toBe('Lunes, 21 de diciembre de 2026');
});

// From 09:01:00 to 10:00:59 is 59 min 59 s, rounded down to 59; 10:05:00 lies ahead and is held at
// 0.
test.each([
  ['10:00:30', 'ahora mismo'],
  ['09:01:00', 'hace 59 min'],
  ['09:00:00', 'hace 1 h 0 min'],
  ['07:55:00', 'hace 2 h 5 min'],
  ['10:05:00', 'ahora mismo'],
])('at 10:00:59 what happened at %s was %s', (hora, texto) => {
  expect(haceTexto(`2026-06-01 ${hora}`, Date.UTC(2026, 5, 1, 10, 0, 59))).toBe(texto);
});
