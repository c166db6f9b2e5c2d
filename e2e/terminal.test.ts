// A second PC, from its first start to selling against the principal through a cable that is pulled.
import { expect, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { abrirEnCadaPrueba, ana, imprenta, local } from '../test/elenco/escena.ts';
import { tenderCable } from '../test/elenco/pcs.ts';
import { abrirCentral } from '../test/terceros/central.ts';
import { boton } from './manos.ts';
import { encenderPcConVentana } from './pc.ts';

abrirEnCadaPrueba();

/** Runs in the page. A read of its database waits for the writes that were begun before it. */
const yaEscrito = () =>
  new Promise<void>((listo) => {
    // Playwright sends this function to the page as text, so it may use nothing from outside
    // itself. Opening without a version takes the database as it stands.
    const apertura = indexedDB.open('tavol');
    apertura.onsuccess = () => {
      apertura.result.transaction('copias').objectStore('copias').count().onsuccess = () => listo();
    };
  });

test('it pairs, sells and prints; a sale made without the cable arrives once; forgotten, it pairs again', async () => {
  setConfig(local.db, 'local_nombre', 'Casa Pepa');
  setConfig(local.db, 'asistente_pendiente', 'no');
  const central = await abrirCentral(local);
  // Two codes for two pairings: the first for the initial setup, the second for after the
  // principal has forgotten this terminal.
  central.codigos.set('K7M2QX9A', 'm-barra').set('P3R8TW5B', 'm-barra-2');
  const cable = await tenderCable(local.url);
  const { pc, mirar, reiniciar } = await encenderPcConVentana({ central, nuevo: true });
  // Each restart gives a new window, so `pagina` is reassigned. `tocar` reads it at the moment of
  // the call and so follows along.
  let pagina = await mirar();
  const tocar = (name: string | RegExp) => boton(pagina, name).click();
  async function escribirDireccion() {
    await pagina.getByLabel('IP del PC principal').fill(cable.ip);
    await pagina.getByLabel('Puerto').fill(String(cable.puerto));
  }
  // Amounts are in cents. The default sort compares them as text, which gives the right order here
  // because all have three digits.
  const totales = async () =>
    (await ana.lograr('GET', '/api/pedidos')).map(({ total }: { total: number }) => total).sort();

  await tocar(/^Terminal/);
  await escribirDireccion();
  await tocar('Continuar');
  await pagina.getByLabel('Nombre de este terminal').fill('Barra');
  await pagina.getByLabel('Código del master').fill('K7M2QX9A');
  await tocar('Dar de alta');
  expect(await pc.cascaron.fin).toBe('reinicio');
  await ana.lograr('PUT', '/api/equipos/t1', { imprime_tickets: true, impresora_nombre: 'Barra 80' });

  pagina = await reiniciar();
  await tocar('Familia Bebidas');
  await tocar(/^Agua/);
  await tocar('Aceptar pedido');
  await expect
    .poll(() => imprenta.salidas('Barra 80').map(({ texto }) => texto))
    .toEqual([expect.stringContaining('Agua')]);

  await tocar('Familia Bebidas');
  await tocar(/^Cola/);
  // The cable goes after the cola is chosen but before the order is accepted, so the sale has to
  // wait in the terminal and the principal still counts only the water.
  cable.quitar();
  await tocar('Aceptar pedido');
  await pagina.getByText('1 cambio pendiente').waitFor();
  expect(await totales()).toEqual([150]);
  await cable.enchufar();
  await pagina.getByText('Toca un producto para añadirlo al pedido').waitFor();
  // Exactly one 250 is added: sending the waiting sale again must not create a second order.
  expect(await totales()).toEqual([150, 250]);

  // The payment gets through before the live channel, on which the drawer hangs.
  const pulsos = () => imprenta.salidas('Barra 80').reduce((suma, { cajon }) => suma + cajon, 0);
  await tocar('Familia Bebidas');
  await tocar(/^Cola/);
  await tocar('Abrir caja / Cobrar');
  await tocar('Efectivo');
  await tocar('5');
  cable.quitar();
  await tocar('Cobrar');
  // No pulse may reach the drawer while the payment has not got through.
  expect(pulsos()).toBe(0);
  await cable.enchufar();
  await pagina.getByText('Cambio a devolver').waitFor();
  // The drawer waits for the live channel to return, which can take longer than the usual polling
  // time. It must open once.
  await expect.poll(pulsos, { timeout: 20_000 }).toBe(1);
  await tocar('Cerrar');

  // The program restarts while a sale waits, as when it finds the principal at a new address.
  await tocar('Familia Bebidas');
  await tocar(/^Agua/);
  cable.quitar();
  await tocar('Aceptar pedido');
  await pagina.getByText('1 cambio pendiente').waitFor();
  // The notice on the screen does not prove that the sale is on disk. Restarting before the write
  // ends could lose it.
  await pagina.evaluate(yaEscrito);
  pagina = await reiniciar();
  await cable.enchufar();
  await pagina.getByText('se ha reiniciado en este terminal con 1 cambio pendiente').waitFor();
  await tocar('Entendido');
  await tocar('Aceptar pedido');
  // Four sales, each once: water, cola, the cola paid in cash, and the water that lived through
  // the restart.
  await expect.poll(totales).toEqual([150, 150, 250, 250]);

  // The principal goes back to a base that never knew this token.
  local.db.sql.run`UPDATE terminales SET token_hash = 'otro'`;
  await pagina.getByText('no reconoce a este equipo').waitFor();
  await pagina.getByLabel('Nombre de este terminal').fill('Barra');
  // Lower case and a hyphen must be accepted for the code registered as P3R8TW5B.
  await pagina.getByLabel('Código de terminal').fill('p3r8-tw5b');
  await escribirDireccion();
  await tocar('Comprobar código');
  await pagina.getByText('El PC principal «Casa Pepa» (127.0.0.2) está conectado').waitFor();
  await tocar('Activar este PC como terminal');
  await tocar('Continuar');
  expect(await pc.cascaron.fin).toBe('reinicio');
  // Pairing again keeps terminal 1 and changes its master. The array must have the same length, so
  // a second terminal would fail here.
  expect((await ana.lograr('GET', '/api/terminal')).terminales).toMatchObject([
    { id: 1, master_id: 'm-barra-2' },
  ]);

  pagina = await reiniciar();
  await tocar('Actualizaciones');
  await pagina.getByText(/Versión instalada en este equipo \d/).waitFor();
  await tocar('Nuevo pedido');
  await tocar('Familia Bebidas');
  // Revoked in the middle of a sale: the page has to offer a new setup at once, without waiting
  // for the order to be accepted.
  await ana.lograr('POST', '/api/terminal/1/revocar');
  await tocar('Configurar de nuevo');
  expect(await pc.cascaron.fin).toBe('reinicio');
  // Without a mode the PC is back to not having been set up.
  expect(pc.ajustes().modo).toBeUndefined();
}, 180_000);
