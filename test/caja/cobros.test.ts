/*
 * These tests charge table orders through the HTTP API of a local server and compare the account,
 * the invoices and the drawer openings that result. A table is served, paid whole or in parts by
 * amount or by lines, and then read back both through the API and straight from the database. The
 * account turns to paid when nothing is pending, and that is the moment its invoice appears. Later
 * tests undo payments, close the till, send requests at the same time and cut a terminal's
 * connection. The amounts are whole cents, and the served table comes to 2200.
 */
import { expect, test } from 'vitest';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import type { TrabajoImpresion } from '../../comun/tipos/puente.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { facturasDePedido } from '../../server/services/facturacion/facturacionService.ts';
import { abrirEnCadaPrueba, ana, carta, local, servirMesa } from '../elenco/escena.ts';
import { numero } from '../elenco/facturacion.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

abrirEnCadaPrueba();

/**
 * The ids are taken by position, so this holds while the served table has its cola line first and
 * its hamburger line second.
 */
const lineas = ({ items: [cola, hamburguesa] }: PedidoCompleto) => ({
  cola: cola?.id as number,
  hamburguesa: hamburguesa?.id as number,
});

/** What the account shows. */
const cuenta = ({ estado_pago, metodo_pago, cobrado, pendiente, cobros }: PedidoCompleto) => [
  estado_pago,
  metodo_pago,
  cobrado,
  pendiente,
  cobros.map(({ importe }) => importe),
];

test('an order charged whole is paid in cash, has its invoice at once and is charged only once', async () => {
  // The screen has to be connected before the charge, or it could miss the invoice event awaited
  // further down.
  const pantalla = await local.pantalla();
  const { id } = await servirMesa();
  // A whole charge leaves the list of parts empty: 2200 is collected, yet no part is recorded.
  // Parts appear in the list when the account is split.
  expect(cuenta(await ana.cobrar(id))).toEqual(['pagado', 'efectivo', 2200, 0, []]);
  const pagado = await ana.pedido(id);
  expect(pagado.factura).toMatchObject({ referencia_externa: numero(1), tipo: 'simplificada', propia: true });
  expect(pagado).toMatchObject({ cobrado_equipo: 'principal', cobrado_caja: 'principal' });
  expect(await pantalla.espera('factura:actualizada')).toMatchObject({
    pedido_id: id,
    estado: 'enviado',
    referencia_externa: numero(1),
  });
  // The second charge succeeds without effect. The counts below would show a repeat as a second
  // invoice or a second drawer opening.
  await ana.cobrar(id);
  await local.todoHecho();
  expect(facturasDePedido(local.db, id)).toHaveLength(1);
  const aperturas = local.db.sql.all`SELECT importe, origen, pedido_id FROM cajon_aperturas`;
  expect(aperturas).toEqual([{ importe: 2200, origen: 'cobro', pedido_id: id }]);
  // Unlike a repeated whole charge, a new part on a settled account is an error, because it would
  // take 100 more than is owed.
  expect(await ana.post(`/api/pedidos/${id}/cobros`, { metodo: 'tarjeta', importe: 100 })).toMatchObject({
    status: 409,
    cuerpo: { error: 'Este pedido ya está cobrado' },
  });
});

