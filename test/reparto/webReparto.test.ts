/*
 * Checks three things: what the app tells a simulated central server about delivery orders, when a
 * delivery day begins, and how access to the delivery web is managed. The order tests change
 * orders through the app or straight in the database, move a test clock forward, and compare the
 * requests the central server recorded with the ones expected. The clock, the local app and its
 * database are shared, and many steps start from the state the step before left, so their order
 * matters. Later tests cover simultaneous requests, PIN rules and the list of people who are
 * locked out.
 */
import { compare } from 'bcryptjs';
import { expect, test } from 'vitest';
import { setConfig } from '../../server/services/config/configService.ts';
import { inicioJornadaUtc } from '../../server/services/reparto/marcasReparto.ts';
import { ana, local, reabrir, servirMesa } from '../elenco/escena.ts';
import { activarUsuarios, contratar } from '../elenco/personal.ts';
import { puertoLibre } from '../elenco/puertoLibre.ts';
import {
  abrirConReloj,
  aDomicilio,
  asignar,
  darDeAlta,
  enLaCalle,
  ponerEnTurno,
  reloj,
  sacar,
} from '../elenco/reparto.ts';
import { type Central, negar } from '../terceros/central.ts';

abrirConReloj();

const WEB = '/api/usuarios/web-reparto';
const PEDIDOS = '* /api/slave/pedidos/*';

/** Departures ask for no payment link. */
const sinQr = () => setConfig(local.db, 'impresion_delivery_qr', 'no');

/** Lets time pass, and gives what reached the central server since the last look: «PUT 7» and its body. */
function mirar(central: Central) {
  // This count belongs to one watcher and moves on with every look, so a request is reported once.
  // A look that nobody checks still uses up what it saw, and the next expectation will not find
  // it.
  let vistas = 0;
  return async (ms = 10_000) => {
    await reloj.avanzar(ms);
    const nuevas = central.llamadas(PEDIDOS).slice(vistas);
    vistas += nuevas.length;
    return nuevas.map(({ ruta, cuerpo }) => [ruta.replace(/\/api\/slave\/pedidos\/|\/estado/g, ''), cuerpo]);
  };
}

test('an order reaches the delivery web when it leaves, and then each change in the shortest form that holds it', async () => {
  sinQr();
  const central = await darDeAlta();
  const enviado = mirar(central);
  const luis = await ponerEnTurno('Luis');
  const cliente = { nombre: 'Marta', telefono: '600 111 222' };
  const { id, created_at } = await aDomicilio(2, { cliente, paga_con: 50 });
  // A part payment on a table order must stay out of the queue, and so must the delivery order
  // while it has not left: the look that follows finds nothing.
  await ana.cobrarParte((await servirMesa()).id, 'efectivo', { importe: 100 });
  expect(await enviado()).toEqual([]);

  await sacar(id, luis);
  const repartidor = { id: `r${luis}`, nombre: 'Luis' };
  // The amount is in euros: two units at 8.50 give 17. The stored creation time has a space and no
  // zone, so it becomes ISO with a T and a Z. The field paga_con is left out here because its
  // value depends on the step: 50 at first, null once to erase it, and absent from the whole
  // bodies after that.
  const entero = {
    ...{ numero: '1', repartidor, direccion: 'Calle Mayor 5', importe: 17, forma_pago: 'efectivo' },
    ...{
      estado: 'en_reparto',
      hora: `${created_at.replace(' ', 'T')}Z`,
      cliente: { nombre: 'Marta', telefono: expect.stringMatching(/222$/) },
    },
    lineas: [{ producto: 'Hamburguesa', cantidad: 2 }],
  };
  expect(await enviado()).toEqual([['PUT 1', { ...entero, paga_con: 50 }]]);

  // Writes to the table without passing through any route, so the change has to be noticed from
  // the data itself. Setting estado to its own value must send nothing.
  const tocar = (columna: string) => () => local.db.exec(`UPDATE pedidos SET ${columna} WHERE id = ${id}`);
  // The steps build on one another. A change of state or driver goes as a short POST, while a
  // change in any other field, or a driver taken away, needs the whole order by PUT. Paying 500
  // cents leaves 17 - 5 = 12 to collect; once the order is fully charged the amount reads 17
  // again, next to the payment mark and time.
  const pasos: [() => unknown, unknown[]][] = [
    [tocar('paga_con = NULL'), [['PUT 1', { ...entero, paga_con: null }]]],
    [tocar('estado = estado'), []],
    [() => ana.ponerEstado(id, 'listo'), [['POST 1', { estado: 'pendiente', repartidor }]]],
    [() => asignar(id, null), [['PUT 1', { ...entero, estado: 'pendiente', repartidor: null }]]],
    [() => sacar(id, luis), [['POST 1', { estado: 'en_reparto', repartidor }]]],
    [() => ana.cobrarParte(id, 'efectivo', { importe: 500 }), [['PUT 1', { ...entero, importe: 12 }]]],
    [
      () => ana.cobrar(id),
      [['PUT 1', { ...entero, estado: 'entregado', pagado: true, hora_pago: expect.any(String) }]],
    ],
    [() => ana.deshacer(id), [['PUT 1', { ...entero, estado: 'entregado' }]]],
    [() => ana.borrarPedido(id), [['POST 1', { estado: 'cancelado' }]]],
  ];
  for (const [cambio, esperado] of pasos) {
    await cambio();
    expect(await enviado()).toEqual(esperado);
  }
});

