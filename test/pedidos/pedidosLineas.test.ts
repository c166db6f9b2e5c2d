/*
 * Changes the lines of existing orders over HTTP: adding, lowering, splitting, giving away, taking
 * off and rescuing. After each change the tests compare the returned order with the stock of colas
 * and, where something was removed, with the list of cancellations. Lines that are equal join into
 * one, so many checks are about which line a unit ends up in. Charges and permissions then limit
 * what may change, and users are switched on only in the tests that need them.
 */
import { beforeEach, expect, test } from 'vitest';
import type { LineaPedido, PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { listar } from '../../server/services/pedidos/borrados/anulacionesService.ts';
import { opcion } from '../elenco/carta.ts';
import { abrirEnCadaPrueba, ana, carta, contarColas, local, quedanColas } from '../elenco/escena.ts';
import { activarUsuarios, contratar } from '../elenco/personal.ts';

abrirEnCadaPrueba();
// Twenty colas to start with; each expected stock below is 20 less the units still on orders,
// given away or not.
beforeEach(() => contarColas(20));

const registro = () =>
  listar(local.db, { desde: '2000', hasta: '3000' }).map(({ tipo, cantidad, importe, cobrado }) => ({
    tipo,
    cantidad,
    importe,
    cobrado,
  }));
/**
 * For orders known to have a line; on an empty one the cast would hide an undefined.
 */
const primera = (pedido: PedidoCompleto): LineaPedido => pedido.items[0] as LineaPedido;
/**
 * Each row reads quantity, unit price, note and units the kitchen has still to be told about.
 */
const resumen = (pedido: PedidoCompleto) =>
  pedido.items.map(({ cantidad, precio_unitario, notas, pendiente_cocina }) => [
    cantidad,
    precio_unitario,
    notas,
    pendiente_cocina,
  ]);

test('equal products join, units added wait for their kitchen, and what is taken off is kept beside', async () => {
  const creado = await ana.crearPedido({
    descuento_personal: true,
    items: [{ producto_id: carta.cola.id }, { producto_id: carta.hamburguesa.id }],
  });
  // The path holds the id of the cola line, which stays valid because units added later join that
  // same line.
  const ruta = `/api/pedidos/${creado.id}/items/${primera(creado).id}`;
  // A note of blanks counts as no note, so the two units join the first one. The staff discount
  // reaches them as well: 150 each instead of 250, three in the line and two waiting for the
  // kitchen.
  const anadido = await ana.anadir(creado.id, { producto_id: carta.cola.id, cantidad: 2, notas: '  ' });
  expect(resumen(anadido)).toEqual([
    [3, 150, null, 2],
    [1, 510, null, 0],
  ]);
  expect(await ana.patch(ruta, { cantidad: 2.5 })).toMatchObject({ status: 400 });
  // What the kitchen has not printed goes first.
  expect(resumen(await ana.lograr('PATCH', ruta, { cantidad: 2 }))[0]).toEqual([2, 150, null, 1]);
  expect(quedanColas()).toBe(18);

  // Quantity 0 takes the line off. It is kept beside the order at its full price of 250, while the
  // cancellation list counts what the customer would have paid, 2 x 150 = 300.
  const sinCola: PedidoCompleto = await ana.lograr('PATCH', ruta, { cantidad: 0 });
  expect(sinCola).toMatchObject({
    total: 510,
    items_anulados: [{ producto_nombre: 'Cola', cantidad: 2, precio_unitario: 250, impreso: 0 }],
  });
  expect(quedanColas()).toBe(20);
  // Lowering from three to two and removing the remaining two are separate entries, so no unit is
  // counted twice.
  expect(registro()).toEqual([
    { tipo: 'cantidad', cantidad: 1, importe: 150, cobrado: 0 },
    { tipo: 'linea', cantidad: 2, importe: 300, cobrado: 0 },
  ]);

  // Marks the removal as printed, as if the kitchen had been told to drop the colas. Both units
  // must then wait for it again on return, though only one was waiting before.
  local.db.sql.run`UPDATE items_anulados SET impreso = 1`;
  const rescate = `/api/pedidos/${creado.id}/items-anulados/${sinCola.items_anulados[0]?.id}/rescatar`;
  const rescatado = await ana.lograr('POST', rescate);
  // 510 for the hamburger plus 2 x 150 makes 810: the discount applies again to what is rescued.
  expect(rescatado).toMatchObject({ total: 810, items_anulados: [] });
  expect(resumen(rescatado)[1]).toEqual([2, 150, null, 2]);
  expect(quedanColas()).toBe(18);
  // The rescue withdraws the entry of the line; the unit lowered earlier stays listed.
  expect(registro()).toHaveLength(1);
  expect((await ana.post(rescate)).status).toBe(404);
});

test('two waiters who change the same line at once are both heard', async () => {
  const pedido = await ana.crearPedido({ items: [{ producto_id: carta.cola.id, cantidad: 2 }] });
  const ruta = `/api/pedidos/${pedido.id}/items/${primera(pedido).id}`;
  /** Their screens go on showing the two colas that there were. */
  const dejarEn = async (cantidad: number) =>
    primera(await ana.lograr('PATCH', ruta, { cantidad, desde: 2 })).cantidad;
  // The server applies the difference from desde, not the number itself: 3 is one more than 2, so
  // the line goes to 3 and then 4, and 1 is one less, back to 3. Taken as absolute values, the
  // second waiter's cola would be lost.
  expect([await dejarEn(3), await dejarEn(3), await dejarEn(1)]).toEqual([3, 4, 3]);
  // Whoever leaves one takes no line off: that needs its own permission.
  expect([await dejarEn(1), await dejarEn(1), await dejarEn(1)]).toEqual([2, 1, 1]);
  expect(quedanColas()).toBe(19);
});

test('one unit of several gets its own note and keeps its place in the kitchen queue', async () => {
  const pedido = await ana.crearPedido({ items: [{ producto_id: carta.cola.id, cantidad: 2 }] });
  // Two units known to the kitchen and one still waiting, in a single line of three.
  const id = primera(await ana.anadir(pedido.id, { producto_id: carta.cola.id })).id;
  const ruta = `/api/pedidos/${pedido.id}/items/${id}`;
  // The unit split off is the one that was waiting, so the kitchen gets its note in time and the
  // two left behind have nothing pending.
  const separada = await ana.lograr('PATCH', `${ruta}/unidad`, { notas: 'sin hielo' });
  expect(resumen(separada)).toEqual([
    [2, 250, null, 0],
    [1, 250, 'sin hielo', 1],
  ]);
  // Trimmed, the note equals the first, so this unit joins that line. It had already gone to the
  // kitchen, hence two units with still only one waiting.
  const otra = await ana.lograr('PATCH', `${ruta}/unidad`, { notas: ' sin hielo ' });
  expect(resumen(otra)[1]).toEqual([2, 250, 'sin hielo', 1]);
  expect(otra.total).toBe(750);
  // Without a quantity the request is about the note, and this one clears it.
  const limpia = await ana.lograr('PATCH', `/api/pedidos/${pedido.id}/items/${otra.items[1].id}`, {});
  // The quantity and the waiting unit survive the clearing of the note, and the line stays apart
  // from the first although nothing in their notes differs now.
  expect(resumen(limpia)[1]).toEqual([2, 250, null, 1]);
});

test('an open account takes everything or nothing, until it is charged', async () => {
  // The event is stored without its accent or capital and the name without blanks. An account may
  // start empty, and then there is nothing to print.
  const cuenta = await ana.crearPedido({ evento: 'Cumpleaños', evento_nombre: ' Eva ', items: [] });
  expect(cuenta).toMatchObject({ evento: 'cumpleanos', evento_nombre: 'Eva', total: 0, items: [] });
  expect(cuenta.impresion).toBeUndefined();
  const ruta = `/api/pedidos/${cuenta.id}/anadir`;
  const linea = { producto_id: carta.cola.id };
  // The last three cases pair a valid cola with something wrong, so a request that stored lines as
  // it went would leave a cola behind. The amount 1_000_001 is one cent above 10.000 €.
  const casos: [cuerpo: object, error: string][] = [
    [{}, 'No hay nada que añadir'],
    [{ items: [linea, { producto_id: 999 }] }, 'producto 999 no existe'],
    [{ items: [linea], extras: {} }, 'extras: debe ser una lista'],
    [
      { items: [linea], extras: [{ concepto: 'Sala', importe: 1_000_001 }] },
      'El importe del coste extra debe ser mayor que cero y menor de 10.000 €',
    ],
  ];
  for (const [cuerpo, error] of casos) expect((await ana.post(ruta, cuerpo)).cuerpo).toEqual({ error });
  // The whole order is compared, so neither a line nor a changed time may remain from the refused
  // requests.
  expect(await ana.pedido(cuenta.id)).toEqual(cuenta);
  expect(quedanColas()).toBe(20);

  const llena = await ana.lograr('POST', ruta, {
    items: [linea],
    extras: [{ concepto: 'Sala', importe: 500 }],
    alergias: ['Pescado'],
  });
  expect(llena.total).toBe(750);
  // An extra cost has no product behind it, yet it can be removed and rescued like any line: 250 +
  // 500 = 750 again.
  const sinSala = await ana.lograr('DELETE', `/api/pedidos/${cuenta.id}/items/${llena.items[1].id}`);
  const [sala] = sinSala.items_anulados;
  expect(
    (await ana.lograr('POST', `/api/pedidos/${cuenta.id}/items-anulados/${sala.id}/rescatar`)).total,
  ).toBe(750);
  expect(await ana.lograr('GET', '/api/pedidos/cuentas-abiertas')).toMatchObject([
    { id: cuenta.id, total: 750, alergias: ['pescado'] },
  ]);
  local.db.sql.run`UPDATE pedidos SET estado_pago = 'pagado'`;
  expect((await ana.post(ruta, { items: [linea] })).cuerpo.error).toBe(
    'Esta cuenta ya está cobrada: no se puede añadir productos',
  );
  expect(await ana.lograr('GET', '/api/pedidos/cuentas-abiertas')).toEqual([]);
});

test('nobody takes off what somebody has already paid a part of', async () => {
  const pedido = await ana.crearPedido({ items: [{ producto_id: carta.cola.id, cantidad: 3 }] });
  // A loose amount that names no line, so it could have paid for any of them; that is why every
  // way of shrinking the order is refused.
  local.db.sql
    .run`INSERT INTO cobros_pedido (pedido_id, importe, metodo) VALUES (${pedido.id}, 100, 'efectivo')`;
  const linea = `/api/pedidos/${pedido.id}/items/${primera(pedido).id}`;
  const negados = await Promise.all([
    ana.patch(linea, { cantidad: 1 }),
    ana.delete(linea),
    ana.patch(`${linea}/unidad`, { notas: 'fría' }),
    ana.post(`${linea}/invitacion`, { tipo: 'invitacion' }),
    ana.post(`/api/pedidos/${pedido.id}/consumo-personal`, { activo: true }),
    ana.post(`/api/pedidos/${pedido.id}/mover-a-delivery`, { direccion: 'Mayor 1', nombre: 'Luis' }),
  ]);
  expect(negados.map(({ status }) => status)).toEqual([409, 409, 409, 409, 409, 409]);
  // Growing is still allowed: 4 x 250 = 1000, less the 100 charged, leaves 900.
  expect(await ana.lograr('PATCH', linea, { cantidad: 4 })).toMatchObject({ cobrado: 100, pendiente: 900 });
});

test('a paid order does not grow: what it adds up to is the money that was taken', async () => {
  const items = [{ producto_id: carta.cola.id, cantidad: 2 }, { producto_id: carta.hamburguesa.id }];
  const pedido = await ana.crearPedido({ items });
  const ruta = `/api/pedidos/${pedido.id}`;
  await ana.cobrar(pedido.id);
  // Taking a line off after the charge works, and gives the loop below something to try to rescue.
  const { items_anulados } = await ana.lograr('DELETE', `${ruta}/items/${pedido.items[1]?.id}`);
  const anadir = { producto_id: carta.agua.id };
  // The three requests are already under way when the loop starts; it only waits for each answer
  // in turn.
  for (const [respuesta, accion] of [
    [ana.post(`${ruta}/items`, anadir), 'añadir'],
    [ana.patch(`${ruta}/items/${primera(pedido).id}`, { cantidad: 3 }), 'añadir'],
    [ana.post(`${ruta}/items-anulados/${items_anulados[0].id}/rescatar`), 'rescatar'],
  ] as const) {
    const error = `Esta cuenta ya está cobrada: no se puede ${accion} productos`;
    expect(await respuesta).toMatchObject({ status: 409, cuerpo: { error } });
  }
  const enPartes = await ana.crearPedido({ items });
  // Paying the full total as a part also closes the account, but the message differs: here the
  // charges have to be undone first.
  await ana.cobrarParte(enPartes.id, 'tarjeta', { importe: enPartes.total });
  expect((await ana.post(`/api/pedidos/${enPartes.id}/items`, anadir)).cuerpo.error).toBe(
    'Esta cuenta ya está cobrada: deshaz antes los cobros para añadir productos',
  );
  // Moving a paid order to delivery goes through, since its total does not grow: two colas, 500.
  const enCasa = await ana.lograr('POST', `${ruta}/mover-a-delivery`, {
    direccion: 'Mayor 1',
    nombre: 'Luis',
  });
  expect(enCasa).toMatchObject({ tipo: 'delivery', total: 500, items: [{ cantidad: 2 }] });
  expect(quedanColas()).toBe(16);
});

test('more units of a gift take what giving the first one took, and a gift brought back is still one', async () => {
  const pedido = await ana.crearPedido({ items: [{ producto_id: carta.cola.id, invitacion: 'invitacion' }] });
  const eva = await activarUsuarios(local);
  // The supervisor PIN has to exist first, because setting the one for gifts is authorised with
  // it.
  await eva.lograr('POST', '/api/supervisores/supervisor', { pin: '9999' });
  await eva.lograr(
    'PUT',
    '/api/supervisores/pin/invitaciones',
    { pin: '2222' },
    { 'X-Pin-Supervisor': '9999' },
  );
  const carlos = await contratar(local, eva, 'Carlos', 'caja');
  const linea = `/api/pedidos/${pedido.id}/items/${primera(pedido).id}`;
  // Gives only the error code, so undefined means that the change went through.
  const subir = async (quien: typeof ana, cabeceras = {}) =>
    (await quien.patch(linea, { cantidad: 10 }, cabeceras)).cuerpo.codigo;
  const motivo = { 'X-Motivo': 'Cumple' };
  // The checks come in this order: permission, then reason, then PIN. Each attempt supplies one
  // thing more until ten units are accepted.
  expect(await subir(carlos)).toBe('PERMISO_DENEGADO');
  expect(await subir(eva)).toBe('MOTIVO_REQUERIDO');
  expect(await subir(eva, motivo)).toBe('PIN_REQUERIDO');
  expect(await subir(eva, { ...motivo, 'X-Pin-Invitaciones': '2222' })).toBeUndefined();
  // Lowering a gift asks for none of that, so a cashier may do it.
  expect((await carlos.patch(linea, { cantidad: 4 })).status).toBe(200);

  const [regalo] = (await eva.pedido(pedido.id)).items;
  const { items_anulados } = await eva.lograr('DELETE', linea);
  const rescatado = await eva.lograr(
    'POST',
    `/api/pedidos/${pedido.id}/items-anulados/${items_anulados[0].id}/rescatar`,
  );
  // The rescued line is a new row with a new id; price, original price and type of gift must be as
  // they were.
  expect(rescatado.items).toEqual([{ ...regalo, id: expect.any(Number) }]);
  expect(regalo).toMatchObject({ cantidad: 4, precio_original: 250, invitacion_tipo: 'invitacion' });
});

test('a gift costs nothing, remembers what it was worth and can be taken back', async () => {
  const pedido = await ana.crearPedido({ items: [{ producto_id: carta.cola.id, cantidad: 3 }] });
  const invitar = (itemId: number, cuerpo: object) =>
    ana.post(`/api/pedidos/${pedido.id}/items/${itemId}/invitacion`, cuerpo);
  const linea = primera(pedido).id;
  expect((await invitar(linea, { tipo: 'invitacion', cantidad: 9 })).cuerpo.error).toBe(
    'Las unidades a invitar deben estar entre 1 y 3',
  );
  // One unit of three is split off at price 0, and the other two keep the total at 500. Its
  // original price lets the gift be undone, after which it joins them again: 3 x 250 = 750.
  const { cuerpo: invitado } = await invitar(linea, { tipo: 'consumo_personal', cantidad: 1 });
  expect(invitado).toMatchObject({
    total: 500,
    items: [
      { cantidad: 2 },
      { cantidad: 1, precio_unitario: 0, precio_original: 250, invitacion_tipo: 'consumo_personal' },
    ],
  });
  expect((await invitar(invitado.items[1].id, { tipo: 'invitacion' })).status).toBe(409);
  expect((await invitar(invitado.items[1].id, { tipo: null })).cuerpo).toMatchObject({
    total: 750,
    items: [{ cantidad: 3, precio_unitario: 250 }],
  });
  // Giving a cola away does not put it back in stock: three left the shelf and three stay out.
  expect(quedanColas()).toBe(17);
});

test('units given away join only those that were worth the same', async () => {
  const regalo = { producto_id: carta.hamburguesa.id, invitacion: 'invitacion' } as const;
  const pedido = await ana.crearPedido({
    items: [regalo, { ...regalo, cantidad: 2, extras: ['Huevo'] }],
  });
  const ruta = `/api/pedidos/${pedido.id}/items/${pedido.items[1]?.id}/unidad`;
  // All the units cost 0, so the unit price cannot tell them apart. Joined to the plain hamburger,
  // the one with egg would be remembered at 850 instead of 950.
  const { items }: PedidoCompleto = await ana.lograr('PATCH', ruta, { notas: '' });
  expect(items.map(({ cantidad, precio_original }) => [cantidad, precio_original])).toEqual([
    [1, 850],
    [1, 950],
    [1, 950],
  ]);
});

test('a gift taken off the order gives back what its options had taken off the stock', async () => {
  // The cola enters as an option of the menu, not as a product of its own, and still counts
  // against the stock: three menus leave 17, and removing the one given away makes it 18.
  const selecciones = [opcion(carta.menu, 'Plato', 'Ensalada'), opcion(carta.menu, 'Bebida', 'Cola')];
  const pedido = await ana.crearPedido({ items: [{ producto_id: carta.menu.id, cantidad: 3, selecciones }] });
  const ruta = `/api/pedidos/${pedido.id}/items`;
  const invitado = await ana.lograr('POST', `${ruta}/${primera(pedido).id}/invitacion`, {
    tipo: 'invitacion',
    cantidad: 1,
  });
  expect(quedanColas()).toBe(17);
  await ana.lograr('DELETE', `${ruta}/${invitado.items[1].id}`);
  expect(quedanColas()).toBe(18);
});

test('lowering a line to nothing takes the same permission as taking it off', async () => {
  const eva = await activarUsuarios(local);
  const carlos = await contratar(local, eva, 'Carlos', 'caja');
  const pedido = await eva.crearPedido({ items: [{ producto_id: carta.cola.id, cantidad: 3 }] });
  expect(pedido.usuario_id).not.toBeNull();
  const linea = `/api/pedidos/${pedido.id}/items/${primera(pedido).id}`;
  expect((await carlos.patch(linea, { cantidad: 2 })).status).toBe(200);
  expect((await carlos.patch(linea, { cantidad: 0 })).cuerpo.codigo).toBe('PERMISO_DENEGADO');
  // On the kiosk channel without a session the refusal is for the missing session, not for the
  // permission.
  const kiosco = local.persona('kiosco', { 'X-Canal': 'kiosco' });
  expect((await kiosco.patch(linea, { cantidad: 0 })).cuerpo.codigo).toBe('SESION_REQUERIDA');
  expect(await eva.lograr('PATCH', linea, { cantidad: 0 })).toMatchObject({
    items: [],
    items_anulados: [{ cantidad: 2, usuario_nombre: 'Eva' }],
  });
  // The removal is logged as a DELETE although it came as a PATCH to 0. It is the single entry:
  // neither the cashier's allowed lowering nor the refused attempts are there.
  expect(
    local.db.sql.all`SELECT accion, usuario_nombre FROM registro_acciones WHERE pedido_id = ${pedido.id}`,
  ).toEqual([{ accion: `DELETE ${linea}`, usuario_nombre: 'Eva' }]);
});
