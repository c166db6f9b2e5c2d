/*
 * These tests follow orders from a simulated web shop into the local database and back through
 * acceptance, rejection and refund. A pass polls the shop, stores what is new together with a link
 * row in pedidos_web, and acknowledges it; answers from the staff go out through the API. The link
 * row outlives the local order, which keeps an order from entering twice and a refund from being
 * forgotten. Detours on the shop fail, stall or make a competing change during a request. The
 * controlled clock decides when a pass runs, so the order of the steps matters in each test.
 */
import { expect, test, vi } from 'vitest';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { crearPedidoWeb } from '../../server/services/cartaWeb/pedidosWeb.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import {
  ana,
  carta,
  contarColas,
  imprenta,
  local,
  quedanColas,
  reabrir,
  servirMesa,
} from '../elenco/escena.ts';
import { abrirConTienda, ajustar, PASADA_MS, pasada, reloj, resumen, tienda } from '../elenco/escenaWeb.ts';
import { hacer } from '../elenco/facturacion.ts';
import { conEstado, pedidoWeb, TOKEN_WEB } from '../terceros/tiendaWeb.ts';

abrirConTienda();

/**
 * The rows come in order of arrival, so the last one belongs to the newest order and an index
 * picks out an earlier one.
 */
const filas = () =>
  local.db.sql.all<{ pedido_id: number; ack_pendiente: number }>`SELECT * FROM pedidos_web ORDER BY id`;
const leer = (id: number): Promise<PedidoCompleto> => ana.lograr('GET', `/api/pedidos/${id}`);
const responder = (id: number, modo: string, cuerpo?: object) =>
  ana.post(`/api/cartaweb/pedidos/${id}/${modo}`, cuerpo);
/**
 * It keeps expected errors out of the test output, and returns the spy so that a test can look
 * through what was logged.
 */
const callar = () => vi.spyOn(console, 'error').mockImplementation(() => {});

/** Two colas come in from the web; it gives the local order's id. */
async function entra(externo = 7): Promise<number> {
  tienda.pedidos.push(pedidoWeb(externo, carta.cola.id));
  await pasada();
  return filas().at(-1)?.pedido_id as number;
}

test('a paid order is stored before it is acknowledged, and enters once however often it is offered', async () => {
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  contarColas(10);
  const pantalla = await local.pantalla();
  const guardadosAlConfirmar: number[] = [];
  // The detour counts the stored orders at the moment the acknowledgement arrives. A zero would
  // mean that the shop was told before the order was stored, and a crash in between would lose a
  // paid order.
  tienda.desvios.set('POST /pedidos/7/ack', (respuesta) => {
    guardadosAlConfirmar.push(filas().length);
    conEstado(503)(respuesta);
  });
  const id = await entra();
  await pasada();

  // Two passes bring four attempts, all of them refused, and the order was in the database once at
  // each.
  expect(guardadosAlConfirmar).toEqual([1, 1, 1, 1]);
  expect(filas()).toMatchObject([{ ack_pendiente: 1 }]);
  expect(await pantalla.espera('pedido:nuevo')).toMatchObject({ id, web: { codigo: 'W7' } });
  expect(await pantalla.espera('cartaweb:estado')).toMatchObject({
    estado: 'conectada',
    local: { abierto: true },
  });
  expect(await leer(id)).toMatchObject({ total: 700, estado_pago: 'pagado', factura: { propia: true } });
  // The order was offered again at the second pass, yet there is one printed ticket, and the stock
  // went down by two colas, not four.
  expect(imprenta.salidas('Tickets').map(({ texto }) => texto)).toEqual([expect.stringMatching(/muy fría/i)]);
  expect(quedanColas()).toBe(8);

  await ana.borrarPedido(id);
  tienda.desvios.clear();
  await pasada();
  expect(tienda.pedidos).toEqual([]);
  // The local order is deleted while its acknowledgement is still owed. The row stays without an
  // order, so the acknowledgement can be sent and the order does not come in again.
  expect(filas()).toMatchObject([{ pedido_id: null, ack_pendiente: 0 }]);
  expect((await resumen()).estado?.pedidosImportados).toBe(1);
});

