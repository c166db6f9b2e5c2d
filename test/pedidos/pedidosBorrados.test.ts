/*
 * Takes orders through deletion, the bin and recovery over HTTP, then compares the answers with
 * the rows, the stock of colas and the list of cancellations. Test data enters through the API or,
 * for states the API would not easily give, straight through SQL on the same database. A deletion
 * fills the bin and the cancellation list and returns stock; a recovery undoes all three. The
 * tests therefore read the bin first, because recovery needs the id of the bin entry.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { listar } from '../../server/services/pedidos/borrados/anulacionesService.ts';
import { abrirEnCadaPrueba, ana, carta, contarColas, local, quedanColas } from '../elenco/escena.ts';
import { EMPRESA, hacer, leer, numero } from '../elenco/facturacion.ts';

abrirEnCadaPrueba();
// Ten colas is the stock that quedanColas() is measured against: 10 while an order of two colas
// lies in the bin, 8 before and after.
beforeEach(() => contarColas(10));

/**
 * The range is wide enough to take in whatever day the tests run. Amounts are in cents, and only
 * type and amount are kept so that a test can compare plain pairs.
 */
const registro = () =>
  listar(local.db, { desde: '2000', hasta: '3000' }).map(({ tipo, importe }) => [tipo, importe]);
const papelera = () => ana.lograr('GET', '/api/pedidos/borrados');
/**
 * Takes the id of the bin entry, not that of the order. It returns the whole answer, so a refused
 * recovery can be examined too.
 */
const recuperar = (id: number) => ana.post(`/api/pedidos/borrados/${id}/recuperar`);

test('a deleted order comes back with everything it had', async () => {
  const pedido = await ana.crearPedido({
    tipo: 'delivery',
    cliente: { nombre: 'Luis', telefono: '600111222' },
    direccion: 'Mayor 1',
    notas: 'timbre roto',
    alergias: ['soja'],
    items: [{ producto_id: carta.cola.id, cantidad: 2 }, { producto_id: carta.hamburguesa.id }],
  });
  const linea = pedido.items[0]?.id;
  const { db } = local;
  // Payment 5 goes in before the charge that names it in pago_id. Its reference R5 is looked up
  // again after the recovery.
  db.sql
    .run`INSERT INTO pagos (id, pedido_id, importe, referencia_externa) VALUES (5, ${pedido.id}, 500, 'R5')`;
  // The detail ties the money to the cola line by its id, which is how two units come out as paid
  // below. A recovery that gave the lines new ids would lose that tie.
  db.sql.run`INSERT INTO cobros_pedido (pedido_id, importe, metodo, pago_id, detalle_json) VALUES
    (${pedido.id}, 500, 'tarjeta', 5, ${JSON.stringify([{ item_id: linea, producto: 'Cola', unidades: 2, importe: 500 }])})`;
  db.sql.run`INSERT INTO fact_facturas (id, pedido_id, estado, tipo, serie, anio, numero, numero_texto, fecha)
    VALUES (3, ${pedido.id}, 'emitida', 'simplificada', 'A', 2026, 3, 'A-3', '2026-01-01')`;
  db.sql.run`INSERT INTO pedidos_web (externo_id, codigo, pedido_id) VALUES (77, 'AB1', ${pedido.id})`;
  const antes = await ana.pedido(pedido.id);
  // Two colas at 250 and a hamburger at 850 make 1350; less the 500 charged, 850 is still due.
  expect(antes).toMatchObject({
    pendiente: 850,
    web: { codigo: 'AB1' },
    unidades_pagadas: { [Number(linea)]: 2 },
    factura: { id: 3 },
  });

  await ana.borrarPedido(pedido.id);
  expect((await ana.get(`/api/pedidos/${pedido.id}`)).cuerpo).toEqual({ error: 'no encontrado' });
  expect(quedanColas()).toBe(10);
  // One entry for each line of the order: 2 x 250 for the colas and 850 for the hamburger. What
  // was already charged does not lower them.
  expect(registro()).toEqual([
    ['pedido', 500],
    ['pedido', 850],
  ]);
  const { pendientes, pedidos } = await papelera();
  expect(pendientes).toBe(1);
  expect(pedidos).toMatchObject([
    {
      pedido_id: pedido.id,
      completo: true,
      motivo: 'Eliminado con 5,00 € ya cobrados',
      lineas: [{ producto: 'Cola', cantidad: 2 }, { producto: 'Hamburguesa' }],
    },
  ]);
  // The stored copy must not travel with the list; the screen gets only the summary.
  expect(JSON.stringify(pedidos)).not.toContain('datos_json');

  const { cuerpo } = await recuperar(pedidos[0].id);
  expect(cuerpo).toMatchObject({ avisos: [], completo: true });
  // Everything has to come back equal, ids included, except the two times that recovery itself
  // moves. The printing result is left out because the recovered order does not carry it.
  const { impresion: _, ...igual } = antes;
  expect(cuerpo.pedido).toEqual({
    ...igual,
    updated_at: expect.any(String),
    estado_actualizado_en: expect.any(String),
  });
  expect(db.sql.get`SELECT pago_id FROM pagos_referencias WHERE referencia = 'R5'`).toEqual({ pago_id: 5 });
  expect(quedanColas()).toBe(8);
  expect(registro()).toEqual([]);
  // The entry can be used once only; a second recovery is answered with an error.
  expect((await recuperar(pedidos[0].id)).cuerpo.error).toBe('Este pedido ya se recuperó');
});

