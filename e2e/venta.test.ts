/*
 * Sells through the page in a browser and then asks the server, as Ana, what it really holds. The
 * tests share one restaurant and run in order: the early ones go on in the same window, where
 * lines, table and open lists left by one test are found by the next, and later ones open a window
 * of their own. `perderRespuesta` and `retener` come between page and server, so that a test can
 * act while the page does not know how its order ended. What happens elsewhere comes from Ana's
 * requests, from changes made straight in the database or from news emitted by the server.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { PedidoCompleto } from '../comun/tipos/pedido.ts';
import { crearProducto } from '../server/services/catalogo/productosService.ts';
import { guardarCocina } from '../server/services/cocinas/cocinasService.ts';
import { guardarFamilia } from '../server/services/cocinas/familiasCocina.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { guardar } from '../server/services/impresion/politicaImpresion.ts';
import { amueblarCarta, type Carta } from '../test/elenco/carta.ts';
import { boton, perderRespuesta } from './manos.ts';
import { abrirLocal, type Local } from './navegador.ts';

let local: Local;
let carta: Carta;
/**
 * The helpers below read this when they are called, so a test that assigns a new window to it
 * takes them along.
 */
let pagina: Page;

beforeAll(async () => {
  local = await abrirLocal();
  carta = amueblarCarta(local.db);
  setConfig(local.db, 'app_mostrar_avisador', 'si');
  // The waiter picked whenever a window asks who is selling. A new window asks at its first
  // product; a reload of the same one does not ask again.
  await local.persona('Ana').lograr('POST', '/api/camareros', { nombre: 'Lucía' });
  pagina = await local.abrirVentana();
});
afterAll(() => local.cerrar());

const tocar = (name: string | RegExp) => boton(pagina, name).click();
const papel = () => pagina.getByRole('complementary');
/**
 * The newest order comes first, which is why the tests look for theirs at index 0.
 */
const pedidos = (): Promise<PedidoCompleto[]> => local.persona('Ana').lograr('GET', '/api/pedidos');

test('an order outlives a reload and a lost answer, and is sent once', async () => {
  // A family of one product is that product; the first touch asks who is selling.
  await tocar('Familia Hamburguesas');
  await tocar('Lucía');
  // What is marked is not thrown away: the product as it comes is on offer again once nothing is.
  await tocar('Sin Cebolla');
  await boton(pagina, 'Continuar sin cambios').waitFor({ state: 'hidden' });
  await tocar('Sin Cebolla');
  await tocar('Continuar sin cambios');
  await tocar('Familia Hamburguesas');
  // Huevo is touched twice on purpose: it must come out as one double extra and not as marked and
  // unmarked.
  for (const paso of ['Sin Cebolla', /^Extra de Queso/, 'Siguiente', /^Huevo/, /^Huevo/, 'Siguiente']) {
    await tocar(paso);
  }
  await tocar('Siguiente');
  // A click in the corner, outside the dialog, must ask before it throws away what has been
  // chosen.
  await pagina.mouse.click(5, 760);
  await tocar('Seguir editando');
  await tocar('Añadir al pedido');

  await tocar('Familia Menús');
  for (const paso of ['Hamburguesa', 'Muy hecha', 'Siguiente', /^Cola/, 'Siguiente', 'Siguiente']) {
    await tocar(paso);
  }
  await tocar('Añadir al pedido');
  await pagina.getByLabel('Número del avisador').fill('12');

  // The order reaches the server and the page never learns of it. After the reload the page still
  // has the lines and sends them again, and the server must know them for the same order.
  await perderRespuesta(pagina, '**/api/pedidos');
  await tocar('Aceptar pedido');
  await pagina.getByText('Tavol no contesta').waitFor();
  await pagina.reload();

  await papel().getByText('sin cebolla').waitFor();
  // The spaces are made plain first, since the one before the euro sign may be of the kind that
  // does not break.
  expect((await papel().innerText()).replace(/\s+/g, ' ')).toContain('Total 32,30 €');
  await tocar('Aceptar pedido');
  await pagina.getByText('Pedido enviado a cocina.').waitFor();
  await papel().getByText('Toca un producto para añadirlo al pedido').waitFor();

  const [pedido, ...otros] = await pedidos();
  expect(otros).toEqual([]);
  expect(pedido).toMatchObject({ total: 3230, avisador: 12, camarero_nombre: 'Lucía' });
  // Prices are in cents and include the extras: 850 + 80 of cheese + 200 of double egg = 1130.
  // With the 850 of the plain one and the 1250 of the menu, that makes the 3230 of the total.
  expect(pedido?.items.map(({ notas, precio_unitario }) => [precio_unitario, notas])).toEqual([
    [850, null],
    [1130, 'sin cebolla, extra queso +0,80 €, doble extra huevo +2,00 €'],
    [1250, 'Hamburguesa, Muy hecha, Cola'],
  ]);
});