/**
 * The payment time is set back while the order arrives now, as happens after a spell without
 * connection.
 */
const pagadoHace = (minutos: number, externo: number) => ({
  ...pedidoWeb(externo, carta.cola.id),
  pagado_en: new Date(Date.now() - minutos * 60_000).toISOString(),
});

test('an order paid before a close-out and heard of after it is counted by the next one', async () => {
  await ana.cerrarCaja();
  tienda.pedidos.push(pagadoHace(5, 7));
  await pasada();
  // The payment falls in the period already closed. Counted by its payment time alone, the 700
  // would be in neither close-out.
  expect(await ana.cerrarCaja()).toMatchObject({ ventas_tarjeta: 700 });
});

test('an order that a power cut left without invoice gets it at the start, though it was paid earlier', async () => {
  // This leaves an invoice issued later than the web order's payment, which must not stop the
  // older one from being invoiced.
  await ana.cobrar((await servirMesa()).id);
  // The order is stored directly, without the rest of the import, which is the state a cut leaves
  // behind. Reopening then has to find it and finish the work.
  const { fila } = crearPedidoWeb(local.db, pagadoHace(5, 7), 'tienda');
  await reabrir();
  expect(await leer(fila.pedido_id as number)).toMatchObject({ factura: { propia: true } });
});

test('an owed acknowledgement is settled when the service no longer knows the order', async () => {
  tienda.desvios.set('POST /pedidos/7/ack', conEstado(500));
  await entra();
  // The shop no longer offers the order, so the acknowledgement has to be repeated from the stored
  // row.
  tienda.pedidos = [];
  // A 404 ends the debt, because repeating the request could not succeed; the 500 before it kept
  // the debt alive.
  tienda.desvios.set('POST /pedidos/7/ack', conEstado(404));
  await pasada();
  expect(filas()).toMatchObject([{ ack_pendiente: 0 }]);
});

async function cambiarDeToken(token: string): Promise<void> {
  tienda.token = token;
  await ajustar('token', token);
}

test('a new token of the same shop brings no order twice, and its orders can still be answered', async () => {
  const confirmado = await entra(6);
  // One order is fully acknowledged and the other still owed when the token changes, so both kinds
  // are carried over to the new one.
  tienda.desvios.set('POST /pedidos/7/ack', conEstado(503));
  const debido = await entra(7);
  tienda.desvios.clear();
  await cambiarDeToken('renovado');
  await pasada();
  expect([tienda.pedidos, filas()]).toMatchObject([[], [{ ack_pendiente: 0 }, { ack_pendiente: 0 }]]);
  for (const id of [confirmado, debido]) expect((await responder(id, 'aceptar')).status).toBe(200);
});

test("another shop's order is stored though its id was used, and the two are never mixed up", async () => {
  // Three orders of the first shop are left in different states: one rejected, one unanswered and,
  // below, one with its acknowledgement owed.
  const [rechazado, sinResponder] = [await entra(7), await entra(8)];
  await responder(rechazado, 'rechazar');
  tienda.desvios.set('POST /pedidos/9/ack', conEstado(503));
  await entra(9);
  tienda.desvios.clear();
  tienda.recibidas();

  await cambiarDeToken('de-otra-tienda');
  tienda.pedidos = [7, 8].map((id) => ({ ...pedidoWeb(id, carta.cola.id), codigo: `OTRA${id}` }));
  await pasada();
  // The three orders of the first shop take the first rows, so index 3 is the newcomer that reuses
  // id 7.
  const nuevo = filas()[3]?.pedido_id as number;
  expect(await leer(nuevo)).toMatchObject({ total: 700, web: { codigo: 'OTRA7', estado_web: 'recibido' } });
  expect((await responder(sinResponder, 'rechazar')).cuerpo.error).toContain('otra tienda');
  await responder(nuevo, 'rechazar');
  // The second shop gets requests about its own orders alone. The acknowledgement owed for order 9
  // and the rejection of the old order 8 are not sent to it.
  expect(tienda.ordenes('POST')).toEqual(
    ['7/ack', '8/ack', '7/rechazar'].map((fin) => `POST /pedidos/${fin}`),
  );

  const [, segunda] = (await resumen()).devolucionesPendientes;
  // Two refunds now share the shop's id 7, so the row id says which one is done and the refund of
  // W7 stays on the list.
  await ana.lograr('POST', '/api/cartaweb/devoluciones/7/hecha', { id: segunda?.id });
  expect((await resumen()).devolucionesPendientes).toMatchObject([{ codigo: 'W7' }]);
});

