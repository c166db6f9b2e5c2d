/*
 * Checks the waiters' names and their link to orders against an in-memory database that is new for
 * each test. The steps inside a test build on one another: ids follow the order of creation, so
 * later expectations depend on the rows made before them.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import {
  actualizarCamarero,
  adjuntarCamareros,
  camareroParaPedido,
  crearCamarero,
  darDeBaja,
  listarCamareros,
} from './camarerosService.ts';

let db: Base;
beforeEach(() => {
  db = openDatabase(':memory:');
});
afterEach(() => db.close());

test('names are cleaned, sorted as people do, and never taken twice by people who work here', () => {
  for (const nombre of ['Zoe', '  Ñoño ', 'Nuria', 'Óscar', 'Ana \t María']) crearCamarero(db, nombre);
  expect(listarCamareros(db).map(({ nombre }) => nombre)).toEqual([
    'Ana María',
    'Nuria',
    'Ñoño',
    'Óscar',
    'Zoe',
  ]);
  // Case and accents do not make a name different, not even the tilde of the ñ.
  expect(() => crearCamarero(db, 'nono')).toThrow('Ya hay un camarero que se llama «Ñoño»');
  expect(() => crearCamarero(db, ' \u00a0')).toThrow('El nombre es obligatorio');
  // The empty name would be refused as well; the unknown waiter is reported first.
  expect(() => actualizarCamarero(db, 99, '')).toThrow('Ese camarero no existe');
  expect(() => actualizarCamarero(db, 1, 'oscar')).toThrow('«Óscar»');
  // A waiter's own name does not count as taken, so Zoe can become ZOÉ.
  expect(actualizarCamarero(db, 1, 'ZOÉ').nombre).toBe('ZOÉ');
  // The emoji takes two UTF-16 units, 41 in all. Cutting at 40 would leave half of it, so it is
  // dropped whole.
  expect(crearCamarero(db, `${'x'.repeat(39)}😀`).nombre).toBe('x'.repeat(39));

  expect(darDeBaja(db, 1)).toEqual({ id: 1, nombre: 'ZOÉ', activo: false });
  // Zoe is free again because waiter 1 has left; the new one is a seventh row, not the old one
  // revived.
  expect(crearCamarero(db, 'Zoe').id).toBe(7);
  expect([listarCamareros(db).length, listarCamareros(db, { incluirBajas: true }).length]).toEqual([6, 7]);
});

test('an order takes a waiter who works here, and keeps the name for good', () => {
  const { id } = crearCamarero(db, 'Ana');
  const baja = darDeBaja(db, crearCamarero(db, 'Luis').id).id;
  expect([undefined, null, '', id, String(id)].map((valor) => camareroParaPedido(db, valor))).toEqual([
    null,
    null,
    null,
    id,
    id,
  ]);
  // Plain Number() would turn both `true` and `[id]` into 1, the id of a real waiter.
  for (const valor of ['x', 0, -1, 1.5, true, [id]]) {
    expect(() => camareroParaPedido(db, valor)).toThrow('camarero_id no es válido');
  }
  expect(() => camareroParaPedido(db, 99)).toThrow('Ese camarero no existe');
  expect(() => camareroParaPedido(db, baja)).toThrow('Ese camarero está dado de baja');

  const pedidos = [{ camarero_id: id }, { camarero_id: baja }, { camarero_id: null }, { camarero_id: 99 }];
  // The same array comes back, with the names written into its orders.
  expect(adjuntarCamareros(db, pedidos)).toBe(pedidos);
  expect(pedidos).toMatchObject(['Ana', 'Luis', null, null].map((camarero_nombre) => ({ camarero_nombre })));
});
