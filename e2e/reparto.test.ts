/*
 * Follows deliveries through the browser: a driver's shift from float to settlement, the list of
 * deliveries with its filter and export, and the settings where a driver is taken on. Orders,
 * payments and assignments are mostly made at the server as Ana while the page stays open, so the
 * page has to pick up those changes by itself. Times are moved back in the database instead of
 * waited for, and amounts are stored in cents.
 */
import { readFile } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { getConfig, setConfig } from '../server/services/config/configService.ts';
import { abrirEnCadaPrueba, carta, local } from './escena.ts';
import { bloque, boton, leido } from './manos.ts';
import { abrirTablero } from './tablero.ts';

abrirEnCadaPrueba();
beforeEach(() => {
  setConfig(local.db, 'app_teclado_pantalla', 'no');
});

test('a driver goes on shift with his float, takes a run out, is settled, and his deliveries are listed', async () => {
  // 7000 cents, shown as 70,00 on the driver's card once he is on shift.
  setConfig(local.db, 'repartidor_fondo_diario', '7000');
  // Only the route sheet is left without a printer.
  setConfig(local.db, 'impresion_delivery_impresora', 'Reparto');
  const ana = local.persona('Ana');
  const { id: repartidor_id } = await ana.lograr('POST', '/api/repartidores', { nombre: 'Paco' });
  const pagina = await abrirTablero(local);
  await pagina.getByRole('tab', { name: 'Repartidores' }).click();
  await boton(pagina, 'Poner en turno a Paco').press('Enter');
  const paco = bloque(pagina, 'Paco');
  await paco.getByText('70,00').waitFor();

  // Order 1 has one hamburger (8,50 €) and order 2 has two (17,00 €). The settlement and the
  // filtered list below rest on these amounts.
  for (const cantidad of [1, 2]) {
    const items = [{ producto_id: carta.hamburguesa.id, cantidad }];
    const { id } = await ana.crearPedido({ tipo: 'delivery', direccion: `Calle Mayor ${cantidad}`, items });
    await ana.lograr('POST', '/api/repartidores/asignar', { pedido_id: id, repartidor_id });
  }
  await boton(paco, 'Salir a repartir').click();
  await pagina.getByText('No se pudo imprimir la hoja de ruta').waitFor();
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  await boton(pagina, 'Reimprimir').press('Enter');
  await pagina.getByText('No se pudo imprimir la hoja de ruta').waitFor({ state: 'detached' });
  await paco.getByText('En reparto · 2 en la calle', { exact: true }).waitFor();
  // Order 2 left 50 minutes ago, which the card shows as 5x minutes to allow for the time the test
  // takes. The shift is moved back further, so that it still begins before that departure.
  local.db.sql.run`UPDATE pedidos SET hora_salida = datetime('now', '-50 minutes') WHERE id = 2`;
  local.db.sql.run`UPDATE repartidores SET turno_inicio = datetime('now', '-1 hour')`;
  await ana.cobrar(1);
  await bloque(pagina, 'Entregados').getByText('Calle Mayor 1').waitFor();
  await paco.getByText(/En reparto · 1 en la calle · fuera 5\d min/).waitFor();
  // Delivered but not charged: this is what the closing dialog has to warn of. Order 1 needed no
  // such step, as charging it was enough to list it as delivered.
  await ana.lograr('PATCH', '/api/pedidos/2/estado', { estado: 'entregado' });

  await boton(paco, 'Fuera de turno').press('Enter');
  const cierre = pagina.getByRole('dialog');
  const olvidado = cierre.getByText('Hay 1 pedido entregado sin cobrar');
  await olvidado.waitFor();
  await ana.cobrarParte(2, 'tarjeta', { importe: 1700 });
  await olvidado.waitFor({ state: 'detached' });
  // 70,00 of float + 8,50 in cash from order 1 = 78,50. The 17,00 paid by card is not in the
  // driver's pocket, so it must not count.
  await cierre.getByText('A entregar (fondo + efectivo): 78,50').waitFor();
  await ana.lograr('POST', '/api/caja/movimientos', { tipo: 'entrada', importe: 7500, repartidor_id });
  // He hands in 75,00 of the 78,50, which leaves 3,50. The shift can still be closed with that
  // missing, after a confirmation.
  await cierre.getByText('Le falta entregar: 3,50').waitFor();
  await boton(cierre, 'Cerrar turno').press('Enter');
  await boton(pagina.getByRole('alertdialog'), 'Cerrar turno').click();
  await boton(pagina, 'Poner en turno a Paco').waitFor();

  await pagina.getByRole('tab', { name: 'Repartos' }).click();
  await boton(pagina, 'Abrir el pedido 1').waitFor();
  await boton(pagina, 'Forma de pago').click();
  await pagina.getByRole('option', { name: 'Tarjeta/QR' }).click();
  expect(await leido(bloque(pagina, 'Totales de lo que se ve'))).toMatch(
    /^Pedidos 1 filtrados Importe 17,00 €/,
  );
  // The download is awaited together with the click, as it could otherwise start before anyone
  // listens.
  const [archivo] = await Promise.all([pagina.waitForEvent('download'), boton(pagina, 'CSV').click()]);
  // Without the `m` flag `$` is the end of the whole text, so order 2 must be the only row after
  // the header: the export follows the filter on screen.
  expect(await readFile(await archivo.path(), 'utf8')).toMatch(
    /fuera\r\n2;[^\n]*;17,00;0,00;Tarjeta\/QR;[^\n]*$/,
  );
  await pagina.getByRole('cell', { name: 'Calle Mayor 2' }).click();
  await pagina.getByRole('dialog').getByText('Hamburguesa').first().waitFor();
});