test('what reached the kitchen without an answer is not sent again with what was added since', async () => {
  const cola = pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' });
  await tocar('Familia Bebidas');
  await cola.click();
  // This order, with one Cola, gets to the server. The second Cola is added when the page already
  // believes that the sending failed.
  await perderRespuesta(pagina, '**/api/pedidos');
  await pagina.getByLabel('Número del avisador').fill('7');
  await tocar('Aceptar pedido');
  await pagina.getByText('Tavol no contesta').waitFor();
  await cola.click();
  await tocar('Aceptar pedido');
  await pagina.getByText('ya estaba hecho').waitFor();
  // One Cola at 2,50 is left on the page: the one added after the lost answer. It is not sent
  // here; the next test sends it without adding anything.
  expect((await papel().innerText()).replace(/\s+/g, ' ')).toContain('Total 2,50 €');
  expect(await pedidos()).toMatchObject([{ total: 250 }, { total: 3230 }]);
});

/**
 * Exact, so that asking for T1 would not also find a T10.
 */
const opcion = (name: string) => pagina.getByRole('option', { name, exact: true });
/**
 * The chosen table outlives a reload, so a test that leaves one behind has to take it off for the
 * next.
 */
const sinMesa = async () => {
  await tocar('Mesa');
  await opcion('Mesa (opcional)').click();
};
/**
 * Waits for the option to be still in the list but disabled, which is how a table that is taken
 * shows while the list is open.
 */
const yaNoSeOfrece = (name: string) =>
  pagina.getByRole('option', { name, exact: true, disabled: true }).waitFor();
const elegirDestino = async (destino: string) => {
  await tocar('Destino del pedido');
  await opcion(destino).click();
};

/** Keeps the page waiting for the next answer of these, which is of now; gives what lets it through. */
async function retener(direccion: string): Promise<{ leida: Promise<void>; soltar(): void }> {
  // `leida` tells that the server has already answered, and `suelta` holds that answer back from
  // the page. Between the two, the server has done its work and the page is still waiting.
  const leida = Promise.withResolvers<void>();
  const suelta = Promise.withResolvers<void>();
  // It has to be in place before the touch that sends the request. With `times: 1` it catches a
  // single one, so later requests to the same address go straight through.
  await pagina.route(
    direccion,
    async (ruta) => {
      // The request is made at once and not when it is let go, so the answer shows the server as
      // it was then, however much changes before `soltar`.
      const response = await ruta.fetch();
      leida.resolve();
      await suelta.promise;
      await ruta.fulfill({ response });
    },
    { times: 1 },
  );
  return { leida: leida.promise, soltar: suelta.resolve };
}

test('what is chosen while an order is on its way stays, and a note goes after its line', async () => {
  const envio = await retener('**/api/pedidos');
  await pagina.getByLabel('Número del avisador').fill('8');
  await tocar('Aceptar pedido');
  await envio.leida;
  // From here on the order is already in the server: the table and the extra cost come too late
  // for it, while the note belongs to a line that was sent.
  await tocar('Mesa');
  await opcion('T4').click();
  await pagina.getByLabel('Concepto del coste extra').fill('Vela');
  const lineas = papel().getByRole('listitem');
  await lineas.first().getByText('Cola').click();
  await tocar('Editar');
  const nota = pagina.getByLabel('Nota de la línea');
  await nota.fill('sin hielo');
  // The wait is set up before the answer is let go; set up afterwards, it could miss it.
  const respuesta = pagina.waitForResponse('**/api/pedidos');
  envio.soltar();
  await respuesta;
  // The answer takes no line from under the hands of who is writing on it.
  await nota.fill('sin hielo, con limón');
  // Enter ends the note. Not until then may the page clear the lines that were sent.
  await nota.press('Enter');
  await pagina.getByText('Lo que has elegido después no va en él: queda para el siguiente.').waitFor();
  // The Cola has gone with its order, and what was chosen after sending, T4 and Vela, stays for
  // the next.
  expect(await lineas.count()).toBe(0);
  expect(await boton(papel(), 'Mesa').innerText()).toBe('T4');
  expect(await pagina.getByLabel('Concepto del coste extra').inputValue()).toBe('Vela');
  // The note was finished after the order had been stored, and yet it is on the line that the
  // server holds.
  expect((await pedidos())[0]?.items).toMatchObject([{ notas: 'sin hielo, con limón' }]);
  // The next test expects an order without a table, so T4 must not be carried into it.
  await pagina.reload();
  await sinMesa();
});

