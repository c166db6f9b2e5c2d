/*
 * Runs the drivers' API through whole shifts: registering, assigning orders, leaving, returning,
 * settling and reporting. Helpers put drivers in a shift and orders on the street, the manager's
 * requests change them, and the checks read the answers, the database, the events on the screens
 * and the printed papers. Amounts are in cents and a delivery costs 850 for each unit ordered,
 * which is where most of the expected sums come from. Much of it is about whose cash a payment is:
 * it depends on whether the order was out with a driver when it was paid.
 */
import { expect, test } from 'vitest';
import { setConfig } from '../../server/services/config/configService.ts';
import { hoyYMD, textoUtc } from '../../server/utils/fechas.ts';
import { abrirEnCadaPrueba, ana, carta, imprenta, local, reabrir, servirMesa } from '../elenco/escena.ts';
import {
  aDomicilio,
  asignar,
  enLaCalle,
  ponerEnTurno,
  REPARTIDORES as R,
  repartidor,
  sacar,
} from '../elenco/reparto.ts';

abrirEnCadaPrueba();

/**
 * `peticion` is a method and, after a space, a path below the drivers' route; `texto` need only be
 * part of the error.
 */
type Negativa = [peticion: string, cuerpo: object, status: number, texto: string];

/**
 * Sends requests that must be refused and then checks that both tables are exactly as before. Work
 * still running in the background would spoil the comparison, so let it finish before calling
 * this.
 */
async function seNiegan(negativas: Negativa[]): Promise<void> {
  const foto = () =>
    ['repartidores', 'pedidos'].map((tabla) => local.db.prepare(`SELECT * FROM ${tabla}`).all());
  const antes = foto();
  for (const [peticion, cuerpo, status, texto] of negativas) {
    // A bare 'POST' has no second part, so the path falls back to '' and the request goes to the
    // drivers' route itself.
    const [metodo, ruta = ''] = peticion.split(' ') as [string, string?];
    const respuesta = await ana.pedir(metodo, R + ruta, cuerpo);
    // The request is compared with itself so that a failure shows which row of the list it came
    // from.
    expect([peticion, respuesta.status, respuesta.cuerpo.error]).toEqual([
      peticion,
      status,
      expect.stringContaining(texto),
    ]);
  }
  expect(foto()).toEqual(antes);
}

/** The last paper that has this title. */
const hoja = (titulo: string) => imprenta.salidas().findLast(({ texto }) => texto.includes(titulo))?.texto;

test('a driver is registered, works a shift with a float and is removed for good', async () => {
  const { id } = await ana.lograr('POST', R, { nombre: ' Luis ', telefono: '600' });
  // The limit is inclusive of nothing above 1.000 €: 100_001 is 1.000,01 €. A boolean is answered
  // as a missing amount, not read as 1, and a good amount is still refused while the driver has no
  // shift.
  await seNiegan([
    ['POST', { nombre: ' ' }, 400, 'obligatorio'],
    ['PUT /99', {}, 404, 'no encontrado'],
    [`POST /${id}/turno`, { en_turno: true, fondo: -1 }, 400, 'entre 0 y 1.000'],
    [`POST /${id}/fondo`, { importe: 100_001 }, 400, 'entre 0 y 1.000'],
    [`POST /${id}/fondo`, { importe: 'x' }, 400, 'entre 0 y 1.000'],
    [`POST /${id}/fondo`, { importe: true }, 400, 'Indica el importe'],
    [`POST /${id}/fondo`, { importe: 500 }, 409, 'Ponlo en turno'],
    [`POST /${id}/salir`, {}, 409, 'Ponlo en turno'],
    [`POST /${id}/cierre-turno`, {}, 409, 'No tiene un turno abierto'],
  ]);
  // The edit replaces the whole record: leaving out `telefono` clears the '600' given at
  // registration.
  expect(await ana.lograr('PUT', `${R}/${id}`, { nombre: 'Luis' })).toMatchObject({ telefono: null });

  await ana.lograr('POST', `${R}/${id}/turno`, { en_turno: true, fondo: 7000 });
  // Moves the start into the past so that a restarted shift would show. Putting him in a shift
  // again must keep both this time and the float of 7000.
  local.db.exec("UPDATE repartidores SET turno_inicio = '2026-01-01 10:00:00'");
  expect(await ana.lograr('POST', `${R}/${id}/turno`, { en_turno: true })).toMatchObject({
    estado_turno: 'disponible',
    turno_inicio: '2026-01-01 10:00:00',
    a_entregar: 7000,
  });
  // A float alone does not block the removal; it closes his shift and leaves nothing to hand in.
  expect(await ana.lograr('DELETE', `${R}/${id}`)).toMatchObject({
    activo: 0,
    turno_inicio: null,
    a_entregar: 0,
  });
  await seNiegan([[`POST /${id}/turno`, { en_turno: true }, 409, 'dado de baja']]);

  // A setting that is not a number must not break the list, which then gives 7000. The removed
  // driver is no longer in it.
  setConfig(local.db, 'repartidor_fondo_diario', 'roto');
  expect(await ana.lograr('GET', R)).toEqual({ repartidores: [], aviso_minutos: 45, fondo_diario: 7000 });
});

