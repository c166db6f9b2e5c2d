/*
 * Plays the sale at the till from the first tap to the change, with hurried fingers, lost answers
 * and prices that move meanwhile. `venderDosColas` brings a test up to the choice of how to pay,
 * `leido` tells what the dialog says, and `pedidos` what the server has really booked; many checks
 * compare the two. Failures are staged by intercepting the payment request or by disconnecting the
 * printer. Before each test a new window is opened on a touch screen of 1024 by 768, and some taps
 * depend on that size.
 */
import type { Locator, Page, Route } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import type { PedidoCompleto } from '../comun/tipos/pedido.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { abrirEnCadaPrueba, imprenta, local } from './escena.ts';
import { tocarDosVeces } from './manos.ts';

let pagina: Page;

abrirEnCadaPrueba();
beforeEach(async () => {
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  pagina = await local.abrirVentana({ viewport: { width: 1024, height: 768 }, hasTouch: true });
});

const boton = (name: string) => pagina.getByRole('button', { name, exact: true });
const dialogo = () => pagina.getByRole('dialog');
/**
 * A bare touch near the bottom left corner, outside the dialog; it goes by coordinates, so it
 * needs the window height set above.
 */
const fuera = () => pagina.touchscreen.tap(10, 760);
const pedidos = (): Promise<PedidoCompleto[]> => local.persona('Ana').lograr('GET', '/api/pedidos');

/** Two colas, 5,00 €, up to the choice of how to pay. */
async function venderDosColas(): Promise<void> {
  await boton('Familia Bebidas').tap();
  const cola = pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' });
  // One cola costs 2,50 €, the figure behind the totals in the tests that follow.
  for (let i = 0; i < 2; i++) await cola.tap();
  await boton('Abrir caja / Cobrar').tap();
}

/** The text of the dialog on one row, with plain blanks. */
const leido = async (): Promise<string> => (await dialogo().innerText()).replace(/\s+/g, ' ');

test('a cash sale: what is missing, the change, the drawer and the ticket', async () => {
  await venderDosColas();
  await boton('Efectivo').tap();
  const entregado = pagina.getByLabel('Dinero entregado por el cliente');
  // The rows go through the limits: nothing typed, one cent short, the exact sum, and a negative
  // amount, which is treated as if nothing had been typed.
  for (const [texto, diferencia, sePuede] of [
    ['', 'Total a pagar: 5,00 € Dinero', false],
    ['4,99', 'Faltan 0,01 €', false],
    ['5', 'Cambio: 0,00 €', true],
    ['-20', 'Total a pagar: 5,00 € Dinero', false],
  ] as const) {
    await entregado.fill(texto);
    // Text and button are compared together, so a failure shows at once which amount was on screen
    // and both of its results.
    expect([await leido(), await boton('Cobrar').isEnabled()]).toEqual([
      expect.stringContaining(diferencia),
      sePuede,
    ]);
  }
  await entregado.fill('');
  // A string is gone through character by character, so this taps 2 and then 0.
  for (const tecla of '20') await boton(tecla).tap();
  expect(await leido()).toContain('Cambio: 15,00 €');
  // The customer takes back his note and gives another.
  await boton('Intro').tap();
  // Coming back to the field, a single "Borrar" has to clear the whole 20, otherwise 5 and 0 would
  // be added behind what was left of it.
  await entregado.tap();
  for (const tecla of ['Borrar', '5', '0']) await boton(tecla).tap();
  expect(await leido()).toContain('Cambio: 45,00 €');
  await entregado.tap();
  // This time nothing is deleted first: the first key replaces the 50. The change then falls from
  // 45,00 to 15,00 €.
  for (const tecla of '20') await boton(tecla).tap();

  await boton('Cobrar').tap();
  await pagina.getByText('¡Pago recibido!').waitFor();
  expect(await leido()).toContain(
    'Abrir caja — Pedido #1 Abrir cajón ¡Pago recibido! Cambio a devolver: 15,00 €',
  );
  // A reload after the payment must find an empty sale, not the one just charged.
  await pagina.reload();
  await pagina.getByText('Toca un producto para añadirlo al pedido').waitFor();

  await local.todoHecho();
  // Outputs that cut the paper are the tickets; the drawer's opening may come on its own. Exactly
  // one ticket is allowed, and the drawer openings of all outputs have to add up to one.
  const [ticket, ...otros] = imprenta.salidas('Tickets').filter(({ cortes }) => cortes);
  expect(otros).toEqual([]);
  expect(ticket?.texto).toMatch(/2\s*x?\s*Cola[\s\S]*TOTAL\s+5,00/i);
  expect(imprenta.salidas('Tickets').reduce((suma, { cajon }) => suma + cajon, 0)).toBe(1);
});

