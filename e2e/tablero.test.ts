/*
 * Plays the orders board through Playwright pages against the server behind `local`. Tests mostly
 * create orders through the API as Ana, write kitchens and settings straight into `local.db`, open
 * a page with `abrirTablero`, and then act on cards found by column title and order number. What
 * the server did is mostly read back from the screen, and in places from the API as well. Card
 * numbers and order ids written as literals depend on numbering starting at 1 in each test, so
 * orders have to be created in the sequence shown.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import type { NuevoPedido } from '../comun/tipos/pedido.ts';
import type { Rol } from '../comun/tipos/usuario.ts';
import { guardarCocina } from '../server/services/cocinas/cocinasService.ts';
import { guardarFamilia } from '../server/services/cocinas/familiasCocina.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { guardar } from '../server/services/impresion/politicaImpresion.ts';
import { activarUsuarios, contratar, PIN } from '../test/elenco/personal.ts';
import { abrirEnCadaPrueba, carta, imprenta, local } from './escena.ts';
import { arrastrar, bloque, boton, leido, tocarDosVeces } from './manos.ts';
import { abrirTablero } from './tablero.ts';

// Has to come ahead of the hook below, which already needs `local.db` to be open.
abrirEnCadaPrueba();
beforeEach(() => {
  // The test about the shrinking card lists this same printer name as present, so that only the
  // kitchen's own printer is missing there.
  setConfig(local.db, 'impresora_nombre', 'Tickets');
});

/**
 * Without arguments it orders one cola, at 2,50 €. `datos` is spread last, so an `items` given
 * there replaces the default list instead of adding to it.
 */
const pedir = (datos: Partial<NuevoPedido> = {}) =>
  local.persona('Ana').crearPedido({ items: [{ producto_id: carta.cola.id }], ...datos });

/**
 * The search is limited to one column, so waiting for this card also proves the state of the
 * order: number 1 under «Preparado» is not found under «Pendiente».
 */
const tarjeta = (pagina: Page, titulo: string, numero: number) =>
  boton(bloque(pagina, titulo), `Pedido ${numero}`);

test('an order goes through its states on two screens, one of which loses the network meanwhile', async () => {
  // Offline mode applies to a whole browser context. Further down `barra` goes on working while
  // `pase` is cut off, so the two pages must not share one.
  const [barra, pase] = [await abrirTablero(local, 'Recogida'), await abrirTablero(local, 'Recogida')];
  const { id } = await pedir({ tipo: 'recogida', cliente: { nombre: 'Carmen' } });
  // Both screens must know the order before one of them moves it; otherwise `pase` could load it
  // already moved, and no live update would be tested.
  await tarjeta(pase, 'Pendiente', 1).waitFor();

  await arrastrar(tarjeta(barra, 'Pendiente', 1), bloque(barra, 'Preparado'));
  await tarjeta(pase, 'Preparado', 1).waitFor();
  // A drag is no tap.
  expect(await barra.getByRole('dialog').count()).toBe(0);

  await pase.context().setOffline(true);
  // Going offline need not break a WebSocket that is already open, so the server closes the
  // connections itself. Closing `conn`, and not calling `disconnect` on the socket, leaves the
  // client's automatic reconnection working. It hits `barra` too, which still has network and can
  // come back.
  for (const socket of local.servidor.io.sockets.sockets.values()) socket.conn.close();
  await pase.getByText('Sin conexión con el servidor en tiempo real.').waitFor();
  await boton(tarjeta(barra, 'Preparado', 1), 'Pasar a Finalizado').click();
  await tarjeta(barra, 'Finalizado', 1).waitFor();
  // While `pase` is blind, order 1 changes state and order 2 appears, so on its return it has to
  // catch up on a changed card as well as a new one.
  await pedir({ tipo: 'recogida' });

  await pase.context().setOffline(false);
  await tarjeta(pase, 'Finalizado', 1).waitFor();
  await tarjeta(pase, 'Pendiente', 2).waitFor();
  await pase.getByRole('alert').waitFor({ state: 'detached' });
  // One finished cola makes 1 order and 2,50 €. Order 2 is still pending and must not be counted.
  expect(await leido(pase.getByTitle('Finalizados hoy'))).toBe('Finalizados hoy 1 · 2,50 €');

  // Opens the card from the keyboard, then takes a finished order back to pending, so states can
  // also go backwards.
  await tarjeta(pase, 'Finalizado', 1).press('Enter');
  await boton(pase.getByRole('dialog'), 'Pasar a Pendiente').click();
  await tarjeta(barra, 'Pendiente', 1).waitFor();
  // The cards show what the screens believe; this asks the server itself.
  expect((await local.persona('Ana').pedido(id)).estado).toBe('pendiente');
});

