import { compareSync } from 'bcryptjs';
import { beforeEach, expect, test } from 'vitest';
import { parteDe } from '../../server/partes.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { exigirPin } from '../../server/services/personal/supervisorService.ts';
import { averiar } from '../elenco/averia.ts';
import {
  central,
  enlazarEnCadaPrueba,
  latidos,
  local,
  reabrir,
  reloj,
  tunel,
} from '../elenco/escenaEnlazada.ts';
import { activarUsuarios, contratar, PIN } from '../elenco/personal.ts';
import { negar } from '../terceros/central.ts';

enlazarEnCadaPrueba();

const LISTA = 'PUT /api/slave/usuarios';

// The answer must be in place before the clock runs, or a first list could meet a server that does
// not know the route. Advancing by zero runs what is already due without moving the time.
beforeEach(async () => {
  central.atender(LISTA, () => ({ ok: true }));
  await reloj.avanzar(0);
});

/**
 * One round of the link: thirty seconds of the test clock.
 */
const latido = () => reloj.avanzar(30_000);
const estado = () => parteDe(local.servidor.app, 'usuariosSync')?.estado();
type Entrada = { nombre: string; activo: boolean; pin_hash: string };
/**
 * Counts from the start of the test and includes lists that were refused, so later checks slice
 * off the earlier ones.
 */
const listas = (): Entrada[][] => central.llamadas(LISTA).map(({ cuerpo }) => cuerpo.usuarios);
/**
 * Puts those sent as inactive in brackets, so one comparison covers names, order and state.
 */
const nombres = () =>
  listas().map((lista) => lista.map(({ nombre, activo }) => (activo ? nombre : `(${nombre})`)));
/**
 * Writes to the table directly, with no route involved, so the change has to be noticed by the
 * next round. The stored hash is a dummy that no PIN matches.
 */
const darAcceso = (nombre: string, activo = 1) =>
  local.db.sql.run`INSERT INTO acceso_web_reparto (uuid, nombre, rol, activo, pin_bcrypt)
    VALUES (${`w-${nombre}`}, ${nombre}, 'repartidor', ${activo}, 'hash')`;

test('owners, managers and drivers go with a hash of their PIN, once for each change', async () => {
  const eva = await activarUsuarios(local);
  // Lets the first list go out by itself; otherwise the hires below could be merged into it.
  await local.todoHecho();
  await contratar(local, eva, 'Cajera', 'caja');
  await contratar(local, eva, 'Leo', 'repartidor');
  await local.todoHecho();
  // PIN and name change in one request, and one new list results. Hiring the cashier adds no list,
  // since that role is not sent.
  await eva.lograr('PUT', '/api/usuarios/3', { pin: '9876', nombre: 'León' });
  await latido();
  expect(nombres()).toEqual([['Eva'], ['Eva', 'Leo'], ['Eva', 'León']]);
  const [duena, leon] = listas()[2] ?? [];
  // A bcrypt hash is salted, so it cannot be compared as text; compareSync checks the PIN against
  // it. A missing hash becomes an empty text and gives false.
  expect([compareSync(PIN, duena?.pin_hash ?? ''), compareSync('9876', leon?.pin_hash ?? '')]).toEqual([
    true,
    true,
  ]);

  // A leaver who was sent before goes once more, as inactive, so that the central server learns of
  // it.
  await eva.lograr('DELETE', '/api/usuarios/3');
  await latido();
  // The name of somebody who has left is free for somebody who is here; a leaver never seen does not go.
  darAcceso('LEÓN');
  // Names clash whatever their case: this one equals a user already listed, so it is left out.
  darAcceso('eva');
  darAcceso('Antiguo', 0);
  await latido();
  expect(nombres().slice(3)).toEqual([
    ['Eva', '(León)'],
    ['Eva', 'LEÓN'],
  ]);
});

test('whoever gets back a role that the central server knows goes with the PIN of now', async () => {
  const eva = await activarUsuarios(local);
  await contratar(local, eva, 'Leo', 'repartidor');
  await local.todoHecho();
  await eva.lograr('PUT', '/api/usuarios/2', { rol: 'caja' });
  // The PIN changes while the role is one that is not sent. The list that follows the return to
  // driver must carry this PIN and not the one sent before.
  await eva.lograr('PUT', '/api/usuarios/2', { pin: '9876' });
  await local.todoHecho();
  await eva.lograr('PUT', '/api/usuarios/2', { rol: 'repartidor' });
  await latido();
  expect(compareSync('9876', listas().at(-1)?.[1]?.pin_hash ?? '')).toBe(true);

  // With the sending off, the new PIN leaves no hash behind. Once it is on again the driver goes
  // without pin_hash, and not with the hash of a PIN that no longer holds.
  setConfig(local.db, 'usuarios_sync_master', 'no');
  await eva.lograr('PUT', '/api/usuarios/2', { pin: '1357' });
  setConfig(local.db, 'usuarios_sync_master', 'si');
  await latido();
  expect(listas().at(-1)?.[1]).toMatchObject({ nombre: 'Leo', activo: true });
  expect(listas().at(-1)?.[1]).not.toHaveProperty('pin_hash');
});