test('a drawer that stays shut says so beside the change', async () => {
  // The printer is disconnected before the sale. The payment has to go through all the same, with
  // the notice shown beside the change.
  imprenta.impresoras([{ nombre: 'Tickets', conectada: false }]);
  await venderDosColas();
  await boton('Efectivo').tap();
  await boton('5').tap();
  await boton('Cobrar').tap();
  await pagina.getByText('El cajón no se ha abierto: ábrelo con la llave').waitFor();
  expect(await leido()).toContain('Cambio a devolver: 0,00 €');
});

test('a hurried hand adds what it aims at, and nothing else', async () => {
  await pagina.clock.install();
  /** The page's clock stands still meanwhile: on a busy machine too, no time passes between the taps. */
  const golpear = async (donde: Locator, veces: number) => {
    // A trial tap waits until the button can be touched, without touching it, so the position
    // measured next is a settled one.
    await donde.tap({ trial: true });
    const { x = 0, y = 0 } = (await donde.boundingBox()) ?? {};
    // `pauseAt` needs a moment that is not in the past, so it goes a minute ahead; the jump also
    // lets delays left over from earlier taps run out.
    await pagina.clock.pauseAt((await pagina.evaluate(() => Date.now())) + 60_000);
    // The taps go to a fixed point and not to the button, so the later ones hit whatever has taken
    // its place, as a finger would.
    for (let i = 0; i < veces; i++) await pagina.touchscreen.tap(x + 20, y + 20);
    await pagina.clock.resume();
  };
  // The second tap falls where the family was and a product may now be, and it must not add one.
  await golpear(boton('Familia Bebidas'), 2);
  const producto = pagina.getByTitle('Añadir al pedido');
  for (const nombre of ['Cola', 'Agua']) await producto.filter({ hasText: nombre }).tap();
  await pagina.getByRole('button', { name: /^Cola.* ud/ }).tap();
  // Three more on the last line make 4 Agua. The double tap on the first line then removes Cola,
  // and its second touch must spare the Agua that moves up: 4 at 1,50 € give the 6,00 € expected.
  await golpear(boton('Añadir uno').last(), 3);
  await golpear(boton('Eliminar línea').first(), 2);
  const papel = await pagina.getByRole('complementary').innerText();
  expect(papel.replace(/\s+/g, ' ')).toMatch(/ 4 Agua .* Total 6,00 €/);
});

test('a payment that fails is tried again on the same order, and never left alone while on its way', async () => {
  await venderDosColas();
  await boton('Tarjeta').tap();

  // One route for the whole test: a request that is on its way when a route ends never gets its answer.
  let soltar = () => {};
  // The promise holds the first answer back until `soltar` is called, which gives the test time to
  // try to close the dialog while the payment is on its way.
  const retenido = new Promise<void>((resolver) => {
    soltar = resolver;
  });
  // Used up in order, one per payment attempt. The first never reaches the server and gets an
  // error; the second is really booked there, and then its answer is thrown away.
  const peripecias: ((ruta: Route) => Promise<void>)[] = [
    async (ruta) => {
      await retenido;
      await ruta.fulfill({ status: 500, json: { error: 'El disco está lleno' } });
    },
    async (ruta) => {
      await ruta.fetch();
      await ruta.abort();
    },
  ];
  await pagina.route('**/cobros', (ruta) => peripecias.shift()?.(ruta));
  const enCamino = pagina.waitForRequest('**/cobros');
  await boton('Confirmar cobro con tarjeta').tap();
  // Without this wait, Escape could come before the request has left, and the dialog would have
  // every right to close.
  await enCamino;
  await pagina.keyboard.press('Escape');
  await fuera();
  expect(await leido()).toContain('Cobrando…');
  soltar();
  await pagina.getByText('El disco está lleno').waitFor();
  expect(await leido()).toContain('Pedido #1');
  // The refused attempt leaves the order made but with no payment, so trying again has something
  // to go on from.
  expect(await pedidos()).toMatchObject([{ estado_pago: 'pendiente', cobros: [] }]);

  // Closed and opened again it is still the same order; this time only the answer is lost.
  await boton('Cerrar').tap();
  await boton('Abrir caja / Cobrar').tap();
  await boton('Tarjeta').tap();
  await boton('Confirmar cobro con tarjeta').tap();
  await pagina.getByText('¡Pago recibido!').waitFor();
  // One order with one payment of 500 cents: neither closing the dialog nor the lost answer has
  // produced a second of either.
  expect(await pedidos()).toMatchObject([
    { estado_pago: 'pagado', cobrado: 500, cobros: [{ metodo: 'tarjeta', importe: 500 }] },
  ]);
});