test('cash is taken for the amount that the cashier saw, or not at all', async () => {
  // The amount that the cashier had on screen travels with the request, so the server can compare
  // it with what is pending now. The idempotency header goes along when a key is given.
  const cobrar = (id: number, pendiente: unknown, clave = '') =>
    ana.post(`/api/pedidos/${id}/marcar-pagado`, { pendiente }, clave ? { 'Idempotency-Key': clave } : {});
  const { id } = await servirMesa();
  await ana.anadir(id, { producto_id: carta.agua.id });
  // The water adds 150 after the cashier saw 2200, so 2350 is pending and the stale amount is
  // refused. The message carries the new figure.
  expect(await cobrar(id, 2200)).toMatchObject({
    status: 409,
    cuerpo: { error: expect.stringContaining('Ahora quedan por cobrar 23,50 €.') },
  });
  await ana.cobrarParte(id, 'tarjeta', { importe: 1000 });
  // The comparison is with what is still pending, not with the total: after 1000 by card, 2350 is
  // stale and 1350 is right.
  expect((await cobrar(id, 2350)).status).toBe(409);
  expect(cuenta(await ana.pedido(id))).toEqual(['pendiente', null, 1000, 1350, [1000]]);
  // A refused cash charge must not open the drawer either.
  expect(local.db.sql.all`SELECT 1 FROM cajon_aperturas`).toEqual([]);

  const primera = await cobrar(id, 1350, 'efectivo-1');
  expect(cuenta(primera.cuerpo)).toEqual(['pagado', 'efectivo', 2350, 0, [1000, 1350]]);
  // The same key brings back the stored answer, body included. The request after it has no key and
  // a stale amount, and it passes because the account is already settled. Neither adds a third
  // part.
  expect(await cobrar(id, 1350, 'efectivo-1')).toMatchObject({ status: 200, cuerpo: primera.cuerpo });
  // Whatever was on show, it is paid.
  expect((await cobrar(id, 2200)).status).toBe(200);
  expect((await ana.pedido(id)).cobros).toHaveLength(2);
});

test('three people pay by amount: the last part settles, and the account refuses what it cannot take', async () => {
  const { id } = await servirMesa();
  // A third of 2200 is not a whole number of cents, so the parts are 734, 733 and 733. The spaces
  // around the diner's name are trimmed before it is stored.
  const primero = await ana.cobrarParte(id, 'efectivo', { importe: 734, comensal: ' Comensal 1 ' });
  expect(primero).toMatchObject({ liquidada: false, pendiente: 1466, cobro: { comensal: 'Comensal 1' } });
  expect(cuenta(primero.pedido)).toEqual(['pendiente', null, 734, 1466, [734]]);
  const rechazos: [cuerpo: object, status: number, error: string][] = [
    [{ metodo: 'efectivo', importe: 1467 }, 409, 'Solo quedan por cobrar 14,66 €: no se puede cobrar más'],
    [{ metodo: 'bizum', importe: 100 }, 400, 'La forma de pago debe ser efectivo o tarjeta'],
    ...[0, -5, 'mucho', undefined, true].map((importe): [object, number, string] => [
      { metodo: 'tarjeta', importe },
      400,
      'El importe a cobrar debe ser mayor que cero',
    ]),
  ];
  // One cent above the 1466 pending is a conflict with the account (409), while a bad method or
  // amount is a bad request (400). The value true is in the list because JavaScript would turn it
  // into the number 1.
  for (const [cuerpo, status, error] of rechazos) {
    expect(await ana.post(`/api/pedidos/${id}/cobros`, cuerpo)).toMatchObject({ status, cuerpo: { error } });
  }
  // A part-paid account has no invoice yet; the last part brings it.
  expect((await ana.pedido(id)).factura).toBeUndefined();
  // A numeric string is accepted as an amount, unlike the word refused above.
  await ana.cobrarParte(id, 'tarjeta', { importe: '733' });
  const ultimo = await ana.cobrarParte(id, 'efectivo', { importe: 733 });
  expect(ultimo).toMatchObject({ liquidada: true, pendiente: 0 });
  expect(cuenta(ultimo.pedido)).toEqual(['pagado', 'efectivo', 2200, 0, [734, 733, 733]]);
  // The order shows cash as its method, but its single invoice covers the three parts and says
  // mixed, since one of them was by card.
  const [factura] = facturasDePedido(local.db, id);
  expect(factura).toMatchObject({ numero_texto: numero(1), forma_pago: 'mixto', total: 2200 });
  // A card part opens no drawer.
  await local.todoHecho();
  expect(local.db.sql.all`SELECT importe FROM cajon_aperturas`).toEqual([{ importe: 734 }, { importe: 733 }]);
});

