/*
 * Follows the notice that an order is ready, from the change of state through the API to the
 * request that reaches a messaging server opened for each test. That server keeps the requests it
 * gets in `mensajes`, refused ones included, while `rechazo` and `espera` change how it answers.
 * The API does not wait for the message to go out, so tests let the background work end, or poll,
 * before they count. Failed notices are sent again by calling the retry job directly.
 */
import { afterEach, assert, beforeEach, expect, test, vi } from 'vitest';
import type { NuevoPedido } from '../../comun/tipos/pedido.ts';
import { MAX_INTENTOS, reintentarNotificaciones } from '../../server/jobs/retryNotificaciones.ts';
import { setConfig, usarCifrado } from '../../server/services/config/configService.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { cifradoDePrueba } from '../elenco/restaurante.ts';
import { abrirMensajeria, type Mensajeria } from '../terceros/mensajeria.ts';

let mensajeria: Mensajeria;

// Stays above the hook that follows, which hands `local` to the messaging server.
abrirEnCadaPrueba();
beforeEach(async () => {
  mensajeria = await abrirMensajeria(local);
});
afterEach(() => mensajeria.cerrar());

/**
 * Three ways to write a phone: nine bare digits get +34, a leading 0033 becomes +33, and one that
 * already starts with 34 gets only the plus sign.
 */
const LUIS = { nombre: 'Luis', telefono: '600 11 12 22' };
const ANNE = { nombre: 'Anne', telefono: '0033 612 345 678' };
const EVA = { nombre: 'Eva', telefono: '34655443322' };

/**
 * Takes an order for one water, at a table unless `datos` says otherwise, and marks it ready. It
 * returns once the notice has been dealt with, so `mensajes` can be counted straight away.
 */
async function listo(datos: Partial<NuevoPedido>): Promise<number> {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.agua.id }], ...datos });
  await ana.ponerEstado(id, 'listo');
  await local.todoHecho();
  return id;
}

test('a customer with a phone is told that the order is ready, once for each time', async () => {
  const pantalla = await local.pantalla();
  const recogida = await listo({ tipo: 'recogida', cliente: LUIS });
  // Set after the first order, whose message therefore shows what is used without them: «nuestro
  // restaurante» and an SMS.
  setConfig(local.db, 'local_nombre', 'Casa Pepa');
  setConfig(local.db, 'notificaciones_canal', 'whatsapp');
  await listo({ tipo: 'delivery', cliente: ANNE, direccion: 'Calle Sol 4' });
  // Has a name but no phone, so these four orders bring three messages.
  await listo({ tipo: 'mesa', cliente: { nombre: 'Sin teléfono' } });
  await listo({ tipo: 'mesa', cliente: EVA });

  expect(mensajeria.mensajes).toEqual([
    {
      ruta: 'POST /2010-04-01/Accounts/AC1/Messages.json',
      clave: 'AC1:secreto',
      campos: [
        ['To', '+34600111222'],
        ['From', '+34900000000'],
        ['Body', 'Tu pedido en nuestro restaurante ya está listo para recoger.'],
      ],
    },
    expect.objectContaining({
      campos: [
        ['To', 'whatsapp:+33612345678'],
        ['From', 'whatsapp:+34900000000'],
        ['Body', 'Tu pedido de Casa Pepa está en camino.'],
      ],
    }),
    expect.objectContaining({ campos: expect.arrayContaining([['To', 'whatsapp:+34655443322']]) }),
  ]);
  expect(await pantalla.espera('notificacion:actualizada')).toMatchObject({
    pedido_id: recogida,
    canal: 'sms',
    estado: 'enviado',
  });

  // Once handed over, the order gets no message even when asked for by hand; going back to ready
  // is a new occasion and brings the fourth.
  await ana.ponerEstado(recogida, 'entregado');
  await ana.lograr('POST', `/api/pedidos/${recogida}/reenviar-notificacion`);
  await local.todoHecho();
  expect(mensajeria.mensajes).toHaveLength(3);
  await ana.ponerEstado(recogida, 'listo');
  await local.todoHecho();
  expect(mensajeria.mensajes).toHaveLength(4);
});

test('a notice that fails is tried five times, then only by hand', async () => {
  // The body is longer than what is kept of it: 300 of its 400 characters reach `ultimo_error`.
  mensajeria.rechazo = { status: 401, cuerpo: 'x'.repeat(400) };
  const id = await listo({ cliente: LUIS });
  const aviso = async () => (await ana.pedido(id)).notificacion;
  expect(await aviso()).toMatchObject({
    estado: 'error',
    intentos: 1,
    ultimo_error: `Twilio respondió 401: ${'x'.repeat(300)}`,
  });

  // Marking the order ready was already the first attempt, so six passes are more than the limit
  // leaves room for, and the surplus ones must send nothing.
  for (let pasada = 0; pasada < 6; pasada++) await reintentarNotificaciones(local.db, null);
  expect(await aviso()).toMatchObject({ estado: 'error', intentos: MAX_INTENTOS });
  expect(mensajeria.mensajes).toHaveLength(MAX_INTENTOS);

  mensajeria.rechazo = null;
  // By hand it goes out beyond the limit, and `intentos` stays where it was.
  await ana.lograr('POST', `/api/pedidos/${id}/reenviar-notificacion`);
  expect(await aviso()).toMatchObject({ estado: 'enviado', intentos: MAX_INTENTOS });
});

