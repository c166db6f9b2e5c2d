/*
 * Checks in the browser what can still be done with an order once it is paid: taking dishes off
 * and giving money back, undoing the payment, or opening another order for the same table. Orders
 * are mostly prepared at the server as Ana and then handled by touch in the page, whose texts are
 * compared with what `guardado` reads back. Numbers such as «#2» or `pedido(3)` depend on the
 * order in which each test creates its orders.
 */
import { expect, test } from 'vitest';
import type { NuevoPedido } from '../comun/tipos/pedido.ts';
import { abrirPasarela } from '../test/terceros/pasarela.ts';
import { abrirConElDedo, dialogo, dosYDos, guardado, linea, pagina, tocar } from './dialogoDePedido.ts';
import { abrirEnCadaPrueba, local } from './escena.ts';
import { boton, leido } from './manos.ts';

abrirEnCadaPrueba();

const pregunta = () => pagina.getByRole('alertdialog');
/**
 * `datos` is spread last, so a test can replace the two hamburgers and two Colas, worth 22,00 €,
 * as well as add a table, a type or allergies.
 */
const pedir = (datos: Partial<NuevoPedido>) =>
  local.persona('Ana').crearPedido({ items: dosYDos(), ...datos });

test('a paid order can only shrink, asks before it does, and its table may have another one', async () => {
  await pedir({ mesa_numero: 'T2' });
  await abrirConElDedo();
  await boton(linea('Cola'), 'Quitar esta línea').tap();
  await tocar(/^Abrir caja/);
  // `isDisabled` answers at once, so this text has to be there before the buttons are asked.
  await dialogo().getByText('Ya está pagado: no se puede añadir ni rescatar nada.').waitFor();
  const cerrados = [
    boton(linea('Hamburguesa'), 'Añadir uno'),
    boton(dialogo(), 'Rescatar'),
    boton(dialogo(), 'Añadir producto'),
  ];
  expect(await Promise.all(cerrados.map((uno) => uno.isDisabled()))).toEqual([true, true, true]);
  await boton(linea('Hamburguesa'), 'Quitar uno').tap();
  expect(await leido(pregunta())).toContain('Habrá que devolver al cliente 8,50 € de la caja.');
  await boton(pregunta(), 'Cancelar').tap();
  // Cancelling must leave the order as it was: without the Colas, 2 × 8,50 € = 1700 cents. Only
  // the confirmed removal brings it to 850.
  expect((await guardado()).total).toBe(1700);
  await boton(linea('Hamburguesa'), 'Quitar uno').tap();
  await boton(pregunta(), 'Quitar').tap();
  await dialogo().getByText('Devuelve 8,50 € al cliente. La caja ya lo tiene en cuenta.').waitFor();
  expect((await guardado()).total).toBe(850);

  await tocar('Otro pedido para esta mesa');
  await boton(pagina, 'Familia Bebidas').waitFor();
  expect(await leido(boton(pagina, 'Mesa'))).toMatch(/^T2/);

  // On the plan that one is what a touch on the table means.
  await pedir({ mesa_numero: 'T2' });
  // T2 now holds a paid order of 8,50 € and an unpaid one of 22,00 €. The plan shows just the
  // unpaid amount, and a touch opens that order.
  await boton(pagina, 'Mesas').tap();
  await boton(pagina, 'T2 22,00 €').tap();
  await dialogo().getByText('Pedido #2').waitFor();
});

