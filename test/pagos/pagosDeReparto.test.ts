/*
 * Follows the money of a delivery order from the ticket printed at departure to the payment that
 * settles it, by link, in cash or by card terminal. The central server reports a payment in two
 * ways, a direct notification and a list that it keeps until an acknowledgement, so the same
 * payment can arrive several times and must count once. Tests send orders out, break a table or an
 * answer, move the clock and then look at the order, the driver, the invoices and the events on a
 * screen. Amounts from the central server are in euros, those in the database in cents.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { parteDe } from '../../server/partes.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { textoUtc } from '../../server/utils/fechas.ts';
import { averiar } from '../elenco/averia.ts';
import { ana, imprenta, local, reabrir, servirMesa } from '../elenco/escena.ts';
import {
  abrirConReloj,
  aDomicilio,
  darDeAlta,
  enLaCalle,
  ponerEnTurno,
  reloj,
  repartidor,
  sacar,
} from '../elenco/reparto.ts';
import type { Pantalla } from '../elenco/restaurante.ts';
import { type Central, negar, silencio } from '../terceros/central.ts';

abrirConReloj();

let central: Central;
let luis: number;
let pantalla: Pantalla;

// Runs before each test so that orders, central server, driver and screen are new. The ticket is
// set to print at departure, which is when its link is requested.
beforeEach(async () => {
  setConfig(local.db, 'impresion_delivery_impresora', 'Reparto');
  setConfig(local.db, 'impresion_delivery_ticket_cuando', 'reparto');
  central = await darDeAlta();
  luis = await ponerEnTurno('Luis');
  pantalla = await local.pantalla();
});

const ENLACES = 'POST /api/slave/pagos';
const EFECTIVO = '/api/cobros/efectivo/notify';
const DATAFONO = '/api/cobros/datafono/notify';

/** An order of 17,00 € on the street, once its ticket is out. */
async function salir(): Promise<number> {
  const id = await enLaCalle(luis, 2);
  // The ticket and its link are handled after the departure itself. Without this wait a test could
  // act before the link exists.
  await local.todoHecho();
  return id;
}

/** Long enough for a heartbeat to bring the lists and the next one to acknowledge them. */
const dosLatidos = () => reloj.avanzar(70_000);

/** The events of that name so far. One sent behind them proves that none is still on its way. */
async function oidos(nombre: string) {
  // The listener must be there before the event is sent, or the reply could be missed. Events on
  // one connection arrive in order, so once this one is in, those sent earlier are in too.
  const llega = new Promise((listo) => pantalla.socket.once('equipos:cambio', listo));
  local.servidor.io.emit('equipos:cambio');
  await llega;
  return pantalla.eventos.filter((evento) => evento.nombre === nombre).map(({ datos }) => datos);
}

const facturas = () =>
  local.db.sql.all`SELECT pedido_id FROM fact_facturas`.map(({ pedido_id }) => pedido_id);

