/*
 * Drives the till, customer, supplier and clocking screens by touch and keyboard, and checks the
 * outcome both on the page and through the server. Before each test a hook takes Ana, names the
 * ticket printer and opens a window, leaving `ana` and `pagina` for the small locator helpers to
 * use. Ana and other paired terminals act through the API, to prepare sales or to change something
 * while a form is open. Amounts are typed in euros and come back from the server in cents.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import type { Persona } from '../test/elenco/restaurante.ts';
import { emparejar } from '../test/elenco/terminales.ts';
import { abrirCentral } from '../test/terceros/central.ts';
import { abrirEnCadaPrueba, carta, imprenta, local } from './escena.ts';

let ana: Persona;
let pagina: Page;

// Stands before the hook below because that one already reads `local`.
abrirEnCadaPrueba();
beforeEach(async () => {
  ana = local.persona('Ana');
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  pagina = await local.abrirVentana({ viewport: { width: 1024, height: 768 }, hasTouch: true });
});

/**
 * This and the next helpers read `pagina` when they are called, so they follow the window that was
 * opened for the current test.
 */
const boton = (name: string) => pagina.getByRole('button', { name, exact: true });
const pestana = (name: string) => pagina.getByRole('tab', { name, exact: true });
const campo = (rotulo: string) => pagina.getByLabel(rotulo, { exact: true });
/**
 * Searching inside the navigation keeps apart the button that leads to a screen and others of the
 * same name within it.
 */
const irA = (name: string) => pagina.getByRole('navigation').getByRole('button', { name, exact: true }).tap();
/**
 * The pattern `\s` also covers line breaks and no-break spaces, so the expectations can be written
 * on one line with plain blanks, as in "50,50 €".
 */
const leido = async (): Promise<string> => (await pagina.getByRole('main').innerText()).replace(/\s+/g, ' ');

// The sums: four burgers bring 34,00 €, 20,00 € go in and 3,50 € go out, so 50,50 € should be
// there. Two notes of 20 and one of 10 make 50,00 €, which leaves −0,50 €.
test('cash goes in and out, a count outlives a reload, and a double tap closes the till once with its ticket', async () => {
  const { hamburguesa } = carta;
  const { id, items } = await ana.crearPedido({ items: [{ producto_id: hamburguesa.id, cantidad: 4 }] });
  await ana.lograr('POST', `/api/pedidos/${id}/marcar-pagado`);
  await ana.lograr('POST', '/api/proveedores', { nombre: 'Hielos Sur' });
  await irA('Caja');
  await pestana('Entradas y salidas').tap();
  for (const [tipo, importe] of [
    ['Entrada', '20'],
    ['Salida', '3,50'],
  ] as const) {
    await boton(tipo).tap();
    await boton('Proveedor').tap();
    await pagina.getByRole('option', { name: 'Hielos Sur' }).tap();
    await pagina.getByLabel(/^¿Quién/).fill('Ana');
    // With a point for the thousands it would be booked as 1,20 €.
    await campo('Importe (€)').fill('1.200');
    await pagina.getByText('Escribe un importe como 1200 o 1200,50.').waitFor();
    expect(await boton('Guardar').isDisabled()).toBe(true);
    // The refused amount is replaced in the same dialog, so the supplier and the person chosen
    // before have to be still there for Enter to save.
    await pagina.getByLabel(/^Importe/).fill(importe);
    await campo('Importe (€)').press('Enter');
    await pagina.getByRole('dialog').waitFor({ state: 'detached' });
  }

  await pestana('Caja').tap();
  await pagina.getByLabel('Cuántos de 20 €').fill('2');
  await pagina.getByLabel('Cuántos de 10 €').fill('1');
  // The count has not been sent with a closing yet; after the reload its total has to be there
  // again without typing.
  await pagina.reload();
  await irA('Caja');
  await expect.poll(leido).toMatch(/Debería haber 50,50 € Total contado 50,00 €.* Descuadre: −0,50 €/);

  await boton('Cerrar caja').tap();
  await boton('Cerrar la caja').dblclick();
  await pagina.getByText('Caja cerrada').first().waitFor();
  // `toMatchObject` also compares the length of an array, so this one entry proves that the double
  // tap did not close the till twice.
  expect(await ana.lograr('GET', '/api/caja')).toMatchObject([{ efectivo_contado: 5000, descuadre: -50 }]);
  // Printing may end after the closing has been answered, so the printer's output is polled
  // instead of read once.
  await expect.poll(() => imprenta.salidas('Tickets').at(-1)?.texto).toMatch(/Total billetes +50,00 EUR/);

  await pestana('Entradas y salidas').tap();
  await pagina.getByRole('cell', { name: 'Salida', exact: true }).waitFor();
  // The order was paid in the period already closed, so what is given back weighs on the new one.
  // Going from four burgers to three returns 8,50 €, and cancelling the invoice that is now in
  // force returns the other 25,50 €: together the −34,00 € expected below.
  await ana.lograr('PATCH', `/api/pedidos/${id}/items/${items[0]?.id}`, { cantidad: 3 });
  await pagina.getByText('Devolución del pedido 1, ya cobrado').waitFor();
  const { vigente } = await ana.lograr('GET', `/api/facturas/pedido/${id}`);
  const anulacion = { motivo: 'Fría', devolucion: 'salida_caja' };
  await ana.lograr('POST', `/api/facturas/${vigente.id}/anular`, anulacion);
  await expect.poll(leido).toMatch(/En caja ahora -34,00 €/);
});

