/*
 * Plays the invoicing screens in a browser window against a local restaurant server, from the
 * payment of a sale to corrections, cancellations, grouped PDFs, access by role and settings.
 * `pagina` is shared by the helpers and assigned by `abrir`, so a test has to call `abrir` before
 * it looks at or presses anything. Tests put settings and past sales in place directly on the
 * server side, mostly before the window opens, and then check what the screen says.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { EMPRESA, numero } from '../test/elenco/facturacion.ts';
import { paginasDe } from '../test/elenco/pdf.ts';
import { activarUsuarios, contratar, PIN } from '../test/elenco/personal.ts';
import { abrirEnCadaPrueba, carta, local } from './escena.ts';

let pagina: Page;

abrirEnCadaPrueba();

/**
 * With a string the whole accessible name has to match, which keeps 'Anular' apart from 'Revisar y
 * anular'; a pattern ignores `exact`.
 */
const boton = (name: string | RegExp) => pagina.getByRole('button', { name, exact: true });
/**
 * Strings match as part of a longer text, and `first` avoids the error Playwright raises when
 * several elements match.
 */
const ver = (texto: string | RegExp) => pagina.getByText(texto).first().waitFor();
const abrir = async () => {
  pagina = await local.abrirVentana({ viewport: { width: 1024, height: 768 } });
};

/** Waits until the button can be used, and presses it with the keyboard, which no guard against double taps holds back. */
const pulsar = (name: string | RegExp) =>
  boton(name).and(pagina.locator(':not(:disabled)')).last().press('Enter');

/** Asked first, and so nothing typed is lost. */
async function salirSinQuerer(): Promise<void> {
  await pagina.keyboard.press('Escape');
  // `pulsar` waits for this button, so an Escape that closed the form without asking would fail
  // here.
  await pulsar('Seguir editando');
}

/**
 * Sells one hamburger per order at 8,50 €, one sale after the other, so the invoice numbers run
 * from 1 to `cuantas` without any of it passing through the screen.
 */
async function vender(cuantas: number): Promise<void> {
  const ana = local.persona('Ana');
  for (let i = 0; i < cuantas; i++) {
    await ana.cobrar((await ana.crearPedido({ items: [{ producto_id: carta.hamburguesa.id }] })).id);
  }
}

test('a customer gets a full invoice at payment; later it is corrected, cancelled and issued again', async () => {
  await abrir();
  await pulsar('Familia Bebidas');
  await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' }).press('Enter');
  for (const paso of ['Abrir caja / Cobrar', 'Tarjeta', 'Confirmar cobro con tarjeta', 'Factura con datos'])
    await pulsar(paso);
  await ver(`ya tiene la factura simplificada ${numero(1)}`);
  await pagina.getByLabel('NIF o CIF').fill(EMPRESA.nif);
  await ver('CIF correcto');
  await pagina.getByLabel('Razón social o nombre').fill(EMPRESA.razon_social);
  // The address is still missing. `isEnabled` looks once and does not wait, hence the wait for the
  // tax id check above.
  expect(await boton('Emitir factura completa').isEnabled()).toBe(false);
  // Only the address is typed after this, so the tax id and the name must outlive the Escape.
  await salirSinQuerer();
  await pagina.getByLabel('Dirección').fill(EMPRESA.direccion);
  await pulsar('Emitir factura completa');
  await ver(numero(1, 'F'));
  for (const paso of ['Listo', 'Cerrar']) await pulsar(paso);

  // The till is closed before the correction, which must then leave its figures alone, as the
  // message below promises.
  await local.persona('Ana').cerrarCaja();
  for (const paso of ['Facturas', numero(1, 'F'), 'Editar']) await pulsar(paso);
  await ver('La caja no cambia');
  await pagina.getByLabel('Precio con IVA').fill('2');
  await ver('Escribe el motivo del cambio');
  await pagina.getByLabel('Motivo del cambio').fill('Precio de barra');
  await salirSinQuerer();
  await pulsar('Revisar y guardar');
  // One Cola goes from 2,50 € to 2,00 €, so the corrective invoice is worth -0,50 €.
  await ver('Total: 2,50 € → 2,00 € (-0,50 €)');
  await pulsar('Confirmar y guardar');
  await ver(`Se ha emitido la factura ${numero(1, 'R')}, que corrige a la ${numero(1, 'F')}`);
  await pagina.getByTitle(`Factura ${numero(1, 'R')}`).waitFor();

  await pulsar('Anular');
  await pagina.getByLabel('Motivo de la anulación').fill('Otra empresa');
  for (const paso of [
    'Revisar y anular',
    'Sí, anular',
    'Volver a emitir',
    'Revisar y guardar',
    'Emitir factura',
  ])
    await pulsar(paso);
  // Series count separately: the correction took number 1 of R, so the new full invoice is number
  // 2 of F.
  await ver(`Se ha emitido la factura ${numero(2, 'F')}.`);
  await pulsar('Cerrar');
  await ver('4 de 4 facturas');
  // The four are the simplified invoice, F 1, R 1 and F 2. Three have to be cancelled or modified,
  // which leaves a single one in force.
  expect(await pagina.getByRole('row', { name: /Anulada|Modificada/ }).count()).toBe(3);
});