test('malformed orders are neither stored nor acknowledged, and keep no good one out', async () => {
  callar();
  const bueno = pedidoWeb(7, carta.cola.id);
  // One price of 9e15 is still an exact integer in JavaScript, but twice that is 1.8e16, beyond
  // the largest safe integer. The check has to cover the computed total too.
  const desmedido = { ...bueno, id: 9, lineas: [{ cantidad: 2, precio_cents: 9e15 }] };
  tienda.pedidos = [
    null,
    desmedido,
    ...[0, -3, 1.5, true].map((id) => ({ ...bueno, id })),
    { id: 8, codigo: 'ROTO' },
  ];
  // The good order is added behind the bad ones, so an error that stopped the loop would keep it
  // out.
  await entra();
  expect(tienda.ordenes('POST')).toEqual(['POST /pedidos/7/ack']);
  expect(filas()).toHaveLength(1);
  // One bad order does not make the link fail: it stays connected, and the message names the order
  // that could not be read.
  expect((await resumen()).estado).toMatchObject({
    estado: 'conectada',
    pedidosImportados: 1,
    mensaje: 'No se pudo importar el pedido ROTO: pedido de zoved-uvi no válido',
  });
});

/**
 * It returns a function, so the detour is set when the case runs and not while the table is being
 * built.
 */
const sondeoCon = (status: number, cuerpo?: unknown) => () =>
  tienda.desvios.set('GET /pedidos', conEstado(status, cuerpo));

test.each([
  ['off', () => ajustar('activa', 'no'), 'apagada', null],
  ['without token', () => ajustar('token', ''), 'sin_configurar', 'Falta la URL o el token de zoved-uvi'],
  [
    'on plain http',
    () => ajustar('url', 'http://127.0.0.2'),
    'sin_configurar',
    'La URL debe empezar por https://',
  ],
  [
    'with a wrong token',
    () => ajustar('token', 'otro'),
    'token_invalido',
    expect.stringContaining('no acepta'),
  ],
  ['down', () => tienda.cerrar(), 'sin_conexion', 'Sin conexión con zoved-uvi'],
  ['told to wait', sondeoCon(429), 'error', 'zoved-uvi pide esperar (demasiadas peticiones)'],
  ['behind a failing proxy', sondeoCon(503, '<html>'), 'error', 'zoved-uvi respondió 503'],
  ['refused with a reason', sondeoCon(403, { error: { mensaje: 'De baja' } }), 'error', 'De baja'],
  ['answered with nonsense', sondeoCon(200, { pedidos: 5, estado: 'x' }), 'conectada', null],
])('a link that is %s shows it, and nothing comes in', async (_caso, preparar, estado, mensaje) => {
  await preparar();
  // An order is waiting at the shop in each case, which gives the empty table below its meaning.
  await entra();
  expect((await resumen()).estado).toMatchObject({ estado, mensaje, local: null });
  expect(filas()).toEqual([]);
});