test('a table that is asked for while an order is on its way is for the next one', async () => {
  await tocar('Familia Bebidas');
  await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' }).click();
  await pagina.getByLabel('Número del avisador').fill('9');
  const envio = await retener('**/api/pedidos');
  await tocar('Aceptar pedido');
  await envio.leida;
  await tocar('Mesas');
  // Touching a free table on that screen goes back to the sale with the table chosen, while the
  // first order is still unanswered.
  await tocar('T7 Libre');
  await boton(papel(), 'Mesa').waitFor();
  envio.soltar();
  await expect.poll(() => boton(papel(), 'Mesa').innerText()).toBe('T7');
  expect(await papel().getByRole('listitem').count()).toBe(0);
  // Four orders so far, and the newest has no table: T7 was asked for after it was sent. The
  // length of the list is checked too.
  expect(await pedidos()).toMatchObject([{ mesa_numero: null }, {}, {}, {}]);
  await sinMesa();
});

test('what changes while the tables are being read is not missed, and moves nothing in their open list', async () => {
  const ana = local.persona('Ana');
  // Another person takes a table by opening an order on it through the server.
  const ocupar = (mesa_numero: string) =>
    ana.lograr('POST', '/api/pedidos', {
      tipo: 'mesa',
      mesa_numero,
      items: [{ producto_id: carta.cola.id, cantidad: 1 }],
    });
  // Only who reads the tables hears of this one.
  local.db.sql.run`UPDATE pedidos SET mesa_numero = 'T2' WHERE id = 1`;
  // Going to pick-up and back makes the page read the open orders again. The answer is held from
  // just before the return, so it is the new reading that is caught.
  await elegirDestino('Pedido para recoger en el local');
  const pedidosAbiertos = await retener('**/api/pedidos?estados=*');
  await elegirDestino('Pedido normal');
  await pedidosAbiertos.leida;
  await tocar('Mesa');
  await opcion('T3').waitFor();
  // T4 comes after the tables that are about to be taken. If one of those left the open list, T4
  // would move under the finger.
  const sitioDeT4 = await opcion('T4').boundingBox();
  // T1 is taken after the held answer was read, so that answer knows of T2 and not of T1. Both
  // have to end up disabled.
  await ocupar('T1');
  await yaNoSeOfrece('T1');
  pedidosAbiertos.soltar();
  await yaNoSeOfrece('T2');

  const ajustes = await retener('**/api/config');
  // The held settings have one table in the salon but still the old number on the terrace. S2 goes
  // with the first change; T5 goes only if the second, made while the answer was on its way, is
  // not lost.
  await ana.lograr('PUT', '/api/config/mesas_salon', { valor: '1' });
  await ajustes.leida;
  await ana.lograr('PUT', '/api/config/mesas_terraza', { valor: '4' });
  await ocupar('T3');
  await yaNoSeOfrece('T3');
  ajustes.soltar();
  await yaNoSeOfrece('S2');
  await yaNoSeOfrece('T5');
  expect(await opcion('T4').boundingBox()).toEqual(sitioDeT4);

  // Opened anew, the list may leave out what is taken: T2 was kept just so that nothing moved.
  await pagina.keyboard.press('Escape');
  await tocar('Mesa');
  await opcion('T4').waitFor();
  expect(await opcion('T2').count()).toBe(0);
});

test('an account opened elsewhere can be added to at once, and whoever adds is told when it is paid first', async () => {
  const ana = local.persona('Ana');
  const cuenta = await ana.crearPedido({
    evento: 'cumpleanos',
    evento_nombre: 'Pía',
    items: [{ producto_id: carta.cola.id }],
  });
  // The test before this one left the list of tables open.
  await pagina.keyboard.press('Escape');
  await tocar('Destino del pedido');
  await pagina.getByRole('option', { name: /^Añadir a: Cumpleaños de Pía/ }).click();
  await pagina.getByRole('searchbox').fill('agua');
  await tocar(/^Agua/);
  await boton(pagina, 'Añadir a la cuenta').waitFor();
  // The account is paid between choosing it and adding to it, so the page has to say so before
  // anything is sent.
  await ana.cobrar(cuenta.id);
  await pagina.getByText('La cuenta a la que ibas a añadir ya no está abierta').waitFor();
  await tocar('Cancelar');
  await tocar('Cancelar el pedido');
});