test('an order that was made to be paid gives way to what the sale has become', async () => {
  await venderDosColas();
  await boton('Tarjeta').tap();
  await pagina.route('**/cobros', (ruta) =>
    ruta.fulfill({ status: 500, json: { error: 'El disco está lleno' } }),
  );
  await boton('Confirmar cobro con tarjeta').tap();
  await pagina.getByText('El disco está lleno').waitFor();
  // The order already exists because of the attempt to pay, but it is held back from the kitchen.
  expect(await pedidos()).toMatchObject([{ total: 500, cocina_retenida: 1 }]);
  await boton('Cerrar').tap();
  await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Agua' }).tap();
  await boton('Aceptar pedido').tap();
  await pagina.getByText('Pedido enviado a cocina.').waitFor();
  // Still one order: the Agua was added to it, 500 + 150 = 650 cents, and accepting it lets it go
  // to the kitchen.
  expect(await pedidos()).toMatchObject([{ total: 650, cocina_retenida: 0 }]);
});

test('an order that comes to more than the customer was asked for is not charged until somebody has seen it', async () => {
  await venderDosColas();
  local.db.sql.run`UPDATE productos SET precio = 300 WHERE nombre = 'Cola'`; // no screen has been told yet
  await boton('Efectivo').tap();
  await pagina.getByLabel('Dinero entregado por el cliente').fill('5');
  // The screen still believes in 5,00 €, while the server now makes it 2 × 3,00 €. The payment is
  // turned back and the dialog takes the new total, so the 5,00 € handed over are 1,00 € short.
  await boton('Cobrar').tap();
  await pagina.getByText('El pedido suma 6,00').waitFor();
  expect(await leido()).toContain('Faltan 1,00 €');
  expect(await pedidos()).toMatchObject([{ estado_pago: 'pendiente' }]);
  await pagina.getByLabel('Dinero entregado por el cliente').fill('10');
  await boton('Cobrar').tap();
  await pagina.getByText('¡Pago recibido!').waitFor();
  expect(await leido()).toContain('Cambio a devolver: 4,00 €');
  expect(await pedidos()).toMatchObject([{ estado_pago: 'pagado', total: 600 }]);
});

test('the drawer opens by hand with who, what for and how much', async () => {
  await venderDosColas();
  await boton('Abrir cajón').tap();
  const cajon = pagina.getByRole('dialog', { name: 'Abrir el cajón' });
  const abrir = cajon.getByRole('button', { name: 'Abrir cajón' });
  await cajon.getByRole('radio', { name: /^Salida de efectivo/ }).tap();
  await cajon.getByRole('button', { name: 'Proveedor' }).tap();
  await pagina.getByRole('option', { name: '+ Proveedor nuevo' }).tap();
  await cajon.getByLabel('Nombre del proveedor nuevo').fill('Frutas Paco');
  await cajon.getByLabel('¿Quién abre el cajón?').fill('Ana');
  expect(await abrir.isEnabled()).toBe(false);
  // An unusually large amount asks for a confirmation first. Cancelling it has to return to the
  // form with the supplier and the name still filled in.
  await cajon.getByLabel('Importe').fill('1000');
  await abrir.tap();
  await pagina.getByText('¿Anotar esta salida de todos modos?').waitFor();
  // The confirmation lies on top of the form, so the last "Cancelar" is its own.
  await boton('Cancelar').last().tap();
  await cajon.getByLabel('Importe').fill('12,5');
  await abrir.tap();
  await cajon
    .getByText('Cajón abierto. Queda anotado en Caja: «Pago a proveedor: Frutas Paco» (salida de 12,50 €).')
    .waitFor();
  await cajon.getByRole('button', { name: 'Cerrar' }).tap();
  // With the drawer dealt with, the payment behind it has to be where it was left.
  await boton('Efectivo').waitFor();

  // The single entry, of 1250 cents, shows that the cancelled 1000 € were not noted down.
  expect(await local.persona('Ana').lograr('GET', '/api/caja/pendiente')).toMatchObject({
    salidas: [{ proveedor_nombre: 'Frutas Paco', importe: 1250, usuario_nombre: 'Ana' }],
  });
});

