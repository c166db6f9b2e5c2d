// What the central server can ask of this PC through the tunnel.
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { setConfig } from '../../server/services/config/configService.ts';
import { RELEVO_EN_CURSO } from '../../server/services/equipos/enlaceMaster.ts';
import { crearListenerNotify } from '../../server/services/tunel/protocolo/listenerNotify.ts';
import type { ServiciosDelEnlace } from '../../server/services/tunel/serviciosDelEnlace.ts';
import { central, enlazarEnCadaPrueba, local, reloj, tunel } from '../elenco/escenaEnlazada.ts';

enlazarEnCadaPrueba();

const PAGO = '/api/pagos/notify';

// Each row gives a path, a body, header overrides, and the status and code expected. The rows also
// fix the order of the checks: the unknown path /api/nada, sent as local-2, gets 401 and not 404,
// so identity is settled before the route. The token must match whole, as one extra character is
// refused, and a slave_id of null counts as a mismatch, not as an absent field.
test.each([
  [PAGO, {}, { Authorization: '' }, 401, 'UNAUTHENTICATED'],
  [PAGO, {}, { Authorization: 'Bearer token-del-local-1x' }, 401, 'UNAUTHENTICATED'],
  [PAGO, {}, { Authorization: 'Basic token-del-local-1' }, 401, 'UNAUTHENTICATED'],
  ['/api/nada', {}, { 'X-Slave-Id': 'local-2' }, 401, 'UNAUTHENTICATED'],
  ['/api/pedidos', {}, {}, 404, 'NOT_FOUND'],
  ['/api/health', {}, {}, 404, 'NOT_FOUND'],
  ['/api/cobros/efectivo/notify', {}, {}, 404, 'NOT_FOUND'],
  [PAGO, {}, { 'Content-Type': 'text/plain' }, 415, 'UNSUPPORTED_MEDIA_TYPE'],
  [PAGO, { slave_id: 'local-2' }, {}, 400, 'SLAVE_ID_MISMATCH'],
  [PAGO, { slave_id: null }, {}, 400, 'SLAVE_ID_MISMATCH'],
])('%s with %j and %j is refused with %i', async (ruta, cuerpo, cabeceras, status, code) => {
  const registrarPagos = vi.fn();
  local.servidor.app.set('pagos', { registrarPagos });
  // Without this service the cash path answers 404, as the table expects; the same path gives 409
  // in a later test that registers one.
  local.servidor.app.set('cobrosEfectivo', undefined);
  expect(await central.avisar(ruta, cuerpo, cabeceras)).toMatchObject({
    status,
    cuerpo: { error: { code } },
  });
  expect(registrarPagos).not.toHaveBeenCalled();
});

test('a body has to be JSON of at most 100 KB, and a PC without credentials hears nobody', async () => {
  const enviar = (body: string) =>
    fetch(`http://127.0.0.1:${tunel.listener.estado().puerto}/api/config/notify`, {
      method: 'POST',
      headers: {
        'X-Slave-Id': 'local-1',
        Authorization: 'Bearer token-del-local-1',
        'Content-Type': 'application/json',
      },
      body,
    }).then(
      ({ status }) => status,
      () => 'cortada',
    );
  expect(await enviar('{')).toBe(400);
  // Trailing spaces are legal after JSON, so the text stays valid and only its size counts: 100 ×
  // 1024 = 102,400 bytes pass, one more does not.
  expect(await enviar('{}'.padEnd(102_400))).toBe(202);
  // The connection may break while the body is still being sent, so the sender sees either the 413
  // or a cut, which `enviar` turns into a value.
  expect(await enviar('{}'.padEnd(102_401))).toBeOneOf([413, 'cortada']);
  expect((await central.avisar('/api/health?a=1', null, {}, 'GET')).cuerpo).toEqual({ ok: true });
  setConfig(local.db, 'slave_token', '');
  expect((await central.avisar('/api/health', null, { Authorization: 'Bearer ' }, 'GET')).status).toBe(401);
});