test('by lines each unit is paid once, at the price that the order has', async () => {
  const pedido = await servirMesa();
  const { id } = pedido;
  const { cola, hamburguesa } = lineas(pedido);
  // The amount of 1 sent here is ignored when lines are given: the server works out 250 + 850 =
  // 1100 from the order's own prices.
  const parte = await ana.cobrarParte(id, 'efectivo', {
    importe: 1,
    lineas: [
      { item_id: cola, unidades: 1 },
      { item_id: hamburguesa, unidades: 1 },
    ],
  });
  expect(parte).toMatchObject({ cobro: { importe: 1100 }, pendiente: 1100 });
  expect(parte.pedido.unidades_pagadas).toEqual({ [cola]: 1, [hamburguesa]: 1 });
  expect(parte.pedido.cobros[0]?.lineas).toEqual([
    { item_id: cola, producto: carta.cola.nombre, unidades: 1, importe: 250 },
    { item_id: hamburguesa, producto: carta.hamburguesa.nombre, unidades: 1, importe: 850 },
  ]);
  // This line id exists but belongs to a second table, so it tests ownership and not just a
  // missing row.
  const otro = lineas(await servirMesa()).cola;
  const rechazos: [linea: object, status: number, error: string][] = [
    [{ item_id: cola, unidades: 2 }, 409, `De "${carta.cola.nombre}" solo quedan 1 por cobrar`],
    [{ item_id: otro, unidades: 1 }, 400, 'Una de las líneas elegidas no es de este pedido'],
    [{ item_id: cola, unidades: 0 }, 400, 'Las unidades a cobrar deben ser un número entero mayor que cero'],
  ];
  // One of the two colas is paid, so asking for two more units exceeds the one left. None of these
  // refusals alters the account, as the remaining 1100 shows below.
  for (const [linea, status, error] of rechazos) {
    const cuerpo = { metodo: 'efectivo', lineas: [linea] };
    expect(await ana.post(`/api/pedidos/${id}/cobros`, cuerpo)).toMatchObject({ status, cuerpo: { error } });
  }
  // The rest of a part-paid account is one more part, in cash.
  const pagado = await ana.cobrar(id);
  expect(cuenta(pagado)).toEqual(['pagado', 'efectivo', 2200, 0, [1100, 1100]]);
  expect(pagado.cobros[1]?.comensal).toBe('Resto de la cuenta');
});