test('a slow double tap removes one line, books no card payment and leaves the change on screen', async () => {
  await pagina.clock.install();
  await boton('Familia Bebidas').tap();
  for (const nombre of ['Agua', 'Cola'])
    await pagina.getByTitle('Añadir al pedido').filter({ hasText: nombre }).tap();
  // The second argument is what the first tap brings about: with Agua gone, Cola is left at 2,50
  // €. The second tap falls when the lines have already moved, and must not take Cola too.
  await tocarDosVeces(boton('Eliminar línea').first(), pagina.getByText(/^Total\s*2,50/));
  await boton('Abrir caja / Cobrar').tap();

  await tocarDosVeces(boton('Tarjeta'), pagina.getByText('Importe a cobrar con tarjeta'));
  await boton('Atrás').tap();
  // The second tap on "Tarjeta" came with the card screen already showing. That no order exists
  // proves it did not confirm the payment.
  expect(await pedidos()).toEqual([]);

  await boton('Efectivo').tap();
  await pagina.getByLabel('Dinero entregado por el cliente').fill('10');
  // The second tap lands on the screen with the change, which must neither close nor lose its 7,50
  // €, from 10,00 less 2,50.
  await tocarDosVeces(boton('Cobrar'), pagina.getByText('¡Pago recibido!'));
  expect(await leido()).toContain('Cambio a devolver: 7,50 €');
});

test('a typed extra goes with the order; half typed, it is asked for first, and dropped with an order that is given up', async () => {
  const concepto = pagina.getByLabel('Concepto del coste extra');
  const importe = pagina.getByLabel('Importe del coste extra en euros');
  const aceptar = boton('Intro');
  await boton('Familia Bebidas').tap();
  const cola = pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' });
  await cola.tap();
  await concepto.fill('Vela');
  await importe.tap();
  await boton('3').tap();
  // With both fields filled, "Intro" adds the extra as a line of the sale and leaves the fields
  // free for another.
  await aceptar.tap();
  await pagina.getByText('Extra: Vela').waitFor();

  await concepto.tap();
  await concepto.fill('Tarta');
  await boton('Aceptar pedido').tap(); // the keyboard is open, and clear of it
  await pagina.getByText('Escribe el concepto y un importe mayor que cero').waitFor();
  // A concept without an amount stops the order before it is made, so nothing can reach the
  // kitchen without the extra.
  expect(await pedidos()).toEqual([]);
  await importe.fill('4');
  // The second extra has not been confirmed with "Intro". Going on to the payment takes it in:
  // 2,50 + 3,00 + 4,00 make the 9,50 € shown.
  await boton('Abrir caja / Cobrar').tap();
  await boton('Efectivo').waitFor();
  expect(await leido()).toContain('Total 9,50 €');
  await boton('Cerrar').tap();
  await boton('Aceptar pedido').tap();
  await pagina.getByRole('button', { name: /^Pedido enviado a cocina/ }).waitFor();
  expect([await concepto.inputValue(), await importe.inputValue()]).toEqual(['', '']);
  expect(await pedidos()).toMatchObject([{ total: 950 }]);

  await boton('Familia Bebidas').tap();
  await cola.tap();
  // Typed and not added: cancelling the order has to clear the field as well, or the next customer
  // would be charged for it.
  await concepto.fill('Globos');
  await boton('Cancelar').tap();
  await boton('Cancelar el pedido').tap();
  await expect.poll(() => concepto.inputValue()).toBe('');
});

test('a typed extra alone is stopped before any money is taken, and goes once it has a product', async () => {
  await pagina.getByLabel('Concepto del coste extra').fill('Vela');
  await pagina.getByLabel('Importe del coste extra en euros').fill('3');
  // Enter makes the extra a line, so the sale is not empty and the button can be pressed; the
  // refusal comes from its having no product.
  await pagina.keyboard.press('Enter');
  await boton('Abrir caja / Cobrar').tap();
  await pagina.getByText('Un coste extra no puede ir solo').waitFor();
  expect(await dialogo().count()).toBe(0);
  await venderDosColas();
  // The extra has waited in the sale: 3,00 € and two colas at 2,50 € make 8,00 €.
  expect(await leido()).toContain('8,00 €');
});