test('without a messaging account there is no notice to try again, nor one that failed before', async () => {
  mensajeria.rechazo = { status: 401, cuerpo: '' };
  const antes = await listo({ cliente: LUIS });
  setConfig(local.db, 'twilio_auth_token', '');
  // The first order failed while there was still an account, the second became ready without one;
  // neither shows a notice.
  for (const id of [antes, await listo({ cliente: LUIS })]) {
    expect((await ana.pedido(id)).notificacion).toBeUndefined();
  }

  // It came with a copy from another PC, and whoever reads the order does not fill the log.
  setConfig(local.db, 'twilio_auth_token', 'secreto', { secret: true });
  // Swapped in after the token was stored with the working cipher. `assert.fail` throws, so
  // reading the order has to get past a token that cannot be deciphered.
  usarCifrado(local.db, { ...cifradoDePrueba, descifrar: () => assert.fail('de otro PC') });
  const registro = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect((await ana.pedido(antes)).notificacion).toBeUndefined();
  expect(registro).not.toHaveBeenCalled();
  registro.mockRestore();
});

test('a slow answer brings no second message, and swallows no later notice', async () => {
  let responder = () => {};
  // Holds back the server's answer until `responder` is called. The parameter `listo` is the
  // promise's resolver and hides the helper of that name.
  mensajeria.espera = new Promise((listo) => {
    responder = listo;
  });
  // Done step by step, since the helper `listo` would wait for work that cannot end while the
  // answer is held back.
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.agua.id }], cliente: LUIS });
  await ana.ponerEstado(id, 'listo');
  await expect.poll(() => mensajeria.mensajes.length).toBe(1);
  // Starts while the first message is still unanswered, and is awaited only after the answer is
  // let go. It must not take that notice for one to be sent again.
  const pasada = reintentarNotificaciones(local.db, null);
  responder();
  await pasada;
  expect(mensajeria.mensajes).toHaveLength(1);

  mensajeria.espera = new Promise((listo) => {
    responder = listo;
  });
  await ana.ponerEstado(id, 'listo');
  await expect.poll(() => mensajeria.mensajes.length).toBe(2);
  // Marked ready again with the second message still in flight: this notice has to wait its turn,
  // not be lost, which makes three.
  await ana.ponerEstado(id, 'listo');
  responder();
  await local.todoHecho();
  expect(mensajeria.mensajes).toHaveLength(3);
  expect(local.db.sql.all`SELECT DISTINCT estado FROM notificaciones`).toEqual([{ estado: 'enviado' }]);
});

test('nobody is told that a cancelled order is ready', async () => {
  // The failure leaves a notice that could be retried. After the cancellation neither the change
  // of state nor the retry pass sends it, so the refused request remains the only one.
  mensajeria.rechazo = { status: 500, cuerpo: '' };
  const id = await listo({ cliente: LUIS });
  mensajeria.rechazo = null;
  await ana.ponerEstado(id, 'cancelado');
  await local.todoHecho();
  await reintentarNotificaciones(local.db, null);
  expect(mensajeria.mensajes).toHaveLength(1);
});

test('the settings send a test message, or say what is missing', async () => {
  const probar = async (cuerpo?: object) => {
    const respuesta = await ana.post('/api/twilio/test', cuerpo);
    return [respuesta.status, respuesta.cuerpo.error ?? respuesta.cuerpo];
  };
  expect(await probar({ telefono: '600', canal: 'WhatsApp' })).toEqual([200, { ok: true }]);
  // The number goes out as typed, with neither +34 nor `whatsapp:` before it.
  expect(mensajeria.mensajes[0]?.campos[0]).toEqual(['To', '600']);
  expect(mensajeria.textos()).toEqual(['Mensaje de prueba desde Tavol.']);
  expect(await probar({ telefono: '' })).toEqual([400, 'Indica un teléfono de prueba']);
  // From here the settings are spoiled one after another and not mended, so each answer also shows
  // what is checked first: the account, then the sender's number, then the address.
  setConfig(local.db, 'twilio_url', `${local.url}/api/backup/ahora?`);
  expect(await probar({ telefono: '600' })).toEqual([
    400,
    'Esa dirección es la de este mismo programa: escribe la del otro servicio.',
  ]);
  setConfig(local.db, 'twilio_from_number', '');
  expect(await probar({ telefono: '600' })).toEqual([
    400,
    'twilio_from_number no configurado (ve a Ajustes)',
  ]);
  setConfig(local.db, 'twilio_auth_token', '');
  expect(await probar({ telefono: '600' })).toEqual([
    400,
    'Twilio no está configurado (Account SID / Auth Token) — ve a Ajustes',
  ]);
  expect(mensajeria.mensajes).toHaveLength(1);
});