test('all tills are closed in one go, but not while one that has moved money is uncounted', async () => {
  // A terminal counts as a till of its own once `caja_propia` is set; without it there would be no
  // separate amount to ask for.
  const terraza = await emparejar(local, await abrirCentral(local), 'Terraza');
  await ana.lograr('PUT', `/api/equipos/${terraza.equipo}`, { caja_propia: true });
  await ana.meter(1000);
  await terraza.meter(2500);
  await irA('Caja');
  await pagina.getByRole('radio', { name: 'Todas' }).tap();
  await campo('Efectivo contado de PC principal').fill('10');
  // Terraza has taken in 25,00 € and its field is empty, so the closing is refused and names it.
  // An empty count must not pass for zero.
  await boton('Cerrar todas las cajas').press('Enter');
  await pagina.getByText('Falta el efectivo contado de: Terraza.').waitFor();

  // One euro less than the 25,00 € put in gives the −100 cents below, while the main till comes
  // out even with its 10,00 €.
  await campo('Efectivo contado de Terraza').fill('24');
  await boton('Cerrar todas las cajas').press('Enter');
  await boton('Cerrar').tap();
  await pagina.getByText(/^Cajas cerradas: PC principal, Terraza/).waitFor();
  expect(await ana.lograr('GET', '/api/caja')).toMatchObject([
    { caja: terraza.equipo, descuadre: -100 },
    { caja: 'principal', descuadre: 0 },
  ]);
});

test('closing all tills refuses an unreadable float, and stops at a till that was closed meanwhile', async () => {
  const { hamburguesa } = carta;
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  // Two burgers are 17,00 €, so both tills start with the same takings and are told apart by what
  // is counted and left in them.
  for (const quien of [ana, barra]) {
    await quien.cobrar(
      (await quien.crearPedido({ items: [{ producto_id: hamburguesa.id, cantidad: 2 }] })).id,
    );
  }
  await irA('Caja');
  await pagina.getByText('Todas', { exact: true }).tap();
  await boton('Contar').first().tap();
  await campo('Cuántos de 10 €').fill('2');
  await campo('Cuántas de 2 €').fill('1');
  await campo('Cambio que dejas en billetes (€)').fill('10');
  // Escape on a count already begun asks before throwing it away; after "Seguir editando" the
  // figures must still be there to be used.
  await pagina.keyboard.press('Escape');
  await boton('Seguir editando').tap();
  await boton('Usar este recuento').tap();
  await campo('Efectivo contado de Barra').fill('17');
  // As with the cash movements, "1.200" could be read as 1,20 or as 1200, so it is refused and the
  // till concerned is named.
  await campo('Fondo inicial de PC principal').fill('1.200');
  await boton('Cerrar todas las cajas').press('Enter');
  await pagina.getByText('Revisa el fondo de: PC principal.').waitFor();

  await campo('Fondo inicial de PC principal').fill('5');
  await boton('Cerrar todas las cajas').press('Enter');
  await boton('Cerrar').waitFor();
  // Barra closes itself while the confirmation is already on screen. That is why the dialog is
  // awaited first: closing earlier would let the screen learn of it before asking.
  await barra.cerrarCaja({ efectivo_contado: 1600 });
  await boton('Cerrar').tap();
  await pagina.getByText(/^Se han cerrado: PC principal\. No se ha cerrado Barra: Ese periodo/).waitFor();
  // The main till balances because 17,00 € of sales and 5,00 € of float make the 22,00 € counted.
  // Of those, 10,00 € in notes and the 2,00 € coin stay as change, 1200 cents, and 1000 are
  // withdrawn. For Barra, its own count of 16,00 € stands, not the 17 typed here.
  expect(await ana.lograr('GET', '/api/caja')).toMatchObject([
    { caja: 'principal', efectivo_contado: 2200, descuadre: 0, cambio_apertura: 1200, retirado: 1000 },
    { efectivo_contado: 1600 },
  ]);
});