test('what a run does not allow is refused and changes nothing', async () => {
  // One driver for each state that blocks something: out with an order, holding one that has not
  // left, in a shift with none, and back with cash to settle.
  const [fuera, cargado, libre, vuelto] = [
    await ponerEnTurno('Ada'),
    await ponerEnTurno('Bea'),
    await ponerEnTurno('Ciro'),
    await ponerEnTurno('Dani'),
  ];
  const { id: enCasa } = await ana.lograr('POST', R, { nombre: 'Eloy' });
  const [salido, { id: suelto }, { id: mesa }] = [
    await enLaCalle(fuera),
    await aDomicilio(),
    await servirMesa(),
  ];
  await asignar((await aDomicilio()).id, cargado);
  await ana.ponerEstado(await enLaCalle(vuelto), 'entregado');
  // The refusals are checked by comparing snapshots, so whatever the setup started has to be
  // finished first.
  await local.todoHecho();
  // Driver 99 does not exist, yet the table order and the one already out are refused for their
  // own reasons: the order is checked before the driver. Only the loose order gets as far as the
  // missing driver.
  await seNiegan([
    ['POST /asignar', { pedido_id: 'x', repartidor_id: libre }, 404, 'pedido no encontrado'],
    ['POST /asignar', { pedido_id: mesa, repartidor_id: 99 }, 400, 'a domicilio'],
    ['POST /asignar', { pedido_id: salido, repartidor_id: 99 }, 409, 'ya ha salido'],
    ['POST /asignar', { pedido_id: suelto, repartidor_id: 99 }, 404, 'repartidor no encontrado'],
    ['POST /asignar', { pedido_id: suelto, repartidor_id: enCasa }, 409, 'Eloy no está en turno.'],
    [`POST /pedidos/${mesa}/salir`, {}, 400, 'a domicilio'],
    [`POST /pedidos/${salido}/salir`, {}, 409, 'ya ha salido'],
    [`POST /pedidos/${suelto}/salir`, {}, 409, 'Elige quién'],
    [`POST /pedidos/${suelto}/salir`, { repartidor_id: enCasa }, 409, 'Eloy no está en turno.'],
    [`POST /${fuera}/salir`, {}, 409, 'Ya está en reparto'],
    [`POST /${libre}/salir`, {}, 409, 'No tiene pedidos'],
    [`POST /${libre}/vuelta`, {}, 409, 'No está en reparto'],
    [`POST /${fuera}/cierre-turno`, {}, 409, 'espera a que vuelva'],
    [`POST /${cargado}/cierre-turno`, {}, 409, 'sin repartir'],
    [`POST /${cargado}/turno`, {}, 409, 'reasígnalos primero'],
    [`POST /${vuelto}/turno`, {}, 409, 'Cierre de turno'],
    [`DELETE /${cargado}`, {}, 409, 'antes de darlo de baja'],
    [`DELETE /${vuelto}`, {}, 409, 'efectivo por liquidar'],
    [`POST /${fuera}/hoja-ruta`, {}, 400, 'ninguna impresora'],
    ['POST /cierres/9/imprimir', {}, 404, 'cierre de turno no encontrado'],
  ]);
});