test('what is gone or taken meanwhile is said, and does not stop the rest', async () => {
  const items = [{ producto_id: carta.agua.id }, { producto_id: carta.cola.id }];
  const pedido = await ana.crearPedido({ avisador: 7, cliente: { nombre: 'Luis' }, items });
  await ana.borrarPedido(pedido.id);
  const otro = await ana.crearPedido({ avisador: 7, items: [{ producto_id: carta.cola.id }] });
  // Foreign keys are off just while the second order takes over the id of the deleted one, since
  // its line points at the old id until the next statement. Afterwards the customers and one of
  // the two products go, so the recovery meets every obstacle at once.
  local.db.exec(`PRAGMA foreign_keys = OFF; UPDATE pedidos SET id = ${pedido.id} WHERE id = ${otro.id};
    UPDATE items_pedido SET pedido_id = ${pedido.id}; PRAGMA foreign_keys = ON;
    DELETE FROM clientes; DELETE FROM productos WHERE id = ${carta.agua.id}`);
  const { cuerpo } = await recuperar((await papelera()).pedidos[0].id);
  // The list is compared whole and in order, so the missing customers add no warning of their own.
  expect(cuerpo.avisos).toEqual([
    `El número interno ${pedido.id} ya lo usa otro pedido: se ha recuperado con uno nuevo.`,
    'El avisador 7 está ahora en otro pedido: se ha quitado de este.',
    '1 línea(s) no se han podido recuperar porque su producto ya no existe.',
  ]);
  // The order of the day keeps its number although the internal id is new.
  expect(cuerpo.pedido).toMatchObject({
    numero_dia: 1,
    avisador: null,
    items: [{ producto_nombre: 'Cola' }],
  });
});

test('invoices follow their order out of the bin, whatever became of them and of its bill', async () => {
  // A cola costs 250, so this single part payment settles the order and leaves it with an invoice.
  const vender = async () => {
    const { id } = await ana.crearPedido({ items: [{ producto_id: carta.cola.id }] });
    await ana.cobrarParte(id, 'efectivo', { importe: 250 });
    return id;
  };
  const reabierto = await vender();
  await ana.deshacer(reabierto);
  await ana.borrarPedido(reabierto);
  await recuperar((await papelera()).pedidos[0].id);
  await ana.anadir(reabierto, { producto_id: carta.hamburguesa.id });
  await ana.cobrar(reabierto);
  // The order grew to 250 + 850 = 1100 after coming back, and its current invoice still bears the
  // first number.
  expect((await leer(`pedido/${reabierto}`)).vigente).toMatchObject({ total: 1100, numero_texto: numero(1) });

  const conDatos = await vender();
  // The invoice is read before the deletion and then replaced, annulled and made again while its
  // order is in the bin. All three must hang from the order once it is back, with the last one in
  // force.
  const { vigente } = await leer(`pedido/${conDatos}`);
  await ana.borrarPedido(conDatos);
  const completa = await hacer('completa', vigente, { cliente: EMPRESA });
  await hacer('anular', completa, { motivo: 'Error' });
  const rehecha = await hacer('rehacer', completa);
  await recuperar((await papelera()).pedidos[0].id);
  const suyas = await leer(`pedido/${conDatos}`);
  expect([suyas.vigente.id, suyas.facturas.length]).toEqual([rehecha.id, 3]);
});

