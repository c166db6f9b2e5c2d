// The start-up card of an enrolled principal, and what it has to tell once it is open.
import { expect, onTestFinished, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { crearRelojDePrueba } from '../test/elenco/reloj.ts';
import { abrirRestaurante } from '../test/elenco/restaurante.ts';
import { abrirCentral, tunelDe } from '../test/terceros/central.ts';
import { abrirLocal } from './navegador.ts';

// The first restaurant is enrolled and closed, and the program opens over its folder, so it starts
// as a principal that already has a central server.
test('the sale waits behind the card until the person opens it without the central server', async () => {
  const ayer = await abrirRestaurante();
  await abrirCentral(ayer);
  ayer.servidor.close();

  const reloj = crearRelojDePrueba();
  // Each request gets an empty 200 without leaving the PC, and time moves when the test moves it.
  // The state of the connection is then set by hand.
  const enlace = { reloj, fetchFn: async () => new Response() };
  const local = await abrirLocal({ versionDelCascaron: '1.0.0', enlace }, ayer.carpeta);
  onTestFinished(local.cerrar);
  // The start has to settle first, or its own work could change the state set on the next line.
  await local.todoHecho();
  tunelDe(local).supervisor.pasarA('CONECTANDO');
  const pagina = await local.abrirVentana();
  // Twelve seconds on the test clock are the «12 s» of the card.
  await reloj.avanzar(12_000);
  await pagina.getByText('Conectando con el servidor… 12 s').waitFor();

  tunelDe(local).supervisor.pasarA('RECONECTANDO', 'clave_rechazada');
  await reloj.avanzar(300);
  await pagina.getByText('El servidor ha rechazado la clave de este equipo').waitFor();
  // A rejected key explains itself but does not open the sale: that takes the person's touch.
  expect(await pagina.getByRole('navigation').count()).toBe(0);

  await pagina.getByRole('button', { name: 'Abrir sin conexión' }).click();
  await pagina.getByRole('navigation').waitFor();
  // The same refusal, once the sale is open, becomes a notice over it, and it goes by itself when
  // the connection returns.
  const aviso = pagina.getByText('El servidor ya no reconoce a este PC principal');
  await aviso.waitFor();
  tunelDe(local).supervisor.pasarA('CONECTADO');
  await aviso.waitFor({ state: 'detached' });
});

test('after a mistaken refusal one touch opens the sale, and another ends the notice over an open one', async () => {
  const ayer = await abrirRestaurante();
  const central = await abrirCentral(ayer);
  setConfig(ayer.db, 'master_ultimo_ok', '2026-01-01 00:00:00');
  ayer.servidor.close();

  // Refused before the program opens, so the card meets the refusal on its first attempt.
  central.revocado = true;
  const enlace = { fetchFn: async () => new Response() };
  const local = await abrirLocal({ versionDelCascaron: '1.0.0', enlace }, ayer.carpeta);
  onTestFinished(local.cerrar);
  const pagina = await local.abrirVentana();
  await pagina.getByText('Este equipo ya no es el principal').waitFor();
  // Unlike a rejected key, this refusal offers no way in without the server. Trying again is what
  // opens the sale, once the server accepts the PC.
  expect(await pagina.getByRole('button', { name: 'Abrir sin conexión' }).count()).toBe(0);
  central.revocado = false;
  await pagina.getByRole('button', { name: 'Reintentar' }).click();
  await pagina.getByRole('navigation').waitFor();

  central.revocado = true;
  // Forces an attempt now, so that the open program learns of the new refusal without waiting for
  // its next one.
  tunelDe(local).reintentarAhora();
  await pagina.getByRole('button', { name: 'Ver la conexión' }).click();
  central.revocado = false;
  await pagina.getByRole('button', { name: 'Reintentar ahora' }).click();
  await pagina.getByText('El servidor ya no reconoce').waitFor({ state: 'detached' });
});

test("a driver's payment refused while the program was starting is shown when it opens", async () => {
  const local = await abrirLocal();
  onTestFinished(local.cerrar);
  const central = await abrirCentral(local);
  // Order 41 does not exist in this new restaurant, so the payment has to be refused.
  central.dejar('cobros_efectivo', { cobro_id: 1, pedido_id: '41', numero: '7', importe: 17 });
  // The refusal comes before there is any window to hear it, so it must be kept until one opens.
  await central.latido();
  const pagina = await local.abrirVentana();
  await pagina.getByText(/Cobro en efectivo del pedido #7.*el pedido no existe/).waitFor();
});

test('a clock that has fallen back is told with both dates until somebody closes the notice', async () => {
  const local = await abrirLocal();
  onTestFinished(local.cerrar);
  // An order dated far ahead makes the PC's real clock look as if it had fallen back. The notice
  // writes that date as 4/3/51, day first.
  local.db.exec("INSERT INTO pedidos (tipo, created_at) VALUES ('mesa', '2051-03-04 12:00:00')");
  const pagina = await local.abrirVentana();
  const aviso = pagina.getByRole('button', { name: /El reloj del PC principal marca .* es del 4\/3\/51/ });
  await aviso.click();
  await pagina.reload();
  // Waits for the reloaded page to be up; otherwise the count of zero would be true of a blank
  // page too.
  await pagina.getByRole('navigation').waitFor();
  expect(await aviso.count()).toBe(0);
});