test('the touch that leaves a note finds its button where it was', async () => {
  pagina = await local.abrirVentana({ viewport: { width: 1024, height: 768 }, hasTouch: true });
  await boton(pagina, 'Familia Bebidas').tap();
  const lineas = papel().getByRole('listitem');
  await boton(pagina, /^Cola/).tap();
  await boton(pagina, 'Lucía').tap();
  await boton(pagina, /^Agua/).tap();
  await lineas.first().getByText('Cola').tap();
  await boton(papel(), 'Editar').tap();
  await pagina.getByRole('group', { name: 'Teclado en pantalla' }).waitFor();
  // Long enough to need more room once it is written on its line, above the button that is touched
  // next.
  await pagina.keyboard.type('sin hielo, con limón, en vaso grande, para llevar');
  await boton(lineas.last(), 'Añadir uno').tap();
  await lineas.first().getByText('con limón').waitFor();
  // The Agua went from 1 to 2, so the touch that closed the note also reached its button, though
  // the note and the keyboard were leaving.
  expect(await lineas.last().innerText()).toMatch(/^2/);
});

describe('a dish that leaves the menu', () => {
  const enCarta = (nombre: string) => pagina.getByTitle('Añadir al pedido').filter({ hasText: nombre });
  let horchata: number;

  /** A cola and a horchata are in the order. */
  beforeEach(async () => {
    // Made anew for each test, because both of them take it off the menu.
    const datos = { categoria_id: carta.bebidas.id, nombre: 'Horchata', precio: 300 };
    horchata = crearProducto(local.db, datos).id;
    pagina = await local.abrirVentana();
    await tocar('Familia Bebidas');
    await enCarta('Cola').click();
    await tocar('Lucía');
    await enCarta('Horchata').click();
    await pagina.getByLabel('Número del avisador').fill('5');
  });
  // Waits until the page has dropped the dish too. Going on earlier would test a page that has not
  // heard of it yet.
  const retirar = async () => {
    await local.persona('Ana').lograr('DELETE', `/api/productos/${horchata}`);
    await enCarta('Horchata').waitFor({ state: 'detached' });
  };

  test('while its note is being typed goes once that is done, and the rest is sold', async () => {
    await boton(papel(), 'Editar').click();
    await pagina.getByLabel('Nota de la línea').fill('fría');
    await retirar();
    // Touching another field ends the note, and then the line may go.
    await pagina.getByLabel('Número del avisador').click();
    await pagina.getByText('«Horchata» ya no está en la carta: se ha quitado del pedido.').waitFor();
    await tocar('Aceptar pedido');
    await pagina.getByText('Pedido enviado a cocina.').waitFor();
    // The default makes an empty list fail on the total below, with a clear message, and not while
    // it is being taken apart.
    const [{ id, total } = { id: 0, total: 0 }] = await pedidos();
    expect(total).toBe(250);
    await local.persona('Ana').ponerEstado(id, 'entregado'); // its pager is free again
  });

  test('while its order is on its way is in that order, and nobody is told otherwise', async () => {
    const envio = await retener('**/api/pedidos');
    await tocar('Aceptar pedido');
    // The order is in the server before the dish leaves the menu, so it is sold whole: 250 + 300 =
    // 550.
    await envio.leida;
    await retirar();
    envio.soltar();
    await pagina.getByText('Pedido enviado a cocina.').waitFor();
    // Neither a notice nor a line may name it; it is gone from the menu as well.
    expect(await pagina.getByText('Horchata').count()).toBe(0);
    expect((await pedidos())[0]?.total).toBe(550);
  });
});

