/*
 * Runs card payments end to end: a link of the app opens an attempt at a simulated Redsys gateway,
 * the gateway sends its notice back, and the order, its charges and the events on a connected
 * screen are checked. An attempt is a plain value, so a test can keep it, change the order
 * meanwhile and send the notice later, or send it twice. Amounts are integers in cents. The order
 * from servirMesa is worth 2200, of which two colas make 500 and one hamburger 850, and the
 * figures below derive from those.
 */
import { beforeEach, expect, test } from 'vitest';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { abrirEnCadaPrueba, ana, local, servirMesa } from '../elenco/escena.ts';
import type { Pantalla } from '../elenco/restaurante.ts';
import { abrirPasarela, type Pasarela } from '../terceros/pasarela.ts';

let pasarela: Pasarela;

// Comes before the beforeEach below so that any hook it registers runs first: abrirPasarela reads
// `local` when its own hook runs.
abrirEnCadaPrueba();
beforeEach(() => {
  pasarela = abrirPasarela(local);
});

/**
 * Without pago the link charges what is left of the whole order; with it, one registered part, as
 * in /pago/1/tarjeta?pago=3.
 */
const enlace = (id: number, pago?: number) =>
  `${local.url}/pago/${id}/tarjeta${pago === undefined ? '' : `?pago=${pago}`}`;

/**
 * Registers a part, given as units of items or as an amount, and returns the id that enlace needs
 * to charge it.
 */
const parteQr = async (id: number, parte: object): Promise<number> =>
  (await ana.lograr('POST', `/api/pedidos/${id}/cobro-qr`, parte)).pagoId;

/**
 * Reduces charges to four fields so that toEqual can pin their number and order without depending
 * on ids or times.
 */
const cobros = (pedido: PedidoCompleto) =>
  pedido.cobros.map(({ importe, metodo, origen, comensal }) => [importe, metodo, origen, comensal]);

/**
 * Reads what the screen has received up to now and does not wait, so a test first awaits some
 * event; otherwise an empty list would prove nothing.
 */
const discrepancias = ({ eventos }: Pantalla) =>
  eventos.filter(({ nombre }) => nombre === 'pago:discrepante').map(({ datos }) => datos);

test('a customer pays the whole order on the phone, once, whatever the bank repeats or someone forges', async () => {
  const pantalla = await local.pantalla();
  const { id } = await servirMesa();
  const intento = await pasarela.abrir(enlace(id));
  expect(intento.url).toBe('https://sis-t.redsys.es:25443/sis/realizarPago');
  // Comparing entries fixes the order of the fields as well as their values. The amount travels as
  // text in cents, and the order number is 0001 followed by six digits.
  expect(Object.entries(intento.parametros)).toEqual([
    ['DS_MERCHANT_AMOUNT', '2200'],
    ['DS_MERCHANT_ORDER', expect.stringMatching(/^0001\d{6}$/)],
    ['DS_MERCHANT_MERCHANTCODE', '999008881'],
    ['DS_MERCHANT_CURRENCY', '978'],
    ['DS_MERCHANT_TRANSACTIONTYPE', '0'],
    ['DS_MERCHANT_TERMINAL', '1'],
    ['DS_MERCHANT_MERCHANTURL', `${local.url}/api/redsys/notificacion`],
    ['DS_MERCHANT_URLOK', `${local.url}/pago/ok`],
    ['DS_MERCHANT_URLKO', `${local.url}/pago/ko`],
    ['DS_MERCHANT_PRODUCTDESCRIPTION', 'Pedido #1'],
  ]);
  // This key also has 24 bytes, so the notice differs in its signature and not in the length of
  // the key.
  const otraClave = Buffer.from('otra-clave-de-24-bytes!!').toString('base64');
  expect(await pasarela.avisar(intento, '0000', otraClave)).toMatchObject({ status: 400, cuerpo: 'KO' });
  // A refused card is still a notice well received: the gateway gets OK while the order stays
  // pending.
  expect(await pasarela.avisar(intento, '0190')).toMatchObject({ status: 200, cuerpo: 'OK' });
  expect((await ana.pedido(id)).estado_pago).toBe('pendiente');

  expect(await pasarela.avisar(intento)).toMatchObject({ status: 200, cuerpo: 'OK' });
  const pagado = await ana.pedido(id);
  expect(pagado).toMatchObject({ estado_pago: 'pagado', metodo_pago: 'tarjeta', cobrado_equipo: 'online' });
  expect(pagado.factura?.referencia_externa).toMatch(/-00001$/);
  expect(await pantalla.espera('pago:confirmado')).toEqual({ pedido_id: id, pago_id: 1 });

  expect((await pasarela.avisar(intento)).status).toBe(200);
  // The whole order is compared, so a repeated notice may not add a charge, move the payment time
  // or issue another invoice.
  expect(await ana.pedido(id)).toEqual(pagado);
  // A number that matches no attempt is acknowledged too, and raises no warning on the screen.
  const desconocido = { ...intento, parametros: { DS_MERCHANT_ORDER: '9999000000' } };
  expect(await pasarela.avisar(desconocido)).toMatchObject({ status: 200, cuerpo: 'OK' });
  expect(pantalla.eventos.filter(({ nombre }) => nombre === 'pago:discrepante')).toEqual([]);
});