describe('the departure ticket', () => {
  test('carries a link for what is pending, which is asked for once', async () => {
    const { id } = await aDomicilio(2);
    // Leaves 15 € of the 17 € pending. The link asks for that rest, while the departure event
    // still reports the full 1700 cents.
    await ana.cobrarParte(id, 'efectivo', { importe: 200 });
    await sacar(id, luis);
    await reloj.avanzar(2000);
    expect(central.llamadas('PUT /api/slave/pedidos/*')[0]?.cuerpo).toMatchObject({
      importe: 15,
      forma_pago: 'online',
    });
    expect(central.eventos.find(({ type }) => type === 'reparto_salida').details).toMatchObject({
      ...{ pedido: 1, total_cents: 1700, pagado: false, repartidor: { id: luis, nombre: 'Luis' } },
    });
    // Two more departures of the same order. In the first nothing was paid, so the ticket carries
    // the same link; in the second 1 € was paid, the pending amount changed and a new link is
    // needed. Hence 1, 1, 2.
    for (const importe of [0, 100]) {
      await ana.ponerEstado(id, 'listo');
      if (importe) await ana.cobrarParte(id, 'efectivo', { importe });
      await sacar(id);
      await local.todoHecho();
    }
    expect(imprenta.salidas('Reparto').map(({ qr }) => qr)).toEqual(
      [1, 1, 2].map((n) => [`https://pagar.example/${n}`]),
    );
  });

  test.each<[string, () => unknown]>([
    ['refuses the order', () => central.atender('PUT *', () => negar(503, 'CAIDO'))],
    [
      'gives an unsafe address',
      () => central.atender(ENLACES, () => ({ pago_id: 1, url: 'http://pagar.example' })),
    ],
    [
      'answers after a part was paid',
      () =>
        central.atender(ENLACES, async () => {
          // The payment lands while the link is being created, so the link that comes back asks
          // for more than is still due and must be dropped.
          await ana.cobrarParte(1, 'efectivo', { importe: 100 });
          return { pago_id: 1, url: 'https://pagar.example' };
        }),
    ],
    [
      'never answers',
      () =>
        central.atender(ENLACES, () => {
          // Moves the clock from inside the pending request, so that the wait for an answer runs
          // out. It is not awaited, because the handler itself has to go on to its silence.
          void reloj.saltar(4000);
          return silencio();
        }),
    ],
  ])('goes without a link when the central server %s', async (_, preparar) => {
    // Has to come before the departure, which is what sends the requests.
    preparar();
    await salir();
    expect(imprenta.salidas('Reparto')).toMatchObject([
      { qr: [], texto: expect.stringMatching(/Cobro en efectivo o datáfono$/) },
    ]);
    // A link that was not printed is not kept either, so no later payment can be matched to it.
    expect(local.db.sql.all`SELECT 1 FROM pagos_master`).toEqual([]);
  });

  test("falls back at once to this PC's own page while the link is down, and tells of a printer that fails", async () => {
    setConfig(local.db, 'url_publica', 'https://pepa.example/');
    // A failed heartbeat is how the link is known to be down, and forty seconds are enough for
    // one. After that no link is even requested, so the ticket does not wait. The closing slash of
    // the address is not doubled.
    central.atender('POST /api/slave/heartbeat', () => negar(503, 'CAIDO'));
    await reloj.avanzar(40_000);
    await salir();
    expect(central.llamadas(ENLACES)).toEqual([]);
    expect(imprenta.salidas('Reparto')).toMatchObject([
      { qr: ['https://pepa.example/pago/1'], texto: expect.stringContaining('Pago a confirmar en el local') },
    ]);
    imprenta.impresoras([]);
    // Both are awaited together so that the error event is not missed while the order leaves. The
    // departure still succeeds and returns order 2.
    expect(await Promise.all([salir(), pantalla.espera('reparto:ticket_error')])).toMatchObject([
      2,
      { pedido_id: 2, numero_dia: 2 },
    ]);
  });
});