test('an order that comes to cost nothing keeps its amount there, and only its state follows', async () => {
  sinQr();
  const enviado = mirar(await darDeAlta());
  const luis = await ponerEnTurno('Luis');
  // The emoji takes two UTF-16 units, so this address is 301 long. Cutting it at 300 would leave
  // half a character at the end; the 299 letters expected show that the whole emoji is dropped
  // instead.
  const { id, items } = await aDomicilio(1, { direccion: `${'a'.repeat(299)}🍕` });
  await sacar(id, luis);
  expect(await enviado()).toMatchObject([['PUT 1', { importe: 8.5, direccion: 'a'.repeat(299) }]]);
  await ana.lograr('POST', `/api/pedidos/${id}/items/${items[0]?.id}/invitacion`, { tipo: 'invitacion' });
  expect(await enviado()).toEqual([]);
  await ana.ponerEstado(id, 'cancelado');
  expect(await enviado()).toMatchObject([['POST 1', { estado: 'cancelado' }]]);
  expect(await enviado()).toEqual([]);
});

test("a driver's orders go under the id with which he can log in, also those sent before", async () => {
  sinQr();
  const central = await darDeAlta();
  // Accounts travel by their own route, which the watcher does not look at, so only the effect on
  // the orders shows up below.
  central.atender('PUT /api/slave/usuarios', () => ({ ok: true }));
  const enviado = mirar(central);
  const luis = await ponerEnTurno('Luis');
  const eva = await activarUsuarios(local);
  Object.assign(ana.cabeceras, eva.cabeceras);
  const usuario = { nombre: 'Luis', rol: 'repartidor', pin: '2468' };
  const { id, uuid } = await eva.lograr('POST', '/api/usuarios', usuario);
  await local.todoHecho();
  await enLaCalle(luis);
  expect(await enviado()).toMatchObject([['PUT 1', { repartidor: { id: `r${luis}` } }]]);

  // Linking the user to the driver changes the id inside an order that was already sent, so that
  // order goes again, in the short form, under the user's uuid.
  await eva.lograr('PUT', `/api/usuarios/${id}`, { repartidor_id: luis });
  await local.todoHecho();
  expect(await enviado()).toMatchObject([['POST 1', { repartidor: { id: uuid } }]]);

  // With the user gone and a web access made for the same driver, the id falls back to r plus the
  // driver's number. Both changes come before the next look, and one message covers them.
  await eva.lograr('DELETE', `/api/usuarios/${id}`);
  await eva.lograr('POST', WEB, { ...usuario, repartidor_id: luis });
  await local.todoHecho();
  expect(await enviado()).toEqual([
    ['POST 1', { estado: 'en_reparto', repartidor: { id: `r${luis}`, nombre: 'Luis' } }],
  ]);
});