test('a customer and a supplier are kept, and a refusal leaves what was typed', async () => {
  await irA('Clientes');
  await boton('Nuevo cliente').tap();
  await campo('Nombre').fill('María Núñez');
  await campo('Email').fill('sin arroba');
  await boton('Guardar').tap();
  await pagina.getByRole('dialog').getByRole('alert').waitFor();
  // Just the email is typed again. The name shown in the table afterwards therefore comes from the
  // first attempt, which the refusal left in the form.
  await campo('Email').fill('maria@ejemplo.es');
  await campo('Email').press('Enter');
  await pagina.getByRole('cell', { name: 'María Núñez' }).waitFor();
  const [{ id }] = await ana.lograr('GET', '/api/clientes');
  await boton('Editar').tap();
  // The phone changes on the server while the form is open with the old data. Saving a new email
  // must not write the missing phone back over it.
  await ana.lograr('PUT', `/api/clientes/${id}`, { telefono: '600111222' });
  await campo('Email').fill('nunez@ejemplo.es');
  await campo('Email').press('Enter');
  await pagina.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await ana.lograr('GET', '/api/clientes')).toMatchObject([
    { telefono: '600111222', email: 'nunez@ejemplo.es' },
  ]);

  await pestana('Proveedores').tap();
  await boton('Nuevo proveedor').tap();
  await campo('Nombre (obligatorio)').fill('Cafés Ávila');
  // Here the point is accepted, because the comma after it leaves no doubt: 1200,50 € is stored as
  // 120050 cents.
  await campo('Pedido mínimo (€)').fill('1.200,50');
  await campo('Pedido mínimo (€)').press('Enter');
  await pagina.getByRole('cell', { name: /Cafés Ávila.*Faltan datos/ }).waitFor();
  expect((await ana.lograr('GET', '/api/proveedores')).proveedores).toMatchObject([
    { pedido_minimo: 120_050 },
  ]);
});

test('a waiter clocks in by touch and out by keyboard; a wrong code says how many tries are left', async () => {
  const { id } = await ana.lograr('POST', '/api/camareros', { nombre: 'Lucía' });
  await ana.lograr('PUT', `/api/fichajes/camareros/${id}/codigo`, { codigo: '48213' });
  await irA('Fichajes');
  // Spreading the string gives one key per digit, so the code is tapped as a person would, with
  // the "Fichar" key at the end.
  for (const tecla of [...'48213', 'Fichar']) await boton(tecla).tap();
  await expect.poll(leido).toMatch(/1 camarero dentro ahora.* Lucía Dentro desde las/);
  // The newline sends the code, as Enter does. The wrong attempt changes nobody's state, so the
  // right code afterwards still counts as going out.
  await pagina.keyboard.type('9999\n');
  await pagina.getByText('Código incorrecto (te quedan 4)').waitFor();
  await pagina.keyboard.type('48213\n');
  await expect.poll(leido).toMatch(/Nadie dentro ahora.* Lucía Salió a las/);
  await pestana('Registro de fichajes').tap();
  // The register lists the latest first, so the way out comes before the way in.
  await expect.poll(leido).toMatch(/Lucía Salida .* Lucía Entrada/);
});