test('a delivery goes out with its driver, who is asked for when it has none', async () => {
  const ana = local.persona('Ana');
  // Paco is created but not yet on shift, which is why the first drag finds nobody to offer.
  const paco = await ana.lograr('POST', '/api/repartidores', { nombre: 'Paco' });
  for (const direccion of ['Mayor 1', 'Mayor 2'])
    await pedir({ tipo: 'delivery', direccion, cliente: { nombre: 'Jorge' } });
  const pagina = await abrirTablero(local, 'Domicilio');
  await arrastrar(tarjeta(pagina, 'Pendiente', 1), bloque(pagina, 'En reparto'));
  await pagina.getByText('No hay repartidores en turno').waitFor();
  // He goes on shift while the question is still open. His button has to appear in it without the
  // drag being repeated.
  await ana.lograr('POST', `/api/repartidores/${paco.id}/turno`, { en_turno: true });
  await boton(pagina, 'Paco').click();
  await tarjeta(pagina, 'En reparto', 1).waitFor();

  // A hurried hand: the board has not moved on since its first touch.
  await pagina.clock.install();
  // `pauseAt` can only jump forward, hence a moment 60 seconds ahead. From here the page's timers
  // stand still, so nothing that waits for one can help the quick touches below.
  await pagina.clock.pauseAt(Date.now() + 60_000);
  await tarjeta(pagina, 'Pendiente', 2).click();
  await boton(pagina, 'Repartidor').click();
  await pagina.getByRole('option', { name: 'Paco' }).click();
  await pagina.getByLabel('El cliente paga con').fill('50');
  await boton(pagina, 'Listo').click();
  // Paco was assigned in the dialog a moment ago. The order must leave with him, with no second
  // question about the driver, although the page's clock has not moved.
  await boton(tarjeta(pagina, 'Pendiente', 2), 'Pasar a En reparto').click();
  await pagina.clock.resume();
  await tarjeta(pagina, 'En reparto', 2).waitFor();
  // 50 typed in euros is stored in cents: 50 × 100 = 5000.
  expect(await ana.pedido(2)).toMatchObject({
    estado: 'en_reparto',
    repartidor_id: paco.id,
    paga_con: 5000,
  });

  // The kitchen is done with it: only its driver ends it.
  guardarFamilia(local.db, carta.bebidas.id, { cocina: 1 });
  // The cola of order 2 belongs to the drinks family, so it now falls to kitchen 1. Both changes
  // go straight into the database, and the reload makes the page read them.
  guardarCocina(local.db, 1, { nombre: 'Barra' });
  await pagina.reload();
  await boton(pagina, 'Pedidos').click();
  await pagina.getByRole('tab', { name: 'Barra' }).click();
  // The same order that stands under «En reparto» for deliveries appears under «Listo» in the
  // kitchen's tab.
  await tarjeta(pagina, 'Listo', 2).waitFor();
  expect(await boton(pagina, 'Pasar a Finalizado').count()).toBe(0);
  // With no button on offer, dragging is the other way to finish it, and it must be refused with a
  // message as well.
  await arrastrar(tarjeta(pagina, 'Listo', 2), bloque(pagina, 'Finalizado'));
  await pagina.getByText('El pedido está en la calle').waitFor();
});