test('a run leaves whole, the screens hear of orders and then of the driver, and no printer can stop it', async () => {
  const luis = await ponerEnTurno('Luis');
  const [a, b] = [await aDomicilio(1), await aDomicilio(2)];
  // Assigned in reverse, so that the events below, which come as a and then b, cannot owe their
  // order to the assignment.
  for (const { id } of [b, a]) await asignar(id, luis);
  await local.todoHecho();
  const pantalla = await local.pantalla();

  // A second departure would normally be refused with 'Ya está en reparto'. The repeated request
  // gets a success instead, and in both answers the failed print is reported without undoing the
  // run.
  const { primera, repetida } = await local.pedirDosVeces(ana, 'POST', `${R}/${luis}/salir`);
  expect(primera).toEqual({
    ok: true,
    impresion: { ok: false, error: expect.stringContaining('impresora') },
  });
  expect(repetida).toMatchObject({ ok: true, impresion: { ok: false } });
  // One unit and two units: 850 + 1700 = 2550, the 25,50 that the route sheet shows further down.
  expect(await pantalla.espera('repartidor:actualizado')).toMatchObject({
    pedidos_activos: 2,
    a_entregar: 2550,
  });
  expect(
    pantalla.eventos.slice(0, 3).map(({ datos }) => [datos.id, datos.estado ?? datos.estado_turno]),
  ).toEqual([a.id, b.id, luis].map((id) => [id, 'en_reparto']));

  setConfig(local.db, 'impresora_nombre', 'Tickets');
  await ana.lograr('POST', `${R}/${luis}/hoja-ruta`);
  expect(hoja('HOJA DE RUTA')).toMatch(/PENDIENTE DE COBRO +25,50 EUR/);
});

test.each<[string, (id: number) => unknown]>([
  ['paid', (id) => ana.cobrar(id)],
  ['delivered unpaid', (id) => ana.ponerEstado(id, 'entregado')],
  ['cancelled', (id) => ana.ponerEstado(id, 'cancelado')],
  ['deleted', (id) => ana.borrarPedido(id)],
  [
    'taken off the street behind his back',
    (id) => local.db.sql.run`UPDATE pedidos SET estado = 'listo' WHERE id = ${id}` && ana.get(R),
  ],
])('a driver is free again when his last order is %s', async (_, terminar) => {
  // Two orders, so that ending the first proves he stays out while one is left.
  const luis = await ponerEnTurno('Luis');
  const [a, b] = [await enLaCalle(luis), await enLaCalle(luis)];
  const estado = () => local.db.sql.get`SELECT estado_turno FROM repartidores`?.estado_turno;
  await terminar(a);
  expect(estado()).toBe('en_reparto');
  // Opened after the first order has ended, so that the event awaited below comes from the last
  // one.
  const pantalla = await local.pantalla();
  await terminar(b);
  expect(estado()).toBe('disponible');
  expect(await pantalla.espera('repartidor:actualizado')).toMatchObject({ estado_turno: 'disponible' });
});

