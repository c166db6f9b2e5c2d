/*
 * Journeys through the dialog of an order already sent, from its lines to its payment. Each test
 * starts with order 1 open: two Hamburguesa at 8,50 € and two Cola at 2,50 €, 22,00 € in all. The
 * test acts on the dialog, while `guardado` tells what has been stored, in cents, so screen and
 * data are checked apart. Several tests step in between the two by losing an answer, stopping the
 * page's clock or changing the order where the screen cannot see it, because the aim is that
 * nothing is charged or added twice or unseen.
 */
import { expect, test } from 'vitest';
import { registrarCobro } from '../server/services/caja/registrarCobro.ts';
import { copiarProductoACarta } from '../server/services/catalogo/clonarProducto.ts';
import { actualizarProducto } from '../server/services/catalogo/productosService.ts';
import { agregarItem } from '../server/services/pedidos/lineas/lineasPedido.ts';
import { abrirPasarela } from '../test/terceros/pasarela.ts';
import {
  abrirConElDedo,
  abrirPedidoEnCadaPrueba,
  dialogo,
  guardado,
  linea,
  pagina,
  tocar,
} from './dialogoDePedido.ts';
import { carta, local } from './escena.ts';
import { boton, leido, perderRespuesta } from './manos.ts';

abrirPedidoEnCadaPrueba();

/**
 * Taken from the stored order and not from the screen: who paid, how many cents and by what means,
 * in the order in which they were booked.
 */
const cobros = async () =>
  (await guardado()).cobros.map(({ comensal, importe, metodo }) => [comensal, importe, metodo]);

