/*
 * Checks whom the server lets in, and how far: this PC, devices on the local network, paired
 * terminals and callers from outside. Most scenes run against a real server and tell devices apart
 * by the `X-Forwarded-For` header, since the requests themselves leave from this machine. Access
 * changes within a scene as a device token, a terminal or the first user comes into being, so the
 * order of the steps matters. The real-time channel is held to the same door as the HTTP paths,
 * and two tests ask the deciding functions directly.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { puertas } from '../../server/areas.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import {
  generarTokenDispositivos,
  quitarTokenDispositivos,
  vieneDeInternet,
} from '../../server/services/equipos/origenPeticion.ts';
import { hayIpPublica } from '../../server/utils/network.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { activarUsuarios } from '../elenco/personal.ts';
import type { Pantalla } from '../elenco/restaurante.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

abrirEnCadaPrueba();

const DESDE_LA_RED = { 'X-Forwarded-For': '192.168.1.50' };

test('the network is trusted until a token or a terminal exists; then each device needs its own', async () => {
  const movil = local.persona('móvil', DESDE_LA_RED);
  // No route has this path, so 404 means that the request got past the door; a refusal would be
  // 401 or 403.
  const ruta = '/api/ninguna';
  expect((await movil.get(ruta)).status).toBe(404);

  const token = generarTokenDispositivos(local.db);
  expect((await movil.get(ruta)).cuerpo).toMatchObject({ codigo: 'DISPOSITIVO_NO_AUTORIZADO' });
  expect((await movil.get(ruta, { 'X-Dispositivo-Token': token })).status).toBe(404);
  expect((await movil.get('/api/health')).cuerpo).toEqual({ ok: true });
  // Without the forwarded header the caller counts as this PC, which needs no token.
  expect((await local.persona('esta ventana').get(ruta)).status).toBe(404);

  // The token goes first, so that from here on the paired terminal alone is what closes the
  // network.
  quitarTokenDispositivos(local.db);
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  expect((await movil.get(ruta)).status).toBe(401);
  expect((await movil.get(ruta, { 'X-Terminal-Token': 'trm_inventado' })).cuerpo).toMatchObject({
    codigo: 'TERMINAL_NO_AUTORIZADO',
  });
  // The terminal's token is what counts here: `movil` gets in with it although another persona did
  // the pairing.
  expect((await movil.get(ruta, { 'X-Terminal-Token': barra.token })).status).toBe(404);
  // The path wants the bare number, and `equipo` is `t` plus that number: `t3` gives `3`.
  await ana.lograr('POST', `/api/terminal/${barra.equipo.slice(1)}/revocar`);
  expect(await movil.get(ruta, { 'X-Terminal-Token': barra.token })).toMatchObject({
    status: 403,
    cuerpo: { codigo: 'TERMINAL_REVOCADO' },
  });
});

test('an open network ends at the restaurant: whom the public address brings in gets to the public paths only', async () => {
  // Ports, brackets and IPv4 written as IPv6 must not change the verdict. One public address
  // anywhere in the list makes the caller a stranger, whether it comes first or last, and so does
  // text that is no address, such as `unknown`.
  const casos: [boolean, string][] = [
    [true, '192.168.1.50'],
    [true, '192.168.1.50:51234, [::ffff:10.0.0.9]:80'],
    [true, '100.64.3.2, 169.254.7.7, fe80::1, fd12::5, ::1'],
    [false, '203.0.113.7'],
    [false, '203.0.113.7:51234'],
    [false, '::ffff:203.0.113.7'],
    [false, '192.168.1.50, 203.0.113.7'],
    [false, '203.0.113.7, 127.0.0.1'],
    [false, '2001:db8::7'],
    [false, 'unknown'],
    [false, ''],
  ];
  for (const [entra, direcciones] of casos) {
    const cabeceras = { 'X-Forwarded-For': direcciones };
    const alguien = local.persona('alguien', cabeceras);
    // Both outcomes become text at once, because the channel may be refused while the requests
    // below are still under way, and a rejection with no handler would fail the run.
    const canal = local.pantalla({}, cabeceras).then(
      () => 'abierto',
      (error: Error) => error.message,
    );
    const visto = [
      (await alguien.get('/api/clientes')).status,
      (await alguien.get('/api/health')).status,
      await canal,
    ];
    // The address goes into the comparison so that a failure names its case.
    expect([direcciones, ...visto]).toEqual([
      direcciones,
      ...(entra ? [200, 200, 'abierto'] : [401, 200, 'DISPOSITIVO_NO_AUTORIZADO']),
    ]);
  }
});

test("who calls straight from a public IPv4 address is a stranger, unless it is one of this PC's own network", () => {
  // A bare object is enough of a request here; with no forwarded header, the socket's address
  // decides.
  const desde = (remoteAddress: string) => vieneDeInternet({ headers: {}, socket: { remoteAddress } });
  expect(['203.0.113.7', '::ffff:203.0.113.7'].map(desde)).toEqual([true, true]);
  expect(['192.168.1.50', '::ffff:192.168.1.50', '2001:db8::7'].map(desde)).toEqual([false, false, false]);
  const propias = () => ['203.0.113.2/25', '2001:db8::2/64'];
  expect(hayIpPublica(['203.0.113.7', '2001:db8::7'], propias)).toBe(false);
  expect(hayIpPublica(['203.0.113.7', '203.0.113.200'], propias)).toBe(true);
});

test('on an open network a stranger sells, but neither reads a secret nor says where the link leads', async () => {
  setConfig(local.db, 'redsys_secret_key', 'la-clave', { secret: true });
  setConfig(local.db, 'local_nombre', 'Casa Pepa');
  // The file does exist in the uploads folder, so the 404 below is a refusal to serve it and not a
  // missing file.
  writeFileSync(join(local.carpeta, 'uploads', 'pos.db'), 'una copia');
  await ana.lograr('POST', '/api/gestion-ajustes/generar');
  const movil = local.persona('móvil', DESDE_LA_RED);
  const valor = { valor: 'ajeno' };
  // Expected status, method, path and body. The 413 comes from a name field plus 2 ** 20 letters,
  // which takes the JSON past 1 MiB. `%74` is an encoded `t`, so that key is `tunel_master_host`
  // again and must be refused in this spelling too. Settings are tried through both `/api/config`
  // and `/api/configuracion`, as either path can write them.
  const casos: [number, string, string, object?][] = [
    [200, 'GET', '/api/productos'],
    [200, 'GET', '/api/config/local_nombre/valor'],
    [200, 'PUT', '/api/configuracion/local_nombre', valor],
    [201, 'POST', '/api/clientes', { nombre: 'Eva' }],
    [413, 'POST', '/api/clientes', { nombre: 'Eva', relleno: 'x'.repeat(2 ** 20) }],
    [404, 'GET', '/uploads/pos.db'],
    [403, 'GET', '/api/config/redsys_secret_key/valor'],
    [403, 'GET', '/api/config/gestion_clave_hash/valor'],
    [403, 'GET', '/api/gestion-ajustes/clave'],
    [403, 'POST', '/api/gestion-ajustes/generar', {}],
    [403, 'PUT', '/api/config/tunel_master_host', valor],
    [403, 'PUT', '/api/configuracion/%74unel_master_host', valor],
    [403, 'PUT', '/api/configuracion/slave_token', valor],
    [403, 'PUT', '/api/configuracion/panel_url', valor],
    [403, 'PUT', '/api/configuracion/backup_carpeta', valor],
    [403, 'PUT', '/api/config/redsys_merchant_code', valor],
    [403, 'PUT', '/api/config/twilio_url', valor],
    [403, 'PUT', '/api/configuracion/actualizaciones_url', valor],
    [403, 'PUT', '/api/config/retell_api_key', valor],
    [403, 'PUT', '/api/config/voz_token', valor],
    [403, 'PUT', '/api/config/twilio_account_sid', valor],
    [403, 'PUT', '/api/config/copia_restaurada', { valor: '{}' }],
    [403, 'PUT', '/api/config/verifactu_certificado_ruta', { valor: '\\\\ajeno\\c.p12' }],
    [403, 'POST', '/api/usuarios/web-reparto', { nombre: 'Intruso', rol: 'dueno', pin: '6666' }],
    [403, 'POST', '/api/pantalla-cliente/codigo', { caja: 'principal' }],
    [403, 'POST', '/api/tunel/enrolar', { paquete: {} }],
    [403, 'POST', '/api/supervisores/supervisor', { pin: '6666' }],
  ];
  for (const [estado, metodo, ruta, cuerpo] of casos)
    expect([(await movil.pedir(metodo, ruta, cuerpo)).status, metodo, ruta]).toEqual([estado, metodo, ruta]);

  // Comes after the loop, because once there are users everybody needs a session. The same device
  // then gets through with the owner's headers, which shows that the refusals were about who asks
  // and not about the path.
  const eva = await activarUsuarios(local);
  const { cabeceras } = eva;
  expect((await movil.get('/api/config/redsys_secret_key/valor', cabeceras)).cuerpo.valor).toBe('la-clave');
  expect((await movil.put('/api/config/panel_url', valor, cabeceras)).status).toBe(200);
});

test('the device token sells without a session, but makes nobody the owner', async () => {
  setConfig(local.db, 'redsys_secret_key', 'la-clave', { secret: true });
  const token = generarTokenDispositivos(local.db);
  const movil = local.persona('móvil', { ...DESDE_LA_RED, 'X-Dispositivo-Token': token });
  const secreto = '/api/config/redsys_secret_key/valor';
  // Asked before any user exists: the device token alone does not open a secret even then.
  expect((await movil.get(secreto)).status).toBe(403);

  const eva = await activarUsuarios(local);
  const { id } = await movil.crearPedido({ items: [{ producto_id: carta.agua.id }] });
  // Here 403 marks what a device token may not do, and 401 what asks for a user's session.
  const casos: [number, string, string, object?][] = [
    [200, 'GET', '/api/configuracion'],
    [200, 'POST', `/api/pedidos/${id}/marcar-pagado`, {}],
    [200, 'GET', `/api/pedidos/${id}/ticket`],
    [200, 'GET', '/api/usuarios/lista'],
    [403, 'GET', secreto],
    [403, 'GET', '/api/gestion-ajustes/clave'],
    [403, 'PUT', '/api/config/url_publica', { valor: 'https://ajena.example' }],
    [403, 'POST', '/api/supervisores/supervisor', { pin: '6666' }],
    [403, 'POST', '/api/tunel/reintentar', {}],
    [401, 'GET', '/api/usuarios'],
    [401, 'PUT', '/api/usuarios/1', { pin: '6666', password: 'intrusa' }],
    [401, 'POST', '/api/usuarios/web-reparto', { nombre: 'Intruso', rol: 'dueno', pin: '6666' }],
  ];
  for (const [estado, metodo, ruta, cuerpo] of casos)
    expect([(await movil.pedir(metodo, ruta, cuerpo)).status, metodo, ruta]).toEqual([estado, metodo, ruta]);
  // This PC is no way round the session.
  expect((await local.persona('alguien', { 'X-Dispositivo-Token': token }).get(secreto)).status).toBe(403);
  // The persona's own headers are still sent, so device token and owner's session travel together.
  expect((await movil.get(secreto, eva.cabeceras)).status).toBe(200);
});

/**
 * Call it before the step that should cut the screen off: it listens from that moment, and a
 * disconnection that has already happened would never resolve it.
 */