test('the screens hear what a driver carries after each change of an order of his, though he stays out', async () => {
  const luis = await ponerEnTurno('Luis');
  // The third order is never touched; it keeps him on the street through all the changes.
  const [a, b] = [await enLaCalle(luis), await enLaCalle(luis), await enLaCalle(luis)];
  // Starts from 3 × 850 = 2550. The water adds 150 for 2700, a card part of 500 leaves 2200, and
  // undoing it restores 2700. Taking order a back removes its 1000, for 1700, and deleting b
  // leaves 850.
  for (const [cambiar, lleva] of [
    [() => ana.anadir(a, { producto_id: carta.agua.id }), 2700],
    [() => ana.cobrarParte(a, 'tarjeta', { importe: 500 }), 2200],
    [() => ana.deshacer(a), 2700],
    [() => ana.ponerEstado(a, 'listo'), 1700],
    [() => ana.borrarPedido(b), 850],
  ] as const) {
    // A new screen for each change, so that an event from the change before cannot satisfy the
    // wait.
    const pantalla = await local.pantalla();
    await cambiar();
    expect(await pantalla.espera('repartidor:actualizado')).toMatchObject({
      estado_turno: 'en_reparto',
      a_entregar: lleva,
    });
  }
});

test('the return charges what is unpaid, only the rest of what was paid in part, and leaves later orders', async () => {
  const luis = await ponerEnTurno('Luis');
  const [sinPagar, aMedias, pagado, luego] = [
    await enLaCalle(luis),
    await enLaCalle(luis),
    await aDomicilio(),
    await aDomicilio(),
  ];
  // 600 of 850 by card leaves 250, which the return must charge in cash.
  await ana.cobrarParte(aMedias, 'tarjeta', { importe: 600 });
  await ana.cobrarParte(pagado.id, 'tarjeta', { importe: 850 });
  await sacar(pagado.id, luis);
  // Assigned but not sent out, so the return must leave it as it was and it remains his one active
  // order.
  await asignar(luego.id, luis);

  // Sent twice on purpose: the part-paid order must end with two payments, not with a third for
  // the same 250.
  await local.pedirDosVeces(ana, 'POST', `${R}/${luis}/vuelta`);
  const entregado = { estado: 'entregado', estado_pago: 'pagado', hora_vuelta: expect.any(String) };
  expect(await Promise.all([sinPagar, aMedias, pagado.id, luego.id].map(ana.pedido))).toMatchObject([
    { ...entregado, metodo_pago: 'efectivo' },
    {
      ...entregado,
      metodo_pago: 'tarjeta',
      cobros: [{ importe: 600 }, { importe: 250, metodo: 'efectivo' }],
    },
    { ...entregado, metodo_pago: 'tarjeta' },
    { estado: luego.estado },
  ]);
  expect(await repartidor(luis)).toMatchObject({ estado_turno: 'disponible', pedidos_activos: 1 });
});