test.each([
  ['never begins', false, 8000],
  ['stalls halfway', true, 20_000],
])('an answer that %s is given up, and the next poll brings the order', async (_caso, empieza, tope) => {
  // The promise resolves when the timer with the expected limit is set. It is 8 seconds for an
  // answer that never begins, and 20 for one that stops in the middle of its body.
  const conTope = Promise.withResolvers<void>();
  const { programar } = reloj;
  vi.spyOn(reloj, 'programar').mockImplementation((ms, trabajo) => {
    if (ms === tope) conTope.resolve();
    return programar(ms, trabajo);
  });
  tienda.desvios.set('GET /pedidos', (respuesta) =>
    empieza ? respuesta.writeHead(200).write('{"pedidos":[') : new Promise(() => {}),
  );
  // The clock may jump past the limit only after the request has arrived and its timer exists. An
  // earlier jump would find no timer to fire, and the request would hang.
  await Promise.all([tienda.llega('GET /pedidos'), conTope.promise, reloj.saltar(PASADA_MS)]);
  await reloj.saltar(tope);
  await local.todoHecho();
  expect((await resumen()).estado?.mensaje).toBe('zoved-uvi no responde (tiempo agotado)');
  tienda.desvios.clear();
  // The order offered after the failure comes in, so the abandoned request does not block later
  // polls.
  expect(await leer(await entra())).toMatchObject({ origen: 'web' });
});

test('the promised time follows the load, and is sent only when it changes or did not arrive', async () => {
  const ids: number[] = [];
  // It tops the pending orders up to the given number, runs a pass and returns the times sent in
  // it. The number can only grow from call to call.
  async function con(pendientes: number) {
    while (ids.length < pendientes)
      ids.push((await ana.crearPedido({ tipo: 'recogida', items: [{ producto_id: carta.agua.id }] })).id);
    await pasada();
    return tienda.cuerpos('PATCH').map(({ tiempo_por_carga_min }) => tiempo_por_carga_min);
  }
  // Up to five orders there is no load time, which is sent once as null. The sixth raises it to
  // 60, and nine still give 60, so nothing is sent again.
  expect([await con(0), await con(5), await con(6), await con(9)]).toEqual([[null], [], [60], []]);
  tienda.desvios.set('PATCH /ajustes', conEstado(500));
  expect(await con(10)).toEqual([90]);
  tienda.desvios.clear();
  // The 90 was refused before, so it is repeated at the next pass; once accepted it is not sent
  // any more.
  expect([await con(10), await con(10)]).toEqual([[90], []]);
  await ajustar('activa', 'no');
  await pasada();
  // Switching the link off and on forgets what was last sent, and the same 90 goes out again.
  await ajustar('activa', 'si');
  expect(await con(10)).toEqual([90]);
});

test('accepting tells the minutes and starts the order, which can then no longer be rejected', async () => {
  const [uno, otro] = [await entra(7), await entra(8)];
  tienda.recibidas();
  // These values are refused locally: the requests counted at the end of the test include none of
  // them.
  for (const minutos of [4, 241, 'ya'])
    expect((await responder(uno, 'aceptar', { minutos })).status).toBe(400);
  const { primera, repetida } = await local.pedirDosVeces(
    ana,
    'POST',
    `/api/cartaweb/pedidos/${uno}/aceptar`,
    {
      minutos: '35',
    },
  );
  expect(primera).toMatchObject({ estado: 'en_preparacion', web: { estado_web: 'aceptado', minutos: 35 } });
  expect(repetida).toEqual(primera);
  // Without minutes the shop gets an empty body, and the order ends up with 40.
  expect((await responder(otro, 'aceptar')).cuerpo.web.minutos).toBe(40);
  expect((await responder(uno, 'rechazar')).status).toBe(409);
  expect((await responder((await servirMesa()).id, 'aceptar')).status).toBe(404);
  // The repeated acceptance got its answer without a second request to the shop, and the refused
  // rejection never reached it.
  expect(tienda.cuerpos('POST')).toEqual([{ minutos: 35 }, {}]);
});