test('an allergy typed in other words warns on the product that holds it, and on no other of that name', async () => {
  // Two products alike in name, price and category, of which only the first holds milk. A warning
  // that went by the name would mark both.
  for (const alergenos of [['lacteos'], []]) {
    crearProducto(local.db, { categoria_id: carta.bebidas.id, nombre: 'Batido', precio: 300, alergenos });
  }
  pagina = await local.abrirVentana();
  await tocar('Familia Bebidas');
  const batidos = pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Batido' });
  await batidos.first().click();
  await tocar('Lucía');
  await batidos.last().click();
  await tocar('Alergias del cliente (opcional)');
  // Not added by its own button: closing takes what is typed.
  await pagina.getByLabel('Otra alergia del cliente').fill('leche');
  await tocar('Listo');
  const lineas = papel().getByRole('listitem');
  expect(await lineas.filter({ hasText: 'Batido' }).count()).toBe(2);
  // «leche» has to be understood as the allergen that the product calls «lacteos», and on just one
  // of the two lines.
  expect(await lineas.filter({ hasText: 'Contiene Lácteos' }).count()).toBe(1);
});

test('a dozen dishes that the customer must not eat leave the lines their room, and the first is named first', async () => {
  const { id } = await local.persona('Ana').lograr('POST', '/api/categorias', { nombre: 'Raciones' });
  for (let i = 1; i <= 12; i++) {
    const nombre = `Croquetas caseras de jamón ibérico ${i}`;
    crearProducto(local.db, { categoria_id: id, nombre, precio: 800, alergenos: ['gluten'] });
  }
  pagina = await local.abrirVentana({ viewport: { width: 1024, height: 768 } });
  await tocar('Alergias del cliente (opcional)');
  await tocar('Gluten');
  await tocar('Listo');
  await tocar('Familia Raciones');
  const raciones = pagina.getByTitle('Añadir al pedido');
  await raciones.first().click();
  await tocar('Lucía');
  // The first dish was added above, before the question of who sells, so this goes from the second
  // to the twelfth.
  for (let i = 1; i < 12; i++) await raciones.nth(i).click();
  const aviso = papel().getByRole('alert');
  await aviso.getByText('ibérico 12 contiene Gluten').waitFor();
  const [enTodo, enAviso] = [await papel().boundingBox(), await aviso.boundingBox()];
  const visor = await papel().getByText('Total').boundingBox();
  // The room left between the foot of the warning and the total. A warning at 100 that is 250
  // high, with the total at 650, leaves 300; in a panel 768 high it has to be more than 256.
  const bajoElAviso = (visor?.y ?? 0) - (enAviso?.y ?? 0) - (enAviso?.height ?? 0);
  expect(bajoElAviso).toBeGreaterThan((enTodo?.height ?? 0) / 3);
  // Not above the top, where no scrolling reaches.
  const primera = await aviso.getByText('Cuidado, alergia del cliente').boundingBox();
  // If the text grew upwards out of its box, its heading would start above the box and could not
  // be reached.
  expect(primera?.y).toBeGreaterThanOrEqual(enAviso?.y ?? 0);
});

test('twenty-four products fit whole; news lies over none of them nor over the order, and gives way to a touch', async () => {
  const { id } = await local.persona('Ana').lograr('POST', '/api/categorias', { nombre: 'Vinos' });
  for (let i = 1; i <= 24; i++)
    crearProducto(local.db, { categoria_id: id, nombre: `Tinto de la tierra ${i}`, precio: 300 });
  pagina = await local.abrirVentana({ hasTouch: true });
  await boton(pagina, 'Familia Vinos').tap();
  const vinos = pagina.getByTitle('Añadir al pedido');
  const ultimo = await vinos.last().boundingBox();
  expect((ultimo?.y ?? 768) + (ultimo?.height ?? 0)).toBeLessThanOrEqual(768);
  // Emitted by the server without any payment behind it: the notice is all that matters here.
  for (const numero_dia of [1, 2])
    local.servidor.io.emit('pago:recibido', { pedido_id: numero_dia, numero_dia, importe: 300 });
  await pagina.getByText('Pedido 2 pagado con QR').waitFor();
  // A tap waits until its target can receive it, so a notice lying over the product, the lists or
  // the order would make these taps fail.
  await vinos.first().tap();
  await tocar('Lucía');
  for (const campo of ['Destino del pedido', 'Mesa']) {
    await boton(pagina, campo).tap();
    await pagina.keyboard.press('Escape');
  }

  // Nor over what the sale asks: the order that has begun was for no table.
  await boton(pagina, 'Mesas').tap();
  await boton(pagina, 'T4 Libre').tap();
  const pasarlo = await boton(pagina, 'Pasarlo a la mesa T4').boundingBox();
  local.servidor.io.emit('pago:recibido', { pedido_id: 4, numero_dia: 4, importe: 300 });
  const noticia = await pagina.getByText('Pedido 4 pagado con QR').boundingBox();
  // The foot of the notice may not go below the top of the button. One at 20 that is 60 high ends
  // at 80, so the button has to begin at 80 or lower.
  expect((noticia?.y ?? 768) + (noticia?.height ?? 0)).toBeLessThanOrEqual(pasarlo?.y ?? 0);

  // It would leave by itself.
  await pagina.clock.install();
  // The page's clock stands still from here, so no timer can take the next notice away: if it
  // goes, it is because of the tap.
  await pagina.clock.pauseAt(Date.now() + 60_000);
  local.servidor.io.emit('pago:recibido', { pedido_id: 3, numero_dia: 3, importe: 300 });
  await pagina.getByText('Pedido 3 pagado con QR').tap();
  await pagina.getByText('Pedido 3 pagado con QR').waitFor({ state: 'detached' });
});