test('a part is paid by its own link: its units count, and a page opened earlier still counts', async () => {
  const pedido = await servirMesa();
  const { id } = pedido;
  const [cola, hamburguesa] = pedido.items;
  const lineas = [
    { item_id: cola?.id, unidades: 2 },
    { item_id: hamburguesa?.id, unidades: 1 },
  ];
  const pago = await parteQr(id, { lineas, comensal: 'Persona 1' });
  const antes = await pasarela.abrir(enlace(id, pago));
  expect(antes.parametros.DS_MERCHANT_AMOUNT).toBe('1350');
  const despues = await pasarela.abrir(enlace(id, pago));
  // Opening the same link again makes a new attempt with its own number, which lets the two
  // notices be told apart later.
  expect(despues.parametros.DS_MERCHANT_ORDER).not.toBe(antes.parametros.DS_MERCHANT_ORDER);
  await pasarela.avisar(antes);
  await pasarela.avisar(antes);
  const conParte = await ana.pedido(id);
  expect(cobros(conParte)).toEqual([[1350, 'tarjeta', 'redsys', 'Persona 1']]);
  // 2200 - 1350 leaves 850. The first notice was sent twice, yet its units are counted once.
  expect(conParte).toMatchObject({
    pendiente: 850,
    unidades_pagadas: { [Number(cola?.id)]: 2, [Number(hamburguesa?.id)]: 1 },
  });
  // A card refused on the second page takes nothing back.
  const pantalla = await local.pantalla();
  await pasarela.avisar(despues, '0190');
  await pasarela.avisar(antes);
  expect(await ana.lograr('GET', `/api/pedidos/${id}/cobro-qr/${pago}`)).toMatchObject({
    estado: 'autorizado',
  });
  // Waiting for a confirmation first gives a wrong warning the chance to arrive before the list is
  // checked.
  await pantalla.espera('pago:confirmado');
  expect(pantalla.eventos.filter(({ nombre }) => nombre === 'pago:discrepante')).toEqual([]);

  // Paid on the second page too: it is other money, and the order takes what it still can.
  await pasarela.avisar(despues);
  // The second attempt took 1350 when 850 was pending, so 850 is booked and 1350 - 850 = 500 has
  // to go back. The two charges add up to 2200, which settles the order and brings its first
  // invoice.
  const saldado = await ana.pedido(id);
  expect(cobros(saldado).map(([importe]) => importe)).toEqual([1350, 850]);
  expect(saldado).toMatchObject({ estado_pago: 'pagado', metodo_pago: 'tarjeta' });
  expect(await pantalla.espera('pago:discrepante')).toEqual({
    pedido_id: id,
    numero_dia: pedido.numero_dia,
    importe: 1350,
    motivo: 'El cliente ha pagado 13,50 € con tarjeta y solo quedaban 8,50 €: hay que devolverle 5,00 €',
  });
  expect(saldado.factura?.referencia_externa).toMatch(/-00001$/);
});

