/*
 * Pairs, revokes and greets terminals over HTTP against a local server, with a test central server
 * that knows the pairing codes. A fresh central server and an unpaired PC are made before each
 * test. Most tests pair through `emparejar` and then watch what the terminal, the screens and the
 * manager's list show. Two go straight to the service functions for the handover and the usage
 * report.
 */
import { once } from 'node:events';
import { beforeEach, expect, test } from 'vitest';
import {
  retirarPorRelevo,
  usoEnviadoOk,
  usoParaHeartbeat,
} from '../../server/services/red/revocarTerminales.ts';
import { abrirEnCadaPrueba, ana, local } from '../elenco/escena.ts';
import type { Persona } from '../elenco/restaurante.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral, type Central, negar } from '../terceros/central.ts';

let master: Central;
let pc: Persona;

// Stays above the hook below, which needs `local`: vitest runs `beforeEach` hooks in the order
// they are registered.
abrirEnCadaPrueba();
beforeEach(async () => {
  master = await abrirCentral(local);
  pc = local.persona('un PC', { 'X-Forwarded-For': '192.168.1.50' });
});

const alta = (datos: object) => pc.post('/api/terminal/alta', datos);
const terminales = async () => (await ana.get('/api/terminal')).cuerpo.terminales;

test('a code pairs a PC once; an answer that got lost can be asked for again until the terminal works', async () => {
  master.codigos.set('AB12CD', 'm-1');
  // Typed as a person might: case, spaces and the hyphen drop out of the code, so it still matches
  // AB12CD, and the name comes back as 'Barra 1'.
  const escrito = { codigo: ' ab12-cd ', nombre: '  Barra   1 ' };
  expect((await pc.post('/api/terminal/comprobar', escrito)).cuerpo).toMatchObject({
    valido: true,
    expira: '2030-01-01T00:00:00Z',
  });
  const primera = await alta(escrito);
  expect(primera).toMatchObject({
    status: 201,
    cuerpo: { terminal: { master_id: 'm-1', nombre: 'Barra 1', estado: 'activo' } },
  });
  expect(primera.cuerpo.token).toMatch(/^trm_[\w-]{43}$/);
  expect(JSON.stringify(local.db.sql.all`SELECT * FROM terminales`)).not.toMatch(/AB12CD|trm_/i);

  expect((await pc.post('/api/terminal/comprobar', escrito)).cuerpo).toMatchObject({ reintento: true });
  // Until a token has been used, the same code may be sent again. It keeps the row, takes the new
  // name and hands out another token.
  const repetida = (await alta({ ...escrito, nombre: 'Barra 2' })).cuerpo;
  expect(repetida).toMatchObject({
    reintento: true,
    terminal: { id: primera.cuerpo.terminal.id, nombre: 'Barra 2' },
  });
  // The order matters here. The first token already fails because the repeat replaced it; the
  // first successful request with the second token then ends the retries, so the code counts as
  // used.
  const con = (token: string) => pc.get('/api/equipos', { 'X-Terminal-Token': token });
  expect((await con(primera.cuerpo.token)).status).toBe(401);
  expect((await con(repetida.token)).cuerpo.yo).toBe(`t${repetida.terminal.id}`);
  expect(await alta(escrito)).toMatchObject({ status: 400, cuerpo: { codigo: 'CODIGO_USADO' } });
  expect(await terminales()).toHaveLength(1);
});

// The second column is the central server's behaviour: null leaves it answering normally, though
// it knows no code 'X', 0 shuts it down, and another number is the status it refuses with. A 502
// counts as no central server, a 429 keeps its status, and a 403 becomes a 400 that carries the
// central server's own code.
test.each([
  [{ nombre: 'Barra' }, null, 400, 'CODIGO_INVALIDO'],
  [{ codigo: ' - ', nombre: 'Barra' }, null, 400, 'CODIGO_INVALIDO'],
  [{ codigo: 'X', nombre: ' ' }, null, 400, 'NOMBRE_OBLIGATORIO'],
  [{ codigo: 'X', nombre: 'Barra' }, null, 400, 'CODIGO_INVALIDO'],
  [{ codigo: 'X', nombre: 'Barra' }, 0, 503, 'SIN_MASTER'],
  [{ codigo: 'X', nombre: 'Barra' }, 502, 503, 'SIN_MASTER'],
  [{ codigo: 'X', nombre: 'Barra' }, 429, 429, 'RATE_LIMITED'],
  [{ codigo: 'X', nombre: 'Barra' }, 403, 400, 'LLENO'],
])(
  'pairing with %j while the central server gives %j is refused',
  async (datos, respuesta, status, codigo) => {
    if (respuesta === 0) master.cerrar();
    if (respuesta) master.atender('POST /api/slave/terminales', () => negar(respuesta, 'LLENO'));
    expect(await alta(datos)).toMatchObject({ status, cuerpo: { codigo } });
    expect(await terminales()).toEqual([]);
  },
);

test('the same PC keeps its row, and so its till, when it pairs again', async () => {
  for (const codigo of ['A', 'B', 'C']) master.codigos.set(codigo, `m-${codigo}`);
  const { terminal } = (await alta({ codigo: 'A', nombre: 'Barra', equipo: 'abcdef0123' })).cuerpo;
  await ana.lograr('POST', `/api/terminal/${terminal.id}/revocar`);
  // The same `equipo` in capitals still finds the revoked row and makes it active again under the
  // new name.
  const otraVez = (await alta({ codigo: 'B', nombre: 'Terraza', equipo: 'ABCDEF0123' })).cuerpo;
  expect(otraVez).toMatchObject({
    actualizado: true,
    terminal: { id: terminal.id, nombre: 'Terraza', estado: 'activo' },
  });
  // The name is the same but `equipo` differs, so a new row is made: a name does not identify a
  // PC.
  const otroPc = (await alta({ codigo: 'C', nombre: 'Terraza', equipo: 'ffffffff00' })).cuerpo;
  expect(otroPc.terminal.id).not.toBe(terminal.id);
});

