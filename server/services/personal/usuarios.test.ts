/*
 * Runs the user, secret and session services together on an in-memory database opened anew for
 * each test. Users are created, log in with a PIN for a token, and that token is then resolved or
 * elevated with the password. The time is an argument of those session calls, so locks and expiry
 * are tested by moving it forwards and back. Failures are counted in the database and saving a
 * user clears them, so the order of steps matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { hashSecreto, verificarSecreto } from './secretos.ts';
import { elevar, iniciarSesion, resolverSesion } from './sesionesService.ts';
import {
  actualizarUsuario,
  crearPrimerDueno,
  crearUsuario,
  listaPublica,
  listarAdmin,
} from './usuariosService.ts';

let db: Base;
beforeEach(() => {
  db = openDatabase(':memory:');
});
afterEach(() => db.close());

/**
 * The PIN is text because a number would lose the leading zeros of 0042.
 */
const dueno = { nombre: 'Eva', rol: 'dueno', pin: '0042', password: 'secreta' };
const T = 1_800_000_000_000;
const entrar = (usuarioId: number, pin: unknown, ahora: number) =>
  iniciarSesion(db, { usuarioId, pin }, ahora);

test('a secret is kept as a salted hash that only the secret matches', async () => {
  const guardado = hashSecreto('0042');
  expect(guardado).toMatch(/^scrypt\$16384\$8\$1\$[\w+/]{22}==\$[\w+/]{43}=$/);
  // Hashing the same secret again gives another string, so a secret has to be checked with
  // `verificarSecreto`, not by comparing hashes.
  expect(hashSecreto('0042')).not.toBe(guardado);
  expect(await Promise.all(['0042', '0043'].map((pin) => verificarSecreto(pin, guardado)))).toEqual([
    true,
    false,
  ]);
  // Damaged stored values must come out as false; one that threw would reject the whole
  // `Promise.all`.
  const rotos = [
    null,
    '',
    'scrypt',
    'scrypt$3$8$1$AAAA$AAAA',
    'md5$16384$8$1$AAAA$AAAA',
    'scrypt$16384$8$1$AAAA$',
  ];
  expect(await Promise.all(rotos.map((roto) => verificarSecreto('0042', roto)))).toEqual(
    rotos.map(() => false),
  );
});

test('refused users write nothing and say why', () => {
  crearPrimerDueno(db, dueno);
  crearUsuario(db, { nombre: 'Barra', rol: 'caja', pin: '0042' });
  // Some cases break several rules at once and so pin down the order of the checks: role, PIN,
  // then name on creation, and on a change the last owner before the PIN. Ids 1 and 2 are Eva and
  // Barra, the first rows of the fresh database.
  const casos: [string, () => unknown][] = [
    ['Ya hay usuarios creados', () => crearPrimerDueno(db, { ...dueno, nombre: 'Otra' })],
    ['Rol no válido', () => crearUsuario(db, { nombre: '', rol: 'jefe', pin: '1' })],
    ['El PIN debe tener 4 números', () => crearUsuario(db, { nombre: '', rol: 'caja', pin: '12' })],
    ['Escribe el nombre del usuario', () => crearUsuario(db, { nombre: '  ', rol: 'caja', pin: 1234 })],
    [
      'El nombre es demasiado largo (máximo 40 letras)',
      () => crearUsuario(db, { nombre: 'x'.repeat(41), rol: 'caja', pin: 1234 }),
    ],
    [
      'La contraseña del dueño debe tener al menos 6 caracteres',
      () => crearUsuario(db, { ...dueno, nombre: 'Otra', password: 'abc' }),
    ],
    [
      'Ya hay un usuario con ese nombre',
      () => crearUsuario(db, { nombre: ' barra ', rol: 'caja', pin: '1234' }),
    ],
    ['Tiene que haber al menos un dueño activo', () => actualizarUsuario(db, 1, { activo: false })],
    [
      'Tiene que haber al menos un dueño activo',
      () => actualizarUsuario(db, 1, { rol: 'encargado', pin: '1' }),
    ],
    ['Ya hay un usuario con ese nombre', () => actualizarUsuario(db, 2, { nombre: 'EVA' })],
    ['El dueño necesita una contraseña', () => actualizarUsuario(db, 2, { rol: 'dueno' })],
    ['repartidor no encontrado', () => actualizarUsuario(db, 2, { rol: 'repartidor', repartidor_id: 9 })],
    ['Usuario no encontrado', () => actualizarUsuario(db, Number.NaN, { nombre: 'x' })],
  ];
  const antes = listarAdmin(db);
  for (const [mensaje, trabajo] of casos) expect(trabajo).toThrow(mensaje);
  expect(listarAdmin(db)).toEqual(antes);
  expect(listaPublica(db).usuarios.map(({ nombre }) => nombre)).toEqual(['Barra', 'Eva']);
});