test('rejecting gives back the stock and lists the refund, and neither happens twice', async () => {
  contarColas(10);
  const id = await entra();
  // The invoice is made after the import, so the test waits for it before the rejection has to
  // annul it.
  await local.todoHecho();
  const { cuerpo } = await responder(id, 'rechazar', { motivo: ` ${'x'.repeat(250)}` });
  // The leading space is trimmed before the cut at 200. In the opposite order one character less
  // would be left.
  const motivo = 'x'.repeat(200);
  // The annulled invoice notes no refund of its own, as the money is followed in the list of
  // pending refunds.
  expect(await ana.lograr('GET', `/api/facturas/pedido/${id}`)).toMatchObject({
    vigente: null,
    facturas: [{ estado: 'anulada', total: 0, devolucion: null }],
  });
  expect(cuerpo).toMatchObject({ estado: 'cancelado', web: { devolucion_pendiente: true } });
  expect(tienda.cuerpos('POST /pedidos/7/rechazar')).toEqual([{ motivo }]);
  expect((await resumen()).devolucionesPendientes).toMatchObject([
    { externo_id: 7, total: 700, motivo_rechazo: motivo },
  ]);
  expect((await responder(id, 'aceptar')).status).toBe(409);

  await ana.lograr('POST', '/api/cartaweb/devoluciones/7/hecha');
  // The order is put back by hand and rejected again. It is cancelled once more, but the refund
  // already marked as done does not return, so marking it a second time finds nothing.
  await ana.ponerEstado(id, 'pendiente');
  expect((await responder(id, 'rechazar')).cuerpo.estado).toBe('cancelado');
  expect((await ana.post('/api/cartaweb/devoluciones/7/hecha')).status).toBe(404);
  const [colas] = cuerpo.items;
  await ana.lograr('PATCH', `/api/pedidos/${id}/items/${colas.id}`, { cantidad: 1 });
  await ana.lograr('DELETE', `/api/pedidos/${id}/items/${colas.id}`);
  // The rejection brought the stock back to 10. Lowering and deleting the line of the rejected
  // order must not add its colas a second time.
  expect(quedanColas()).toBe(10);
  expect(local.db.sql.all`SELECT * FROM salidas_caja`).toEqual([]);
});

// The three numbers are the stock after rejecting, after deleting and after restoring. A waiting
// order returns its two colas on rejection, and the bin changes nothing. One cancelled by hand
// keeps them out at 8; deleting it gives 10, and restoring takes them again.
test.each([
  ['was waiting', 'pendiente', [10, 10, 10]],
  ['had been cancelled by hand', 'cancelado', [8, 10, 8]],
])(
  'a rejected order that %s gives its stock back once, through the bin too',
  async (_caso, estado, colas) => {
    contarColas(10);
    const id = await entra();
    await ana.lograr('PATCH', `/api/pedidos/${id}/estado`, { estado });
    await responder(id, 'rechazar');
    const alRechazar = quedanColas();
    await ana.borrarPedido(id);
    const alBorrar = quedanColas();
    await ana.lograr('POST', '/api/pedidos/borrados/recuperar-todos');
    expect((await leer(id)).web?.estado_web).toBe('rechazado');
    expect([alRechazar, alBorrar, quedanColas()]).toEqual(colas);
  },
);

const cancelar = (id: number): Promise<unknown> => ana.ponerEstado(id, 'cancelado');
const borrar = (id: number) => ana.borrarPedido(id);
const borrarVarios = (id: number) =>
  ana.lograr('POST', '/api/pedidos/borrar-todos', { confirmacion: 'BORRAR', ids: [id] });
const recuperar = () => ana.lograr('POST', '/api/pedidos/borrados/recuperar-todos');
const reactivar = (id: number) => ana.ponerEstado(id, 'en_preparacion');

