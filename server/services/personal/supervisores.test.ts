/*
 * Runs the supervisor PIN service against an in-memory database that is opened anew for each test
 * and closed after it. The cases follow a PIN from being set and asked for in request headers to
 * its removal, its lock after five failures and its replacement by the central server. Steps build
 * on the failure counts left by earlier ones, so their order matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import {
  estado,
  exigirEnPeticion,
  exigirPin,
  ponerPin,
  ponerSupervisor,
  quitarPin,
  restablecerDesdeMaster,
} from './supervisorService.ts';

/**
 * A fixed present, handed to the service as its clock, so that locks and expiry need no waiting.
 */
const T = 1_800_000_000_000;
let db: Base;

beforeEach(() => {
  db = openDatabase(':memory:');
});
afterEach(() => db.close());

const incorrecto = (intentos_restantes: number) => ({
  status: 403,
  codigo: 'PIN_INCORRECTO',
  pin: 'supervisor',
  intentos_restantes,
});
const falta = (pin: string) => ({ status: 403, codigo: 'PIN_REQUERIDO', pin });

test('a kind without PIN protects nothing; the supervisor PIN is the key to the others', async () => {
  expect(await exigirEnPeticion(db, { headers: {} }, 'facturas')).toBe(true);
  await expect(ponerPin(db, 'invitaciones', '2222', '1111')).rejects.toMatchObject({
    codigo: 'SUPERVISOR_REQUERIDO',
  });

  await ponerSupervisor(db, '1111', undefined);
  // The form of the new PIN is checked first here: 12 gets a 400 although the current PIN is
  // missing too.
  await expect(ponerSupervisor(db, '12', undefined)).rejects.toMatchObject({ status: 400 });
  await expect(ponerSupervisor(db, '3333', undefined)).rejects.toMatchObject(falta('supervisor'));
  // The supervisor PIN is looked at before the form of the new one.
  await expect(ponerPin(db, 'invitaciones', '12', '9999')).rejects.toMatchObject(incorrecto(4));
  await expect(ponerPin(db, 'supervisor', '2222', '1111')).rejects.toMatchObject({ status: 400 });
  await ponerPin(db, 'invitaciones', '2222', '1111');

  const con = (headers: Record<string, string>) => exigirEnPeticion(db, { headers }, 'invitaciones');
  // The supervisor PIN does not open another kind, neither under its own header nor, on the next
  // line, under that kind's.
  await expect(con({ 'x-pin-supervisor': '1111' })).rejects.toMatchObject(falta('invitaciones'));
  await expect(con({ 'x-pin-invitaciones': '1111' })).rejects.toMatchObject({ codigo: 'PIN_INCORRECTO' });
  expect(await con({ 'x-pin-invitaciones': '2222' })).toBe(true);

  // Four left again and not three: the right supervisor PIN given since the earlier mistake has
  // cleared the count.
  await expect(quitarPin(db, 'invitaciones', '2222')).rejects.toMatchObject(incorrecto(4));
  expect(await quitarPin(db, 'invitaciones', '1111')).toEqual({
    supervisor: { configurado: true, restablecido_en: null },
    invitaciones: { configurado: false },
    facturas: { configurado: false },
  });
  expect(await con({})).toBe(true);
});

test('five wrong PINs in a row lock their kind for five minutes', async () => {
  await ponerSupervisor(db, '1111', undefined);
  await ponerPin(db, 'facturas', '2222', '1111');
  const probar = (pin: string | undefined, ahora = T) => exigirPin(db, 'supervisor', pin, ahora);
  for (const quedan of [4, 3, 2, 1]) await expect(probar('9999')).rejects.toMatchObject(incorrecto(quedan));
  // A malformed PIN counts as well: it is the fifth failure and starts the lock.
  await expect(probar('abc')).rejects.toMatchObject({ status: 429, codigo: 'PIN_BLOQUEADO', segundos: 300 });
  await expect(probar('1111', T + 60_000)).rejects.toMatchObject({
    message: 'Demasiados intentos. Espera 4 min.',
    segundos: 240,
  });
  await expect(probar(undefined)).rejects.toMatchObject(falta('supervisor'));
  expect(await exigirPin(db, 'facturas', '2222', T)).toBe(true);
  expect(await probar('1111', T + 300_000)).toBe(true);
  await expect(probar('9999', T + 300_000)).rejects.toMatchObject(incorrecto(4));

  // With the clock a month ahead, and then put right.
  for (let i = 0; i < 4; i++) await probar('9999', T + 30 * 86_400_000).catch(() => {});
  // Seen from T, a lock set a month ahead has far more than five minutes to run, so it must not
  // hold.
  expect(await probar('1111')).toBe(true);
});

test('the central server replaces a forgotten supervisor PIN, each order once', async () => {
  await ponerSupervisor(db, '1111', undefined);
  // This locks the PIN at T, so the change to 4444 at the same T passes only if the order lifts
  // the lock too.
  for (let i = 0; i < 5; i++) await exigirPin(db, 'supervisor', '9999', T).catch(() => {});

  const invalidas = [
    null,
    { id: '', pin: '3333' },
    { id: 'x'.repeat(41), pin: '3333' },
    { id: 'a', pin: '33' },
    { id: 'a', pin: '3333', expira: 'mañana' },
    { id: 'a', pin: '3333', expira: new Date(T - 1000).toISOString() },
  ];
  expect(invalidas.map((orden) => restablecerDesdeMaster(db, orden, T).resultado)).toEqual([
    ...Array(5).fill('invalido'),
    'caducado',
  ]);
  const orden = { id: 'spr_1', pin: '3333', expira: new Date(T).toISOString() };
  expect(restablecerDesdeMaster(db, orden, T)).toEqual({ resultado: 'aplicado' });
  expect(estado(db).supervisor.restablecido_en).toBe(new Date(T).toISOString());
  await ponerSupervisor(db, '4444', '3333', T);
  // Applied a second time, the order would bring 3333 back over the newer 4444.
  expect(restablecerDesdeMaster(db, orden, T)).toEqual({ resultado: 'repetido' });
  expect(await exigirPin(db, 'supervisor', '4444', T)).toBe(true);
});