test('a kitchen that is done asks before it ends the work of another that has no printer', async () => {
  guardarCocina(local.db, 1, { nombre: 'Plancha' });
  guardarCocina(local.db, 2, { nombre: 'Horno' });
  guardarFamilia(local.db, carta.hamburguesas.id, { cocina: 1 });
  guardarFamilia(local.db, carta.bebidas.id, { cocina: 2 });
  // Order 1 takes both items and so concerns Plancha and Horno. Order 2 takes just the first, the
  // burger, and concerns Plancha alone.
  const items = [carta.hamburguesa, carta.cola].map(({ id }) => ({ producto_id: id }));
  await pedir({ items });
  await pedir({ items: items.slice(0, 1) });
  // Playwright's `tap` throws in a context without touch, so `hasTouch` is required here.
  const pagina = await abrirTablero(local, 'Plancha', { hasTouch: true });
  // The name is part of the check: the question mentions Horno, the other kitchen, and not
  // Plancha, whose screen is asking.
  const pregunta = pagina.getByRole('alertdialog', {
    name: 'También lleva platos de Horno. ¿Está todo listo?',
  });
  await boton(tarjeta(pagina, 'Pendiente', 1), 'Pasar a Listo').tap();
  await boton(pregunta, 'Todavía no').tap();
  // Dragging skips «Listo» and goes straight to «Finalizado», and it must raise the same question
  // as the button.
  await arrastrar(tarjeta(pagina, 'Pendiente', 1), bloque(pagina, 'Finalizado'));
  await boton(pregunta, 'Todavía no').tap();
  await tarjeta(pagina, 'Pendiente', 1).tap();
  // The open order has two more ways to end the work. The dialog stays open after a refusal, so
  // the second step starts from the same place.
  for (const paso of ['Pasar a Listo', 'Cerrar comanda']) {
    await boton(pagina.getByRole('dialog'), paso).tap();
    await boton(pregunta, 'Todavía no').tap();
  }
  // Four refusals so far: card button, drag, and two from the dialog. None of them may have
  // changed the order.
  expect((await local.persona('Ana').pedido(1)).estado).toBe('pendiente');
  await boton(pagina.getByRole('dialog'), 'Pasar a Listo').tap();
  await boton(pregunta, 'Está todo listo').tap();
  // More than one button can answer to «Listo» by now, so the last in document order is taken, to
  // close the dialog.
  await boton(pagina, 'Listo').last().tap();
  // Once the question has been answered, going on from «Listo» raises none. Order 2 does not ask
  // either, since it has nothing for Horno.
  await boton(tarjeta(pagina, 'Listo', 1), 'Pasar a Finalizado').tap();
  await boton(tarjeta(pagina, 'Pendiente', 2), 'Pasar a Listo').tap();
  await tarjeta(pagina, 'Finalizado', 1).waitFor();
  await tarjeta(pagina, 'Listo', 2).waitFor();
});