test('a settled bill opened again keeps its invoice when it is paid alike, and corrects it when not', async () => {
  const { id } = await servirMesa();
  await ana.cobrarParte(id, 'tarjeta', { importe: 1500 });
  const { cobro } = await ana.cobrarParte(id, 'tarjeta', { importe: 700 });
  // It takes the newest invoice of the order, so the same call returns the original at first and
  // the correcting one at the end of the test.
  const factura = () => (facturasDePedido(local.db, id).at(-1) ?? null) as { id: number };
  const primera = factura();
  expect(primera).toMatchObject({ numero_texto: numero(1), forma_pago: 'tarjeta' });

  // Taking back the last part reopens the account with the first 1500 still collected, and a
  // second attempt finds no such payment.
  const abierta = await ana.deshacer(id, cobro?.id);
  expect(cuenta(abierta)).toEqual(['pendiente', null, 1500, 700, [1500]]);
  expect((await ana.delete(`/api/pedidos/${id}/cobros/${cobro?.id}`)).cuerpo.error).toBe(
    'El cobro no existe',
  );
  // The account is settled again for the same total and by the same method, so the existing
  // invoice is kept with no edit counted.
  await ana.cobrarParte(id, 'tarjeta', { importe: 700 });
  expect(factura()).toMatchObject({ id: primera.id, editada_veces: 0 });

  // Without a payment id both card parts are taken back. If the 1500 had stayed, the 2350 in cash
  // would exceed what is pending after the water.
  await ana.deshacer(id);
  await ana.anadir(id, { producto_id: carta.agua.id });
  // Total and method now differ from the invoice, which is edited in place: same id and number,
  // with one edit counted.
  await ana.cobrarParte(id, 'efectivo', { importe: 2350 });
  expect(factura()).toMatchObject({
    id: primera.id,
    editada_veces: 1,
    total: 2350,
    forma_pago: 'efectivo',
    numero_texto: numero(1),
  });
  // Without a mark nobody compares: what was changed by hand stays.
  local.db.sql.run`UPDATE fact_facturas SET forma_pago = 'otro' WHERE id = ${primera.id}`;
  await ana.cobrar(id);
  expect(factura()).toMatchObject({ forma_pago: 'otro', editada_veces: 1 });

  // Once a close-out has ended after its issue, another invoice takes its place.
  await ana.deshacer(id);
  // The invoice is dated a day back and the close-out ends an hour ago, so the issue falls inside
  // a closed period. Editing in place is then no longer possible.
  local.db.sql.run`UPDATE fact_facturas SET emitida_at = datetime('now', '-1 day') WHERE id = ${primera.id}`;
  local.db.sql.run`INSERT INTO cierres_caja (desde, hasta)
    VALUES (datetime('now', '-2 days'), datetime('now', '-1 hour'))`;
  await ana.cobrar(id);
  // The replacement has its own series, starting at 1, and points to the invoice that it corrects.
  // The order shows the new reference from then on.
  expect(factura()).toMatchObject({
    numero_texto: numero(1, 'R'),
    tipo: 'rectificativa',
    rectifica_id: primera.id,
    forma_pago: 'efectivo',
  });
  expect((await ana.pedido(id)).factura?.referencia_externa).toBe(numero(1, 'R'));
});

test('what a closed till or an outside invoice holds cannot be undone', async () => {
  const { id } = await servirMesa();
  await ana.cobrarParte(id, 'efectivo', { importe: 2200 });
  const intento = async () => (await ana.delete(`/api/pedidos/${id}/cobros`)).cuerpo.error;
  local.db.sql.run`INSERT INTO facturas (pedido_id, estado) VALUES (${id}, 'enviado')`;
  const facturada = 'La cuenta ya está facturada: no se puede reabrir ni deshacer sus cobros';
  expect(await intento()).toBe(facturada);
  // The close-out ends exactly when the payment was created, and that edge counts as closed. The
  // invoice row is still there, so the changed message shows that the till is checked before the
  // invoice.
  local.db.sql.run`INSERT INTO cierres_caja (desde, hasta, caja)
    SELECT datetime('now', '-1 hour'), created_at, 't9' FROM cobros_pedido`;
  expect(await intento()).toBe('Ese cobro pertenece a una caja ya cerrada y no se puede deshacer');
  // Another till that was closed with the date ahead holds none of it.
  local.db.exec("UPDATE cierres_caja SET hasta = datetime(hasta, '+1 day')");
  expect(await intento()).toBe(facturada);
  expect(cuenta(await ana.pedido(id))).toEqual(['pagado', 'efectivo', 2200, 0, [2200]]);
});