test('a shift is settled once: cash, float, hand-ins and tips each in their place', async () => {
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  const luis = await ponerEnTurno('Luis', 7000);
  // Another driver's order, large enough that it would show in Luis's sums if it leaked into them.
  await enLaCalle(await ponerEnTurno('Otro'), 9);
  // The four cost 850, 1700, 2550 and 3400, so each sum tells which orders went into it.
  const [efectivo, datafono, tarjeta, debe] = [
    await enLaCalle(luis, 1),
    await enLaCalle(luis, 2),
    await enLaCalle(luis, 3),
    await enLaCalle(luis, 4),
  ];
  await ana.cobrar(efectivo);
  await ana.cobrarParte(datafono, 'tarjeta', { importe: 1700 });
  await ana.cobrarParte(tarjeta, 'tarjeta', { importe: 2550 });
  // Both orders were paid by card. Only the one marked 'registrado' counts as card terminal;
  // 'ya_pagado' stays among the ordinary card payments.
  local.db.sql.run`INSERT INTO cobros_datafono_master (cobro_id, pedido_id, importe, estado)
    VALUES ('a', ${datafono}, 1700, 'registrado'), ('b', ${tarjeta}, 2550, 'ya_pagado')`;
  for (const [id, propina] of [
    [efectivo, 100],
    [datafono, 250],
    [tarjeta, 300],
  ]) {
    await ana.lograr('PUT', `/api/pedidos/${id}/propina`, { propina });
  }
  await ana.lograr('POST', '/api/caja/movimientos', { tipo: 'entrada', importe: 500, repartidor_id: luis });

  const propinas = { efectivo: 100, tarjeta: 550, total: 650 };
  // Cash is the 850 collected plus the 3400 still unpaid on the street: 4250. The float of 7000
  // makes 11 250, and the 500 already handed in leaves 10 750. Tips stay out of these sums; by
  // card they are 250 + 300 = 550.
  expect(await repartidor(luis)).toMatchObject({
    ...{
      efectivo_a_liquidar: 4250,
      a_entregar_total: 11_250,
      a_entregar: 10_750,
      pedidos_turno: 4,
      propinas,
    },
    pagos: { efectivo: { importe: 850 }, datafono: { importe: 1700 }, tarjeta: { importe: 2550, cuenta: 1 } },
  });
  expect(await ana.lograr('GET', `${R}/${luis}/liquidacion`)).toMatchObject({ efectivoEstimado: 3400 });

  // Once delivered unpaid, its 3400 is no longer expected from him, so the close-out finds 850 in
  // cash while still counting four orders.
  await ana.ponerEstado(debe, 'entregado');
  // An old time on each order shows whether the close-out rewrites `updated_at`, which it must
  // not.
  local.db.exec("UPDATE pedidos SET updated_at = '2026-01-01 10:00:00'");
  const { primera, repetida } = await local.pedirDosVeces(ana, 'POST', `${R}/${luis}/cierre-turno`, {
    imprimir: true,
  });
  expect(primera).toMatchObject({
    impresion: { ok: true },
    cierre: { pedidosContados: 4, efectivoTotal: 850, fondo: 7000, entregado: 500, propinas },
  });
  expect(repetida.cierre).toEqual(primera.cierre);
  expect((await ana.pedido(efectivo)).updated_at).toBe('2026-01-01 10:00:00');
  // On paper the total with float is 850 + 7000 = 78,50 €; the 500 handed in is not taken off that
  // line.
  const impresa = hoja('LIQUIDACION');
  expect(impresa).toMatch(
    /EFECTIVO A ENTREGAR +8,50 EUR[\s\S]*con fondo\) 78,50 EUR[\s\S]*Propinas +6,50 EUR/,
  );

  // Paid late, in a shift that may begin in the very second of the close-out.
  await ana.lograr('POST', `${R}/${luis}/turno`, { en_turno: true });
  await ana.cobrar(debe);
  expect(await repartidor(luis)).toMatchObject({ pedidos_turno: 0, a_entregar_total: 0 });
  // The reprint has to match the first paper to the letter, although an order of that shift has
  // been paid since.
  await ana.lograr('POST', `${R}/cierres/${primera.cierre.cierre_id}/imprimir`);
  expect(imprenta.salidas().filter(({ texto }) => texto === impresa)).toHaveLength(2);
  const formas = async (consulta: string) =>
    (await ana.lograr('GET', `${R}/${luis}/pagos${consulta}`)).pagos.map(
      ({ forma }: { forma: string }) => forma,
    );
  // The default is the current shift, which has no payments of its own. Asking for the day brings
  // back those of the closed shift, with the late cash payment last.
  expect(await formas('')).toEqual([]);
  expect(await formas(`?alcance=dia&fecha=${hoyYMD()}`)).toEqual([
    'efectivo',
    'datafono',
    'tarjeta',
    'efectivo',
  ]);
  expect(await formas('?alcance=dia&fecha=2020-01-01')).toEqual([]);
});