test('a sent order is corrected, and its bill is split', async () => {
  await boton(linea('Cola'), 'Quitar esta línea').click();
  // Brings back the line just removed, so the two Cola still count in the totals below.
  await tocar('Rescatar');
  await linea('Cola').waitFor();
  await tocar('Añadir producto');
  await dialogo().getByRole('searchbox').fill('agu');
  await tocar(/^Agua/);
  // A treat stays on the bill at 0,00 €, so only the 2,50 € of the extra are added: 22,00 + 2,50 =
  // 24,50 €.
  await boton(linea('Agua'), 'Invitar').click();
  await linea('Agua').getByText('0,00 € (valía 1,50 €)').waitFor();
  await pagina.getByPlaceholder('Coste extra (concepto)').fill('Vela');
  await pagina.getByPlaceholder('€', { exact: true }).fill('2,5');
  await pagina.keyboard.press('Enter');
  await dialogo().getByText('24,50 €').waitFor();

  await tocar('Dividir cuenta');
  // One of the two Hamburguesa goes to Rocío: 8,50 €.
  await tocar('Añadir uno de Hamburguesa');
  await pagina.getByLabel('Nombre del comensal').fill('Rocío');
  await tocar('Cobrar en efectivo');
  await dialogo().getByText('1 de 2 por pagar').waitFor();
  await dialogo().getByRole('tab', { name: 'A partes iguales' }).click();
  // From two people to three. The 16,00 € left do not divide evenly, so the first share carries
  // the odd cent: 5,34, 5,33 and 5,33.
  await tocar('Más personas');
  await tocar('Efectivo');
  // The list gets shorter once the first share is booked; only then is the next tap meant for the
  // next share.
  await dialogo().getByText('Persona 3').waitFor({ state: 'detached' });
  await tocar('Efectivo');
  await dialogo().getByText('Resto de la cuenta').waitFor();
  await tocar('Listo');
  // The last 5,33 € are charged from the order itself, outside the split.
  await tocar(/^Cobrar lo que falta \(5,33/);
  await boton(dialogo(), 'Ver cobros').waitFor();
  await boton(dialogo(), 'Ver factura').waitFor();
  expect(await cobros()).toEqual([
    ['Rocío', 850, 'efectivo'],
    ['Persona 2', 534, 'efectivo'],
    ['Persona 3', 533, 'efectivo'],
    [expect.anything(), 533, 'efectivo'],
  ]);
  expect(await guardado()).toMatchObject({ total: 2450, estado_pago: 'pagado' });
});

test('once it is a delivery it takes what only the delivery menu sells', async () => {
  const { producto } = copiarProductoACarta(local.db, carta.cola.id, {
    carta: 'domicilio',
    categoria_id: carta.bebidas.id,
  });
  // Its own name and price tell the copy apart from the Cola of the other menu.
  actualizarProducto(local.db, producto.id, { nombre: 'Cola de reparto', precio: 300 });
  await tocar('Mover a delivery');
  await dialogo().getByLabel('Nombre del cliente').fill('Luis');
  await dialogo().getByLabel('Dirección de entrega').fill('Mayor 1');
  await tocar('Confirmar');
  await tocar('Añadir producto');
  await dialogo().getByRole('searchbox').fill('de reparto');
  await tocar(/^Cola de reparto/);
  await linea('Cola de reparto').waitFor();
  // The lines already there keep their price; only the new one adds its 3,00 €.
  expect(await guardado()).toMatchObject({ tipo: 'delivery', total: 2200 + 300 });
});

test('a second tap on a product that has just been added finds nothing to charge nor to take away', async () => {
  await abrirConElDedo();
  // Measured before the products take over the dialog, to know where the charge button stands.
  const cobrar = await boton(dialogo(), /^Abrir caja/).boundingBox();
  await boton(dialogo(), 'Añadir producto').tap();
  await boton(dialogo(), 'Familia Bebidas').tap();
  // Nobody has asked for the keyboard.
  expect(await pagina.getByRole('group', { name: /^Teclado/ }).count()).toBe(0);
  const agua = dialogo().getByTitle('Añadir al pedido').filter({ hasText: 'Agua' });
  const muro = await agua.locator('..').boundingBox();
  // The products end to the left of where the charge button was, so a second tap on one of them
  // cannot fall on it. Without a box for the button, the comparison is with 0 and fails.
  expect((muro?.x ?? 0) + (muro?.width ?? 0)).toBeLessThan(cobrar?.x ?? 0);
  const { x = 0, y = 0, height = 0 } = (await agua.boundingBox()) ?? {};
  await pagina.clock.install();
  // With the clock stopped, the time between the taps is what the test says and not what the
  // machine takes.
  await pagina.clock.pauseAt(Date.now() + 60_000);
  await agua.tap();
  await linea('Agua').waitFor();
  // Where «Quitar uno» of the lines has come to stand: a second later it still ignores the finger.
  await pagina.clock.runFor(1_000);
  // Three heights of the place where the product was, near its left edge, so that whatever line
  // button now stands there gets hit.
  for (const parte of [0.2, 0.5, 0.8]) await pagina.touchscreen.tap(x + 25, y + height * parte);
  await pagina.clock.resume();
  await boton(linea('Agua'), 'Añadir uno').tap();
  // One Agua from the product and one from «Añadir uno». A stray tap that counted would leave
  // another total.
  await expect.poll(async () => (await guardado()).total).toBe(2200 + 2 * 150);
});

test('what is tried again because its answer was lost is done once, and the next time it is done again', async () => {
  // Covers adding or changing a line as well as a payment. The server carries out the request, but
  // the page never learns of it.
  const perder = () => perderRespuesta(pagina, /\/(items|cobros)(\/\d+)?$/);
  const noContesta = () => dialogo().getByText('Tavol no contesta').waitFor();
  const agua = () => dialogo().getByTitle('Añadir al pedido').filter({ hasText: 'Agua' });
  await tocar('Añadir producto');
  await tocar('Familia Bebidas');
  await perder();
  await agua().click();
  await noContesta();
  // The same tap repeated must find the Agua already added, and not add a second.
  await agua().click();
  await linea('Agua').waitFor();
  await perder();
  const unoMas = boton(linea('Agua'), 'Añadir uno');
  await unoMas.click();
  await noContesta();
  // The first of these two clicks repeats the one whose answer was lost and adds nothing; the
  // second is a new one. That makes 3 Agua, not 4.
  await unoMas.click();
  await unoMas.click();
  await expect.poll(async () => (await guardado()).total).toBe(2200 + 3 * 150);

  await tocar('Dividir cuenta');
  await dialogo().getByRole('tab', { name: 'A partes iguales' }).click();
  await tocar('Más personas');
  await perder();
  await tocar('Efectivo');
  await noContesta();
  await dialogo().getByText('Cobros realizados').waitFor();
  // Repeats the payment that was booked without an answer, so it charges nothing more; the tap
  // after it takes the next share.
  await tocar('Efectivo');
  await dialogo().getByText('Persona 3').waitFor({ state: 'detached' });
  await tocar('Efectivo');
  await dialogo().getByText('Resto de la cuenta').waitFor();
  // Three taps, two payments: 26,50 € among three gives 8,84 € for the first and 8,83 € for the
  // second.
  expect((await cobros()).map(([, importe]) => importe)).toEqual([884, 883]);
});

test('every unit of a treat takes its PIN, on the sale and once it is sent', async () => {
  const ana = local.persona('Ana');
  await ana.lograr('POST', '/api/supervisores/supervisor', { pin: '9999' });
  // Setting the PIN for treats takes the supervisor's own, sent in a header.
  await ana.lograr(
    'PUT',
    '/api/supervisores/pin/invitaciones',
    { pin: '2222' },
    { 'X-Pin-Supervisor': '9999' },
  );
  // The keys go to the page and not to a field, so the dialog has to be there before typing.
  const ponerPin = async () => {
    await pagina.getByRole('dialog', { name: 'PIN de invitaciones' }).waitFor();
    await pagina.keyboard.type('2222');
    await tocar('Aceptar');
  };
  // Closes order 1, to start a sale from nothing.
  await pagina.keyboard.press('Escape');
  await boton(pagina, 'Nuevo pedido').click();
  await boton(pagina, 'Familia Bebidas').click();
  await boton(pagina, /^Agua/).first().click();
  const papel = pagina.getByRole('complementary');
  await boton(papel, /^Invitar/).click();
  await ponerPin();
  await boton(papel, 'Añadir uno').click();
  // The PIN given for the first unit does not cover the second.
  await ponerPin();
  await boton(pagina, 'Aceptar pedido').click();
  await pagina.getByText('Pedido enviado a cocina.').waitFor();
  const regalo = async () => (await ana.pedido(2)).items.map((una) => [una.cantidad, una.invitacion_tipo]);
  expect(await regalo()).toEqual([[2, 'invitacion']]);

  await boton(pagina, 'Pedidos').click();
  await boton(pagina, 'Pedido 2').click();
  await boton(linea('Agua'), 'Añadir uno').click();
  await ponerPin();
  // The same holds for an order already sent: the third unit is added only after its PIN, and it
  // is a treat like the others.
  await expect.poll(regalo).toEqual([[3, 'invitacion']]);
});

test('what is typed and not added goes along with the larger button, or is said to be wrong', async () => {
  const concepto = pagina.getByPlaceholder('Coste extra (concepto)');
  const importe = pagina.getByPlaceholder('€', { exact: true });
  await concepto.fill('Vela');
  // With a concept and no amount the dialog stays open and says what is missing, instead of
  // dropping what was typed.
  await tocar('Listo');
  await dialogo().getByText('El coste extra necesita un concepto y un importe').waitFor();
  await importe.fill('2,5');
  await tocar('Listo');
  await dialogo().waitFor({ state: 'detached' });
  // «Listo» has added the extra before closing: 22,00 + 2,50 €.
  expect((await guardado()).total).toBe(2200 + 250);

  await boton(pagina, 'Pedido 1').click();
  await concepto.fill('Tarta');
  await importe.fill('6');
  // The extra has to be added before the charge, so that the paid total includes it: 24,50 + 6,00
  // = 30,50 €.
  await tocar(/^Abrir caja/);
  await dialogo().getByText('Pagado', { exact: true }).waitFor();
  expect(await guardado()).toMatchObject({ total: 2450 + 600, estado_pago: 'pagado' });
});

test('the touch that leaves a note being typed does what it was aimed at, too', async () => {
  await abrirConElDedo();
  const anotar = async (plato: string, nota: string) => {
    // The button is named after the note once there is one, so the pattern takes both the empty
    // one and the one written earlier.
    await boton(linea(plato), /nota para las|muy hecha/).tap();
    // The dialog makes room for the keyboard, and its lower buttons move up.
    await pagina.getByRole('group', { name: 'Teclado en pantalla' }).waitFor();
    await pagina.getByLabel('Nota de la línea').fill(nota);
  };
  await anotar(
    'Hamburguesa',
    'muy hecha, en pan de centeno, partida por la mitad, con la salsa aparte y las patatas sin sal ni pimienta',
  );
  // The note is still open. This one tap has to store it and also raise the Cola from 2 to 3.
  await boton(linea('Cola'), 'Añadir uno').tap();
  await boton(linea('Cola'), /^nota para las 3/).waitFor();
  // The long note stands higher than its field: as that closes, what is below moves down.
  await anotar('Hamburguesa', 'muy hecha');
  await boton(linea('Cola'), 'Añadir uno').tap();
  await boton(linea('Cola'), /^nota para las 4/).waitFor();
  await anotar('Cola', 'sin hielo');
  // Here the tap that leaves the note opens the products, and the note must be kept all the same.
  await boton(dialogo(), 'Añadir producto').tap();
  await boton(dialogo(), 'Familia Bebidas').waitFor();
  await expect
    .poll(async () => (await guardado()).items.map(({ cantidad, notas }) => [cantidad, notas]))
    .toEqual([
      [2, 'muy hecha'],
      [4, 'sin hielo'],
    ]);
});

// Both cases must end alike, with one card payment for the share; in the second the customer's
// link gets there first.
test.for([
  ['is charged by card', false],
  ['was paid by its link at the last moment is not charged again', true],
] as const)('«Ya pagó en el datáfono»: a part that %s', async ([, porElEnlace]) => {
  const pasarela = abrirPasarela(local);
  await tocar('Dividir cuenta');
  await dialogo().getByRole('tab', { name: 'A partes iguales' }).click();
  await tocar('Más personas');
  await tocar('Tarjeta');
  // Stops the cashier's confirmation on its way. In the second case the link is paid meanwhile, so
  // the confirmation reaches the server when the share is already settled.
  await pagina.route(
    '**/cobro-qr/1',
    async (ruta) => {
      if (porElEnlace) await pasarela.avisar(await pasarela.abrir(`${local.url}/pago/1/tarjeta?pago=1`));
      await ruta.continue();
    },
    { times: 1 },
  );
  await tocar('Ya pagó en el datáfono');
  await dialogo().getByText('Cobros realizados').waitFor();
  await boton(dialogo(), 'Más personas').waitFor();
  // 22,00 € among three gives 7,34 € for the first, booked once, and two people are left to pay.
  expect(await cobros()).toEqual([['Persona 1', 734, 'tarjeta']]);
  expect(await leido(dialogo())).toContain('entre 2 personas');
});

test('whoever closes the split bill on a QR is asked for the card terminal, and what it charged is booked once', async () => {
  const pasarela = abrirPasarela(local);
  const pregunta = pagina.getByRole('alertdialog');
  const { keyboard, mouse } = pagina;
  await tocar('Dividir cuenta');
  await dialogo().getByRole('tab', { name: 'A partes iguales' }).click();
  await tocar('Tarjeta');
  // Giving up and starting over uses up a payment attempt: the one below is the third, hence
  // `pago=3`.
  await boton(dialogo(), 'Cancelar').click();
  await tocar('Tarjeta');
  // Four ways out of the dialog, and each must meet the same question while the QR for 11,00 €,
  // half the bill, is waiting.
  for (const cerrar of [
    () => tocar('Cerrar'),
    () => keyboard.press('Escape'),
    () => mouse.click(5, 5),
    () => tocar('Listo'),
  ]) {
    await cerrar();
    await pregunta.getByText('¿Ha cobrado el datáfono los 11,00').waitFor();
    // No key answers.
    for (const tecla of ['Enter', 'Escape']) await keyboard.press(tecla);
    // The key puts the question away without an answer; the QR stays, and the next way out can be
    // tried.
    await pregunta.waitFor({ state: 'detached' });
    await dialogo().getByRole('img', { name: /^QR/ }).waitFor();
  }
  await tocar('Listo');
  await boton(pregunta, 'No ha cobrado').click();
  await boton(dialogo(), 'Dividir cuenta').waitFor();
  // Answering that the terminal has not charged leaves the split with nothing booked.
  expect(await cobros()).toEqual([]);

  await tocar('Dividir cuenta');
  await dialogo().getByRole('tab', { name: 'A partes iguales' }).click();
  await tocar('Tarjeta');
  const intento = await pasarela.abrir(`${local.url}/pago/1/tarjeta?pago=3`);
  // The network fails between the question and the payment: it is asked again.
  await pagina.route('**/cobros', (ruta) => ruta.abort(), { times: 1 });
  await tocar('Listo');
  await boton(pregunta, 'Sí, ha cobrado').click();
  await dialogo().getByText('Tavol no contesta').waitFor();
  // On the second try the customer's link reports its payment just before the cashier's goes
  // through. Both are for the same share, so only one may be booked.
  await pagina.route('**/cobros', async (ruta) => {
    await pasarela.avisar(intento);
    await ruta.continue();
  });
  await tocar('Listo');
  await boton(pregunta, 'Sí, ha cobrado').click();
  await boton(dialogo(), /^Cobrar lo que falta \(11,00/).waitFor();
  expect(await cobros()).toEqual([['Persona 1', 1100, 'tarjeta']]);
});

test('what another screen has added unseen is shown before it is charged, a slow double tap included', async () => {
  await abrirConElDedo();
  // The place is measured now, because both taps go to a spot on the screen and not to whatever
  // button is there by then.
  const efectivo = await boton(dialogo(), /^Abrir caja/).boundingBox();
  const { x = 0, y = 0 } = efectivo ?? {};
  await pagina.clock.install();
  await pagina.clock.pauseAt(Date.now() + 60_000);
  // No screen hears of it.
  agregarItem(local.db, 1, { producto_id: carta.agua.id });
  // The first tap must charge nothing: the server knows of 23,50 € and the screen showed 22,00 €.
  await pagina.touchscreen.tap(x + 40, y + 30);
  await dialogo().getByText('Ahora quedan por cobrar 23,50').waitFor();
  expect(await leido(dialogo())).toContain('Total 23,50 €');
  // Slower than a usual double tap, 800 ms later on the page's clock, and still too early to count
  // as consent to the new amount.
  await pagina.clock.runFor(800);
  await pagina.touchscreen.tap(x + 40, y + 30);
  await pagina.clock.resume();
  await boton(dialogo(), 'Cobrar con tarjeta').tap();
  await dialogo().getByText('Pagado', { exact: true }).waitFor();
  // Had either tap on the cash button counted, a cash payment would be listed here. There is no
  // diner, since the bill was not split.
  expect(await cobros()).toEqual([[null, 2350, 'tarjeta']]);
});

test('cash for what another screen has charged by card unseen is not taken for a payment', async () => {
  // The whole 22,00 € are booked straight into the database, so the dialog goes on offering to
  // charge them.
  registrarCobro(local.db, 1, { importe: 2200, metodo: 'tarjeta' });
  await tocar(/^Abrir caja/);
  // The cashier has to be told that it was paid by card, or the cash in hand would seem to belong
  // to the sale.
  await dialogo().getByText('Ya estaba cobrado con tarjeta').waitFor();
  await dialogo().getByText('Pagado', { exact: true }).waitFor();
});

test('a table order without its pager is asked for one before it is charged', async () => {
  const ana = local.persona('Ana');
  await ana.lograr('PUT', '/api/config/avisadores_cantidad', { valor: '5' });
  await ana.lograr('PUT', '/api/config/app_mostrar_avisador', { valor: 'si' });
  // The order is closed and opened again after the settings have changed; the pager button then
  // shows that the dialog knows of them.
  await pagina.keyboard.press('Escape');
  await dialogo().waitFor({ state: 'detached' });
  await boton(pagina, 'Pedido 1').click();
  await boton(dialogo(), 'Avisador').waitFor();
  await tocar(/^Abrir caja/);
  // Choosing the pager is enough for the charge to go on: the cash button is not touched a second
  // time.
  await pagina.getByRole('option', { name: '4' }).click();
  await dialogo().getByText('Pagado', { exact: true }).waitFor();
  expect(await guardado()).toMatchObject({ avisador: 4, metodo_pago: 'efectivo' });
});