test('a product that only an order in the bin names is kept for it', async () => {
  const pedido = await ana.crearPedido({
    items: [{ producto_id: carta.cola.id }, { producto_id: carta.agua.id }],
  });
  await ana.cobrar(pedido.id);
  await ana.borrarPedido(pedido.id);
  await ana.lograr('DELETE', `/api/productos/${carta.cola.id}`);
  await ana.lograr('DELETE', `/api/productos/${carta.menu.id}`);
  // The cola stays as a row marked deleted because the order in the bin names it; the menu, which
  // no order names, is gone altogether.
  expect(
    local.db.sql
      .all`SELECT nombre, eliminado FROM productos WHERE id IN (${carta.cola.id}, ${carta.menu.id})`,
  ).toEqual([{ nombre: 'Cola', eliminado: 1 }]);
  const { cuerpo } = await recuperar((await papelera()).pedidos[0].id);
  expect(cuerpo).toMatchObject({
    avisos: [],
    pedido: { total: 400, items: pedido.items.map(({ id }) => ({ id })) },
  });
});

test('an order of which only the summary was kept comes back in part', async () => {
  local.db.sql.run`INSERT INTO clientes (nombre, telefono) VALUES ('Luis', '+34600111222')`;
  const lineas = [
    { producto: 'Cola', cantidad: 2, precio_unitario: 200, notas: null },
    { producto: 'Pizza', cantidad: 1, precio_unitario: 950, notas: 'sin queso' },
  ];
  // Only the summary columns are filled, so the lines have to be rebuilt from items_json by
  // product name.
  const id = local.db.sql
    .run`INSERT INTO pedidos_anulados (pedido_id, numero_dia, tipo, cliente_telefono, total,
      estado_previo, estado_pago, metodo_pago, pedido_creado_en, items_json)
    VALUES (500, 7, 'recogida', '600 111 222', 1350, 'listo', 'pagado', 'efectivo', '2026-11-09 19:30:00',
      ${JSON.stringify(lineas)})`.lastInsertRowid;
  const { cuerpo } = await recuperar(id);
  // The pizza matches no product and drops out, leaving 2 x 200 = 400 of the 1350. The price is
  // the one in the summary, not the 250 of today's menu. The customer is found although the two
  // phone numbers are written differently, and the creation time serves as time of payment.
  expect(cuerpo).toMatchObject({
    completo: false,
    pedido: {
      id: 500,
      numero_dia: 7,
      estado: 'listo',
      total: 400,
      metodo_pago: 'efectivo',
      pagado_at: '2026-11-09 19:30:00',
      cliente: { nombre: 'Luis' },
      items: [{ cantidad: 2, precio_unitario: 200 }],
    },
  });
  expect(cuerpo.avisos).toHaveLength(3);
});