test('an order that a kitchen will never print is not said to be in the kitchen, even if its answer was lost', async () => {
  // Drinks go to kitchen 1, which has a printer, but pick-up orders are set not to print there. A
  // Cola to be picked up therefore comes out on no kitchen paper.
  guardarCocina(local.db, 1, { nombre: 'Plancha', impresora: 'Plancha' });
  guardarFamilia(local.db, carta.bebidas.id, { cocina: 1 });
  guardar(local.db, 'recogida', { cocina1_cuando: 'no' });
  pagina = await local.abrirVentana();
  await elegirDestino('Pedido para recoger en el local');
  await tocar('Familia Bebidas');
  await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' }).click();
  await tocar('Lucía');
  await perderRespuesta(pagina, '**/api/pedidos');
  await tocar('Aceptar pedido');
  await pagina.getByText('Tavol no contesta').waitFor();
  // The second sending finds the order already made, and its answer has to bring the same warning
  // as the lost one would have.
  await tocar('Aceptar pedido');
  const aviso = pagina.getByText('Pedido hecho, pero los de «Recogida» no se imprimen en Plancha');
  await aviso.waitFor();

  // At the counter most pick-ups are paid first.
  await elegirDestino('Pedido para recoger en el local');
  await tocar('Familia Bebidas');
  // The old warning must be gone first, or the wait at the end would be met by it and not by the
  // one of the paid order.
  await aviso.waitFor({ state: 'detached' });
  await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' }).click();
  await tocar('Abrir caja / Cobrar');
  await tocar('Tarjeta');
  await tocar('Confirmar cobro con tarjeta');
  await tocar('Cerrar');
  await aviso.waitFor();
  // The restaurant is shared, so the kitchen loses its printer again before the tests that follow.
  guardarCocina(local.db, 1, { impresora: '' });
});

test('an order that got through is told so, although the menu cannot be read right after it', async () => {
  pagina = await local.abrirVentana();
  await tocar('Familia Bebidas');
  await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' }).click();
  await tocar('Lucía');
  await pagina.getByLabel('Número del avisador').fill('19');
  // Cut off once the Cola is in the order, so what fails is the reading of the menu that follows
  // the sale.
  await pagina.route('**/api/productos*', (ruta) => ruta.abort());
  // Listened for before the touch, since the failure may come as soon as the order is answered.
  const sinCarta = pagina.waitForEvent('requestfailed', (peticion) => /productos/.test(peticion.url()));
  await tocar('Aceptar pedido');
  await sinCarta;
  // The notice is a button itself. Both things are told: that the order went through, and that the
  // server then did not answer.
  await tocar(/^Pedido enviado a cocina/);
  await pagina.getByText('Tavol no contesta').waitFor();
});

test('a screen that could not be fetched opens after all, and the order in progress is still there', async () => {
  pagina = await local.abrirVentana();
  await tocar('Familia Bebidas');
  await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' }).click();
  await tocar('Lucía');
  // The code of this screen is fetched when it is first opened, so it can fail while the sale is
  // already running.
  await pagina.route('**/assets/HistorialScreen*', (ruta) => ruta.abort());
  await tocar('Historial');
  await pagina.getByText('Esta pantalla ha fallado').waitFor();
  await pagina.unroute('**/assets/HistorialScreen*');
  // This leads back to the sale with its order, and the next touch on Historial fetches the screen
  // again.
  await tocar('Volver a abrir');
  await papel().getByText('Cola').waitFor();
  await tocar('Historial');
  await pagina.getByText('Historial de pedidos').waitFor();
});