test('nobody ends what a kitchen is still making on its screen without being asked', async () => {
  guardarCocina(local.db, 2, { nombre: 'Horno' });
  guardarFamilia(local.db, carta.hamburguesas.id, { cocina: 2 });
  // Order 1 holds a burger, which Horno makes. Order 2 is the default cola, whose family has no
  // kitchen here, so it serves as the case that is not asked about.
  await pedir({ mesa_numero: 'T1', items: [{ producto_id: carta.hamburguesa.id }] });
  await pedir();
  const viewport = { width: 1024, height: 768 };
  const pagina = await abrirTablero(local, 'Local', { viewport, hasTouch: true });
  const pregunta = pagina.getByRole('alertdialog', { name: 'Lleva platos de Horno. ¿Está todo listo?' });
  const todavia = () => boton(pregunta, 'Todavía no').tap();
  await pagina.clock.install();
  await tocarDosVeces(boton(tarjeta(pagina, 'Pendiente', 1), 'Pasar a Finalizado'), pregunta);
  await todavia();
  await arrastrar(tarjeta(pagina, 'Pendiente', 1), bloque(pagina, 'Finalizado'));
  await todavia();
  // An impatient finger, while the answer is on its way.
  let contestar = () => {};
  // The executor runs at once, so `contestar` already holds the real resolver before the first
  // tap. Calling it later lets the held request go.
  const tocadoOtraVez = new Promise<void>((listo) => {
    contestar = listo;
  });
  // Holds the request for the kitchens, keeping the first tap undecided long enough for a second
  // one to land.
  await pagina.route('**/api/cocinas', async (ruta) => {
    await tocadoOtraVez;
    await ruta.continue();
  });
  const finalizar = boton(tarjeta(pagina, 'Pendiente', 1), 'Pasar a Finalizado');
  await finalizar.tap();
  // `force` skips Playwright's checks. Without it the tap could wait for the button to become free
  // again and would not land during the pending request.
  await finalizar.tap({ force: true });
  contestar();
  await todavia();
  // The role `dialog` does not match `alertdialog`. This shows that the second tap did not open
  // the order behind the question, and the single answer above was enough to close it.
  expect(await pagina.getByRole('dialog').count()).toBe(0);
  await boton(tarjeta(pagina, 'Pendiente', 2), 'Pasar a Finalizado').tap();
  await tarjeta(pagina, 'Finalizado', 2).waitFor();

  await boton(pagina, 'Mesas').tap();
  // The table shows the price of one burger, 8,50. Closing its bill from here must ask just as the
  // board does.
  await boton(pagina, /^T1 8,50/).tap();
  await boton(pagina, 'Cerrar comanda').tap();
  await todavia();
  // The kitchen is done with it, or has no screen to look at.
  await local.persona('Ana').ponerEstado(1, 'listo');
  // Order 1 is now «listo», so the same button that asked a moment ago closes the bill directly.
  await boton(pagina, 'Cerrar comanda').tap();
  await boton(pagina, /^T1 Sin cobrar/).waitFor();
  // Horno still has the burgers, but its tab is hidden. Order 3 is therefore finished without a
  // question, after a reload that picks up the setting.
  setConfig(local.db, 'app_mostrar_pestana_cocina2', 'no');
  await pedir({ items: [{ producto_id: carta.hamburguesa.id }] });
  await pagina.reload();
  await boton(pagina, 'Pedidos').tap();
  await boton(tarjeta(pagina, 'Pendiente', 3), 'Pasar a Finalizado').tap();
  await tarjeta(pagina, 'Finalizado', 3).waitFor();
});

test('an order that comes in while a finger is down moves no card until it is lifted', async () => {
  await pedir();
  const pagina = await abrirTablero(local);
  // The wait starts before the event is sent, since a response that came earlier than the listener
  // would be missed.
  const avisado = pagina.waitForResponse('**/api/equipos');
  await tarjeta(pagina, 'Pendiente', 1).hover();
  // Pressed but not released: from here until `up` the board has to keep its cards where they are.
  await pagina.mouse.down();
  await pedir();
  // Events arrive in order, and this one makes the board ask something: by then it has heard of the order.
  const ajeno = { pedido_id: 1, numero_dia: 1, errores: [], equipo: 't9' };
  local.servidor.io.emit('impresion:anadido_error', ajeno);
  await avisado;
  // `count` looks once and does not wait, which is right here because the response above proves
  // that the news has already arrived.
  expect(await tarjeta(pagina, 'Pendiente', 2).count()).toBe(0);
  // Lifting the finger has two effects: it still counts as a touch on card 1, and it lets card 2
  // in.
  await pagina.mouse.up();
  await pagina.getByRole('dialog', { name: 'Pedido #1' }).waitFor();
  await tarjeta(pagina, 'Pendiente', 2).waitFor();
});

