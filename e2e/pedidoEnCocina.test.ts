/*
 * Drives the order dialog of a page against an order that the kitchen has already printed, and
 * checks what the staff are told once order and ticket no longer agree. Changes are made through
 * the page; their effect is read there or from the papers that `imprenta` holds for Plancha.
 * Leaving Plancha out of the printers makes its paper fail, and naming it again lets it through. A
 * text is awaited before anything is counted, since `count` reads the page at once.
 */
import { expect, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import {
  abrirConElDedo,
  abrirPedidoEnCadaPrueba,
  dialogo,
  dosYDos,
  linea,
  pagina,
  tocar,
} from './dialogoDePedido.ts';
import { carta, imprenta, local } from './escena.ts';
import { boton } from './manos.ts';

abrirPedidoEnCadaPrueba();

test('the dialog says what the kitchen still has after a line was lowered, until that is printed again', async () => {
  const aviso = dialogo().getByText(
    'La cocina sigue teniendo en su comanda 2 × Hamburguesa (queda 1): avísala.',
  );
  await boton(linea('Cola'), 'Quitar uno').click();
  await boton(linea('Hamburguesa'), 'Quitar uno').click();
  await aviso.waitFor();
  expect(await dialogo().getByText('La cocina sigue').count()).toBe(1);
  // What is added now comes on top of that.
  await boton(linea('Hamburguesa'), 'Añadir uno').click();
  // The two removals took 22,00 € down to 11,00 €, so 19,50 € proves that the hamburger is back.
  // The notice must still say «queda 1», although the line is at 2 again.
  await dialogo().getByText('19,50 €').first().waitFor();
  expect(await aviso.count()).toBe(1);
  await tocar('Imprimir en cocinas');
  await aviso.waitFor({ state: 'detached' });
});

test('whoever deletes an order that is being cooked is told that the kitchen has its ticket', async () => {
  const comanda = pagina.getByText('La cocina ya tiene su comanda: avísala.');
  await tocar('Eliminar pedido');
  await comanda.waitFor();
  // Cancelling keeps the order, so that deleting by column can be tried on it next.
  await boton(pagina.getByRole('alertdialog'), 'Cancelar').click();
  await tocar('Listo');
  await boton(pagina, 'Borrar los pedidos de la columna Pendiente').click();
  await comanda.waitFor();
});

test('«Listo» pressed while a note is being typed saves it before the kitchen prints, however slow that is', async () => {
  await boton(linea('Hamburguesa'), 'Añadir uno').click();
  await boton(linea('Hamburguesa'), /^nota para las 3/).click();
  await pagina.keyboard.type('muy hecha');
  // Requests to an item hang until `lenta` is resolved, which keeps the note unsaved while «Listo»
  // is watched: it has to show «Guardando…», and the dialog may close only afterwards.
  const lenta = Promise.withResolvers<void>();
  await pagina.route('**/items/*', (ruta) => lenta.promise.then(() => ruta.continue()));
  await tocar('Listo');
  await boton(dialogo(), 'Guardando…').waitFor();
  lenta.resolve();
  await dialogo().waitFor({ state: 'detached' });
  await local.todoHecho();
  // One paper for the dish that was added, and one for those that the kitchen had.
  expect(imprenta.salidas('Plancha').map(({ texto }) => /muy hecha/i.test(texto))).toEqual([
    false,
    true,
    true,
  ]);
});

test('a note saved by «Listo» itself that the kitchen cannot be told of is said, too', async () => {
  await boton(linea('Hamburguesa'), /^nota para las 2/).click();
  await pagina.keyboard.type('muy hecha');
  // Just the call that prints what is pending is cut. The note can still be saved, so what fails
  // is telling the kitchen.
  await pagina.route('**/imprimir-pendientes', (ruta) => ruta.abort());
  await tocar('Listo');
  await pagina.getByText('No se ha avisado a cocina de lo que ha cambiado en el pedido 1').waitFor();
});

test('what a kitchen was not told is said at «Listo», and its card prints just that', async () => {
  imprenta.impresoras(['Tickets']);
  await boton(linea('Hamburguesa'), 'Añadir uno').click();
  // 22,00 + 8,50 = 30,50, so the added hamburger is in. Without this wait the zero below could be
  // read before the change had arrived.
  await dialogo().getByText('30,50 €').first().waitFor();
  expect(await boton(dialogo(), /sin imprimir/).count()).toBe(0);
  await tocar('Listo');
  await pagina.getByText(/^Pedido 1: falta por imprimir en Plancha/).waitFor();
  // The pending change has to outlive the page: it is looked for again on the board after a
  // reload.
  await pagina.reload();
  await boton(pagina, 'Pedidos').click();
  imprenta.impresoras(['Tickets', 'Plancha']);
  // Once pressed it goes by its other name until the paper is out.
  const imprimir = boton(pagina, /^(Hay cambios sin imprimir en cocina|Imprimiendo)/);
  await imprimir.click();
  await imprimir.waitFor({ state: 'detached' });
  expect(imprenta.salidas('Plancha').map(({ texto }) => /AÑADIDO\s+1 +Hamburguesa/.test(texto))).toEqual([
    false,
    true,
  ]);
});

test('a kitchen that waits for its paper is said above every screen, until somebody has told it', async () => {
  imprenta.impresoras(['Tickets']);
  await boton(linea('Hamburguesa'), 'Añadir uno').click();
  await dialogo().getByText('30,50 €').first().waitFor();
  await tocar('Listo');
  const sinImprimir = boton(pagina, /^Hay cambios sin imprimir en cocina/);
  await sinImprimir.waitFor();
  // Ageing the change by three minutes replaces the real wait for the band.
  local.db.exec("UPDATE cambios_a_cocina SET created_at = datetime('now', '-3 minutes')");
  await pagina.reload();
  await pagina.getByText('Sin imprimir en cocina: pedido 1.').waitFor();
  await boton(pagina, 'Pedidos').click();
  // The notice of the next failure leaves it free.
  const { id } = await local.persona('Ana').crearPedido({ items: [{ producto_id: carta.hamburguesa.id }] });
  await pagina.getByText('Pedido 2: falta por imprimir').waitFor();
  await boton(pagina, 'La cocina ya lo sabe').click();
  await pagina.getByText('Siguen en la lista los pedidos que han cambiado').waitFor();
  // The first press kept the orders listed because they had changed too recently. With
  // `updated_at` moved back, the same press clears them.
  local.db.exec("UPDATE pedidos SET updated_at = datetime('now', '-3 minutes')");
  await boton(pagina, 'La cocina ya lo sabe').click();
  await pagina.getByText('Sin imprimir en cocina: pedido').waitFor({ state: 'detached' });
  await local.persona('Ana').borrarPedido(id);
  await boton(pagina, /^Borrar los pedidos de la columna/)
    .first()
    .waitFor();
  expect(await sinImprimir.count()).toBe(0);
});

test('the notice of another order that does not print leaves what is charged in sight, below a band too', async () => {
  setConfig(local.db, 'fact_emisor_nif', '');
  await abrirConElDedo();
  imprenta.impresoras(['Tickets']);
  // Ana's order is made at the server, not in this window. `numero` must be the one it will get:
  // 2, then 3, as the Cola being charged has not taken a number yet.
  const fallaOtro = async (numero: number) => {
    await local.persona('Ana').crearPedido({ items: dosYDos() });
    await pagina.getByText(`Pedido ${numero}: falta por imprimir en Plancha`).waitFor();
  };
  // It waits until a finger there would reach it.
  const seVe = (importe: string) => dialogo().getByText(importe).tap({ trial: true, timeout: 5000 });
  await fallaOtro(2);
  await seVe('22,00 €');
  await tocar('Listo');
  await boton(pagina, 'Nuevo pedido').tap();
  await boton(pagina, 'Familia Bebidas').tap();
  await boton(pagina, /^Cola/).tap();
  await boton(pagina, 'Abrir caja / Cobrar').tap();
  await fallaOtro(3);
  await seVe('2,50 €');
  await dialogo().getByText('Total').tap({ trial: true, timeout: 5000 });
});