const cerrada = ({ socket }: Pantalla) => new Promise((listo) => socket.once('disconnect', listo));

test('only this PC changes the device token, and what it no longer lets in is cut off', async () => {
  // Let in while the network was still open, this screen has no token to show once one is made.
  const deAntes = cerrada(await local.pantalla({}, DESDE_LA_RED));
  const deAqui = await local.pantalla();
  const { token } = await ana.lograr('POST', '/api/red/token');
  // The wait is the check: a screen that stayed connected would let the test run out of time.
  await deAntes;

  const movil = local.persona('móvil', { ...DESDE_LA_RED, 'X-Dispositivo-Token': token });
  for (const ruta of ['config', 'configuracion'])
    expect((await movil.put(`/api/${ruta}/dispositivos_token`, { valor: '' })).status).toBe(403);
  // Connects with the token in force, so it is the change to `otro` that cuts it off.
  const conElViejo = cerrada(await local.pantalla({ token }, DESDE_LA_RED));
  await ana.lograr('PUT', '/api/config/dispositivos_token', { valor: 'otro', secret: true });
  await conElViejo;
  await expect(local.pantalla({ token }, DESDE_LA_RED)).rejects.toThrow('DISPOSITIVO_NO_AUTORIZADO');
  const conElNuevo = await local.pantalla({ token: 'otro' }, DESDE_LA_RED);
  // The change must spare this PC's screen, which never had a token, and the one that brought the
  // new one.
  expect([deAqui.socket.connected, conElNuevo.socket.connected]).toEqual([true, true]);
});