test('all invoices are marked, loaded or not, and go into one PDF; a change of the query drops the marks', async () => {
  await vender(103);
  await abrir();
  await pulsar('Facturas');
  await ver('100 de 103 facturas');
  await pulsar('Seleccionar todas (103)');
  // 103 × 8,50 € = 875,50 €, a sum that is reached only if the three invoices not yet loaded are
  // marked too.
  await ver('103 marcadas · 875,50 €');
  await pulsar('Cargar más');
  // Space takes the mark off invoice 2, leaving 102, and loading more must not have lost the other
  // marks.
  await pagina.getByLabel(`Marcar la factura ${numero(2)}`).press('Space');
  await pulsar('Agrupar');
  // The wait for the download starts before the press, since a quick download could otherwise be
  // missed.
  const [descarga] = await Promise.all([pagina.waitForEvent('download'), pulsar('Solo el PDF')]);
  const pdf = Buffer.concat(await (await descarga.createReadStream()).toArray());
  // The gap left by invoice 2 has to show in the numbering: 1 stands alone, then 3 to 103.
  expect(paginasDe(pdf)[0]).toContain(`Numeración incluida: ${numero(1)}, 00003 a 00103`);
  await ver('Guarda «Resumen_facturas_');
  await pulsar('Cerrar');

  await pulsar('Enviar');
  await pagina.getByLabel('Correo de destino').fill('gestor@ejemplo.es');
  // Puts the link in the page title instead of opening a mail program, so that it can be read
  // below.
  await pagina.evaluate('window.open = (enlace) => void (document.title = enlace)');
  for (const paso of ['Preparar el correo', 'gestor@ejemplo.es']) await pulsar(paso);
  expect(await pagina.title()).toMatch(/^mailto:gestor@ejemplo\.es\?subject=102%20facturas/);
  await pulsar('Cerrar');

  // A new search is a new query: the 102 marks go, and the hint for an empty selection comes back.
  await pagina.getByLabel('Buscar (número').fill(numero(7));
  await ver('Marca facturas para agruparlas');
  await ver('1 de 1 factura');
});

test('a cashier reads the invoice of an order, and is told why the rest is not hers', async () => {
  await vender(1);
  await contratar(local, await activarUsuarios(local), 'Carla', 'caja');
  await abrir();
  await pulsar(/Carla/);
  // The PIN is entered key by key, one button for each digit.
  for (const cifra of PIN) await pulsar(cifra);
  for (const paso of ['Pedidos', 'Pedido 1', 'Ver factura']) await pulsar(paso);
  await pagina.getByTitle(`Factura ${numero(1)}`).waitFor();
  // The reason is part of the button's accessible name, so this checks both that it is disabled
  // and that it says why.
  expect(await boton('Anular Solo encargado o dueño').isEnabled()).toBe(false);
  await pulsar('Ver historial');
  await ver('Factura emitida');
});

test('whoever invoices again a sale that could not be invoiced is told why it still cannot', async () => {
  // Set before the sale, so that charging goes through while its invoice fails for want of the
  // issuer's tax id.
  setConfig(local.db, 'verifactu_activo', 'si');
  setConfig(local.db, 'verifactu_proveedor', 'aeat_direct');
  await vender(1);
  await abrir();
  for (const paso of ['Pedidos', 'No se pudo facturar — reintentar']) await pulsar(paso);
  await ver('Falta el NIF del emisor');
});

test('the invoicing settings are saved with the invoices PIN, and a refusal keeps what was typed', async () => {
  const ana = local.persona('Ana');
  await ana.lograr('POST', '/api/supervisores/supervisor', { pin: '1111' });
  // The supervisor PIN created just above authorises, through the header, the setting of a
  // separate PIN for invoices.
  await ana.lograr('PUT', '/api/supervisores/pin/facturas', { pin: '2345' }, { 'X-Pin-Supervisor': '1111' });
  await abrir();
  await pulsar('Ajustes');
  await pagina.getByRole('tab', { name: 'Pagos y facturación' }).press('Enter');
  const guardarConPin = async () => {
    await pulsar('Guardar');
    // The on-screen keyboard has keys of the same names.
    const dialogo = pagina.getByRole('dialog', { name: 'PIN de facturas' });
    for (const name of [...'2345', 'Aceptar']) await dialogo.getByRole('button', { name }).press('Enter');
  };
  const serie = pagina.getByLabel('Serie de las rectificativas');
  // Full invoices already use F, and the comparison ignores case, so 'f' is refused.
  await serie.fill('f');
  await guardarConPin();
  await ver('tienen que ser distintas');
  // The field keeps the lower case 'f' as typed; only a successful save turns the text into
  // capitals, as 'rc' shows below.
  expect(await serie.inputValue()).toBe('f');
  await serie.fill('rc');
  await guardarConPin();
  await ver('Rectificativas: RC');
  expect(await serie.inputValue()).toBe('RC');

  await pagina.getByRole('switch', { name: 'Modo Veri*Factu' }).press('Enter');
  await pulsar('Activar');
  await ver('Modo Veri*Factu activado.');
  await pulsar('Revisar el IVA de los productos');
  await pagina.getByRole('dialog').getByText('Hamburguesa').first().waitFor();
});