test('what changes in an order comes to the top of a kitchen without a printer, marked until its card is touched', async () => {
  guardarCocina(local.db, 1, { nombre: 'Plancha' });
  guardarFamilia(local.db, carta.hamburguesas.id, { cocina: 1 });
  const hamburguesa = { producto_id: carta.hamburguesa.id };
  // Cards stand newest first, so the column begins as 3, 2, 1.
  for (let i = 1; i <= 3; i++) await pedir({ items: [hamburguesa] });
  const ana = local.persona('Ana');
  const pagina = await abrirTablero(local, 'Plancha', { hasTouch: true });
  // The first card in document order. The pattern skips the other buttons inside the column, whose
  // names do not begin with «Pedido ».
  const arriba = () =>
    bloque(pagina, 'Pendiente')
      .getByRole('button', { name: /^Pedido / })
      .first();
  const cambiado = (numero: number) => tarjeta(pagina, 'Pendiente', numero).getByText('Ha cambiado');
  // Turns the warning sound into something a test can wait for. The original `start` is still
  // called, and a plain `function` is used so that `this` is the oscillator.
  await pagina.evaluate(() => {
    const { start } = OscillatorNode.prototype;
    OscillatorNode.prototype.start = function (cuando) {
      document.title = 'Suena';
      start.call(this, cuando);
    };
  });
  await tarjeta(pagina, 'Pendiente', 3).hover();
  await pagina.mouse.down();
  await ana.lograr('POST', '/api/pedidos/1/items', hamburguesa);
  // The sound proves that the page has heard of the change. Only then does it mean anything that
  // card 3 is still on top under the finger.
  await pagina.waitForFunction(() => document.title === 'Suena');
  expect(await arriba().getAttribute('aria-label')).toBe('Pedido 3');
  await pagina.mouse.up();
  await boton(pagina.getByRole('dialog', { name: 'Pedido #3' }), 'Listo')
    .last()
    .tap();
  await cambiado(1).waitFor();
  // With the finger up the changed order overtakes the newer ones: 3, 2, 1 becomes 1, 3, 2.
  expect(await arriba().getAttribute('aria-label')).toBe('Pedido 1');

  await pagina.context().setOffline(true);
  for (const socket of local.servidor.io.sockets.sockets.values()) socket.conn.close();
  await pagina.getByText('Sin conexión con el servidor en tiempo real.').waitFor();
  // Changed while the page has no connection, so no live event can tell it. The difference must be
  // noticed when it reconnects, and order 2 then goes above order 1.
  await ana.lograr('PUT', '/api/pedidos/2/alergias', { alergias: ['pescado'] });
  await pagina.context().setOffline(false);
  await tarjeta(pagina, 'Pendiente', 2).getByText('Nueva: Pescado').waitFor();
  expect(await arriba().getAttribute('aria-label')).toBe('Pedido 2');

  await tarjeta(pagina, 'Pendiente', 2).tap();
  await boton(pagina.getByRole('dialog'), 'Listo').last().tap();
  // Opening the card and closing it again removes its mark.
  await cambiado(2).waitFor({ state: 'detached' });
  await pagina.reload();
  await boton(pagina, 'Pedidos').tap();
  // After the reload order 1, never touched, still shows its added item, while order 2 stays
  // unmarked. Neither fact may live only in the page's memory.
  await tarjeta(pagina, 'Pendiente', 1).getByText('+1').waitFor();
  expect(await cambiado(2).count()).toBe(0);
  await pagina.getByRole('tab', { name: 'Local' }).tap();
  await tarjeta(pagina, 'Pendiente', 1).waitFor();
  // The mark belongs to the kitchen's view; the same order carries none in the «Local» tab.
  expect(await cambiado(1).count()).toBe(0);
});

/** What a finger would press there in the first frame that shows an order more, or one less. */
async function pulsadoTras(pagina: Page, donde: Locator, cambio: () => Promise<unknown>) {
  // Taken before the change, because the finger stays at the old place even if the card moves.
  const { x = 0, y = 0 } = (await donde.boundingBox()) ?? {};
  const pedidos = '[role=button][aria-label^="Pedido "]';
  // Not awaited on purpose: the page must already be watching when `cambio` runs. The number of
  // cards is counted first, as part of the arguments.
  const pulsado = pagina.evaluate(
    ({ x, y, pedidos, antes }) =>
      new Promise<string | undefined>((resolver) => {
        // Looks again at each frame until the number of cards differs. `cambio` must therefore add
        // or remove one, or the promise never resolves. The answer is the label of the card at the
        // point, or undefined if no card takes the press there.
        const mirar = () => {
          if (document.querySelectorAll(pedidos).length === antes) requestAnimationFrame(mirar);
          else resolver(document.elementFromPoint(x, y)?.closest(pedidos)?.ariaLabel ?? undefined);
        };
        mirar();
      }),
    { x: x + 20, y: y + 20, pedidos, antes: await pagina.locator(pedidos).count() },
  );
  await cambio();
  return pulsado;
}

