/*
 * Follows the customer display from its own window while other windows, or plain requests, feed
 * it. In the first test a tablet is paired with a code made in the settings, copies the sale of a
 * till window and is unpaired at the end. In the second the sale comes by request, so that its
 * length can be chosen freely and its connection cut. Both read the whole text of the display,
 * again and again until it fits, because changes reach it with some delay.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { abrirEnCadaPrueba, local } from './escena.ts';
import { boton } from './manos.ts';

abrirEnCadaPrueba();
beforeEach(() => {
  // The angle brackets have to be read on the display as they are, not taken for markup.
  setConfig(local.db, 'local_nombre', 'Casa <Pepa>');
  setConfig(local.db, 'app_teclado_pantalla', 'no');
});

const tocar = (en: Page, name: string) => boton(en, name).click();
/**
 * Line breaks and runs of blanks become one blank. As the whole body is read, a `toBe` also fails
 * on anything that should not be there.
 */
const seLee = (en: Page) => expect.poll(async () => (await en.innerText('body')).replace(/\s+/g, ' '));

test('a tablet is paired in the settings and follows a sale up to the thanks', async () => {
  // The header gives the tablet an address on the local network, though it runs on this same
  // machine. The second test sends none and meets no pairing form.
  const tablet = await local.abrirVentana({
    viewport: { width: 800, height: 480 },
    extraHTTPHeaders: { 'X-Forwarded-For': '192.168.1.77' },
  });
  await tablet.goto(`${local.url}/pantalla-cliente`);
  await tablet.getByLabel('Código de emparejamiento').fill('000000');
  await tocar(tablet, 'Emparejar');
  await seLee(tablet).toContain('Código incorrecto o caducado.');

  const ajustes = await local.abrirVentana();
  await tocar(ajustes, 'Ajustes');
  await ajustes.getByRole('tab', { name: 'Pantalla', exact: true }).click();
  await tocar(ajustes, 'Emparejar una pantalla');
  await tocar(ajustes, 'Generar código');
  await tablet.getByLabel('Código de emparejamiento').fill(await ajustes.getByText(/^\d{6}$/).innerText());
  await tocar(tablet, 'Emparejar');
  await seLee(tablet).toMatch(/^Casa <Pepa> \d\d:\d\d$/);
  // The sale below is followed after this reload, so the pairing has to outlive it.
  await tablet.reload();

  const tpv = await local.abrirVentana();
  await tocar(tpv, 'Familia Bebidas');
  for (const nombre of ['Cola', 'Agua'])
    await tpv.getByTitle('Añadir al pedido').filter({ hasText: nombre }).click();
  // Prices include the tax: 4,00 / 1,10 gives 3,64, and the other 0,36 is the IVA.
  await seLee(tablet).toBe(
    'Casa <Pepa> 1 × Cola 2,50 € 1 × Agua 1,50 € Subtotal 3,64 € IVA 0,36 € TOTAL 4,00 €',
  );

  for (const rotulo of ['Todas las letras', 'Líneas de producto'])
    await ajustes.getByLabel(rotulo).fill('200');
  // `parseFloat` drops the unit and leaves the number alone.
  await expect
    .poll(() => tablet.evaluate("parseFloat(document.getElementById('cabecera').style.fontSize)"))
    .toBe(8);

  await tocar(tpv, 'Abrir caja / Cobrar');
  await tocar(tpv, 'Efectivo');
  await tpv.getByLabel('Dinero entregado por el cliente').fill('10');
  await seLee(tablet).toContain('TOTAL 4,00 € Entregado 10,00 € Cambio 6,00 €');
  // The thanks outlasts the sale that was paid: the next one that the till sends is the empty one.
  const vaciada = tpv.waitForResponse((respuesta) =>
    Boolean(respuesta.request().postData()?.includes('"lineas":[]')),
  );
  await tocar(tpv, 'Cobrar');
  await seLee(tablet).toBe('¡Gracias! Cambio 6,00 €');
  // The till has sent its empty sale, and the server still answers with the thanks.
  expect(await (await vaciada).json()).toMatchObject({ fase: 'gracias' });
  await tocar(tpv, 'Cerrar');

  await tocar(ajustes, 'Hecho');
  await tocar(ajustes, 'Desemparejar Pantalla');
  await tocar(ajustes, 'Desemparejar');
  await seLee(tablet).toBe('Código de emparejamiento Emparejar');
});

test('a long sale keeps its last lines and its total in sight, and no old amount outlasts the connection', async () => {
  const pantalla = await local.abrirVentana({ viewport: { width: 800, height: 480 } });
  const ana = local.persona('Ana');
  // 30 lines of 45,00 € make 1350,00 €, which is 135000 in cents.
  const lineas = Array.from({ length: 30 }, (_, i) => ({ nombre: `Plato ${i + 1}`, importe: 4500 }));
  // `lineas` is read at each call, so a line taken off it is missing from the next sale sent.
  const vender = () =>
    ana.lograr('POST', '/api/pantalla-cliente/venta', { venta: { lineas, total: 135_000 } });
  await ana.lograr('PUT', '/api/pantalla-cliente/ajustes', { escalas: { general: 200, total: 200 } });
  await pantalla.goto(`${local.url}/pantalla-cliente`);
  // Only now: the window opened on the sale screen, which tells the display of its own, empty sale.
  await vender();
  await seLee(pantalla).toMatch(/\+2\d productos más .*Plato 30 45,00 €/);
  for (const texto of ['Plato 30', '1350,00 €']) {
    // If the text has no box, the width of 801 goes past the 800 of the window and the check
    // fails.
    const { x = 0, y = 0, width = 801, height = 0 } = (await pantalla.getByText(texto).boundingBox()) ?? {};
    expect([x + width <= 800, y >= 0, y + height <= 480], texto).toEqual([true, true, true]);
  }

  await pantalla.route('**/estado*', (ruta) => ruta.abort());
  // The sale changes while the display cannot ask for it, so what it last showed is out of date.
  lineas.pop();
  await vender();
  await seLee(pantalla).toMatch(/^Casa <Pepa> \d\d:\d\d$/);
  await pantalla.unroute('**/estado*');
  // The last line is now number 29, which proves that the new sale was fetched.
  await seLee(pantalla).toContain('Plato 29');
});
