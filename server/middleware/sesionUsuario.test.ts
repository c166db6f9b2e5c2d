/*
 * Sends real HTTP requests through the session and idempotency steps, with a new in-memory
 * database and server for each test. The path's demand is set first, then the session is judged,
 * then a repeated key is looked up, and a catch-all answers in place of the real routes. A 200
 * therefore means that the steps let the request through, not that an order was touched. The tests
 * read the outcome from the status and error code, from the echoed context and from the rows of
 * the action log.
 */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import express from 'express';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Rol } from '../../comun/tipos/usuario.ts';
import { crearPersona, type Persona } from '../../test/elenco/restaurante.ts';
import { puertas } from '../areas.ts';
import { compartir } from '../compartidos.ts';
import { openDatabase } from '../db/connection.ts';
import type { Base } from '../db/sqlite.ts';
import { setConfig } from '../services/config/configService.ts';
import { elevar, iniciarSesion } from '../services/personal/sesionesService.ts';
import { contexto } from '../services/personal/usuarioContexto.ts';
import { actualizarUsuario, crearUsuario } from '../services/personal/usuariosService.ts';
import { errorHandler } from './errorHandler.ts';
import { crearIdempotencia } from './idempotencia.ts';
import { sesionUsuario } from './sesionUsuario.ts';

let db: Base;
let http: Server;
let alguien: Persona;

/** Every path answers the context it was served in; order 404 does not exist. */
beforeEach(async () => {
  db = openDatabase(':memory:');
  const app = express();
  compartir(app, { db });
  // Has to run before the two steps below: the session step demands a permission unless `pide`
  // frees the path, and the idempotency step reads it to tie a key to the caller's credentials.
  app.use((req, _res, next) => {
    req.pide = puertas(req.path);
    next();
  });
  // The session goes first, so a replayed answer is also judged. Its hook for the action log is in
  // place by the time the replay is sent, and there it sees the replay header.
  app.use(sesionUsuario, crearIdempotencia());
  app.use(async (req, res) => {
    // Lets a turn of the event loop pass before the context is read, so the tests also cover a
    // context that must survive asynchronous work.
    await new Promise(setImmediate);
    res.status(req.path.endsWith('/404') ? 404 : 200).json({ contexto: contexto() });
  });
  app.use(errorHandler);
  http = createServer(app).listen(0);
  // Port 0 lets the system choose a free one, which `address()` can tell only once the server
  // listens.
  await once(http, 'listening');
  alguien = crearPersona(`http://127.0.0.1:${(http.address() as AddressInfo).port}`, 'alguien', {});
});

afterEach(() => {
  http.close();
  db.close();
});

async function entrar(nombre: string, rol: Rol, { elevado = false } = {}): Promise<string> {
  // Everybody gets the same PIN and password, which the two calls below rely on. Ids start at 1 in
  // each test, in the order of creation.
  const { id } = crearUsuario(db, { nombre, rol, pin: '1234', password: 'secreta' });
  const { token } = await iniciarSesion(db, { usuarioId: id, pin: '1234' });
  if (elevado) await elevar(db, token, 'secreta');
  return token;
}

/**
 * Turns an answer into one comparable value: 200 alone, or the status with the error code. A
 * failure whose body has no `codigo` reads like '404 undefined'.
 */
const codigo = async (metodo: string, ruta: string, cabeceras?: Record<string, string>) => {
  const { status, cuerpo } = await alguien.pedir(metodo, ruta, undefined, cabeceras);
  return status === 200 ? 200 : `${status} ${cuerpo.codigo}`;
};