test('news just before a touch may move cards, but not what the touch does', async () => {
  for (let i = 1; i <= 4; i++) await pedir();
  // Two cards in each row, the newest first.
  const pagina = await abrirTablero(local, 'Local', { hasTouch: true });
  const finalizar = (numero: number) => boton(tarjeta(pagina, 'Pendiente', numero), 'Pasar a Finalizado');
  await finalizar(4).waitFor();
  const anular = () => local.persona('Ana').lograr('PATCH', '/api/pedidos/3/estado', { estado: 'cancelado' });
  // From rows 4 3 and 2 1, cancelling 3 leaves 4 in the first place, so the press still belongs to
  // it.
  expect(await pulsadoTras(pagina, finalizar(4), anular)).toBe('Pedido 4');
  // Order 5 takes the first place and pushes 4 aside. A finger aimed at 4 must not reach 5, so for
  // that moment no card answers at the point.
  expect(await pulsadoTras(pagina, finalizar(4), pedir)).toBeUndefined();
  // The protection is brief: a deliberate tap on order 5 works afterwards.
  await finalizar(5).tap();
  await tarjeta(pagina, 'Finalizado', 5).waitFor();
});

test('what a new order covers stays covered when its ticket comes out and its card shrinks', async () => {
  guardarCocina(local.db, 1, { nombre: 'Plancha', impresora: 'Plancha' });
  guardarFamilia(local.db, carta.hamburguesas.id, { cocina: 1 });
  // Kitchen 1 gets its ticket as soon as an order enters, which is what lets the missing printer
  // show up on the new card.
  guardar(local.db, 'mesa', { cocina1_cuando: 'entrar' });
  const pedirHamburguesa = () => pedir({ items: [{ producto_id: carta.hamburguesa.id }] });
  for (let i = 1; i <= 4; i++) await pedirHamburguesa();
  await local.todoHecho();
  const pagina = await abrirTablero(local, 'Local', { hasTouch: true });
  const suyo = boton(tarjeta(pagina, 'Pendiente', 3), 'Pasar a Finalizado');
  const { x = 0, y = 0 } = (await suyo.boundingBox()) ?? {};
  // Names the nearest button or card under the old place of order 3's button, or gives undefined
  // when nothing there can be pressed.
  const controlAhi = () =>
    pagina.evaluate(
      ([x, y]) => document.elementFromPoint(x, y)?.closest('button, [role=button]')?.ariaLabel ?? undefined,
      [x + 20, y + 20] as const,
    );
  // First makes sure that the point does work, so that the undefined results below come from the
  // new order.
  await expect.poll(controlAhi).toBe('Pasar a Finalizado');

  // The page's clock stands still: nothing of this has lasted long enough to be free again.
  await pagina.clock.install();
  await pagina.clock.pauseAt(Date.now() + 60_000);
  // Plancha disappears from the printers, so order 5 arrives with a warning that makes its card
  // taller.
  imprenta.impresoras(['Tickets']);
  const { id } = await pedirHamburguesa();
  const sinImprimir = tarjeta(pagina, 'Pendiente', 5).getByText('no se ha impreso');
  await sinImprimir.waitFor();
  expect(await controlAhi()).toBeUndefined();
  imprenta.impresoras(['Tickets', 'Plancha']);
  // With the printer back, only what is pending is printed again. The warning goes and the card
  // shrinks, which moves what lies under the point a second time.
  await local.persona('Ana').lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_pendientes: true });
  await sinImprimir.waitFor({ state: 'detached' });
  // The second move must not uncover the point either, as no time has passed on the page's clock.
  expect(await controlAhi()).toBeUndefined();
  // Moves the clock on by 400 ms. After that some control must answer there; which one does not
  // matter, since the cards have moved.
  await pagina.clock.runFor(400);
  await expect.poll(controlAhi).toBeDefined();
});