// The last two entries of a case are the way to take the order away and the way to bring it back.
test.each<[string, PedidoCompleto['estado'], typeof cancelar, typeof cancelar]>([
  ['cancelled, and taken up again', 'en_preparacion', cancelar, reactivar],
  ['deleted, and brought back', 'en_preparacion', borrar, recuperar],
  ['deleted with its column, and brought back', 'en_preparacion', borrarVarios, recuperar],
  ['cancelled once it was delivered', 'entregado', cancelar, reactivar],
])(
  'the money of an accepted order is owed while it is %s, and goes back once',
  async (_caso, estado, quitar, reponer) => {
    const pendientes = async () => (await resumen()).devolucionesPendientes.map(({ total }) => total);
    const id = await entra();
    await responder(id, 'aceptar');
    // One of its two colas did not come, and was paid back by then.
    await ana.lograr('PATCH', `/api/pedidos/${id}/items/${(await leer(id)).items[0]?.id}`, { cantidad: 1 });
    await ana.ponerEstado(id, estado);
    await quitar(id);
    // The restart shows that the debt is stored and not merely held in memory.
    await reabrir();
    const alQuitar = await pendientes();
    await reponer(id);
    // The order was paid with 700, and removing one cola already gave back 250, so 450 is owed
    // while it is away. Nothing is owed once it is back.
    expect([alQuitar, await pendientes()]).toEqual([[450], []]);

    // This time the refund is marked as done before the order returns. Taking it away once more
    // must not ask for the same money again.
    await quitar(id);
    await ana.lograr('POST', '/api/cartaweb/devoluciones/7/hecha');
    await reponer(id);
    await quitar(id);
    expect(await pendientes()).toEqual([]);
    expect(local.db.sql.all`SELECT * FROM salidas_caja`).toEqual([]);
  },
);

test('a deleted order is owed although nobody answered it, unless it was delivered or paid back', async () => {
  const [entregado, sinResponder, devuelto] = [await entra(7), await entra(8), await entra(9)];
  await local.todoHecho();
  await ana.ponerEstado(entregado, 'entregado');
  const { vigente } = await ana.lograr('GET', `/api/facturas/pedido/${devuelto}`);
  await hacer('anular', vigente, { motivo: 'Error', devolucion: 'registrada' });
  for (const id of [entregado, sinResponder, devuelto]) await borrar(id);
  // The unanswered order was paid and never served, so its money is owed although its local order
  // is gone. Delivery and an earlier refund cancel the debt of the other two.
  expect((await resumen()).devolucionesPendientes).toMatchObject([{ externo_id: 8, pedido_id: null }]);
});

test.each<[string, typeof cancelar]>([
  ['cancelled', cancelar],
  ['deleted', borrar],
])('what the invoice of a %s order gives back afterwards is owed no more', async (_caso, quitar) => {
  const id = await entra();
  await local.todoHecho();
  // The invoice is read before the order is taken away, since the refund comes afterwards and
  // needs it.
  const { vigente } = await ana.lograr('GET', `/api/facturas/pedido/${id}`);
  await quitar(id);
  await hacer('anular', vigente, { motivo: 'Error', devolucion: 'registrada' });
  expect((await resumen()).devolucionesPendientes).toEqual([]);
  // Restoring and deleting again must not revive a debt that the invoice has already settled.
  await recuperar();
  await borrar(id);
  expect((await resumen()).devolucionesPendientes).toEqual([]);
});

test('an order that nobody has answered is not finished along with the others that are paid', async () => {
  const [sinResponder, aceptado] = [await entra(7), await entra(8)];
  await responder(aceptado, 'aceptar');
  const ids = [sinResponder, aceptado];
  // Both orders are paid, but finishing the unanswered one would hide it from the staff while the
  // customer waits for a reply.
  expect(await ana.lograr('POST', '/api/pedidos/finalizar-pagados', { ids })).toEqual({ finalizados: 1 });
  expect((await leer(sinResponder)).estado).not.toBe('entregado');
});

test('a rejected order is owed what was not paid back by then', async () => {
  const id = await entra();
  await ana.lograr('PATCH', `/api/pedidos/${id}/items/${(await leer(id)).items[0]?.id}`, { cantidad: 1 });
  await responder(id, 'rechazar');
  expect((await resumen()).devolucionesPendientes).toMatchObject([{ total: 450 }]);
});