test('five wrong PINs lock their user for a minute, the right PIN included, and nobody else', async () => {
  const { id } = crearUsuario(db, dueno);
  const otro = crearUsuario(db, { nombre: 'Luis', rol: 'caja', pin: '1111' });
  for (const intentos_restantes of [4, 3])
    await expect(entrar(id, '9999', T)).rejects.toMatchObject({
      status: 401,
      codigo: 'SECRETO_INCORRECTO',
      intentos_restantes,
    });
  // The right PIN clears the two failures; with them kept, the lock below would come at the third
  // attempt instead of the fifth.
  await entrar(id, '0042', T);
  // At the same moment: each attempt is counted, and the right one after the fifth comes too late.
  const a_la_vez = await Promise.allSettled(
    ['1', '2', '3', '4', '5', '0042'].map((pin) => entrar(id, pin, T)),
  );
  expect(a_la_vez.map((r) => r.status === 'rejected' && r.reason.status)).toEqual([
    401, 401, 401, 401, 429, 429,
  ]);
  await expect(entrar(id, '0042', T + 30_000)).rejects.toMatchObject({
    message: 'Demasiados intentos. Espera 30 segundos.',
    codigo: 'BLOQUEADO_TEMPORAL',
    segundos: 30,
  });
  await entrar(otro.id, '1111', T);
  const { token } = await entrar(id, '0042', T + 60_000);
  // The password has its own count.
  await expect(elevar(db, token, 'otra', T + 60_000)).rejects.toMatchObject({
    message: 'Contraseña incorrecto',
    intentos_restantes: 4,
  });
});

test('what was locked or confirmed while the clock was a month ahead is over once it is right', async () => {
  const { id } = crearUsuario(db, dueno);
  const { token } = await entrar(id, '0042', T);
  const enUnMes = T + 30 * 86_400_000;
  // The fifth failure sets the lock, so the sixth attempt finds the full 60 seconds still to go.
  const fallar = async (probar: () => Promise<unknown>) => {
    for (let i = 0; i < 5; i++) await probar().catch(() => {});
    await expect(probar()).rejects.toMatchObject({ segundos: 60 });
  };
  // Without this the session, last used at T, would have expired long before the elevation a month
  // later.
  db.sql.run`UPDATE sesiones_usuario SET ultimo_uso = ${enUnMes}`;
  await elevar(db, token, 'secreta', enUnMes);
  await fallar(() => elevar(db, token, 'otra', enUnMes));
  await fallar(() => entrar(id, '9999', enUnMes));

  expect(resolverSesion(db, token, T)).toMatchObject({ elevada_hasta: 0 });
  // Thirteen hours after T is past the limit of twelve, so the last use set in the future must not
  // have kept the session alive.
  expect(resolverSesion(db, token, T + 13 * 3_600_000)).toBeNull();
  await elevar(db, (await entrar(id, '0042', T)).token, 'secreta', T);
});

test('a session ends after twelve hours without use, and with any change of who its user is', async () => {
  const { id } = crearUsuario(db, dueno);
  const { token } = await entrar(id, '0042', T);
  const doceHoras = 12 * 3_600_000;
  // Exactly twelve hours is still within the limit; even counting from this lookup, the next one
  // comes a millisecond too late.
  expect(resolverSesion(db, token, T + doceHoras)?.usuario.nombre).toBe('Eva');
  expect(resolverSesion(db, token, T + 2 * doceHoras + 1)).toBeNull();

  const cambios = [{ pin: '0043' }, { password: 'otra-más' }, { rol: 'encargado' }, { activo: false }];
  // A second active owner is needed, or taking the owner role from Eva in the third round would be
  // refused.
  crearUsuario(db, { ...dueno, nombre: 'Otra' });
  for (const cambio of cambios) {
    const pin = cambio === cambios[0] ? '0042' : '0043';
    const { token } = await entrar(id, pin, T);
    actualizarUsuario(db, id, { nombre: 'Eva María' });
    expect(resolverSesion(db, token, T)).not.toBeNull();
    actualizarUsuario(db, id, cambio);
    expect(resolverSesion(db, token, T)).toBeNull();
  }
});

test('new PINs leave once, and only those of the roles that the central server knows', () => {
  const enviados: string[] = [];
  const gancho = {
    onPin: ({ nombre }: { nombre: string }, pin: string) => void enviados.push(`${nombre} ${pin}`),
  };
  crearUsuario(db, dueno, gancho);
  // The role `caja` is not among those reported, so neither this PIN nor the later 4444 reaches
  // the hook.
  const caja = crearUsuario(db, { nombre: 'Luis', rol: 'caja', pin: '1111' }, gancho);
  const jefa = crearUsuario(db, { nombre: 'Ana', rol: 'encargado', pin: '2222' }, gancho);
  // No PIN comes with this save, so nothing is reported; the next report carries the new name
  // because the row is read again.
  actualizarUsuario(db, jefa.id, { nombre: 'Ana María', pin: '' }, gancho);
  actualizarUsuario(db, jefa.id, { pin: '3333' }, gancho);
  actualizarUsuario(db, caja.id, { pin: '4444' }, gancho);
  expect(enviados).toEqual(['Eva 0042', 'Ana 2222', 'Ana María 3333']);
});