describe('a payment by link', () => {
  // The order number is wrong on purpose: the payment has to find its order through pago_id.
  const pago = { pago_id: 'p1', pedido_id: '999', importe: 17, estado: 'pagado', propina: 2 };

  test('settles its order once with its tip, however it is repeated and wherever its saving breaks', async () => {
    const id = await salir();
    // Breaks the saving halfway. The payment stays on the central server's list, and the order
    // shows neither charge nor tip, so nothing is half saved. The unknown payment 77 is
    // acknowledged all the same.
    const arreglar = averiar(local.db, 'UPDATE ON pagos_master');
    central.dejar('pagos_confirmados', pago, { pago_id: 77, importe: 17 });
    await dosLatidos();
    expect(central.pendientes.pagos_confirmados).toEqual([pago]);
    expect(await ana.pedido(id)).toMatchObject({ cobros: [], propina: 0 });

    arreglar();
    // Two notifications at once plus the copy still on the list make three deliveries of one
    // payment. One charge, one invoice and one event must result.
    await Promise.all([central.avisar('/api/pagos/notify', pago), central.avisar('/api/pagos/notify', pago)]);
    await dosLatidos();
    expect(central.pendientes.pagos_confirmados).toEqual([]);
    // The tip is stored apart: the charge is 1700, not 1900. Nothing is left for the driver to
    // hand in, as the money did not pass through his hands.
    expect(await ana.pedido(id)).toMatchObject({
      ...{ estado: 'entregado', metodo_pago: 'tarjeta', propina: 200 },
      cobros: [{ importe: 1700, fuente: 'qr_master' }],
    });
    expect(await repartidor(luis)).toMatchObject({
      estado_turno: 'disponible',
      a_entregar: 0,
      propinas: { tarjeta: 200 },
    });
    expect([facturas(), await oidos('pago:recibido'), await oidos('pago:discrepante')]).toMatchObject([
      [id],
      [{ importe: 1700 }],
      [],
    ]);
  });

  // Each case changes the order after its link was printed. In the last, 250 cents were paid, so
  // 1450 are pending and 1700 no longer fits.
  test.each<[string, (id: number) => unknown]>([
    ['El pedido ya estaba cobrado', (id) => ana.cobrar(id)],
    [
      'ya había cobrado el pedido con datáfono',
      (id) => central.avisar(DATAFONO, { cobro_id: 1, pedido_id: id, importe: 17 }),
    ],
    ['El pedido está cancelado', (id) => ana.ponerEstado(id, 'cancelado')],
    ['(1700) no coincide con lo pendiente (1450)', (id) => ana.cobrarParte(id, 'efectivo', { importe: 250 })],
  ])('is announced once and acknowledged, but not taken: %s', async (motivo, antes) => {
    const id = await salir();
    await antes(id);
    // Read after the change and before the payment, so the comparison below shows that the payment
    // added nothing.
    const { cobros } = await ana.pedido(id);
    await central.avisar('/api/pagos/notify', pago);
    central.dejar('pagos_confirmados', pago);
    await dosLatidos();
    expect(central.pendientes.pagos_confirmados).toEqual([]);
    expect(await oidos('pago:discrepante')).toMatchObject([
      { pedido_id: id, motivo: expect.stringContaining(motivo) },
    ]);
    expect(await ana.pedido(id)).toMatchObject({ cobros, propina: 0 });
  });

  test('for an order that was deleted is announced once, to be given back', async () => {
    const id = await salir();
    await ana.borrarPedido(id);
    // A failed payment announces nothing and does not use up the one notice: the paid one that
    // follows is still announced, with its own 1700.
    await central.avisar('/api/pagos/notify', { ...pago, estado: 'fallido', importe: 1 });
    await central.avisar('/api/pagos/notify', pago);
    central.dejar('pagos_confirmados', pago);
    await dosLatidos();
    expect(central.pendientes.pagos_confirmados).toEqual([]);
    // The day number is still known after the deletion, so staff can tell which order the money
    // belonged to.
    expect(await oidos('pago:discrepante')).toMatchObject([
      { pedido_id: id, numero_dia: 1, importe: 1700, motivo: expect.stringContaining('se ha borrado') },
    ]);
  });
});

test('warnings about money that came while no screen showed notices reach the first one that does, once', async () => {
  const id = await salir();
  await ana.ponerEstado(id, 'cancelado');
  // Reads the variable when called, so it speaks for whichever screen is open at that moment.
  const mirar = () => pantalla.socket.emit('avisos:a_la_vista', true);
  // The screen opened at the start has not said that it shows notices, so both warnings must be
  // kept for later.
  central.dejar('pagos_confirmados', { pago_id: 'p1', importe: 17 });
  central.dejar('cobros_efectivo', { cobro_id: 1, pedido_id: id, importe: 17 });
  await dosLatidos();

  pantalla = await local.pantalla();
  mirar();
  await pantalla.espera('reparto:cobro_efectivo_error');
  expect([await oidos('pago:discrepante'), await oidos('reparto:cobro_efectivo_error')]).toMatchObject([
    [{ pedido_id: id }],
    [{ codigo: 'PEDIDO_CANCELADO' }],
  ]);

  // One that was seen is not kept.
  await central.avisar(DATAFONO, { cobro_id: 2, pedido_id: id, importe: 17 });
  pantalla = await local.pantalla();
  // The map keeps the order of connection, so the last socket is the new screen's. Waiting for its
  // message on the server proves that the screen was announced before the empty lists are checked.
  const [ultima] = [...local.servidor.io.sockets.sockets.values()].slice(-1);
  await Promise.all([new Promise((listo) => ultima?.once('avisos:a_la_vista', listo)), mirar()]);
  expect([await oidos('pago:discrepante'), await oidos('reparto:cobro_datafono_error')]).toEqual([[], []]);
});