test('without users everything is open; with one, each request needs a person, a machine or a free route', async () => {
  // Must stay ahead of the first `entrar`: from the first user on, this same call without
  // credentials would be answered 401.
  expect(await codigo('DELETE', '/api/pedidos/3')).toBe(200);
  const dueno = await entrar('Eva', 'dueno');
  const caja = await entrar('Luis', 'caja');
  // The orders differ from 7 in one trait each: 8 is paid and 9 comes from the till. The kiosk
  // channel may delete only 7, while the device token may delete 9. `%39` below is an encoded 9
  // and has to be refused like it.
  db.sql.run`INSERT INTO pedidos (id, tipo, origen, estado_pago) VALUES
    (7, 'mesa', 'kiosko', 'pendiente'), (8, 'mesa', 'kiosko', 'pagado'), (9, 'mesa', 'tpv', 'pendiente')`;
  setConfig(db, 'dispositivos_token', 'el-token');

  const sinSesion = '401 SESION_REQUERIDA';
  const kiosco = { 'X-Canal': 'kiosco' };
  const casos: [string | number, string, string, Record<string, string>?][] = [
    [sinSesion, 'GET', '/api/pedidos'],
    [sinSesion, 'GET', '/api/pedidos', { 'X-Usuario-Token': 'inventado' }],
    [200, 'GET', '/api/health'],
    [200, 'GET', '/pago/3'],
    [200, 'GET', '/api/pedidos', { 'X-Dispositivo-Token': 'el-token' }],
    [200, 'DELETE', '/api/pedidos/9', { 'X-Dispositivo-Token': 'el-token' }],
    [200, 'GET', '/api/usuarios/lista', { 'X-Dispositivo-Token': 'el-token' }],
    [sinSesion, 'PUT', '/api/usuarios/1', { 'X-Dispositivo-Token': 'el-token' }],
    [sinSesion, 'GET', '/api/pedidos', { 'X-Dispositivo-Token': 'otro-tok' }],
    [200, 'POST', '/api/pedidos', kiosco],
    [200, 'DELETE', '/api/pedidos/7', kiosco],
    [sinSesion, 'DELETE', '/api/pedidos/8', kiosco],
    [sinSesion, 'DELETE', '/api/pedidos/9', kiosco],
    [sinSesion, 'DELETE', '/api/pedidos/%39', kiosco],
    [sinSesion, 'PUT', '/api/config/local_nombre', kiosco],
    [sinSesion, 'GET', '/api/usuarios', kiosco],
    [sinSesion, 'PUT', '/api/productos/1', kiosco],
    [sinSesion, 'POST', '/api/caja/cerrar', kiosco],
    [sinSesion, 'GET', '/api/red/token', kiosco],
    ['403 PERMISO_DENEGADO', 'GET', '/api/red/token', { 'X-Usuario-Token': caja }],
    ['403 ELEVACION_REQUERIDA', 'GET', '/api/red/token', { 'X-Usuario-Token': dueno }],
    [200, 'GET', '/api/pedidos', { 'X-Usuario-Token': caja }],
    ['403 PERMISO_DENEGADO', 'GET', '/api/informes/ventas', { 'X-Usuario-Token': caja }],
    ['403 ELEVACION_REQUERIDA', 'GET', '/api/informes/ventas', { 'X-Usuario-Token': dueno }],
    [200, 'GET', `/api/historial/exportar.csv?ut=${caja}`],
    [200, 'GET', `/api/facturas/4/pdf?ut=${caja}`],
    [sinSesion, 'GET', `/api/pedidos?ut=${caja}`],
    [sinSesion, 'POST', `/api/historial/exportar.csv?ut=${caja}`],
  ];
  // The request is put on both sides of the comparison, so that a failure shows which case it was.
  for (const [esperado, metodo, ruta, cabeceras] of casos)
    expect([await codigo(metodo, ruta, cabeceras), metodo, ruta, cabeceras]).toEqual([
      esperado,
      metodo,
      ruta,
      cabeceras,
    ]);
});

test("the owner's voids are logged once, with person and reason, and only when they were done", async () => {
  // The session is elevated, so that no void here stops at ELEVACION_REQUERIDA.
  const cabeceras = { 'X-Usuario-Token': await entrar('Eva', 'dueno', { elevado: true }) };
  const anular = (metodo: string, ruta: string, mas = {}) => codigo(metodo, ruta, { ...cabeceras, ...mas });

  expect(await anular('DELETE', '/api/pedidos/42')).toBe(200);
  const repetida = { 'X-Motivo': encodeURIComponent('Cliente se fue'), 'Idempotency-Key': 'k1' };
  expect(await anular('DELETE', '/api/pedidos/43', repetida)).toBe(200);
  // Answered from the stored row with `Idempotent-Replay` set, which keeps the log from noting
  // order 43 twice.
  expect(await anular('DELETE', '/api/pedidos/43', repetida)).toBe(200);
  expect(await anular('DELETE', '/api/pedidos/404')).toBe('404 undefined');
  // Refused before the hook for the log is registered, so it leaves no row.
  expect(await anular('POST', '/api/pedidos/5/items/2/invitacion')).toBe('400 MOTIVO_REQUERIDO');
  // '100%' is not valid percent-encoding: decoding throws, and the reason is kept as it came.
  expect(await anular('POST', '/api/pedidos/5/items/2/invitacion', { 'X-Motivo': '100%' })).toBe(200);
  expect(await anular('POST', '/api/pedidos')).toBe(200);

  // Seven calls leave three rows: the replay, the 404, the missing reason and the plain new order
  // are not noted.
  expect(
    db.sql.all`SELECT usuario_nombre, accion, pedido_id, motivo FROM registro_acciones ORDER BY id`.map(
      Object.values,
    ),
  ).toEqual([
    ['Eva', 'DELETE /api/pedidos/42', 42, null],
    ['Eva', 'DELETE /api/pedidos/43', 43, 'Cliente se fue'],
    ['Eva', 'POST /api/pedidos/5/items/2/invitacion', 5, '100%'],
  ]);
});

test('a request runs in the name of its person, and a closed door stays closed', async () => {
  await entrar('Eva', 'dueno');
  const token = await entrar('Luis', 'caja');
  // Decoded, the reason has 302 characters; trimming leaves 300 and the limit cuts them to 200.
  // Cutting before trimming would leave 199.
  const motivo = encodeURIComponent(` ${'ñ'.repeat(300)} `);
  const { cuerpo } = await alguien.get('/api/pedidos', { 'X-Usuario-Token': token, 'X-Motivo': motivo });
  expect(cuerpo.contexto).toEqual({
    usuario: { id: 2, nombre: 'Luis', rol: 'caja' },
    motivo: 'ñ'.repeat(200),
    equipo: 'principal',
  });
  // The test itself runs outside any request, so the context of the one just served must not show
  // here.
  expect(contexto()).toBeNull();

  // The token is the one accepted above; only the user has changed. Eva keeps users switched on,
  // so the answer is 401 and not an open door.
  actualizarUsuario(db, 2, { activo: false });
  expect(await codigo('GET', '/api/pedidos', { 'X-Usuario-Token': token })).toBe('401 SESION_REQUERIDA');
});