test('whoever would clear a night of paid orders is told of their money, and can finish them instead', async () => {
  for (let i = 1; i <= 3; i++) await pedir({ items: [{ producto_id: carta.cola.id }] });
  // Orders 1 and 3 are paid: 2 × 2,50 = 5,00 €. Order 2 is not, and is the one left under
  // «Pendiente» at the end.
  for (const id of [1, 3]) await local.persona('Ana').cobrar(id);
  const pagina = await abrirTablero(local, 'Local', { hasTouch: true });
  await boton(pagina, 'Borrar los pedidos de la columna Pendiente').tap();
  await pagina.getByText('Tienen 5,00 € cobrados').waitFor();
  await boton(pagina, /pasar los 2 pagados a «Finalizado»$/).tap();
  await pagina.getByText('2 pedidos pagados han pasado a «Finalizado».').waitFor();
  await pagina.getByRole('heading', { name: 'Pendiente 1' }).waitFor();
  await pagina.getByRole('heading', { name: 'Finalizado 2' }).waitFor();
});

test('deleting a column takes only what the search shows, and the bin brings it back', async () => {
  // Orders 1 and 3 are water and match the search. Order 2, the cola, is hidden by it and must
  // survive the deletion.
  for (const producto of [carta.agua, carta.cola, carta.agua])
    await pedir({ items: [{ producto_id: producto.id }] });
  const pagina = await abrirTablero(local);
  await boton(pagina, 'Buscar pedido').click();
  await pagina.getByRole('searchbox').fill('agua');
  await pagina.getByText('2 resultados').waitFor();
  await boton(pagina, 'Borrar los pedidos de la columna Pendiente').click();
  await pagina
    .getByText('Se borrarán los 2 pedidos que se ven ahora en la columna «Pendiente» de Local.')
    .waitFor();
  // An incomplete word keeps the button disabled, while the right one is accepted in lower case
  // and with spaces around it.
  await pagina.getByPlaceholder('BORRAR').fill('borra');
  expect(await boton(pagina, 'Borrar los pedidos').isEnabled()).toBe(false);
  await pagina.getByPlaceholder('BORRAR').fill(' borrar ');
  await pagina.keyboard.press('Enter');
  await pagina.getByText('Se han borrado 2 pedidos').waitFor();
  await boton(pagina, 'Cerrar la búsqueda').click();
  // Checked with the search closed, as the filter would otherwise hide the surviving cola.
  await pagina.getByRole('heading', { name: 'Pendiente 1' }).waitFor();

  await boton(pagina, 'Pedidos borrados').click();
  await boton(pagina.getByRole('listitem').filter({ hasText: '#3' }), 'Recuperar').click();
  await boton(pagina, 'Sí, recuperar').click();
  await pagina.getByText('Pedido #3 recuperado.').waitFor();
  // Order 3 is already back, so of the two deleted one remains to be recovered.
  await boton(pagina, 'Recuperar todos (1)').click();
  await boton(pagina, 'Sí, recuperar todos').click();
  await pagina.getByText('No hay pedidos borrados.').waitFor();
  await pagina.getByRole('heading', { name: 'Pendiente 3' }).waitFor();
});

/**
 * Hires someone with the given role and signs in as that person. Users are activated first,
 * because `contratar` needs what that returns. The page is handed back after the last digit of the
 * PIN, wherever that role lands.
 */
async function entrarComo(nombre: string, rol: Rol): Promise<Page> {
  await contratar(local, await activarUsuarios(local), nombre, rol);
  const pagina = await local.abrirVentana();
  await boton(pagina, new RegExp(`^${nombre}`)).click();
  for (const cifra of PIN) await boton(pagina, cifra).click();
  return pagina;
}

