/*
 * Covers logging in with a PIN, changing user and the on-screen keyboard, as a person at the till
 * meets them. One restaurant serves the whole file, so users and orders stay from one test to the
 * next, while each test opens its own window and begins at Alba's tile. The PINs set up at the
 * start are the ones typed later: the common one to log in, and 2222 for invitations.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { amueblarCarta } from '../test/elenco/carta.ts';
import { activarUsuarios, contratar, PIN } from '../test/elenco/personal.ts';
import type { Persona } from '../test/elenco/restaurante.ts';
import { boton } from './manos.ts';
import { abrirLocal, type Local } from './navegador.ts';

let local: Local;
let eva: Persona;

beforeAll(async () => {
  local = await abrirLocal();
  amueblarCarta(local.db);
  eva = await activarUsuarios(local, 'Eva');
  // Not «Ana»: until the users have come, «Analítica» is there to be touched.
  await contratar(local, eva, 'Alba', 'caja');
  await contratar(local, eva, 'Chema', 'cocina');
  // Comes first because the next request has to carry this PIN in its header to set the one for
  // invitations.
  await eva.lograr('POST', '/api/supervisores/supervisor', { pin: '1111' });
  await eva.lograr(
    'PUT',
    '/api/supervisores/pin/invitaciones',
    { pin: '2222' },
    { 'X-Pin-Supervisor': '1111' },
  );
});
afterAll(() => local.cerrar());

test('a cashier logs in, treats a customer with the PIN for it, and leaves the till to the next', async () => {
  const pagina = await local.abrirVentana();
  const tocar = (name: string | RegExp) => boton(pagina, name).click();
  const teclear = async (pin: string) => {
    for (const cifra of pin) await tocar(cifra);
  };

  await tocar(/^Alba/);
  // The first wrong PIN leaves four attempts; the right one that follows logs in without any
  // button to accept it.
  await teclear('9999');
  await pagina.getByText('PIN incorrecto (te quedan 4)').waitFor();
  await teclear(PIN);

  await tocar('Familia Bebidas');
  await tocar(/^Agua/);
  await tocar('Invitar');
  const dialogo = pagina.getByRole('dialog', { name: 'PIN de invitaciones' });
  // 1234 is neither of the PINs set up, and the dialog stays open after refusing it.
  await teclear('1234');
  await tocar('Aceptar');
  await dialogo.getByText('PIN incorrecto').waitFor();

  // The answer is slow: the dialog waits for it, and the order cannot leave at its full price.
  const lenta = Promise.withResolvers<void>();
  // The request is held until `lenta` is resolved, which keeps the dialog in «Comprobando…» for as
  // long as the checks below need.
  await pagina.route('**/comprobar-pin-*', async (ruta) => {
    await lenta.promise;
    await ruta.continue();
  });
  await pagina.keyboard.type('2222');
  await pagina.keyboard.press('Enter');
  await dialogo.getByText('Comprobando…').waitFor();
  // Escape must not close the dialog halfway through: the answer would then arrive with nobody
  // waiting for it.
  await pagina.keyboard.press('Escape');
  const enviar = pagina.getByRole('button', { name: 'Aceptar pedido' });
  // Read together while the request is still held: the dialog is there and the order can't be
  // sent.
  expect([await dialogo.isVisible(), await enviar.isEnabled()]).toEqual([true, false]);
  lenta.resolve();
  await dialogo.waitFor({ state: 'detached' });
  await pagina.getByTitle('Quitar: vuelve a cobrarse').waitFor();

  await tocar('Abrir caja / Cobrar');
  // The button's name includes who may use it, so this finds it only if a cashier sees both the
  // reason and the button disabled.
  await pagina.getByRole('button', { name: 'Abrir cajón Solo encargado o dueño', disabled: true }).waitFor();

  await pagina.reload();
  await pagina.getByTitle('Cambiar de usuario').click();
  await tocar(/^Chema/);
  await teclear(PIN);
  await pagina.getByTitle('Cambiar de usuario').click();
  await tocar(/^Eva/);
  await teclear(PIN);
  // The invitation is still there after a reload and two changes of user.
  await pagina.getByText('INVITACIÓN').waitFor();
});