// Each order costs 17,00 €: what he owes while it is on the street, of that by estimate, and after his return.
test.each<[caso: string, antes: ('efectivo' | 'tarjeta')[], debe: number[]]>([
  ['nothing was paid', [], [1700, 1700, 1700]],
  ['a till had taken it all in cash', ['efectivo', 'efectivo'], [0, 0, 0]],
  ['a part was paid by card', ['tarjeta'], [700, 700, 700]],
  ['a till had taken a part in cash', ['efectivo'], [700, 700, 700]],
])('a driver owes the cash that he collects: %s', async (_caso, antes, debe) => {
  const luis = await ponerEnTurno('Luis');
  const { id } = await aDomicilio(2);
  // The first payment is 1000 and the second 700, so two of them cover the 1700 exactly and one
  // leaves 700 to collect.
  for (const [parte, metodo] of antes.entries()) {
    await ana.cobrarParte(id, metodo, { importe: parte ? 700 : 1000 });
  }
  await sacar(id, luis);
  const liquidacion = () => ana.lograr('GET', `${R}/${luis}/liquidacion`);
  // Read while he is still out; the third number is read after the return, when the estimate has
  // become real cash.
  const { efectivoTotal, efectivoEstimado } = await liquidacion();
  await ana.lograr('POST', `${R}/${luis}/vuelta`);
  expect([efectivoTotal, efectivoEstimado, (await liquidacion()).efectivoTotal]).toEqual(debe);
});

test('an order paid whole at a till before it left is none of his, and one that he confirmed himself is', async () => {
  const luis = await ponerEnTurno('Luis');
  const [enCaja, suyo] = [await aDomicilio(1), await aDomicilio(2)];
  for (const { id } of [enCaja, suyo]) await ana.cobrar(id);
  // Marks this payment as confirmed by the driver himself. Both orders are paid before leaving, so
  // the mark is all that makes these 1700 his.
  local.db.sql.run`UPDATE pedidos SET cobro_repartidor_cobro_id = 'c1' WHERE id = ${suyo.id}`;
  for (const { id } of [enCaja, suyo]) await sacar(id, luis);
  await ana.lograr('POST', `${R}/${luis}/vuelta`);
  expect((await repartidor(luis)).efectivo_a_liquidar).toBe(1700);

  // The customers were out, and came for theirs.
  const [entero, enPartes, luego] = [await enLaCalle(luis), await enLaCalle(luis), await enLaCalle(luis)];
  // Taken off the street before the payments, so none of the three adds to his 1700: not the one
  // paid whole, nor the one paid as a part of 850, nor the one paid after being marked delivered.
  for (const id of [entero, enPartes, luego]) await ana.ponerEstado(id, 'pendiente');
  await ana.cobrar(entero);
  await ana.cobrarParte(enPartes, 'efectivo', { importe: 850 });
  for (const id of [entero, enPartes, luego]) await ana.ponerEstado(id, 'entregado');
  await ana.cobrar(luego);
  expect((await repartidor(luis)).efectivo_a_liquidar).toBe(1700);
});

test('a base from before owes nothing twice either: its drivers are on the street, and some orders were paid', async () => {
  const luis = await ponerEnTurno('Luis');
  const [entero, aMedias, cobrado] = [await aDomicilio(), await aDomicilio(2), await aDomicilio(4)];
  await ana.cobrar(entero.id);
  await ana.cobrarParte(aMedias.id, 'efectivo', { importe: 600 });
  for (const { id } of [entero, aMedias, cobrado]) await sacar(id, luis);
  await ana.cobrar(cobrado.id);
  // Removes the view and the columns that record what was paid before leaving, so that reopening
  // has to work it out from the data. The payment is moved a minute later because it could share
  // its second with the departure. The view goes first, as SQLite will not drop a column that a
  // view still reads.
  local.db.exec(`UPDATE pedidos SET pagado_at = datetime(pagado_at, '+1 minute') WHERE id = ${cobrado.id};
    DROP VIEW cobrado;
    ALTER TABLE pedidos DROP COLUMN pagado_antes_de_salir;
    ALTER TABLE cobros_pedido DROP COLUMN antes_de_salir`);
  await reabrir();
  // 1700 less the 600 paid beforehand is 1100, plus the 3400 paid while he was out. The order paid
  // whole before leaving adds nothing.
  expect((await repartidor(luis)).efectivo_a_liquidar).toBe(1100 + 3400);
});