test('a revoked terminal is cut off at once, and only that one', async () => {
  const barra = await emparejar(local, master, 'Barra');
  const terraza = await emparejar(local, master, 'Terraza');
  const [pantallaBarra, pantallaTerraza] = await Promise.all(
    [barra, terraza].map(({ cabeceras }) => local.pantalla({}, cabeceras)),
  );
  expect(await terminales()).toMatchObject([{ conectado: true }, { conectado: true }]);
  // Listens before the revocation is sent; a disconnect that came earlier than the listener would
  // leave the test waiting.
  const cortada = once(pantallaBarra?.socket as never, 'disconnect');
  const id = Number(barra.equipo.slice(1));
  expect(await ana.lograr('POST', `/api/terminal/${id}/revocar`)).toEqual({ ok: true, revocados: 1 });
  await cortada;
  // The notice is the last event received, so the screen learns why before its socket closes.
  expect(pantallaBarra?.eventos.at(-1)?.nombre).toBe('terminal:revocado');
  expect(pantallaTerraza?.socket.connected).toBe(true);
  expect(await barra.get('/api/caja/cajas')).toMatchObject({
    status: 403,
    cuerpo: { codigo: 'TERMINAL_REVOCADO' },
  });
  expect((await terraza.get('/api/caja/cajas')).cuerpo.miCaja).toBe(terraza.equipo);

  // An active terminal cannot be deleted; it has to be revoked first, as 'Barra' was.
  expect((await ana.delete(`/api/terminal/${terraza.equipo.slice(1)}`)).status).toBe(409);
  await ana.lograr('DELETE', `/api/terminal/${id}`);
  expect((await terminales()).map(({ nombre }: { nombre: string }) => nombre)).toEqual(['Terraza']);
});

test('the terminal that took over as principal is forgotten, but for the name of its till', async () => {
  const barra = await emparejar(local, master, 'Barra');
  expect(retirarPorRelevo(local.db, 'm-COD0')).toBe(1);
  // With its row gone the token is unknown, which gives another code than the TERMINAL_REVOCADO of
  // a row that is kept.
  expect((await barra.get('/api/equipos')).cuerpo.codigo).toBe('TERMINAL_NO_AUTORIZADO');
  expect(await terminales()).toEqual([]);
  expect((await ana.get(`/api/caja/pendiente?caja=${barra.equipo}`)).cuerpo.cajaNombre).toBe('Barra');
});

test("a greeting's answer, which may carry the handover permit, is never stored for a retry", async () => {
  const barra = await emparejar(local, master, 'Barra');
  await barra.lograr('POST', '/api/terminal/contacto', {}, { 'Idempotency-Key': 'saludo' });
  expect(local.db.sql.all`SELECT 1 FROM idempotencia WHERE clave = 'saludo'`).toEqual([]);
});

test('the secret travels once, to a terminal that keeps it, and proves only this principal', async () => {
  const barra = await emparejar(local, master, 'Barra');
  const saludar = async (secreto?: string) =>
    (await barra.lograr('POST', '/api/terminal/contacto', { secreto })).secreto;
  const probar = async (ip: string) =>
    (await pc.post('/api/terminal/prueba', { reto: 'r', ip })).cuerpo.pruebas;
  const conSuToken = await probar('127.0.0.1');

  // A terminal paired by an older version, on either side, asks for it when it has been updated.
  local.db.exec('UPDATE terminales SET secreto = NULL');
  // A greeting that does not say the secret is missing gets none, so a terminal that cannot keep
  // it is not sent one.
  expect(await saludar()).toBeUndefined();
  const secreto = await saludar('falta');
  // Asking again before confirming returns the same secret, so a lost answer does no harm. After
  // 'guardado' it is not given out again.
  expect([secreto, await saludar('falta')]).toEqual([expect.stringMatching(/^[\w-]{43}$/), secreto]);
  expect(secreto).not.toBe(barra.secreto);
  const conLosDos = await probar('127.0.0.1');
  expect([await saludar('guardado'), await saludar('falta')]).toEqual([undefined, undefined]);

  const pruebas = await probar('127.0.0.1');
  // While the secret is unconfirmed there are two proofs, and the second was already given before
  // the secret was erased. Confirming leaves one.
  expect([pruebas.length, conLosDos.length, conLosDos.includes(pruebas[0])]).toEqual([1, 2, true]);
  expect(conSuToken).toContain(conLosDos[1]);
  // Someone at another address is passing on what a terminal asked him.
  expect(await probar('203.0.113.5')).toEqual([]);
  expect(JSON.stringify([await terminales(), (await ana.get('/api/equipos')).cuerpo])).not.toContain(secreto);
});

test('the central server hears once of each use of a terminal', async () => {
  await (await emparejar(local, master, 'Barra')).lograr('POST', '/api/terminal/contacto');
  const usos = usoParaHeartbeat(local.db);
  expect(usos).toEqual([{ id: 'm-COD0', ultimo_uso: expect.stringMatching(/^[\d-]+T[\d:]+Z$/) }]);
  // Takes back the very list that was sent; with no use since then, the next report is empty.
  usoEnviadoOk(local.db, usos);
  expect(usoParaHeartbeat(local.db)).toEqual([]);
});