test('two devices charge the same order at the same moment: one of them takes the money', async () => {
  const luis = local.persona('Luis');
  const { id } = await servirMesa();
  const cobro = { metodo: 'tarjeta', importe: 2200 };
  const respuestas = await Promise.all(
    [ana, luis].map((quien) => quien.post(`/api/pedidos/${id}/cobros`, cobro)),
  );
  // The order in which the two answers come is not fixed, so the statuses are sorted before they
  // are compared.
  expect(respuestas.map(({ status }) => status).sort()).toEqual([201, 409]);

  // The same device that repeats its request gets the first answer.
  const otra = await servirMesa();
  const clave = { 'Idempotency-Key': 'cobro-1' };
  const ruta = `/api/pedidos/${otra.id}/cobros`;
  const parte = { metodo: 'efectivo', importe: 500 };
  const primera = await ana.post(ruta, parte, clave);
  expect((await ana.post(ruta, parte, clave)).cuerpo).toEqual(primera.cuerpo);
  // The repeated part counts once: 500 is collected, not 1000.
  expect((await ana.pedido(otra.id)).cobrado).toBe(500);
  // The first order has one invoice in spite of the two attempts, and the second has none because
  // it is only part-paid.
  expect(local.db.sql.all`SELECT numero FROM fact_facturas ORDER BY id`).toEqual([{ numero: 1 }]);
});

test('the kiosk asks for the payment state without the order', async () => {
  const { id } = await servirMesa();
  const estado = async () => (await ana.get(`/api/pedidos/${id}/estado-pago`)).cuerpo;
  await ana.cobrarParte(id, 'efectivo', { importe: 400 });
  // The comparison is exact, so a field of the order leaking into this answer would fail the test.
  expect(await estado()).toEqual({ estado_pago: 'pendiente', total: 2200, pendiente: 1800 });
  await ana.cobrar(id);
  expect(await estado()).toEqual({ estado_pago: 'pagado', total: 2200, pendiente: 0 });
  expect((await ana.get('/api/pedidos/99/estado-pago')).status).toBe(404);
});

test('after a cut the drawer of a terminal opens as its live channel comes back, or its screen is told', async () => {
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  await ana.lograr('PUT', `/api/equipos/${barra.equipo}`, { imprime_tickets: true, impresora_nombre: 'TM' });
  setConfig(local.db, 'impresion_mesa_ticket', 'no');
  // The screen records the print jobs it gets and answers them with the given acknowledgement.
  // Without one it stays silent, like a connection that looks open but is dead.
  const conectar = async (acuse?: object) => {
    const pantalla = await local.pantalla({}, barra.cabeceras);
    const trabajos: TrabajoImpresion[] = [];
    pantalla.socket.on('impresion:trabajo', (trabajo: TrabajoImpresion, responder: (a: unknown) => void) => {
      trabajos.push(trabajo);
      if (acuse) responder(acuse);
    });
    return { pantalla, trabajos };
  };
  const apertura = () =>
    local.db.sql.get`SELECT abierto, error FROM cajon_aperturas ORDER BY id DESC LIMIT 1`;

  const viva = await conectar({ ok: true });
  viva.pantalla.socket.disconnect();
  // The silent screen is the one connected when the charge comes. The job reaches it and is never
  // acknowledged, so the opening has to wait for a channel that answers.
  const muerta = await conectar();
  await barra.cobrar((await servirMesa()).id);
  await muerta.pantalla.espera('impresion:trabajo');
  viva.pantalla.socket.connect();
  await local.todoHecho();
  // The screen that comes back is asked to check first and to print afterwards; the opening is
  // then noted as done.
  expect(viva.trabajos.map(({ tipo }) => tipo)).toEqual(['comprobar', 'imprimir']);
  expect(apertura()).toEqual({ abierto: 1, error: null });

  viva.pantalla.socket.disconnect();
  const sinPapel = await conectar({ ok: false, error: 'sin papel' });
  await barra.cobrar((await servirMesa()).id);
  const cerrado = { accion: 'cajon', apertura: { equipo: barra.equipo, abierto: 0, error: 'sin papel' } };
  expect(await sinPapel.pantalla.espera('caja:movimiento')).toMatchObject(cerrado);
  // A screen that connects after the failure is told of it too, so the cashier hears of the closed
  // drawer even after a reload.
  expect(await (await conectar({ ok: true })).pantalla.espera('caja:movimiento')).toMatchObject(cerrado);
});
