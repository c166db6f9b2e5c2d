import { beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../../../db/connection.ts';
import type { Base } from '../../../db/sqlite.ts';
import { contar, encolar, pendientes } from './colaEventos.ts';

let db: Base;
beforeEach(() => {
  db = openDatabase(':memory:');
});

function enviados(detalles: unknown): unknown {
  encolar(db, { tipo: 'prueba', detalles });
  return pendientes(db, 1)[0]?.evento.details;
}

test.each([
  [
    { token: 'a', red: { Authorization: { b: 1 }, 'api-key': 'c', normal: 1 }, lista: [{ password: 'd' }] },
    {
      token: '***',
      red: { Authorization: '***', 'api-key': '***', normal: 1 },
      lista: [{ password: '***' }],
    },
  ],
  [[[[[[1]]]]], [[[[['…']]]]]],
  [Array(30).fill(1), Array(20).fill(1)],
  ['x'.repeat(5000), `${'x'.repeat(300)}…`],
])('details carry no secret and have their bounds (%#)', (detalles, esperados) => {
  expect(enviados(detalles)).toEqual(esperados);
});

test('details full of quotes still fit the protocol once they are wrapped', () => {
  const texto = JSON.stringify(enviados(Array(20).fill('"'.repeat(300))));
  expect(texto).toMatch(/^\{"message":"\[/);
  expect(texto.length).toBeLessThanOrEqual(2000);
});

test('only a duration that the protocol takes is sent', () => {
  for (const duracionS of [0, -5, 2.5]) encolar(db, { tipo: 'prueba', duracionS });
  expect(pendientes(db, 50).map(({ evento }) => evento.duration_s)).toEqual([0, undefined, undefined]);
});

test('a full queue loses its oldest events', () => {
  for (let n = 1; n <= 2001; n++) encolar(db, { tipo: `evento_${n}` });
  expect([contar(db), pendientes(db, 1)[0]?.evento.type]).toEqual([1500, 'evento_502']);
});

test("a bad type is the caller's fault; a failing base is not", () => {
  db.close();
  expect(() => encolar(db, { tipo: 'Mal Tipo' })).toThrow('tipo de evento no válido: Mal Tipo');
  expect(encolar(db, { tipo: 'prueba' })).toBeNull();
});