test('a link whose part somebody paid meanwhile is refused; money already taken is booked all the same', async () => {
  const pedido = await servirMesa();
  const { id } = pedido;
  const colas = { lineas: [{ item_id: pedido.items[0]?.id, unidades: 2 }] };
  const pago = await parteQr(id, colas);
  const intento = await pasarela.abrir(enlace(id, pago));
  // Cash pays the very units of the link after its attempt was opened, so the page is out of date
  // but the attempt can still be charged.
  await ana.cobrarParte(id, 'efectivo', colas as { lineas: unknown });
  const paginas: [url: string, status: number, texto: string][] = [
    [enlace(id, pago), 409, 'Esta parte ya no se puede pagar (la cuenta ha cambiado): pide un enlace nuevo.'],
    [enlace(id, 99), 409, 'Este enlace de pago no es válido.'],
    [enlace((await servirMesa()).id, pago), 409, 'Este enlace de pago no es válido.'],
    [enlace(99), 404, 'Pedido no encontrado'],
    [`${local.url}/pago/ok`, 200, '✅ ¡Pago realizado!'],
  ];
  for (const [url, status, texto] of paginas) {
    const respuesta = await fetch(url);
    const html = await respuesta.text();
    expect([respuesta.status, html.includes(texto)], texto).toEqual([status, true]);
    // None of these pages may carry the gateway's fields or a link that starts at the root of the
    // host.
    expect(html).not.toMatch(/Ds_Merchant|href="\//);
  }
  await pasarela.avisar(intento);
  // The units were already paid, but the money counts against the balance: 500 in cash and 500 by
  // card make 1000.
  expect((await ana.pedido(id)).cobrado).toBe(1000);

  const resto = await pasarela.abrir(enlace(id));
  expect(resto.parametros.DS_MERCHANT_AMOUNT).toBe('1200');
  await ana.ponerEstado(id, 'cancelado');
  const pantalla = await local.pantalla();
  expect(await pasarela.avisar(resto)).toMatchObject({ status: 409, cuerpo: 'KO' });
  expect(await pantalla.espera('pago:discrepante')).toMatchObject({ importe: 1200 });
  // Reviving the order does not revive the attempt: the same notice is refused again and the 1200
  // stays out of the charges.
  await ana.ponerEstado(id, 'entregado');
  expect(await pasarela.avisar(resto)).toMatchObject({ status: 409, cuerpo: 'KO' });
  expect((await ana.pedido(id)).cobrado).toBe(1000);
});

test.each([
  ['before', 700],
  ['after', 700],
  ['after', 2200],
])(
  'what was charged at the card terminal is booked once if its link is paid just %s: %i',
  async (cuando, importe) => {
    const pantalla = await local.pantalla();
    const { id } = await servirMesa();
    const parte = { importe, comensal: 'Persona 1' };
    const pagoId = await parteQr(id, parte);
    const intento = await pasarela.abrir(enlace(id, pagoId));
    // Both payments name the same pagoId, which ties the terminal's charge to the link. They are
    // functions so that nothing is sent until the loop calls them, one after the other.
    const pagos = [
      () => pasarela.avisar(intento),
      () => ana.lograr('POST', `/api/pedidos/${id}/cobros`, { ...parte, metodo: 'tarjeta', pagoId }),
    ];
    // 'before' sends the link's notice first; 'after' reverses the list, so the terminal's charge
    // is booked first.
    for (const pagar of cuando === 'before' ? pagos : pagos.reverse()) await pagar();
    // toMatchObject also requires arrays of equal length, so this proves a single charge. With 700
    // the order keeps 1500 pending, with 2200 nothing.
    expect(await ana.pedido(id)).toMatchObject({
      cobrado: importe,
      pendiente: 2200 - importe,
      cobros: [parte],
    });
    await pantalla.espera('pago:confirmado');
    const aviso = expect.objectContaining({
      importe,
      motivo: expect.stringContaining('si ha pagado dos veces'),
    });
    // A link paid after the terminal may be a second payment by the customer, so staff are asked
    // to check; in the other order there is no warning.
    expect(discrepancias(pantalla)).toEqual(cuando === 'before' ? [] : [aviso]);
  },
);

test('an order charged in cash while the customer pays by card has one invoice, and a warning', async () => {
  const { id } = await servirMesa();
  const intento = await pasarela.abrir(enlace(id));
  // Time and invoice are read after the cash payment, to show below that the card changes the
  // method and leaves these two alone.
  const { pagado_at, factura } = await ana.cobrar(id).then(() => ana.pedido(id));
  const pantalla = await local.pantalla();
  await pasarela.avisar(intento);
  await pasarela.avisar(intento);
  expect(await ana.pedido(id)).toMatchObject({ metodo_pago: 'tarjeta', pagado_at, factura });
  await pantalla.espera('pago:discrepante');
  expect(discrepancias(pantalla)).toEqual([
    {
      pedido_id: id,
      numero_dia: 1,
      importe: 2200,
      motivo:
        'El pedido ya estaba cobrado en efectivo y ahora cuenta como pagado con tarjeta: hay que devolver al cliente 22,00 € en efectivo',
    },
  ]);
  // Counted before the second order is served, as that one is charged as well.
  expect(local.db.sql.all`SELECT id FROM fact_facturas`).toHaveLength(1);

  // A part does not turn the cash of the whole order into card money.
  const otra = await servirMesa();
  const parte = await pasarela.abrir(enlace(otra.id, await parteQr(otra.id, { importe: 734 })));
  await ana.cobrar(otra.id);
  const despues = await local.pantalla();
  await pasarela.avisar(parte);
  expect(await ana.pedido(otra.id)).toMatchObject({ metodo_pago: 'efectivo', cobros: [] });
  expect((await despues.espera('pago:discrepante')).motivo).toBe(
    'El pedido ya estaba cobrado cuando llegó el pago con tarjeta: hay que devolver al cliente 7,34 €',
  );
});

test('a card payment for an order deleted meanwhile is told once, to the first screen that shows notices', async () => {
  const { id } = await servirMesa();
  const intento = await pasarela.abrir(enlace(id));
  await ana.borrarPedido(id);
  // No screen is connected yet, so the warning has to be kept. The repeated paid notice must not
  // keep it twice.
  for (const codigo of ['0190', '0000', '0000']) {
    expect(await pasarela.avisar(intento, codigo)).toMatchObject({ status: 200, cuerpo: 'OK' });
  }

  const pantalla = await local.pantalla();
  pantalla.socket.emit('avisos:a_la_vista', true);
  await pantalla.espera('pago:discrepante');
  // The new order serves as a marker: once its event has arrived, a duplicate warning sent earlier
  // would be in the list too.
  await servirMesa();
  await pantalla.espera('pedido:nuevo');
  expect(discrepancias(pantalla)).toEqual([
    {
      pedido_id: id,
      numero_dia: 1,
      importe: 2200,
      motivo: 'El pedido se ha borrado: hay que devolverlo al cliente',
    },
  ]);
});

test('a page opened before the last one still pays an order that was in the bin', async () => {
  const { id } = await servirMesa();
  const pago = await parteQr(id, { importe: 700 });
  const [primera, segunda] = [await pasarela.abrir(enlace(id, pago)), await pasarela.abrir(enlace(id, pago))];
  // A third page makes sure that neither of the two attempts used below is the latest one of the
  // part.
  await pasarela.abrir(enlace(id, pago));
  await ana.borrarPedido(id);
  const pantalla = await local.pantalla();
  pantalla.socket.emit('avisos:a_la_vista', true);
  await pasarela.avisar(primera);
  expect(await pantalla.espera('pago:discrepante')).toMatchObject({ pedido_id: id, importe: 700 });
  const { pedidos } = await ana.lograr('GET', '/api/pedidos/borrados');
  await ana.lograr('POST', `/api/pedidos/borrados/${pedidos[0].id}/recuperar`);
  await pasarela.avisar(segunda);
  // Just the notice that came after the recovery is booked; the 700 of the first was already
  // reported for return. The part named no diner, hence 'Pago con QR'.
  expect(cobros(await ana.pedido(id))).toEqual([[700, 'tarjeta', 'redsys', 'Pago con QR']]);
});

test('the payment page shows the amount and one button, and writes nobody else’s markup', async () => {
  const { id } = await servirMesa();
  const pago = await parteQr(id, { importe: 734, comensal: '<b>Eva</b> & "Leo"' });
  // The trailing slash and space must go before the path is joined, and the quote must be escaped
  // or it would close the href early.
  setConfig(local.db, 'url_publica', 'https://bar.example/local"7/ ');
  const html = await (await fetch(`${local.url}/pago/${id}?pago=${pago}`)).text();
  expect(html).toContain('7,34\u00a0€');
  expect(html).toContain('&lt;b&gt;Eva&lt;/b&gt; &amp; &quot;Leo&quot;');
  expect(html).toContain(`href="https://bar.example/local&quot;7/pago/${id}/tarjeta?pago=${pago}"`);
  expect(html.match(/class="btn-pago/g)).toHaveLength(1);
  setConfig(local.db, 'redsys_secret_key', '');
  const sinPasarela = await fetch(enlace(id));
  expect([sinPasarela.status, (await sinPasarela.text()).includes('Redsys no está configurado')]).toEqual([
    400,
    true,
  ]);
});