test('what another screen does while the service answers is not overwritten', async () => {
  const [uno, otro] = [await entra(7), await entra(8)];
  await local.todoHecho();
  // The competing request is made inside the shop's handler, so it lands after the acceptance has
  // gone out and before its answer is back. The state has to be checked again at that point.
  tienda.desvios.set('POST /pedidos/7/aceptar', () => responder(uno, 'rechazar'));
  expect((await responder(uno, 'aceptar')).cuerpo.error).toBe('Este pedido ya se rechazó');
  // Here the order disappears while its rejection is under way. The request ends in 404, yet the
  // invoice is annulled and the refund listed, as the checks below show.
  tienda.desvios.set('POST /pedidos/8/rechazar', () => ana.borrarPedido(otro));
  expect((await responder(otro, 'rechazar')).status).toBe(404);
  expect(local.db.sql.all`SELECT estado FROM fact_facturas`).toEqual([
    { estado: 'anulada' },
    { estado: 'anulada' },
  ]);
  expect((await resumen()).devolucionesPendientes).toMatchObject([{ externo_id: 7 }, { externo_id: 8 }]);
});

const rechazoCon = (status: number, cuerpo?: unknown) => () =>
  tienda.desvios.set('POST /pedidos/7/rechazar', conEstado(status, cuerpo));

// A case gives the status and the error code expected from the API. A failing connection becomes
// 502, while an objection by the shop keeps its 409 and its own code. A redirect counts as a
// failure.
test.each([
  ['the link is off', () => ajustar('activa', 'no'), 409, undefined],
  ['the address is no good', () => ajustar('url', 'tienda'), 502, 'url_no_valida'],
  ['the service is down', () => tienda.cerrar(), 502, 'sin_conexion'],
  ['the token is refused', () => Object.assign(tienda, { token: 'nuevo' }), 502, 'no_autorizado'],
  ['the service objects', rechazoCon(409, { error: { codigo: 'cerrado' } }), 409, 'cerrado'],
  ['the service redirects', rechazoCon(302), 502, undefined],
])(
  'when %s an answer changes nothing, and the token shows nowhere',
  async (_caso, preparar, status, codigo) => {
    const id = await entra();
    const errores = callar();
    await preparar();
    // The shop is asked before anything is written locally, so on failure the order stays pending
    // and can be answered again.
    const respuesta = await responder(id, 'rechazar');
    expect([respuesta.status, respuesta.cuerpo.codigo]).toEqual([status, codigo]);
    expect(await leer(id)).toMatchObject({ estado: 'pendiente', web: { estado_web: 'recibido' } });
    // The token is looked for in the answer, in the summary and in the logged errors, because a
    // failed request could carry its headers into any of them.
    expect(JSON.stringify([respuesta, await resumen(), errores.mock.calls.join()])).not.toContain(TOKEN_WEB);
  },
);

test('the token cannot be read back from the settings', async () => {
  expect((await ana.get('/api/config/cartaweb_token/valor')).status).toBe(403);
});

test('the connection can be tried with the link off, and that is no heartbeat', async () => {
  await ajustar('activa', 'no');
  expect(await ana.lograr('POST', '/api/cartaweb/probar')).toEqual({ ok: true, local: 'Casa Pepa' });
  await ajustar('token', 'otro');
  // A refused token is a result of the trial and not an error of the API, so the request itself
  // succeeds.
  expect(await ana.lograr('POST', '/api/cartaweb/probar')).toEqual({
    ok: false,
    error: 'zoved-uvi no acepta el token',
  });
  await pasada();
  // The two trials are the only requests. The pass with the link off polls nothing, and the
  // earlier trial did not switch it on.
  expect(tienda.ordenes()).toEqual(['GET /ajustes', 'GET /ajustes']);
});