// The packets are raw Socket.IO: `4` is a message and `0` a connect, so `40` joins the main
// namespace and `40/otra,` another one.
test.each([
  ['without the token', true, ['40']],
  ['with a packet that would stall the tills', false, [`40${JSON.stringify('x'.repeat(50_000))}`]],
  ['that comes in more than once', false, ['40', '40/otra,', '40/otra,']],
])('a connection %s is closed', async (_caso, conToken, paquetes) => {
  // Just the first case closes the network. In the others the device would be welcome, so what
  // ends the connection is what it sends.
  if (conToken) generarTokenDispositivos(local.db);
  const direccion = `${local.url.replace('http', 'ws')}/socket.io/?EIO=4&transport=websocket`;
  // A plain WebSocket, since the Socket.IO client would write the packets itself.
  const conexion = new WebSocket(direccion, { headers: DESDE_LA_RED });
  const fin = new Promise((listo) => conexion.addEventListener('close', listo));
  conexion.addEventListener('open', () => {
    for (const paquete of paquetes) conexion.send(paquete);
  });
  // There is no `expect`: a connection left open fails by timeout.
  await fin;
});

test('what a path asks for ends where its name ends, and a name below it may ask for something else', () => {
  // Near names sit in different groups on purpose: `/pago` asks for nothing but `/pagos-secretos`
  // for a session, so a bare prefix match would fail. Below `/api/fichajes/camareros`, which wants
  // a session, `/fichar` wants just a device.
  const casos = {
    nada: ['/pago', '/pago/ok', '/api/gestion/estado', '/api/twilio/voz', '/pantalla-cliente/1'],
    dispositivo: ['/api/fichajes/camareros/fichar', '/api/terminal/contacto', '/api/arranque/master'],
    sesion: [
      '/pagos-secretos',
      '/api/gestion-ajustes',
      '/api/carta-archivo',
      '/api/clientes',
      '/api/twilio/test',
      '/api/fichajes/camareros',
      '/api/pantalla-cliente/ajustes',
    ],
  };
  for (const [pide, rutas] of Object.entries(casos))
    expect(rutas.map((ruta) => [ruta, puertas(ruta)])).toEqual(rutas.map((ruta) => [ruta, pide]));
});

test('a path has one form: no trailing slash, other case or encoded letters', async () => {
  // `%61` is an encoded `a`; decoded, the last path would be `/api/health`, which answers 200.
  for (const ruta of ['/api/health/', '/API/health', '/api/he%61lth']) {
    expect((await ana.get(ruta)).status, ruta).toBe(404);
  }
});
