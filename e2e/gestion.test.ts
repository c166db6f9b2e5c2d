/*
 * Links the owner's settings screen with a simulated management web, both talking to one local
 * server. The steps build on each other: the connection cannot be switched on without a key, the
 * web gets in once it is on, and what it sends shows on the screen. Replacing the key then shuts
 * out the old one.
 */
import { expect, onTestFinished, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { desactivarSinGestion } from '../server/services/stock/sinInventarioService.ts';
import { amueblarCarta } from '../test/elenco/carta.ts';
import { CLAVE, conClave, crearWeb } from '../test/terceros/gestion.ts';
import { abrirLocal } from './navegador.ts';

test('the owner sets a key, lets the management web in, sees what it did and changes the key', async () => {
  const local = await abrirLocal();
  // Registered right after opening, so the server closes even when a later step fails.
  onTestFinished(() => local.cerrar());
  setConfig(local.db, 'app_teclado_pantalla', 'no');
  desactivarSinGestion(local.db);
  const { cola } = amueblarCarta(local.db);
  const pagina = await local.abrirVentana();
  await pagina.getByRole('button', { name: 'Ajustes', exact: true }).click();
  await pagina.getByRole('tab', { name: 'Conexiones' }).click();
  const seccion = pagina.getByRole('region', { name: 'Tavol Gestión' });
  const campo = seccion.getByLabel('Clave de enlace');
  const leer = (texto: string) => seccion.getByText(texto).waitFor();

  await seccion.getByRole('switch').click();
  // The refused switch has to stay off, not merely show a message.
  await leer('Pon primero una clave de enlace');
  await leer('Apagado');
  await campo.fill(CLAVE);
  await campo.press('Enter');
  await leer('Clave guardada.');
  await seccion.getByRole('switch').click();
  const web = crearWeb(() => local);
  // The click returns before the server has the new setting, so the request is repeated until it
  // is let in.
  await expect.poll(async () => (await web.pedir('GET', 'estado')).status).toBe(200);
  const id = `p${cola.id}`;
  await web.mandar('costes', { version: 3, productos: [{ producto_id: id, coste: 1 }], agotados: [id] });

  await seccion.getByRole('button', { name: 'Generar' }).click();
  await pagina.getByText('dejará de conectar').waitFor();
  // The section has a button of the same name, so the search is limited to the dialog, whichever
  // of the two roles it has.
  await pagina
    .getByRole('alertdialog')
    .or(pagina.getByRole('dialog'))
    .getByRole('button', { name: 'Generar' })
    .click();
  await leer('Clave nueva generada');
  await leer('versión 3 (1 producto, 0 opciones)');
  await seccion.getByRole('listitem').getByText('Cola').waitFor();
  // The web still sends the old key. The new one, read from the field, works without switching the
  // connection on again.
  expect((await web.pedir('GET', 'estado')).status).toBe(401);
  expect((await web.pedir('GET', 'estado', undefined, conClave(await campo.inputValue()))).status).toBe(200);
});