test('an unpaid order that leaves again is owed by whoever brings its cash, also after a card payment undone', async () => {
  const [luis, eva] = [await ponerEnTurno('Luis'), await ponerEnTurno('Eva')];
  const id = await enLaCalle(luis);
  // Luis brings it back unpaid and closes his shift, so the money cannot be his when the order
  // goes out again.
  await ana.ponerEstado(id, 'entregado');
  await ana.lograr('POST', `${R}/${luis}/cierre-turno`);
  await ana.ponerEstado(id, 'listo');
  // Gives the card part of 500 an authorised payment of the same amount. Undoing it must leave the
  // full 850 for Eva to collect.
  local.db.sql
    .run`INSERT INTO pagos (pedido_id, importe, parcial, estado) VALUES (${id}, 500, 1, 'autorizado')`;
  await ana.cobrarParte(id, 'tarjeta', { importe: 500 });
  await ana.deshacer(id);
  await sacar(id, eva);
  await ana.lograr('POST', `${R}/${eva}/vuelta`);
  expect(await ana.pedido(id)).toMatchObject({ estado_pago: 'pagado', metodo_pago: 'efectivo' });
  expect((await repartidor(eva)).efectivo_a_liquidar).toBe(850);
});

test('an order that its driver brought back, and whose payment was undone, is charged at the till and not to him', async () => {
  const luis = await ponerEnTurno('Luis');
  const { id } = await aDomicilio();
  // The cash was taken before he left, and after the undo the till takes it again with the order
  // off the street. At neither moment was it in his hands.
  await ana.cobrarParte(id, 'efectivo', { importe: 850 });
  await sacar(id, luis);
  await ana.ponerEstado(id, 'pendiente');
  await ana.deshacer(id);
  await ana.ponerEstado(id, 'entregado');
  await ana.cobrar(id);
  expect((await repartidor(luis)).efectivo_a_liquidar).toBe(0);
});

test('what a driver collected stays his to hand in when the order leaves again with another', async () => {
  const [luis, eva] = [await ponerEnTurno('Luis'), await ponerEnTurno('Eva')];
  const [aMedias, pagado] = [await enLaCalle(luis, 2), await enLaCalle(luis, 1)];
  await ana.cobrarParte(aMedias, 'efectivo', { importe: 1000 });
  await ana.cobrar(pagado);
  for (const id of [aMedias, pagado]) {
    await ana.ponerEstado(id, 'listo');
    await sacar(id, eva);
  }
  const deben = async () => [
    (await repartidor(luis)).efectivo_a_liquidar,
    (await repartidor(eva)).efectivo_a_liquidar,
  ];
  // Luis collected 1000 + 850 before the orders changed hands. Eva owes the remaining 700 of the
  // first and nothing for the second, which was already paid.
  expect(await deben()).toEqual([1850, 700]);
  // His close-out still counts both orders, although they are now out with Eva.
  const { cierre } = await ana.lograr('POST', `${R}/${luis}/cierre-turno`);
  expect(cierre).toMatchObject({ efectivoTotal: 1850, pedidosContados: 2 });
  await ana.lograr('POST', `${R}/${eva}/vuelta`);
  expect(await deben()).toEqual([0, 700]);
});