test('a cashier is offered what he may do to an order, and told whose the rest is', async () => {
  // Two units let him take one off: 2 − 1 = 1. The last one would take the line with it, which the
  // screen reserves for the owner.
  await pedir({ items: [{ producto_id: carta.cola.id, cantidad: 2 }] });
  const pagina = await entrarComo('Cati', 'caja');
  // Waits for a button that is shown but disabled. The name may be just a part of the label, so
  // «columna Pendiente» finds the button that clears that column.
  const vetado = (name: string) => pagina.getByRole('button', { name, disabled: true }).waitFor();
  await boton(pagina, 'Pedidos').click();
  await tarjeta(pagina, 'Pendiente', 1).click();
  await boton(pagina, 'Quitar uno').click();
  await boton(pagina, '+ añadir nota').waitFor();
  await boton(pagina, 'Dividir cuenta').click();
  await boton(pagina, 'Añadir uno de Cola').click();
  await boton(pagina, 'Cobrar en efectivo').click();
  await vetado('Deshacer Solo el dueño');
  await pagina.keyboard.press('Escape');
  await pagina.getByText('Quitar una línea: solo el dueño.').waitFor();
  for (const name of ['Quitar uno', 'Quitar esta línea', 'Pedidos borrados', 'columna Pendiente'])
    await vetado(name);
});

test('a tab is dragged to another place, which is kept; one held and let go is opened', async () => {
  const pagina = await abrirTablero(local);
  const pestana = (name: string) => pagina.getByRole('tab', { name });
  await pestana('Domicilio').hover();
  await pagina.mouse.down();
  // The tab counts as picked up once its class says so. Matching part of the class tolerates
  // anything added around the name.
  await pagina.locator('[role=tab][class*=cogida]').waitFor();
  await pagina.mouse.up();
  // Released where it was picked up, the tab opens. «En reparto» is a column of the deliveries
  // board, so it proves which tab is showing.
  await bloque(pagina, 'En reparto').waitFor();

  await arrastrar(pestana('Recogida'), pestana('Local'));
  await boton(pagina, 'Volver al orden original de las pestañas').waitFor();
  await pagina.reload();
  await boton(pagina, 'Pedidos').click();
  // The tab that was open before the reload is open again, in addition to the new order of the
  // tabs being kept.
  await bloque(pagina, 'En reparto').waitFor();
  expect(await leido(pagina.getByRole('tablist'))).toMatch(/^Recogida 0 Local 0 Domicilio/);
});

test('the kitchen, which may not read the drivers nor charge, has its board and finishes an order', async () => {
  await pedir();
  const pagina = await entrarComo('Chema', 'cocina');
  // No click on «Pedidos» comes before this: after signing in, the kitchen lands directly on the
  // board.
  await tarjeta(pagina, 'Pendiente', 1).click();
  expect(await boton(pagina, /^Abrir caja/).isEnabled()).toBe(false);
  expect(await boton(pagina, 'Mesa').isEnabled()).toBe(false);
  await boton(pagina, 'Cerrar comanda').click();
  await tarjeta(pagina, 'Finalizado', 1).waitFor();
  // What this role may not read must not surface as an error on its screen.
  expect(await pagina.getByRole('alert').count()).toBe(0);
});

test('the board opens with what was ordered behind the sale, before its own load is answered', async () => {
  const pagina = await local.abrirVentana();
  // The page asks for the board even while the sale is showing. Waiting for that answer first
  // means it was loaded without the order, which can then reach it only afterwards.
  await Promise.all([pagina.waitForResponse(/pedidos\/tablero/), pagina.reload()]);
  await pedir();

  // The event may still be on its way: every try holds the board's load until it has looked.
  async function tarjetasAlAbrir(): Promise<number> {
    const mirado = Promise.withResolvers<void>();
    // Holds the board's new request until the cards have been counted, so a card that is seen
    // cannot come from that answer.
    await pagina.route(/pedidos\/tablero/, (ruta) => mirado.promise.then(() => ruta.continue()));
    await boton(pagina, 'Pedidos').click();
    await boton(pagina, 'Pedidos borrados').waitFor();
    // Counted once, with no waiting: the card has to be there as the board opens.
    const tarjetas = await tarjeta(pagina, 'Pendiente', 1).count();
    // Goes back to the sale so that another try opens the board afresh. The request is released
    // only after leaving, and its handler is awaited before the next route is set.
    await boton(pagina, 'Nuevo pedido').click();
    await boton(pagina, 'Pedidos borrados').waitFor({ state: 'detached' });
    mirado.resolve();
    await pagina.unrouteAll({ behavior: 'wait' });
    return tarjetas;
  }
  await expect.poll(tarjetasAlAbrir).toBe(1);
});