test('payments are answered with their outcome, and the office is only told to look', async () => {
  const recibidos: unknown[] = [];
  // `push` returns the new length, so the payment is acknowledged with [1] and not with its
  // pago_id 77, and it is still answered 200.
  const servicios: { [N in keyof ServiciosDelEnlace]?: Partial<ServiciosDelEnlace[N]> } = {
    pagos: { registrarPagos: async (lista) => ({ acks: [recibidos.push(...lista)] }) },
    cobrosEfectivo: { alNotificar: async () => ({ ok: false, status: 409, code: 'IMPORTE_DISTINTO' }) },
    cobrosDatafono: { alNotificar: () => Promise.reject(new Error('disco lleno')) },
    facturasOficina: { consultarPendientes: (...nada) => recibidos.push(nada) },
    gestion: { manejarGestion: (req, res) => res.end(`gestión ${req.url}`) },
  };
  for (const [nombre, servicio] of Object.entries(servicios)) local.servidor.app.set(nombre, servicio);

  const pago = { slave_id: 'local-1', pago_id: 77 };
  expect(await central.avisar(PAGO, pago)).toMatchObject({ status: 200, cuerpo: { ok: true } });
  expect((await central.avisar('/api/oficina/notify', { factura: 1 })).status).toBe(202);
  // The 202 does not say that the work is finished, so wait for it before reading `recibidos`.
  await local.todoHecho();
  // The empty array is the argument list of consultarPendientes: nothing of { factura: 1 } is
  // handed on.
  expect(recibidos).toEqual([pago, []]);
  expect(await central.avisar('/api/cobros/efectivo/notify')).toMatchObject({
    status: 409,
    cuerpo: { error: { code: 'IMPORTE_DISTINTO', message: 'Cobro no válido.' } },
  });
  expect((await central.avisar('/api/cobros/datafono/notify')).status).toBe(500);

  // This key is not the PC's token, yet a path under /api/gestion/ reaches manejarGestion with it,
  // query included. The prefix ends at the slash, so /api/gestion-ajustes gets the ordinary check
  // and a 401.
  const ajena = { Authorization: 'Bearer clave-de-gestion' };
  expect((await central.avisar('/api/gestion/carta?a=1', {}, ajena)).cuerpo).toBe(
    'gestión /api/gestion/carta?a=1',
  );
  expect((await central.avisar('/api/gestion-ajustes', {}, ajena)).status).toBe(401);
});

test('a PC that is taking over refuses no payment for good', async () => {
  setConfig(local.db, RELEVO_EN_CURSO, '{}');
  const cobro = { pago_id: 1, cobro_id: 1, pedido_id: '1', importe: 17 };
  for (const ruta of [PAGO, '/api/cobros/efectivo/notify', '/api/cobros/datafono/notify']) {
    expect((await central.avisar(ruta, cobro)).status).toBe(500);
  }
});

test('a busy port is tried again, only this PC can connect, and a new port is followed', async () => {
  // Port 0 lets the system pick a free port, which this server then keeps occupied.
  const intruso = createServer().listen(0, '127.0.0.1');
  await once(intruso, 'listening');
  const { port } = intruso.address() as AddressInfo;
  let puerto = port;
  const listener = crearListenerNotify({
    obtenerPuerto: () => puerto,
    atender: (req, res) => res.end(req.socket.localAddress),
    reloj,
    log: tunel.log,
  });
  onTestFinished(listener.detener);
  await listener.arrancar();
  expect(listener.estado()).toEqual({
    escuchando: false,
    puerto: null,
    error: `El puerto ${port} ya está en uso.`,
  });

  // The retry after 15 s asks obtenerPuerto again, so it picks up the changed value. The wait that
  // follows is real time, because opening a socket does not depend on the test clock.
  puerto = 0;
  await reloj.avanzar(15_000);
  await vi.waitFor(() => expect(listener.estado().escuchando).toBe(true));
  const libre = listener.estado().puerto;
  expect(await (await fetch(`http://127.0.0.1:${libre}`)).text()).toBe('127.0.0.1');
  await expect(fetch(`http://127.0.0.2:${libre}`)).rejects.toThrow();

  intruso.close();
  puerto = port;
  await listener.sincronizar();
  expect(listener.estado()).toEqual({ escuchando: true, puerto: port, error: null });
});