test('the queue outlasts an outage with growing waits, and one refused order holds up no other', async () => {
  sinQr();
  const luis = await ponerEnTurno('Luis');
  await enLaCalle(luis);
  const central = await darDeAlta();
  const enviado = mirar(central);
  const rutas = async (ms?: number) => (await enviado(ms)).map(([ruta]) => ruta);
  expect(await rutas()).toEqual(['PUT 1']);

  const volver = central.atender(PEDIDOS, () => negar(503, 'CAIDO'));
  // Two orders are waiting, yet five requests are expected, one for each try: a 503 ends the round
  // without going on to the next order. Counted from the first try, the others come after 5, 15,
  // 35 and 75 seconds, and a sixth would need 135, beyond the 130 that pass.
  const [malo, bueno] = [await enLaCalle(luis), await enLaCalle(luis)];
  // Waits of 5, 10, 20, 40 and 60 seconds, looked at every 10.
  expect(await rutas(130_000)).toHaveLength(5);
  volver();
  central.atender(`PUT /api/slave/pedidos/${malo}`, () => negar(400, 'BAD_REQUEST'));
  // The order is changed from inside the answer to its own PUT, so the version that arrives is
  // already old. Its mark must survive that success, or the delivered state would never be sent.
  central.atender(`PUT /api/slave/pedidos/${bueno}`, () => ana.ponerEstado(bueno, 'entregado'));
  central.atender(`POST /api/slave/pedidos/${bueno}/estado`, () => negar(404, 'PEDIDO_DESCONOCIDO'));
  const { envio, reparto } = await ana.lograr('POST', `${WEB}/enviar`);
  expect(envio.pedidos).toEqual({ anotados: 3, enviados: 1, omitidos: 1, rechazados: 1, error: null });
  // What changed while it travelled goes next; a central server that has lost the order gets it whole.
  expect(reparto).toMatchObject({ pendientes: 1, mandados: 2 });
  // The first two requests are the PUTs made by the manual sending above. The rest shows the POST
  // answered with 404 and the whole order sent after it, while the refused order is not tried
  // again.
  expect((await rutas(20_000)).slice(2)).toEqual([`POST ${bueno}`, `PUT ${bueno}`]);

  // A power cut took a mark that was being sent.
  await ana.ponerEstado(1, 'cancelado');
  // Without its mark the cancellation can be found only by checking the orders again at opening.
  // Other orders may be sent then too, so the expectation looks for this one among them.
  local.db.exec('DELETE FROM reparto_marcas');
  await reabrir();
  expect(await enviado()).toContainEqual(['POST 1', expect.objectContaining({ estado: 'cancelado' })]);
});