test('the next order of a table is warned of what its guests must not eat, and nobody else is', async () => {
  const ana = local.persona('Ana');
  const { id } = await pedir({ mesa_numero: 'T2', alergias: ['gluten'] });
  await ana.cobrar(id);
  // A second source of allergies, an event with no dishes yet, so that joining it can be told
  // apart from inheriting the table's gluten.
  await ana.crearPedido({ items: [], evento: 'cumpleanos', evento_nombre: 'Eva', alergias: ['lacteos'] });
  await abrirConElDedo();
  await tocar('Otro pedido para esta mesa');
  const vender = async () => {
    await boton(pagina, 'Familia Hamburguesas').tap();
    await boton(pagina, 'Continuar sin cambios').tap();
  };
  const elegir = async (selector: string, name: string | RegExp) => {
    await boton(pagina, selector).tap();
    await pagina.getByRole('option', { name }).tap();
  };
  const deMesa = boton(pagina, 'Alergias: Gluten');
  const ninguna = boton(pagina, 'Alergias del cliente (opcional)');
  const aviso = (alergeno: string) => pagina.getByText(`Hamburguesa contiene ${alergeno}`, { exact: true });
  await deMesa.waitFor();
  await vender();
  await aviso('Gluten').waitFor();
  // Both the dish and the inherited allergy must survive a reload, or the warning would not come
  // back.
  await pagina.reload();
  await aviso('Gluten').waitFor();

  // They are the table's: another customer has his own.
  await elegir('Destino del pedido', 'Pedido para recoger en el local');
  await ninguna.waitFor();
  await elegir('Destino del pedido', /^Añadir a: Cumpleaños de Eva/);
  await aviso('Lácteos').waitFor();
  await elegir('Destino del pedido', 'Pedido normal');
  await deMesa.waitFor();
  await boton(pagina, 'Aceptar pedido').tap();
  await pagina.getByText('Pedido enviado a cocina.').waitFor();
  await ninguna.waitFor();
  // This is the third order, after the table's first and the event. The screen has dropped the
  // allergies for the next customer, but the order sent must have kept them.
  expect(await ana.pedido(3)).toMatchObject({ mesa_numero: 'T2', alergias: ['gluten'] });

  // From the plan the table is known by what it has on it.
  await boton(pagina, 'Mesas').tap();
  await boton(pagina, 'T2 8,50 €').tap();
  await tocar(/^Abrir caja/);
  await tocar('Listo');
  await boton(pagina, 'T2 Pagada').tap();
  await tocar('Pedido nuevo');
  await deMesa.waitFor();
  await boton(pagina, 'Quitar las alergias del pedido anterior de la mesa').tap();
  await ninguna.waitFor();

  // The handset closes an order as it sends it: its guests have yet to eat.
  const deMovil = await pedir({ mesa_numero: 'T4', alergias: ['gluten'] });
  await ana.lograr('POST', `/api/pedidos/${deMovil.id}/cerrar-comanda`);
  await boton(pagina, 'Mesas').tap();
  await boton(pagina, /^T4 Sin cobrar/).tap();
  await tocar('Pedido nuevo');
  await deMesa.waitFor();
});

test('what was paid online goes back to the card, not out of the till', async () => {
  await pedir({ tipo: 'recogida' });
  const pasarela = abrirPasarela(local);
  // The inner call goes first: the payment of order 1 is opened, and what that gives is then
  // notified as paid.
  await pasarela.avisar(await pasarela.abrir(`${local.url}/pago/1/tarjeta`));
  await abrirConElDedo('Recogida');
  await boton(linea('Hamburguesa'), 'Quitar esta línea').tap();
  expect(await leido(pregunta())).toContain('al cliente 17,00 € en su tarjeta, no de la caja.');
  await boton(pregunta(), 'Quitar').tap();
  await dialogo().getByText('Devuelve 17,00 € al cliente en su tarjeta, no de la caja.').waitFor();
});

test('a pick-up is paid by card, and that payment is taken back to correct the order', async () => {
  await pedir({ tipo: 'recogida' });
  await abrirConElDedo('Recogida');
  await tocar('Cobrar con tarjeta');
  await dialogo().getByText('Pagado', { exact: true }).waitFor();
  expect(await guardado()).toMatchObject({ estado_pago: 'pagado', metodo_pago: 'tarjeta' });
  // Unlike the cash order above, this one refuses even to shrink until its card payment is undone.
  // The same tap works further down, once the order is pending again.
  await boton(linea('Cola'), 'Quitar uno').tap();
  await dialogo().getByText('Deshaz antes los cobros').waitFor();
  await tocar('Ver cobros');
  await tocar('Deshacer');
  await boton(pregunta(), 'Deshacer').tap();
  await tocar('Listo');
  await boton(linea('Cola'), 'Quitar uno').tap();
  // The tap does not wait for the save, so the stored order is polled until one Cola is off: 2200
  // - 250 = 1950 cents.
  await expect.poll(guardado).toMatchObject({ estado_pago: 'pendiente', total: 2200 - 250 });
});