describe("a driver's payment", () => {
  // Counts back from the test clock, not from real time.
  const hace = (segundos: number) => new Date(reloj.ahora() - segundos * 1000);

  test('in cash settles its order once, at the time he confirmed it, and voids its link', async () => {
    const id = await salir();
    const confirmado_en = hace(300);
    // The change adds up with the tip: 50 - 17 - 2.50 = 30.50. The order number comes as text and
    // must be accepted.
    const cobro = {
      cobro_id: 31,
      pedido_id: `${id}`,
      importe: 17,
      recibido: 50,
      cambio: 30.5,
      propina: 2.5,
      confirmado_en,
    };
    const arreglar = averiar(local.db, 'INSERT ON cobros_efectivo_master');
    // Status 500 with the order untouched: a payment that could not be saved is not half applied,
    // and a repeat can still settle it.
    expect((await central.avisar(EFECTIVO, cobro)).status).toBe(500);
    expect(await ana.pedido(id)).toMatchObject({ estado: 'en_reparto', estado_pago: 'pendiente' });
    arreglar();

    for (const _ of [1, 2]) expect((await central.avisar(EFECTIVO, cobro)).status).toBe(200);
    // Adds the same payment a third time, now by the list, beside one that is malformed. The
    // malformed one is not acknowledged and stays there.
    central.dejar('cobros_efectivo', cobro, { cobro_id: 'mal', importe: 1 });
    await dosLatidos();
    expect(central.pendientes.cobros_efectivo).toMatchObject([{ cobro_id: 'mal' }]);
    // The time of payment is the driver's confirmation, five minutes earlier, and not the arrival.
    // A payment in full sits on the order itself, so cobros stays empty.
    expect(await ana.pedido(id)).toMatchObject({
      ...{ estado: 'entregado', metodo_pago: 'efectivo', pagado_at: textoUtc(confirmado_en), cobros: [] },
      ...{ efectivo_recibido: 5000, efectivo_cambio: 3050, propina: 250 },
    });
    // He owes the price of the order, 1700, without the tip.
    expect(await repartidor(luis)).toMatchObject({ estado_turno: 'disponible', a_entregar: 1700 });
    expect(await oidos('reparto:cobro_efectivo')).toMatchObject([
      { cobro_id: '31', repartidor: { id: `r${luis}`, nombre: 'Luis' } },
    ]);
    // The address is cleared, so the printed link is no longer kept as payable, and the three
    // deliveries leave one invoice.
    expect([facturas(), local.db.sql.get`SELECT url FROM pagos_master`]).toEqual([[id], { url: null }]);
  });

  test('in cash is his to hand in, though the board had taken the order back', async () => {
    const id = await salir();
    // Putting the order back to pending takes it from the driver, so delivering it from the board
    // leaves him nothing to hand in. The cash he reports later must still count as his.
    for (const estado of ['pendiente', 'entregado'] as const) await ana.ponerEstado(id, estado);
    expect((await repartidor(luis)).a_entregar).toBe(0);
    await central.avisar(EFECTIVO, { cobro_id: 1, pedido_id: id, importe: 17 });
    expect((await repartidor(luis)).a_entregar).toBe(1700);
  });

  test('by card terminal pays the rest of an account, and one confirmed before a close-out enters the open period', async () => {
    const id = await salir();
    await ana.cobrarParte(id, 'efectivo', { importe: 200 });
    await ana.lograr('POST', '/api/caja/cerrar', { efectivo_contado: 200 });
    // The period ends one second ago and the payment was confirmed three seconds ago. Under its
    // own time it would fall into an account already closed, so it takes the time of arrival
    // instead.
    local.db.sql.run`UPDATE cierres_caja SET hasta = ${textoUtc(hace(1))}`;
    // Pays the 15 € that were left. A tip that is not a number counts as 0 and does not stop the
    // payment.
    await central.avisar(DATAFONO, {
      cobro_id: 'd1',
      pedido_id: id,
      importe: 15,
      propina: 'mucho',
      confirmado_en: hace(3),
    });
    // The clock has not moved since the notification, so this is exactly the moment of arrival.
    const despues = textoUtc(hace(0));
    expect(await ana.pedido(id)).toMatchObject({
      ...{ estado: 'entregado', pagado_at: despues, propina: 0 },
      cobros: [{}, { importe: 1500, metodo: 'tarjeta', fuente: 'datafono_master', created_at: despues }],
    });
    expect((await repartidor(luis)).pagos.datafono.cuenta).toBe(1);
  });

  test('stands when what follows it fails, and gets its invoice at the next start', async () => {
    const id = await salir();
    // Another order is paid first, while the driver's payment dates from ten minutes before. The
    // next start must find the missing invoice although a later payment exists.
    await ana.cobrar((await servirMesa()).id);
    await local.todoHecho();
    const arreglar = averiar(local.db, 'INSERT ON fact_facturas');
    // This fault is not lifted before the restart. Neither the invoice nor the driver's row may
    // undo a payment already saved, so the answer is still 200.
    averiar(local.db, 'UPDATE ON repartidores');
    expect(
      (await central.avisar(EFECTIVO, { cobro_id: 1, pedido_id: id, importe: 17, confirmado_en: hace(600) }))
        .status,
    ).toBe(200);
    arreglar();
    await reabrir();
    await local.todoHecho();
    expect(facturas()).toContain(id);
  });

  test('that does not fit is refused for good, told to the screens, and changes no order', async () => {
    // The orders leave one after another, so each name keeps a known order and the first has the
    // first link, p1. The fourth stays payable and is the default target below.
    const [conEnlace, cancelado, enCaja, suelto] = [
      await salir(),
      await salir(),
      await salir(),
      await salir(),
    ];
    const { id: mesa } = await servirMesa();
    // Pays the first order through its link without a notification, so that the cash arriving
    // later finds it settled.
    parteDe(local.servidor.app, 'pagos')?.registrarPagos([{ pago_id: 'p1', importe: 17 }]);
    await ana.ponerEstado(cancelado, 'cancelado');
    await ana.cobrarParte(enCaja, 'tarjeta', { importe: 1700 });
    await local.todoHecho();
    // Taken once all background work is done; a late write would otherwise look like a change made
    // by a refused payment.
    const antes = local.db.sql.all`SELECT * FROM pedidos`;

    // A null code means that the data is malformed, and the screens are not told. An order already
    // paid answers 409 if it was paid by link but 200 if it was paid at the till, with the same
    // code for both.
    const casos = [
      [{ pedido_id: 'P-1' }, 404, 'PEDIDO_DESCONOCIDO'],
      [{ pedido_id: cancelado }, 409, 'PEDIDO_CANCELADO'],
      [{ pedido_id: mesa }, 409, 'NO_ES_DOMICILIO'],
      [{ pedido_id: conEnlace }, 409, 'YA_PAGADO'],
      [{ pedido_id: enCaja }, 200, 'YA_PAGADO'],
      [{ importe: 16.99 }, 409, 'IMPORTE_DISTINTO'],
      [{ importe: '17' }, 400, null],
      [{ recibido: -5 }, 400, null],
      [{ cobro_id: 'con blanco' }, 400, null],
    ] as const;
    // Starts from a payment that would be accepted and changes one field, so each refusal has a
    // single cause. The first id is 0, which counts as a valid one.
    const cobros = casos.map(([cambio], n) => ({
      cobro_id: n,
      pedido_id: suelto,
      importe: 17,
      propina: 1,
      ...cambio,
    }));
    for (const [n, cobro] of cobros.entries())
      expect((await central.avisar(EFECTIVO, cobro)).status).toBe(casos[n]?.[1]);
    expect((await oidos('reparto:cobro_efectivo_error')).map(({ codigo }) => codigo)).toEqual(
      casos.flatMap(([, , codigo]) => codigo ?? []),
    );
    central.dejar('cobros_efectivo', ...cobros);
    await dosLatidos();
    // Sent again by the list, the refused payments are acknowledged and gone. Only the three
    // malformed ones remain.
    expect(central.pendientes.cobros_efectivo).toEqual(cobros.slice(-3));
    // Compares whole rows, so a changed tip, state or time in any order would show.
    expect(local.db.sql.all`SELECT * FROM pedidos`).toEqual(antes);
  });
});