test('the deliveries of some days are listed, summed by driver and exported', async () => {
  const [ada, bea] = [await ponerEnTurno('Ada'), await ponerEnTurno('Bea')];
  // Builds a local time in March 2026 (months count from 0) and turns it into the UTC text that
  // the tables hold, so the expected local hours do not depend on the time zone.
  const hora = (dia: number, minuto: number, segundo = 0) =>
    textoUtc(new Date(2026, 2, dia, 20, minuto, segundo));
  for (const [quien, cantidad, dia, estado, metodo] of [
    [bea, 1, 5, 'entregado', 'efectivo'],
    [ada, 2, 5, 'entregado', 'tarjeta'],
    [ada, 3, 6, 'entregado', null],
    [ada, 4, 6, 'cancelado', null],
    [ada, 5, 9, 'entregado', 'efectivo'],
  ] as const) {
    const id = await enLaCalle(quien, cantidad);
    // A null method leaves the order unpaid and, through `&&`, without a return time. The last
    // change falls at minute 30 plus the quantity, which gives each row a time of its own.
    local.db.sql.run`UPDATE pedidos SET estado = ${estado}, metodo_pago = ${metodo},
      estado_pago = ${metodo ? 'pagado' : 'pendiente'}, created_at = ${hora(dia, 0)}, hora_salida = ${hora(dia, 0)},
      hora_vuelta = ${metodo && hora(dia, 29, 30)}, updated_at = ${hora(dia, 30 + cantidad)} WHERE id = ${id}`;
  }
  const dias = 'desde=2026-03-05&hasta=2026-03-06';
  // The cancelled order and that of 9 March are left out. The total of 5100 exceeds cash plus card
  // by the 2550 delivered unpaid.
  expect(await ana.lograr('GET', `${R}/estadisticas?${dias}&agrupar=dia`)).toMatchObject({
    filas: [
      { dia: '2026-03-05', nombre: 'Ada', tarjeta: 1700 },
      { dia: '2026-03-05', nombre: 'Bea', efectivo: 850 },
      { dia: '2026-03-06', nombre: 'Ada', efectivo: 0, total: 2550 },
    ],
    totales: { pedidos: 3, efectivo: 850, tarjeta: 1700, total: 5100 },
  });
  // Without grouping by day, both of Ada's deliveries fall into one row with no day.
  expect((await ana.lograr('GET', `${R}/estadisticas?${dias}&repartidor_id=${ada}`)).filas).toMatchObject([
    { pedidos: 2, dia: null },
  ]);
  const todos = await ana.lograr('GET', `/api/repartos?${dias}&todos=1`);
  expect(todos).toHaveLength(4);
  // The screens ask for less of each.
  const filas = await ana.lograr('GET', `/api/repartos?${dias}&todos=1&filas=1`);
  expect(todos).toMatchObject(filas);
  expect(filas[0]).toMatchObject({ total: 3400, forma_cobro: 'pendiente', repartidor_nombre: 'Ada' });

  const csv = await ana.get(`/api/repartos/exportar.csv?${dias}`);
  expect(csv.cabeceras.get('content-disposition')).toContain('"repartos_2026-03-05_a_2026-03-06.csv"');
  // Newest first, without the cancelled order and with no line break after the last row. From
  // 20:00:00 to 20:29:30 is written as 30 minutes; without a return both last fields stay empty.
  expect(csv.cuerpo.split('\r\n').slice(1)).toEqual([
    '3;6/3/2026;20:33;Ada;;;Calle Mayor 5;25,50;Pendiente;20:00;;',
    '2;5/3/2026;20:32;Ada;;;Calle Mayor 5;17,00;Tarjeta;20:00;20:29;30',
    '1;5/3/2026;20:31;Bea;;;Calle Mayor 5;8,50;Efectivo;20:00;20:29;30',
  ]);
  // A date with the right shape that does not exist, a text that is no date and an unknown scope
  // are refused, not replaced by a default.
  for (const ruta of [
    '/api/repartos?desde=2026-02-30',
    `${R}/estadisticas?hasta=x`,
    `${R}/${ada}/pagos?alcance=semana`,
  ]) {
    expect((await ana.get(ruta)).status).toBe(400);
  }
});