test('what may have arrived is put right there, and a refused order stays unknown', async () => {
  sinQr();
  const luis = await ponerEnTurno('Luis');
  const central = await darDeAlta();
  const enviado = mirar(central);
  const sinRespuesta = () => central.atender(PEDIDOS, () => negar(504, 'TARDE'));
  await enviado();
  let volver = sinRespuesta();
  const id = await enLaCalle(luis);
  expect(await enviado(12_000)).toMatchObject([['PUT 1', {}]]);
  // The PUT got a 504, so the central server may hold the order. Deleting it here must therefore
  // send a cancellation, although no sending was ever confirmed.
  await ana.borrarPedido(id);
  // The power goes while the next one is on its way.
  expect(await enviado(12_000)).toEqual([['POST 1', { estado: 'cancelado' }]]);
  local.db.exec('DELETE FROM reparto_marcas');
  volver();
  await reabrir();
  expect(await enviado()).toEqual([['POST 1', { estado: 'cancelado' }]]);

  const otro = await enLaCalle(luis);
  expect(await enviado()).toMatchObject([['PUT 2', { estado: 'en_reparto' }]]);
  // Here the request never reaches the central server, unlike with a 504. What it last confirmed
  // still holds, so the short form is enough once the port is back.
  setConfig(local.db, 'tunel_master_api_port', await puertoLibre());
  await ana.ponerEstado(otro, 'listo');
  expect(await enviado()).toEqual([]);
  setConfig(local.db, 'tunel_master_api_port', central.puerto);
  // What never left is sent as ever; after an answer that was lost the whole goes, even if nothing has changed.
  expect(await enviado()).toMatchObject([['POST 2', { estado: 'pendiente' }]]);
  volver = sinRespuesta();
  await sacar(otro, luis);
  expect(await enviado()).toMatchObject([['POST 2', { estado: 'en_reparto' }]]);
  // This returns the order to the last state that was confirmed. Comparing with that alone would
  // find nothing to send, while the central server may have kept en_reparto from the request
  // without a clear answer.
  await ana.ponerEstado(otro, 'listo');
  volver();
  expect(await enviado(20_000)).toMatchObject([['PUT 2', { estado: 'pendiente' }]]);

  central.atender('PUT /api/slave/pedidos/3', () => negar(400, 'BAD_REQUEST'));
  const malo = await enLaCalle(luis);
  expect(await enviado()).toMatchObject([['PUT 3', {}]]);
  // A 400 means the central server did not take the order, so there is nothing to cancel there and
  // the deletion stays silent.
  await ana.borrarPedido(malo);
  expect(await enviado(20_000)).toEqual([]);
});

// All the starts match 06:00 in Central European time: 05:00 UTC in winter and 04:00 in summer.
// The start itself belongs to the new day, and 04:30 UTC on the October change day is 05:30 local,
// still the day before.
test.each([
  ['2026-11-09T19:00Z', '2026-11-09 05:00:00'],
  ['2026-11-09T04:30Z', '2026-11-08 05:00:00'],
  ['2026-07-15T04:00Z', '2026-07-15 04:00:00'],
  ['2026-03-29T10:00Z', '2026-03-29 04:00:00'],
  ['2026-10-25T10:00Z', '2026-10-25 05:00:00'],
  ['2026-10-25T04:30Z', '2026-10-24 04:00:00'],
])('at %s the delivery day began at %s', (ahora, inicio) => {
  expect(inicioJornadaUtc(Date.parse(ahora))).toBe(inicio);
});