test('a list that failed goes again, a refused one only when it changes, and every start sends it', async () => {
  darAcceso('Leo');
  // atender returns a function that takes the answer away again; calling it brings back the one
  // set before.
  const caido = central.atender(LISTA, () => negar(503, 'DOWN'));
  await latido();
  expect(estado()).toMatchObject({
    pendientes: 1,
    ultimo: { ok: false, error: expect.stringContaining('(DOWN)') },
  });
  caido();
  const exigente = central.atender(LISTA, () =>
    negar(400, 'BAD_REQUEST', { details: ['sin rol', 'sin id'] }),
  );
  // Three rounds pass but just one more list is sent: the failed one is repeated, and once refused
  // it waits for a change.
  await reloj.avanzar(90_000);
  expect(listas()).toHaveLength(2);
  expect(estado()?.ultimo?.error).toBe('El master rechaza la lista: sin rol; sin id');

  exigente();
  darAcceso('Mar');
  await reloj.avanzar(60_000);
  // The list has not changed since the last success, so the repeat seen below is due to the
  // restart alone.
  await reabrir();
  await reloj.avanzar(60_000);
  // An empty list is a change like any other and must be sent, or the central server would keep
  // the last two names.
  local.db.exec('DELETE FROM acceso_web_reparto');
  await reloj.avanzar(60_000);
  expect(nombres().slice(2)).toEqual([['Leo', 'Mar'], ['Leo', 'Mar'], []]);
  expect(estado()).toMatchObject({ pendientes: 0, ultimo: { ok: true } });
});

test('switched off, it neither sends nor keeps a hash', async () => {
  // Set before the users are activated, because activation is when a first hash would be stored.
  setConfig(local.db, 'usuarios_sync_master', 'no');
  await activarUsuarios(local);
  await latido();
  expect([listas(), local.db.sql.all`SELECT 1 FROM usuarios_pin_master`]).toEqual([[], []]);
});

test("an order sets the supervisor's PIN once; only one that could not be written comes again", async () => {
  const pantalla = await local.pantalla();
  const orden = { id: 'spr_1', pin: '7391', expira: '2999-01-01T00:00:00Z' };
  const caducada = { id: 'spr_3', pin: '7392', expira: '2020-01-01T00:00:00Z' };
  // Beside the valid order go a PIN that is too short, an order past its date and an id of 41
  // characters. The last is neither acknowledged nor reported.
  central.dejar('supervisor_pines', orden, { id: 'spr_2', pin: '73' }, caducada, {
    id: 'x'.repeat(41),
    pin: '7393',
  });
  // Makes the write fail in the first round. The valid order then stays unacknowledged and comes
  // again, while the two rejected ones are settled at once.
  const arreglar = averiar(local.db, 'INSERT ON supervisor_ajustes');
  await latido();
  arreglar();
  await reloj.avanzar(60_000);
  // The same id with another PIN: it is acknowledged again, hence the second spr_1 below, but the
  // PIN is not changed.
  central.dejar('supervisor_pines', { ...orden, pin: '7394' });
  await reloj.avanzar(60_000);

  expect(latidos().flatMap(({ supervisor_pines_ack }) => supervisor_pines_ack ?? [])).toEqual([
    'spr_2',
    'spr_3',
    'spr_1',
    'spr_1',
  ]);
  await pantalla.espera('supervisores:cambio');
  await expect(exigirPin(local.db, 'supervisor', '7394')).rejects.toThrow('PIN incorrecto');
  expect(await exigirPin(local.db, 'supervisor', '7391')).toBe(true);
  const eventos = central.eventos.filter(({ type }) => type.startsWith('supervisor'));
  expect(eventos.map(({ type, details }) => [type, details.id])).toEqual([
    ['supervisor_pin_rechazado', 'spr_2'],
    ['supervisor_pin_rechazado', 'spr_3'],
    ['supervisor_pin_restablecido', 'spr_1'],
  ]);
  // No PIN may appear in events or log. The lookahead skips four digits followed by a hyphen,
  // which can occur by chance inside a longer identifier.
  expect(JSON.stringify([eventos, tunel.log.leerUltimas()])).not.toMatch(/\b739\d\b(?!-)/);
});