test('the deliveries of many days are read once, and follow each change all the same', async () => {
  const ana = local.persona('Ana');
  const repartir = (direccion: string) =>
    ana.crearPedido({ tipo: 'delivery', direccion, items: [{ producto_id: carta.hamburguesa.id }] });
  const viejo = await repartir('Calle Vieja 1');
  const borrado = await repartir('Calle Mayor 2');
  // The old order is 60 days back and the range starts 90 days back, so it is listed only because
  // «Desde» was moved.
  local.db.sql.run`UPDATE pedidos SET created_at = datetime('now', '-60 days') WHERE id = ${viejo.id}`;
  const pagina = await abrirTablero(local);
  await pagina.getByRole('tab', { name: 'Repartos' }).click();
  const desde = new Date(Date.now() - 90 * 86_400_000).toISOString().slice(0, 10);
  await pagina.getByLabel('Desde').fill(desde);
  const celda = (name: string) => pagina.getByRole('cell', { name });
  await celda('Calle Vieja 1').waitFor();

  // Requests are collected only from here on, after the first reading of the range. The payment,
  // the deletion and the new order must then all reach the table without a request that carries
  // `desde` again.
  const pedidos: string[] = [];
  pagina.on('request', (peticion) => pedidos.push(peticion.url()));
  await ana.cobrar(viejo.id);
  await celda('Efectivo').waitFor();
  await ana.lograr('DELETE', `/api/pedidos/${borrado.id}`);
  await celda('Calle Mayor 2').waitFor({ state: 'detached' });
  await repartir('Calle Nueva 3');
  await celda('Calle Nueva 3').waitFor();
  expect(await celda('Calle Vieja 1').count()).toBe(1);
  expect(pedidos.filter((url) => url.includes(`desde=${desde}`))).toEqual([]);
});

test('a driver is taken on in the settings, with the daily float and an access to the delivery web', async () => {
  const pagina = await local.abrirVentana();
  // A locator is resolved at each use, so this one serves both the driver's dialog and the access
  // dialog.
  const dialogo = pagina.getByRole('dialog');
  await boton(pagina, 'Ajustes').click();
  await pagina.getByRole('tab', { name: 'Personal', exact: true }).click();
  await boton(pagina, 'Añadir repartidor').click();
  await dialogo.getByLabel('Nombre').fill('Paco');
  await boton(dialogo, 'Añadir').click();
  await pagina.getByText('sin teléfono · Fuera de turno').waitFor();
  const seccion = bloque(pagina, 'Repartidores').last();
  // The refused amount goes first, so that «Guardado.» can only come from the second, which is
  // stored as 1250 cents.
  for (const [fondo, respuesta] of [
    ['1000,01', 'no es un importe válido'],
    ['12,50', 'Guardado.'],
  ] as const) {
    await seccion.getByPlaceholder('70').fill(fondo);
    await boton(seccion, 'Guardar').click();
    await seccion.getByText(respuesta).waitFor();
  }
  expect(getConfig(local.db, 'repartidor_fondo_diario')).toBe('1250');

  await pagina.getByRole('tab', { name: 'Supervisores', exact: true }).click();
  await boton(pagina, 'Añadir acceso').click();
  await boton(dialogo, 'Repartidor').click();
  // The access is tied to the driver created above, which is why its row later says «reparte como
  // Paco».
  await pagina.getByRole('option', { name: 'Paco' }).click();
  await dialogo.getByLabel('PIN (4 a 8 cifras)').fill('123456');
  await boton(dialogo, 'Añadir').click();
  await pagina.getByText('Apunta el PIN').waitFor();
  await boton(pagina, 'Desactivar').click();
  await pagina.getByText('Repartidor · reparte como Paco · desactivado').waitFor();
  expect(await boton(pagina, 'Enviar ahora al master').isDisabled()).toBe(true);
});