test('an access is one person with a hashed PIN, and its PIN is guarded by the supervisor', async () => {
  const [luis, libre] = [await ponerEnTurno('Luis'), await ponerEnTurno('Libre')];
  const eva = await activarUsuarios(local);
  const caja = await contratar(local, eva, 'Iker', 'caja');
  const nuevo = { nombre: ' Luis  Ñ ', rol: 'repartidor', pin: '918273', repartidor_id: luis };
  // Both names are the same once case and spaces are evened out. Sent together, either may win,
  // which is why the statuses are sorted before comparing.
  const aLaVez = await Promise.all([eva.post(WEB, nuevo), eva.post(WEB, { ...nuevo, nombre: 'luis ñ' })]);
  expect(aLaVez.map(({ status }) => status).sort()).toEqual([201, 409]);

  for (const [cambio, status, texto] of [
    [{ nombre: ' ' }, 400, 'Pon un nombre'],
    [{ rol: 'caja' }, 400, 'El rol debe ser'],
    [{ pin: '12 34' }, 400, 'entre 4 y 8'],
    [{ pin: '' }, 400, 'Pon un PIN'],
    [{ repartidor_id: null }, 400, 'Elige a qué repartidor'],
    [{ repartidor_id: 99 }, 404, 'está de baja'],
    [{ repartidor_id: libre, nombre: 'LUIS Ñ' }, 409, 'Ya hay alguien'],
    [{ rol: 'encargado', nombre: 'eva' }, 409, 'ya es un usuario de la app'],
  ] as const) {
    expect(await eva.post(WEB, { ...nuevo, ...cambio })).toMatchObject({
      status,
      cuerpo: { error: expect.stringContaining(texto) },
    });
  }
  expect((await eva.lograr('POST', WEB, { ...nuevo, nombre: 'Iker', rol: 'encargado' })).uuid).toMatch(
    /^w-[0-9a-f]{16}$/,
  );
  expect((await caja.get(WEB)).status).toBe(403);

  await eva.lograr('POST', '/api/supervisores/supervisor', { pin: '5555' });
  const suyo = `${WEB}/r${luis}`;
  for (const negada of [eva.post(WEB, nuevo), eva.put(suyo, { pin: null }), eva.delete(suyo)]) {
    expect((await negada).cuerpo.codigo).toBe('PIN_REQUERIDO');
  }
  const vale = (pin: string) =>
    compare(
      pin,
      String(
        local.db.sql.get`SELECT pin_bcrypt FROM acceso_web_reparto WHERE rol = 'repartidor'`?.pin_bcrypt,
      ),
    );
  // Switching an access off works without the supervisor's PIN and must leave the stored hash as
  // it was; changing the PIN needs the header set below.
  await eva.lograr('PUT', suyo, { activo: false });
  expect(await vale('918273')).toBe(true);
  eva.cabeceras['X-Pin-Supervisor'] = '5555';
  await eva.lograr('PUT', suyo, { pin: '4444' });
  expect(await vale('4444')).toBe(true);

  const resumen = await eva.lograr('GET', WEB);
  expect(resumen.accesos).toMatchObject([{ nombre: 'Iker' }, { activo: false, repartidor_nombre: 'Luis' }]);
  // Bcrypt hashes begin with $2, so this catches a hash under any name as well as any field with
  // pin in it.
  expect(JSON.stringify(resumen)).not.toMatch(/\$2|pin/);
  expect([(await eva.delete(suyo)).status, (await eva.delete(suyo)).status]).toEqual([200, 404]);
});

test('those locked out of the delivery web are listed until their time ends or the owner lets them in', async () => {
  for (const ruta of ['enviar', 'desbloquear']) expect((await ana.post(`${WEB}/${ruta}`)).status).toBe(409);
  const central = await darDeAlta();
  const bloqueado_hasta = new Date(reloj.ahora() + 11 * 60_000).toISOString();
  // A lockout may come with an end time or with minutes, and entries without data are dropped.
  // After the 40 seconds below, 10 minutes and 20 seconds remain, shown as 11; a missing name is
  // replaced by the id as text.
  central.estado.reparto = {
    bloqueados: [{ id: 'r1', nombre: 'Luis', bloqueado_hasta }, { id: 7, minutos: 3 }, null, {}],
  };
  await reloj.avanzar(40_000);
  expect(await ana.lograr('GET', WEB)).toMatchObject({
    web_url: 'https://reparto.master.example',
    bloqueados: [
      { nombre: 'Luis', minutos: 11 },
      { nombre: '7', minutos: 3 },
    ],
  });

  const desbloquear = (respuesta: unknown) => {
    central.atender('POST /api/slave/reparto/desbloquear', () => respuesta);
    return ana.post(`${WEB}/desbloquear`, { usuario: 'luis' });
  };
  // A 404 or 409 from the central server is passed on as it is, while the other failures become a
  // 502.
  for (const [suyo, nuestro] of [
    [404, 404],
    [409, 409],
    [429, 502],
    [500, 502],
  ] as const) {
    expect((await desbloquear(negar(suyo, 'NO'))).status).toBe(nuestro);
  }
  // The central server's state still lists Luis, so the answer has to leave him out without
  // waiting for the next refresh.
  expect((await desbloquear({ ok: true })).cuerpo).toMatchObject({
    desbloqueado: true,
    bloqueados: [{ id: '7' }],
  });
  central.estado = {};
  await reloj.avanzar(40_000);
  expect((await ana.lograr('GET', WEB)).bloqueados).toEqual([]);
});