test('the on-screen keyboard writes in the field that was tapped, and leaves the focus there', async () => {
  // `tap()` throws in a window without touch.
  const pagina = await local.abrirVentana({ hasTouch: true });
  await pagina.getByRole('button', { name: /^Alba/ }).tap();
  for (const cifra of PIN) await pagina.getByRole('button', { name: cifra, exact: true }).tap();
  const buscador = pagina.getByLabel('Buscar productos');
  await buscador.tap();
  const teclado = pagina.getByRole('group', { name: 'Teclado en pantalla' });
  // «c», «x», erase, «o», «l» leave «col». The pattern is anchored so that «o» doesn't match
  // «Borrar», and ignores case because the keys may show capitals.
  for (const tecla of ['c', 'x', 'Borrar', 'o', 'l']) {
    await teclado.getByRole('button', { name: new RegExp(`^${tecla}$`, 'i') }).tap();
  }
  expect(await buscador.inputValue()).toMatch(/^col$/i);
  // Touching a key would normally move the focus to it; the field has to keep it for the next
  // letter.
  expect(await pagina.locator(':focus').getAttribute('aria-label')).toBe('Buscar productos');
  await pagina.getByRole('button', { name: /^Cola/ }).waitFor();
  await teclado.getByRole('button', { name: 'Ocultar el teclado' }).tap();
  await teclado.waitFor({ state: 'detached' });
  expect(await buscador.getAttribute('inputmode')).toBeNull();
});

test('the on-screen keyboard leaves with its field, however soon the next touch comes', async () => {
  const pagina = await local.abrirVentana();
  // Installed before the reload, so that the page starts with a clock the test can stop.
  await pagina.clock.install();
  await pagina.reload();
  await boton(pagina, /^Alba/).click();
  for (const cifra of PIN) await boton(pagina, cifra).click();
  await boton(pagina, 'Familia Bebidas').click();
  await boton(pagina, /^Agua/).click();
  await boton(pagina, /^Alergias/).click();
  await pagina.getByRole('dialog').getByRole('textbox').click();
  const teclado = pagina.getByRole('group', { name: 'Teclado en pantalla' });
  await teclado.waitFor();
  // From here the page's timers stand still. If the keyboard waited for one before leaving, it
  // would never be detached.
  await pagina.clock.pauseAt(Date.now() + 60_000);
  await boton(pagina, 'Listo').click();
  await teclado.waitFor({ state: 'detached' });
});

test('the letters open whole where the keypad was dragged, and have what an address needs', async () => {
  const pagina = await local.abrirVentana({ viewport: { width: 1024, height: 768 }, hasTouch: true });
  await pagina.getByRole('button', { name: /^Alba/ }).tap();
  for (const cifra of PIN) await pagina.getByRole('button', { name: cifra, exact: true }).tap();
  // The price field brings up the numeric keypad, which is then dragged almost to the right edge,
  // 1020 of 1024.
  await pagina.getByPlaceholder('€', { exact: true }).tap();
  await pagina.getByTitle('Arrastra para mover el teclado').hover();
  await pagina.mouse.down();
  await pagina.mouse.move(1020, 10, { steps: 5 });
  await pagina.mouse.up();
  const concepto = pagina.getByPlaceholder(/^Coste extra/);
  await concepto.tap();
  const teclado = pagina.getByRole('group', { name: 'Teclado en pantalla' });
  // The letters open where the keypad was left, and must still fit between 0 and 1024.
  const { x = 0, width = 0 } = (await teclado.boundingBox()) ?? {};
  expect(x).toBeGreaterThanOrEqual(0);
  expect(x + width).toBeLessThanOrEqual(1024);
  for (const tecla of ['Números y símbolos', '_', 'Intro'])
    await teclado.getByRole('button', { name: tecla, exact: true }).tap();
  // «Intro» adds nothing to the text: only the underscore is left.
  expect(await concepto.inputValue()).toBe('_');
});

test('a tile that news moves under the finger, but not from under it, still takes the touch', async () => {
  const pagina = await local.abrirVentana();
  // The finger goes down near the tile's left edge, and Zoe's tile arrives before it is lifted.
  // The wait for Zoe makes sure that the tiles have already moved, and the point is still over
  // Alba's.
  await boton(pagina, /^Alba/).hover({ position: { x: 20, y: 50 } });
  await pagina.mouse.down();
  await contratar(local, eva, 'Zoe', 'caja');
  await boton(pagina, /^Zoe/).waitFor();
  await pagina.mouse.up();
  await pagina.getByText('Hola, Alba').waitFor();
});