test('many are deleted at once, with a copy of the base, and all can come back', async () => {
  const items = [{ producto_id: carta.cola.id }];
  const [a, b, c] = (await Promise.all([1, 2, 3].map(() => ana.crearPedido({ items })))) as [
    PedidoCompleto,
    PedidoCompleto,
    PedidoCompleto,
  ];
  const borrar = (cuerpo: object) => ana.post('/api/pedidos/borrar-todos', cuerpo);
  expect((await borrar({ confirmacion: 'borrar' })).status).toBe(400);
  // A null list is refused instead of being read as no list, which further down means every order.
  expect((await borrar({ confirmacion: 'BORRAR', ids: null })).status).toBe(400);
  expect((await borrar({ confirmacion: 'BORRAR', ids: [] })).cuerpo).toEqual({ borrados: 0, copia: null });

  // The repeated id counts once, and an unknown, a non-numeric and a negative one are passed over:
  // two deleted.
  const { cuerpo } = await borrar({ confirmacion: 'BORRAR', ids: [a.id, b.id, a.id, 999, 'x', -3] });
  expect(cuerpo.borrados).toBe(2);
  expect(cuerpo.copia).toMatch(/^pos\.db\.antes-de-borrar-pedidos-\d{8}-\d{6}\.bak$/);
  expect(existsSync(join(local.carpeta, cuerpo.copia))).toBe(true);
  expect(await ana.lograr('GET', '/api/pedidos/conteo')).toEqual({ total: 1 });
  const { cuerpo: resto } = await borrar({ confirmacion: 'BORRAR' });
  expect(resto.borrados).toBe(1);
  // However close together, the first copy still holds what it was taken for.
  expect(resto.copia).not.toBe(cuerpo.copia);

  const { pedidos } = await papelera();
  expect(pedidos.map((borrado: { motivo: string }) => borrado.motivo)).toContain(
    'Borrado de los pedidos del tablero',
  );
  // One is recovered by itself first, so the joint recovery finds two left and, when repeated,
  // none.
  await recuperar(pedidos.find((borrado: { pedido_id: number }) => borrado.pedido_id === c.id).id);
  const todos = () => ana.lograr('POST', '/api/pedidos/borrados/recuperar-todos');
  expect(await todos()).toEqual({ recuperados: 2, parciales: 0, avisos: 0, fallidos: [] });
  expect((await todos()).recuperados).toBe(0);
});

test('an order that the bin cannot keep whole is deleted all the same, but not with a full disk', async () => {
  const items = [{ producto_id: carta.cola.id }];
  const [a, b] = [await ana.crearPedido({ items }), await ana.crearPedido({ items })];
  // A blob where text belongs makes the copy of this order incomplete, yet the order is still
  // deleted.
  local.db.sql.run`UPDATE pedidos SET notas = x'ff' WHERE id = ${a.id}`;
  const borrar = () => ana.post('/api/pedidos/borrar-todos', { confirmacion: 'BORRAR' });
  expect((await borrar()).cuerpo.borrados).toBe(2);
  expect((await papelera()).pedidos).toMatchObject([
    { pedido_id: b.id, completo: true },
    { pedido_id: a.id, completo: false },
  ]);

  await ana.crearPedido({
    items: ['x', 'y', 'z'].map((letra) => ({ producto_id: carta.agua.id, notas: letra.repeat(4000) })),
  });
  // Read after the long order is stored, so the database is capped at exactly its present size.
  // Copying 12,000 characters of notes into the bin then needs pages it cannot have, and the
  // deletion must fail without losing the order.
  const paginas = local.db.prepare('PRAGMA page_count').get()?.page_count;
  local.db.exec(`PRAGMA max_page_count = ${paginas}`);
  expect((await borrar()).status).toBe(500);
  expect(await ana.lograr('GET', '/api/pedidos/conteo')).toEqual({ total: 1 });
  expect((await papelera()).total).toBe(2);
});

test('a cancelled order counts once, and not at all once it goes on', async () => {
  const pedido = await ana.crearPedido({
    items: [{ producto_id: carta.cola.id }, { producto_id: carta.agua.id }],
  });
  const cancelado = [
    ['cancelado', 250],
    ['cancelado', 150],
  ];
  // Cancelling twice must not double the entries, and going on to another state removes them.
  // Deleting the cancelled order at the end adds none either: they stay as cancelled, 250 and 150.
  await ana.ponerEstado(pedido.id, 'cancelado');
  await ana.ponerEstado(pedido.id, 'cancelado');
  expect(registro()).toEqual(cancelado);
  await ana.ponerEstado(pedido.id, 'listo');
  expect(registro()).toEqual([]);
  await ana.ponerEstado(pedido.id, 'cancelado');
  await ana.borrarPedido(pedido.id);
  expect(registro()).toEqual(cancelado);
});
