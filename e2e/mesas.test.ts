/*
 * Journeys in a real browser over the table plan, the pagers and the table button of the sale
 * screen, all on one restaurant that is opened before the tests and closed after them. Orders
 * reach the plan in two ways: by taps in a window, and through `local.persona` or `eva`, which
 * stand for somebody else working at the same time. Settings, orders and taken tables stay in the
 * shared database from one test to the next, so each test opens tables that the earlier ones have
 * left alone. The last one switches users on, and from then on a window first wants a name and a
 * PIN.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PedidoListado } from '../comun/tipos/pedido.ts';
import { getConfig, setConfig } from '../server/services/config/configService.ts';
import { amueblarCarta, type Carta } from '../test/elenco/carta.ts';
import { EMPRESA } from '../test/elenco/facturacion.ts';
import { activarUsuarios, contratar, PIN } from '../test/elenco/personal.ts';
import { boton, leido } from './manos.ts';
import { abrirLocal, type Local } from './navegador.ts';

let local: Local;
let carta: Carta;

beforeAll(async () => {
  local = await abrirLocal();
  carta = amueblarCarta(local.db);
});
afterAll(() => local.cerrar());

// The terrace begins with T1 to T3 and there are 2 pagers. The test takes the last one of each,
// since the last is the one that the remove buttons would do away with.
test('tables and pagers show what is free, keep what is taken, and a free table starts an order', async () => {
  const items = [{ producto_id: carta.cola.id }];
  const ajustes = { mesas_terraza: '3', avisadores_cantidad: '2', app_mostrar_avisador: 'si' };
  // Written before the window opens, so that the plan is first drawn with these counts.
  for (const [clave, valor] of Object.entries(ajustes)) setConfig(local.db, clave, valor);
  const ana = local.persona('Ana');
  const pagina = await local.abrirVentana();
  const tocar = (name: string | RegExp) => boton(pagina, name).click();
  await tocar('Mesas');
  // The plan has to be drawn with T1 free before the orders come in, so that they reach a screen
  // already open.
  await boton(pagina, 'T1 Libre').waitFor();
  // Written with a small letter and a blank, it still has to land on T1, whose button is looked
  // for further down.
  await ana.crearPedido({ items, mesa_numero: 't 1', avisador: 2 });
  await ana.crearPedido({ items, mesa_numero: 'T3', origen: 'kiosko', retener_cocina: true });

  // The kiosk order waits for its payment: its table shows free, and yet cannot go.
  await tocar('Quitar mesa');
  await pagina.getByText('La mesa T3 está ocupada').waitFor();
  await boton(pagina, 'T3 Libre').waitFor();
  // A count that this screen has not heard of is the one that grows.
  setConfig(local.db, 'mesas_terraza', '6');
  // From the stored 6 the new table is T7; from the 3 that this screen knew it would have been T4.
  await tocar('Añadir mesa');
  await boton(pagina, 'T7 Libre').waitFor();

  await pagina.getByRole('radio', { name: 'Avisadores' }).click();
  // Pager 2 is the last of the two and belongs to order 1, so it cannot go until it is released.
  await tocar('Quitar avisador');
  await pagina.getByText('El avisador 2 está cogido (pedido #1)').waitFor();
  await tocar('Liberar');
  // The button and its confirmation share one name, so the second is looked for inside the alert
  // dialog.
  await boton(pagina.getByRole('alertdialog'), 'Liberar').click();
  await pagina.getByText('0 cogidos · 2 libres').waitFor();
  await tocar('Quitar avisador');
  await pagina.getByText('0 cogidos · 1 libres').waitFor();
  expect(getConfig(local.db, 'avisadores_cantidad')).toBe('1');

  await pagina.getByRole('radio', { name: 'Mesas' }).click();
  // The order of T1 has lost its pager above, which is why charging it first asks for one; «Sin
  // avisador» goes on without.
  await tocar(/^T1 2,50/);
  await tocar(/^Abrir caja/);
  await pagina.getByRole('option', { name: 'Sin avisador' }).click();
  await boton(pagina, 'Ver factura').waitFor();
  await tocar('Cerrar comanda');
  // Once its only order is paid the table shows free again, and touching it starts a sale with the
  // table already filled in.
  await tocar('T1 Libre');
  await boton(pagina, 'Familia Bebidas').waitFor();
  expect(await leido(boton(pagina, 'Mesa'))).toBe('T1');
  // Touched by mistake, it goes as it came, with nothing to lose.
  await tocar('Cancelar');
  await boton(pagina, 'Mesa').getByText('Mesa (opcional)').waitFor();
});

test('no bill of a table is out of sight, and two waiters do not open one each unknowingly', async () => {
  // With pagers off, neither sending nor charging an order stops to ask for one.
  setConfig(local.db, 'app_mostrar_avisador', 'no');
  const items = [{ producto_id: carta.cola.id }];
  const ana = local.persona('Ana');
  const pagina = await local.abrirVentana({ hasTouch: true });
  const tocar = (name: string | RegExp) => boton(pagina, name).tap();
  const pedir = () => ana.crearPedido({ items, mesa_numero: 'S1' });
  const { id: servido } = await pedir();
  await ana.ponerEstado(servido, 'entregado');

  // Served and not paid: it takes no table, and neither is it forgotten.
  await tocar('Mesas');
  await pagina.getByRole('tab', { name: /^Salón/ }).tap();
  await tocar('S1 Sin cobrar 2,50 €');
  // The wait is set up before the tap that sets off the request; set up afterwards, it could miss
  // an answer that had already come.
  const mesasAbiertas = pagina.waitForResponse(/\/api\/pedidos\?estados=/);
  await tocar('Pedido nuevo');
  await boton(pagina, 'Familia Bebidas').waitFor();
  // Only a table that the counter has seen free is announced when it is taken.
  await (await mesasAbiertas).finished();
  expect(await leido(boton(pagina, 'Mesa'))).toBe('S1');

  // Another waiter is quicker.
  await pedir();
  await pagina.getByText('La mesa S1 ya tiene el pedido').waitFor();
  // The button warns but does not forbid: the sale below still goes to S1, as its third order.
  expect(await leido(boton(pagina, 'Mesa'))).toBe('S1: ya tiene pedido');
  await tocar('Familia Bebidas');
  await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' }).tap();
  await tocar('Aceptar pedido');
  await pagina.getByText('Pedido enviado a cocina.').waitFor();

  await tocar('Mesas');
  // Three orders of 2,50 € each, two by Ana and one from this window, make 7,50 €.
  await tocar('S1 Sin cobrar 7,50 €');
  // The amount at the end of the name picks the bill that was served and not paid. Once it is
  // charged, 7,50 − 2,50 leaves the 5,00 € of the two orders still under way.
  await tocar(/Sin cobrar · 2,50 €$/);
  await tocar(/^Abrir caja/);
  await boton(pagina, 'Ver factura').waitFor();
  await tocar('Listo');
  await boton(pagina, 'S1 5,00 €').waitFor();
});

test('on the plan, an answer that comes late undoes nothing that another waiter has changed since', async () => {
  const ana = local.persona('Ana');
  const { id, items } = await ana.crearPedido({ items: [{ producto_id: carta.cola.id }], mesa_numero: 'S2' });
  const pagina = await local.abrirVentana({ hasTouch: true });
  await boton(pagina, 'Mesas').tap();
  await pagina.getByRole('tab', { name: /^Salón/ }).tap();
  await boton(pagina, 'S2 2,50 €').tap();
  const comanda = pagina.getByRole('dialog');
  // Holds back the answer to the first change of a line. The tap goes to the server, Ana then sets
  // 5 units, and only when the dialog shows 5 × 2,50 = 12,50 € is the older answer handed over.
  await pagina.route(
    '**/items/*',
    async (ruta) => {
      // The server makes the change here, while the page goes on waiting for its answer.
      const response = await ruta.fetch();
      await ana.lograr('PATCH', `/api/pedidos/${id}/items/${items[0]?.id}`, { cantidad: 5 });
      // Without this wait the old answer could arrive before Ana's change is on screen, and the
      // test would prove nothing.
      await comanda.getByText('12,50 €').waitFor();
      await ruta.fulfill({ response });
    },
    { times: 1 },
  );
  await boton(comanda, 'Añadir uno').tap();
  // It can be touched again once the answer is in.
  await boton(comanda, 'Añadir uno').tap({ trial: true });
  expect(await leido(comanda)).toContain('Total 12,50 €');
});

test('on the plan, the full invoice of one table is known there though another one is open and newer', async () => {
  const ana = local.persona('Ana');
  const pedir = (mesa_numero: string) =>
    ana.crearPedido({ items: [{ producto_id: carta.cola.id }], mesa_numero });
  // The two are awaited in turn, so the order of S4 is created after that of S3.
  const [pagado, abierto] = [await pedir('S3'), await pedir('S4')];
  const pagina = await local.abrirVentana({ hasTouch: true });
  await boton(pagina, 'Mesas').tap();
  await pagina.getByRole('tab', { name: /^Salón/ }).tap();
  await boton(pagina, 'S4 2,50 €').tap();
  // Sent straight to the screens with a date far ahead, it makes the order of S4 newer than
  // whatever happens to S3 afterwards. A screen that compared every change with the newest date it
  // has seen would then miss the invoice.
  local.servidor.io.emit('pedido:actualizado', { ...abierto, updated_at: '2051-01-01 00:00:00' });
  await ana.cobrar(pagado.id);
  await local.todoHecho();
  await ana.lograr('POST', '/api/facturas/completa-de-pedido', { pedido_id: pagado.id, cliente: EMPRESA });
  await boton(pagina.getByRole('dialog'), 'Listo').tap();
  await boton(pagina, 'S3 Pagada').tap();
  await boton(pagina.getByRole('dialog'), 'Ver factura').waitFor();
  // A button that was never there counts as detached too, so the wait for «Ver factura» has to
  // come first: it shows that the dialog has its contents.
  await boton(pagina.getByRole('dialog'), 'Factura con datos').waitFor({ state: 'detached' });
});

test('a table is for the order that it was opened for: neither the next sale nor the next user gets it', async () => {
  const eva = await activarUsuarios(local);
  await contratar(local, eva, 'Luis', 'caja');
  const pagina = await local.abrirVentana({ hasTouch: true });
  const tocar = (name: string | RegExp) => boton(pagina, name).tap();
  // The name is matched at its start only, and the PIN is tapped digit by digit.
  const entrar = async (nombre: string) => {
    await tocar(new RegExp(`^${nombre}`));
    for (const cifra of PIN) await tocar(cifra);
  };
  // Sells one Cola on whatever table the sale screen holds at that moment, without choosing any.
  const vender = async () => {
    await tocar('Familia Bebidas');
    await pagina.getByTitle('Añadir al pedido').filter({ hasText: 'Cola' }).tap();
    await tocar('Aceptar pedido');
    await pagina.getByText('Pedido enviado a cocina.').waitFor();
  };
  const abrirMesa = async (mesa: string) => {
    await tocar('Mesas');
    await tocar(`${mesa} Libre`);
    await boton(pagina, 'Familia Bebidas').waitFor();
  };
  setConfig(local.db, 'app_mostrar_avisador', 'no');
  await entrar('Eva');
  await abrirMesa('T5');
  await vender();
  // Eva's sale on T5 is sent by now. Luis then sells without opening a table, and his order must
  // not inherit T5.
  await tocar(/Cambiar$/);
  await entrar('Luis');
  await vender();
  // Luis opens T6 and leaves without selling; Eva's next sale must not get it.
  await abrirMesa('T6');
  await tocar(/Cambiar$/);
  await entrar('Eva');
  await vender();
  const pedidos: PedidoListado[] = await eva.lograr('GET', '/api/pedidos');
  // Newest first: Eva's second sale, Luis's, and Eva's first on T5. The cut to three leaves out
  // the orders of the earlier tests.
  expect(pedidos.slice(0, 3).map(({ mesa_numero }) => mesa_numero)).toEqual([null, null, 'T5']);
});
