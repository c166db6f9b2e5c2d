/*
 * Takes the link with the online menu through its whole course, from the settings to the refunds,
 * against a shop that runs inside the test. The settings window and the delivery board stay open
 * together, since what is done to an order on the board has to show up in the connection's
 * section. A clock moved by hand stands in for waiting between the link's rounds. The menu and the
 * shop's orders are laid down before the connection is saved.
 */
import { afterEach, expect, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { amueblarCarta } from '../test/elenco/carta.ts';
import { crearRelojDePrueba } from '../test/elenco/reloj.ts';
import { abrirTiendaWeb, pedidoWeb, type TiendaWeb, TOKEN_WEB } from '../test/terceros/tiendaWeb.ts';
import { bloque, boton } from './manos.ts';
import { abrirLocal, type Local } from './navegador.ts';
import { abrirTablero } from './tablero.ts';

/**
 * Both are assigned inside the test and released by the hook below, which therefore needs the test
 * to have opened the two.
 */
let local: Local;
let tienda: TiendaWeb;

afterEach(async () => {
  await local.cerrar();
  tienda.cerrar();
});

test('the link is set up, one web order is accepted and another rejected, and its refund is ticked off', async () => {
  const reloj = crearRelojDePrueba();
  local = await abrirLocal({ relojDeCartaWeb: reloj });
  tienda = await abrirTiendaWeb(local);
  const { cola } = amueblarCarta(local.db);
  // The products are made visible on the web, and any link settings already there are deleted, so
  // that the connection has to be set up through the screen.
  local.db.exec(
    "UPDATE productos SET visible_web = 1; DELETE FROM configuracion WHERE clave LIKE 'cartaweb%'",
  );
  setConfig(local.db, 'app_teclado_pantalla', 'no');
  // The two orders differ in their web number and in the remark, which has to reach the board and
  // the dialog for accepting.
  tienda.pedidos = [{ ...pedidoWeb(7, cola.id), observaciones: 'Alergia al sésamo' }, pedidoWeb(8, cola.id)];

  const ajustes = await local.abrirVentana();
  await boton(ajustes, 'Ajustes').click();
  await ajustes.getByRole('tab', { name: 'Conexiones' }).click();
  const seccion = bloque(ajustes, 'Carta web (pedidos online)');
  await seccion.getByRole('switch').click();
  await seccion.getByLabel('URL de zoved-uvi').fill(tienda.url);
  await seccion.getByLabel('Token del local').fill(TOKEN_WEB);
  await boton(seccion, 'Guardar').click();
  await boton(seccion, 'Probar conexión').click();
  await seccion.getByText('Conexión correcta con «Casa Pepa».').waitFor();
  // Once saved, the token is not sent back to the screen: the field is empty although the
  // connection has just worked.
  expect(await seccion.getByLabel('Token del local').inputValue()).toBe('');

  const tablero = await abrirTablero(local, 'Domicilio');
  // The orders are looked for after the clock has been moved on; real waiting would not advance
  // the link.
  await reloj.avanzar(3000);
  await seccion.getByText('Conectada').waitFor();
  await boton(tablero, 'Pedido 1').getByText('Alergia al sésamo').waitFor();
  await boton(boton(tablero, 'Pedido 1'), 'Aceptar pedido web').click();
  await tablero.getByText('El cliente dice: «Alergia al sésamo»').waitFor();
  // 300 is above the 240 allowed, so the order must stay unaccepted and the dialog open for the 35
  // that follows.
  await tablero.getByLabel('Minutos que verá el cliente').fill('300');
  await boton(tablero, 'Aceptar pedido').click();
  await tablero.getByText('Los minutos deben estar entre 5 y 240').waitFor();
  await tablero.getByLabel('Minutos que verá el cliente').fill('35');
  await boton(tablero, 'Aceptar pedido').click();
  await boton(tablero, 'Pedido 1').getByText('Aceptado · 35 min').waitFor();

  await boton(tablero, 'Pedido 2').getByText('Carmen').click();
  await boton(tablero.getByRole('dialog'), 'Rechazar pedido web').click();
  await tablero.getByLabel('Motivo (lo verá el cliente').fill('Sin repartidores');
  await boton(tablero, 'Rechazar pedido').click();
  await boton(tablero, 'Pedido 2').waitFor({ state: 'detached' });
  // The order's own dialog was open underneath, and it has to close along with the order that has
  // gone.
  await expect.poll(() => tablero.getByRole('dialog').count()).toBe(0);

  await boton(seccion, 'Subir carta ahora').click();
  await seccion.getByText('Carta subida: 4 productos en 3 categorías.').waitFor();
  // The reason given for the rejection identifies the refund in the settings. Ticking it off
  // empties the list, so that the next refund can be told apart.
  await seccion.getByText('Sin repartidores').waitFor();
  await boton(seccion, 'Ya devuelta').click();
  await seccion.getByText('Devoluciones pendientes').waitFor({ state: 'detached' });

  await boton(tablero, 'Pedido 1').getByText('Carmen').click();
  await boton(tablero, 'Eliminar pedido').click();
  await tablero.getByText('hay que devolver 7,00 € a la tarjeta del cliente').waitFor();
  await boton(tablero.getByRole('alertdialog'), 'Eliminar').click();
  // Deleting an order already paid online leaves money owed as well. It is listed as W7, by the
  // shop's number, while the board called it Pedido 1.
  await seccion.getByText('W7 · 7,00 €').waitFor();
});
