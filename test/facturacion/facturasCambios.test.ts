/*
 * Covers what can happen to an invoice after it is issued: edited, made full, cancelled, refunded,
 * issued again or left behind by changes in its order. While the day is open an edit rewrites the
 * invoice; after a till closing, or with Veri*Factu on, it produces a rectifying one and the old
 * one is kept. A second thread follows the cash, because a refund, a cancelled order and a removed
 * item can concern the same money, which must leave the tills once. The helpers hacer, leer and
 * rechazo carry the requests, and rechazo gives the refusal as its status followed by its message.
 * Amounts are in cents, and the usual sale is 850.
 */
import { expect, test } from 'vitest';
import { PRINCIPAL } from '../../comun/tipos/equipo.ts';
import type { FacturaCompleta } from '../../comun/tipos/factura.ts';
import { estadoDeCaja } from '../../server/services/caja/periodosCaja.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { desgloseDelTicket } from '../../server/services/impresion/datosDeTicket.ts';
import { crearPedidoVoz } from '../../server/services/telefono/pedidosVoz.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { EMPRESA, hacer, leer, linea, numero, rastro, rechazo, venta } from '../elenco/facturacion.ts';
import type { Persona } from '../elenco/restaurante.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

abrirEnCadaPrueba();

test('an invoice of an open day changes in place, and only when something differs', async () => {
  const factura = await venta();
  // Opened before the edits, so that it is already listening when the notice of the change goes
  // out.
  const pantalla = await local.pantalla();
  // These count as no change although fields are sent: a blank note and an empty postcode are the
  // same as having none, and the date and the payment are those the invoice has.
  for (const igual of [
    {},
    { forma_pago: 'efectivo', nota: ' ', cliente: { cp: '' }, fecha: factura.fecha },
  ]) {
    expect(await rechazo(`${factura.id}/editar`, igual)).toBe('400 No has cambiado nada');
  }
  expect(await rechazo(`${factura.id}/editar`, { forma_pago: 'vale' })).toBe(
    '400 La forma de pago no es válida',
  );

  // The day is open, so id and number stay. The VAT is worked out again: 1200 / 1.1 gives a base
  // of 1091 and 109 of tax. Adding a customer does not turn it into a full invoice.
  const cambios = { lineas: [linea(1200)], forma_pago: 'tarjeta', cliente: EMPRESA, motivo: 'Error' };
  expect(await hacer('editar', factura, cambios)).toMatchObject({
    id: factura.id,
    numero_texto: numero(1),
    tipo: 'simplificada',
    rectificativa: false,
    total: 1200,
    desglose: [{ tipo: 10, base: 1091, cuota: 109 }],
    cliente_nif: 'B12345674',
    editada_veces: 1,
  });
  expect(await pantalla.espera('factura:cambiada')).toEqual({
    factura_id: factura.id,
    pedido_id: factura.pedido_id,
  });
  expect((await leer(`${factura.id}/historial`))[0]).toMatchObject({
    accion: 'editar',
    motivo: 'Error',
    antes: { total: 850, forma_pago: 'efectivo' },
    despues: { total: 1200, forma_pago: 'tarjeta' },
  });
  // The customer's tax data typed into an invoice also reach the customer's record, found here by
  // the start of the NIF.
  await hacer('editar', factura, { cliente: { ...EMPRESA, provincia: 'Soria' } });
  expect(await ana.lograr('GET', '/api/clientes/fiscal?q=B1234')).toMatchObject([
    { provincia_fiscal: 'Soria' },
  ]);
});

test('a date moves only between those of its neighbours, cancelled or not', async () => {
  // Three sales are made although two are named: the third is the later neighbour that limits the
  // date of the second.
  const [primera, segunda] = [await venta(), await venta(), await venta()];
  await hacer('anular', primera, { motivo: 'Error' });
  // The numbers 1, 2 and 3 become the 12th, 14th and 16th of March 2020. The year column changes
  // along with the date, so that both agree.
  local.db.sql.run`UPDATE fact_facturas SET anio = 2020, fecha = '2020-03-1' || (numero * 2)`;
  // The 11th and the 17th fall just outside the neighbours. The 12th still sets the limit although
  // its invoice is cancelled, since its number remains in the series. February 30 has the right
  // form but does not exist.
  for (const [fecha, porque] of [
    ['ayer', 'no es válida'],
    ['2020-02-30', 'no es válida'],
    ['2999-01-01', 'no puede ser futura'],
    ['2021-03-14', 'del mismo año'],
    ['2020-03-11', 'no cuadra con el orden'],
    ['2020-03-17', 'no cuadra con el orden'],
  ]) {
    expect(await rechazo(`${segunda.id}/editar`, { fecha }), fecha).toMatch(new RegExp(`^400 .*${porque}`));
  }
  // Sharing the date of a neighbour is allowed, so both ends are tried.
  for (const fecha of ['2020-03-12', '2020-03-16']) {
    expect((await hacer('editar', segunda, { fecha })).fecha).toBe(fecha);
  }
});

// The first case closes till t7, not the one that sold, with an end equal to the moment of issue:
// any till's closing counts, and its last second is included. Both steps run after the sale,
// because that insertion copies the time from the invoice.
test.each([
  [
    'another till closed in its very second',
    () => local.db.sql
      .run`INSERT INTO cierres_caja (caja, desde, hasta, efectivo_esperado, efectivo_contado, descuadre)
      SELECT 't7', '2020-01-01 00:00:00', emitida_at, 0, 0, 0 FROM fact_facturas`,
  ],
  ['the Veri*Factu mode is on', () => setConfig(local.db, 'fact_modo_verifactu', 'si')],
])('an edit is a rectifying invoice, made once, when %s', async (_, cerrar) => {
  const factura = await venta();
  cerrar();
  const ruta = `/api/facturas/${factura.id}/editar`;
  // A reason is now compulsory, unlike in the edits of an open day.
  expect(await rechazo(`${factura.id}/editar`, { lineas: [linea(750)] })).toMatch(
    /^400 Indica el motivo del cambio/,
  );

  // Sent twice, as a double press would do, and it must leave one rectifying invoice. Its amount
  // is the difference, 750 - 850 = -100, while its total is the new 750.
  const { primera, repetida } = await local.pedirDosVeces(ana, 'POST', ruta, {
    lineas: [linea(750)],
    motivo: 'Precio',
  });
  expect(repetida).toEqual(primera);
  expect(primera).toMatchObject({
    numero_texto: numero(1, 'R'),
    rectificativa: true,
    original_id: factura.id,
    rectifica_numero: numero(1),
    total: 750,
    importe_rectificado: -100,
  });
  // The original stays in the list with its 850 and is closed to edits; the one in force is the
  // new one.
  expect(await leer(`pedido/${factura.pedido_id}`)).toMatchObject({
    vigente: { id: primera.id },
    facturas: [{ estado: 'modificada', total: 850, edicion: null }, { id: primera.id }],
  });
  // Whoever still has the old invoice on screen is told which one to use instead.
  expect(await rechazo(`${factura.id}/editar`, { nota: 'x' })).toBe(
    `409 Esta factura ya fue sustituida por la ${numero(1, 'R')}: edita esa`,
  );
  expect(await rechazo(`${factura.id}/anular`, { motivo: 'x' })).toMatch(/^409 .*anula esa/);
  // The rectifying invoice can be corrected in its turn, again with a reason.
  expect((await hacer('editar', primera, { lineas: [linea(700)], motivo: 'Otra vez' })).total).toBe(700);
});

test('a cancelled invoice takes its cash out of the till once, and comes back under a new number', async () => {
  const factura = await hacer('completa', await venta(), { cliente: EMPRESA });
  const { id } = factura;
  expect(await rechazo(`${id}/rehacer`)).toBe('409 Solo se puede volver a emitir una factura anulada');
  expect(await rechazo(`${id}/anular`, { motivo: ' ' })).toBe('400 Indica el motivo de la anulación');
  expect(await rechazo(`${id}/anular`, { motivo: 'x', devolucion: 'vale' })).toBe(
    '400 La devolución no es válida',
  );

  // The value salida_caja asks for the money to be taken out of the till as well. Although the
  // request goes twice, there is one cash withdrawal of 850.
  const datos = { motivo: 'Fría', devolucion: 'salida_caja' };
  const { repetida } = await local.pedirDosVeces(ana, 'POST', `/api/facturas/${id}/anular`, datos);
  // A cancelled invoice counts as 0 but keeps its lines and its former total, which issuing it
  // again relies on.
  expect(repetida).toMatchObject({
    estado: 'anulada',
    total: 0,
    total_original: 850,
    desglose: [],
    lineas: [{ total: 850 }],
  });
  expect(local.db.sql.all`SELECT concepto, importe, nota, caja FROM salidas_caja`).toEqual([
    { concepto: `Devolución factura ${numero(1, 'F')}`, importe: 850, nota: 'Fría', caja: 'principal' },
  ]);
  expect(await rastro(factura)).toEqual(['completa', 'anular: Fría', 'devolucion: Fría']);
  expect(await rechazo(`${id}/anular`, datos)).toBe('409 La factura ya está anulada');
  expect(await rechazo(`${id}/editar`, { nota: 'x' })).toMatch(/^409 La factura está anulada/);

  // A null customer discards the one the invoice had, and a full invoice cannot go without a NIF.
  expect(await rechazo(`${id}/rehacer`, { cliente: null })).toBe('400 Falta el NIF');
  // It takes the next number of the same series and does not revive the old one. The empty note is
  // filled in with a reference to the cancelled invoice.
  const nueva = await hacer('rehacer', factura, { nota: '' });
  expect(nueva).toMatchObject({
    numero_texto: numero(2, 'F'),
    total: 850,
    rehecha_de_id: id,
    nota: `Emitida de nuevo (la ${numero(1, 'F')} está anulada)`,
  });
  expect(await rechazo(`${id}/rehacer`)).toBe('409 Este pedido ya tiene otra factura en vigor');

  // Brought down to 0 before cancelling, so there is nothing to give back: the same refund request
  // adds no second withdrawal.
  await hacer('editar', nueva, { lineas: [linea(0)] });
  await hacer('anular', nueva, datos);
  expect(local.db.sql.all`SELECT id FROM salidas_caja`).toHaveLength(1);
});

const quitar = {
  cancelar: ({ pedido_id }: FacturaCompleta) => ana.ponerEstado(Number(pedido_id), 'cancelado'),
  borrar: ({ pedido_id }: FacturaCompleta) => ana.borrarPedido(Number(pedido_id)),
};
/**
 * Cancels and takes the cash out in one request, made by ana at the principal's till. It returns
 * the invoice, so it can be used as a step in the table below.
 */
const devolver = (factura: FacturaCompleta) =>
  hacer('anular', factura, { motivo: 'Fría', devolucion: 'salida_caja' });

// The figure is the cash expected in the principal's till at the end. A sale puts in 850, and
// refund and removal together must take it out once, giving 0 in either order. After a closing the
// till starts again from 0, so giving back an earlier sale leaves -850. If the sale was cancelled
// before the closing, its money was already discounted and the later refund adds nothing. Bringing
// a deleted order back keeps its refund.
test.each<[caso: string, pasos: ((factura: FacturaCompleta) => Promise<unknown>)[], esperado: number]>([
  ['refunded, then cancelled', [devolver, quitar.cancelar], 0],
  ['refunded, then deleted', [devolver, quitar.borrar], 0],
  [
    'refunded, invoiced again and refunded again',
    [devolver, async (factura) => devolver(await hacer('rehacer', factura))],
    0,
  ],
  ['cancelled, then refunded', [quitar.cancelar, devolver], 0],
  ['deleted, then refunded', [quitar.borrar, devolver], 0],
  ['in a closed till, refunded, then deleted', [() => ana.cerrarCaja(), devolver, quitar.borrar], -850],
  ['in a closed till, cancelled, then refunded', [() => ana.cerrarCaja(), quitar.cancelar, devolver], -850],
  ['cancelled, closed without it, then refunded', [quitar.cancelar, () => ana.cerrarCaja(), devolver], 0],
  [
    'refunded, deleted and brought back',
    [devolver, quitar.borrar, () => ana.lograr('POST', '/api/pedidos/borrados/recuperar-todos')],
    0,
  ],
])('the cash of a sale leaves its till once: %s', async (_caso, pasos, esperado) => {
  const factura = await venta();
  // One at a time, since the result depends on the order. Each step receives the original invoice,
  // so the case that refunds twice has to pass on the one it issues again.
  for (const paso of pasos) await paso(factura);
  expect(estadoDeCaja(local.db, 'principal').efectivoEsperado).toBe(esperado);
});

test('a refund leaves the till of whoever gives it back, and the till that took the money keeps it', async () => {
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  const cobrarEnBarra = async () => {
    const { id } = await barra.crearPedido({ items: [{ producto_id: carta.hamburguesa.id }] });
    await barra.cobrar(id);
    return (await leer(`pedido/${id}`)).vigente;
  };
  const enCajas = () => [PRINCIPAL, 't1'].map((caja) => estadoDeCaja(local.db, caja).efectivoEsperado);
  const [antes, despues] = [await cobrarEnBarra(), await cobrarEnBarra()];
  await devolver(antes);
  // Barra took 2 × 850 = 1700 and keeps it; ana hands back 850 at the principal, which took
  // nothing and goes below zero.
  expect(enCajas()).toEqual([-850, 1700]);
  await ana.cerrarCaja();
  await quitar.cancelar(antes);
  // The closing sets the principal back to 0. Cancelling the order now changes neither till, as
  // its money had already been returned.
  expect(enCajas()).toEqual([0, 1700]);
  await quitar.cancelar(despues);
  await devolver(despues);
  // For the second sale the cancelling comes first and takes the 850 out of Barra's open till, the
  // one that charged it. The refund afterwards finds nothing left to return.
  expect(enCajas()).toEqual([0, 850]);
  // Moving both orders on to delivered must not count their money again.
  for (const { pedido_id } of [antes, despues]) await ana.ponerEstado(Number(pedido_id), 'entregado');
  expect(enCajas()).toEqual([0, 850]);

  const { id } = await cobrarEnBarra();
  await barra.lograr('POST', `/api/facturas/${id}/anular`, { motivo: 'Fría', devolucion: 'salida_caja' });
  // Barra charges and refunds this one itself, so its till goes up and down by 850 and ends where
  // it was.
  expect(enCajas()).toEqual([0, 850]);
});

/**
 * Another NIF altogether, which makes it a different company and not a correction of the first
 * one.
 */
const OTRA = { nif: 'A58818501', razon_social: 'Otra SA', direccion: 'Calle Sol 3' };

test('what is taken off a paid order leaves the till of whoever gives it back, closed or not', async () => {
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  const pedido = await barra.crearPedido({ items: [{ producto_id: carta.cola.id, cantidad: 5 }] });
  await barra.cobrar(pedido.id);
  // The amount changes at the request of quien, and that person's till is the one that pays the
  // difference.
  const rebajar = (quien: Persona, cantidad: number) =>
    quien.lograr('PATCH', `/api/pedidos/${pedido.id}/items/${pedido.items[0]?.id}`, { cantidad });
  const enCajas = () =>
    [PRINCIPAL, barra.equipo].map((caja) => estadoDeCaja(local.db, caja).efectivoEsperado);
  await rebajar(barra, 4);
  // Five colas at 250 put 1250 in Barra's till, and removing one there leaves 1000.
  expect(enCajas()).toEqual([0, 1000]);
  await rebajar(ana, 3);
  // The next one is given back by ana, so the principal goes to -250 and Barra keeps its 1000.
  expect(enCajas()).toEqual([-250, 1000]);
  await ana.cerrarCaja({ caja: barra.equipo });
  await rebajar(ana, 2);
  // With Barra closed its count restarts at 0, and the refund made by ana still comes out of the
  // principal.
  expect(enCajas()).toEqual([-500, 0]);
  await rebajar(barra, 1);
  // Barra gives back the last one after its closing, so its new period starts with -250.
  expect(enCajas()).toEqual([-500, -250]);
});

test("a customer's record takes neither the data of another company nor those of an old invoice", async () => {
  const completa = await hacer('completa', await venta(), { cliente: EMPRESA });
  const ruta = `/api/clientes/${completa.cliente_id}`;
  // The customer moves after being invoiced. The new address comes back without postcode or town,
  // since the old ones went with the old address.
  const mudada = await ana.lograr('PUT', ruta, { nombre: 'Peña', direccion_fiscal: 'Calle Nueva 2' });
  expect(mudada).toMatchObject({ nif: 'B12345674', cp_fiscal: null, localidad_fiscal: null });
  const ficha = (id: number | null) => local.db.sql.get`SELECT * FROM clientes WHERE id = ${id}`;

  // Only the payment differs here. The invoice still has the old address, and saving it must not
  // write that address over the new one.
  await hacer('editar', completa, { forma_pago: 'tarjeta', cliente: EMPRESA });
  await hacer('anular', completa, { motivo: 'Error' });
  const rehecha = await hacer('rehacer', completa);
  // The invoice issued again copies the address of the cancelled one and not the customer's
  // current one.
  expect(rehecha).toMatchObject({ cliente_id: mudada.id, cliente_direccion: EMPRESA.direccion });
  // The new company name reaches the record but the postcode does not, because it goes with an
  // address that the record no longer has.
  await hacer('editar', rehecha, { cliente: { ...EMPRESA, razon_social: 'Peña SA', cp: '42002' } });
  // Sends the other company's data with the id of the first customer. The NIF decides: the data go
  // to another record, and the first one stays as it was.
  const corregida = await hacer('editar', rehecha, { cliente: { ...OTRA, cliente_id: mudada.id } });
  expect(ficha(mudada.id)).toEqual({ ...mudada, razon_social: 'Peña SA' });
  expect(ficha(corregida.cliente_id)).toMatchObject({ nif: OTRA.nif, razon_social: 'Otra SA' });
});

test('a full invoice that was corrected passes to nobody else without the invoices PIN', async () => {
  const completa = await hacer('completa', await venta(), { cliente: EMPRESA });
  await ana.cerrarCaja();
  // The till is closed, so this edit gives a rectifying invoice, which is still a full one
  // although its number is from the R series.
  const { id, pedido_id } = await hacer('editar', completa, { forma_pago: 'tarjeta', motivo: 'Error' });
  // This route asks for no PIN, so it must not serve to put a full invoice in another customer's
  // name.
  expect(await rechazo('completa-de-pedido', { pedido_id, cliente: OTRA })).toBe(
    `409 Este pedido ya tiene factura completa (${numero(1, 'R')})`,
  );
  expect(await rechazo(`${id}/completa`, { cliente: OTRA })).toMatch(/^409 Ya es una factura completa/);
  // Already invoiced in full, so the order is not pending either.
  expect((await leer('pendientes')).pendientes).toEqual([]);
});

test('a cancelled invoice whose order is gone has one successor in force', async () => {
  const primera = await venta();
  await hacer('anular', primera, { motivo: 'Error' });
  // With the order deleted, a second issue has to be detected from the invoices themselves.
  await ana.borrarPedido(Number(primera.pedido_id));
  const segunda = await hacer('rehacer', primera);
  expect(await rechazo(`${primera.id}/rehacer`)).toBe(
    `409 Ya se volvió a emitir: está en vigor la ${numero(2)}`,
  );
  await hacer('anular', segunda, { motivo: 'Error' });
  // Once its successor is cancelled, the first invoice may be issued again, and it gets number 3.
  await hacer('rehacer', primera);
  // The second was not the source of number 3, yet it is refused because of it: the whole chain
  // shares one invoice in force.
  expect(await rechazo(`${segunda.id}/rehacer`)).toContain(numero(3));
});

test('the invoices PIN guards every change before its body is read, and nothing else', async () => {
  const { id, pedido_id } = await venta();
  await ana.lograr('POST', '/api/supervisores/supervisor', { pin: '1111' });
  // Setting the invoices PIN needs the supervisor's, which is why that one is created first.
  await ana.lograr('PUT', '/api/supervisores/pin/facturas', { pin: '2222' }, { 'X-Pin-Supervisor': '1111' });
  // Invoice 999 does not exist and the others go without the data they need, so getting a 403 and
  // not another error shows that the PIN is looked at first.
  for (const ruta of [
    '999/editar',
    `${id}/anular`,
    `${id}/rehacer`,
    'pendientes/sin-factura',
    'pendientes/restaurar',
  ]) {
    expect(await rechazo(ruta), ruta).toBe('403 Hace falta el PIN de facturas');
  }
  // Invoicing pending orders, asking for the package and making a full invoice work without the
  // PIN. The cancelling below is accepted once the header carries it.
  await ana.lograr('POST', '/api/facturas/pendientes/facturar', { pedido_ids: [pedido_id] });
  await ana.lograr('POST', '/api/facturas/paquete', { ids: [id] });
  const completa = await ana.lograr('POST', '/api/facturas/completa-de-pedido', {
    pedido_id,
    cliente: EMPRESA,
  });
  await ana.lograr(
    'POST',
    `/api/facturas/${completa.id}/anular`,
    { motivo: 'x' },
    { 'X-Pin-Facturas': '2222' },
  );
});

test('pending orders are invoiced in the order of payment; one that fails keeps its mark', async () => {
  const pedir = async () => (await ana.crearPedido({ items: [{ producto_id: carta.agua.id }] })).id;
  const [tarde, pronto, sinCobrar] = [await pedir(), await pedir(), await pedir()];
  // Marked as paid directly in the database, so no invoice is issued and both orders stay pending.
  // The second one created is paid a day earlier, which tells the order of payment from that of
  // the ids.
  local.db.sql
    .run`UPDATE pedidos SET estado_pago = 'pagado', pagado_at = iif(id = ${pronto}, '2020-01-01', '2020-01-02')
    WHERE id <> ${sinCobrar}`;
  const conTicket = await venta();
  // This sale uses number 2 and the next one number 3, so the batch further down starts at 4.
  await hacer('anular', await venta(), { motivo: 'Devuelto' });
  const { pedido_id: conCompleta } = await hacer('completa', await venta(), { cliente: EMPRESA });
  // An order with just a ticket is still listed, with its number. Those with a cancelled or a full
  // invoice are not.
  expect(await leer('pendientes')).toMatchObject({
    pendientes: [
      { id: pronto, factura_numero: null },
      { id: tarde },
      { id: conTicket.pedido_id, factura_numero: numero(1) },
    ],
    sin_cobrar: [{ id: sinCobrar }],
  });

  expect(await rechazo('pendientes/sin-factura', { pedido_ids: [tarde] })).toBe('400 Indica el motivo');
  // Four orders are sent and three are marked, because the one with a full invoice does not admit
  // the mark.
  const marcados = [tarde, sinCobrar, conCompleta, conTicket.pedido_id];
  await ana.lograr('POST', '/api/facturas/pendientes/sin-factura', {
    pedido_ids: marcados,
    motivo: 'De la casa',
  });
  expect(await leer('pendientes')).toMatchObject({
    pendientes: [{ id: pronto }],
    sin_factura: { length: 3 },
  });
  await ana.lograr('POST', '/api/facturas/pendientes/restaurar', { pedido_ids: [conTicket.pedido_id] });

  expect(await rechazo('pendientes/facturar', { pedido_ids: ['x'] })).toBe(
    '400 No has elegido ningún pedido',
  );
  // Sent out of order on purpose: the earlier payment gets number 4 and the later one 5. The
  // marked order is invoiced and loses its mark, the unpaid one is reported as failed, and 999
  // appears in neither list.
  const lote = { pedido_ids: [tarde, 999, sinCobrar, pronto], nota: 'Atrasadas' };
  const { primera, repetida } = await local.pedirDosVeces(
    ana,
    'POST',
    '/api/facturas/pendientes/facturar',
    lote,
  );
  // The repeat brings the same numbers with yaExistia true, so nothing was issued again.
  for (const [respuesta, yaExistia] of [
    [primera, false],
    [repetida, true],
  ]) {
    expect(respuesta).toMatchObject({
      emitidas: [
        { pedido_id: pronto, numero: numero(4), yaExistia },
        { pedido_id: tarde, numero: numero(5), yaExistia },
      ],
      fallidas: [{ pedido_id: sinCobrar, error: expect.stringContaining('no está cobrado') }],
    });
  }
  expect(await leer(primera.emitidas[0].factura_id)).toMatchObject({
    origen: 'diferida',
    nota: 'Facturación diferida · Atrasadas',
  });
  // The three pending ones are the two just invoiced, which have simplified invoices, and the one
  // whose mark was removed. The unpaid order keeps its mark and its reason because its issue
  // failed.
  expect(await leer('pendientes')).toMatchObject({
    pendientes: { length: 3 },
    sin_factura: [{ pedido_id: sinCobrar, motivo: 'De la casa' }],
  });
});

test('what is taken off a paid order leaves its invoice, also once the till is closed', async () => {
  const items = [{ producto_id: carta.hamburguesa.id }, { producto_id: carta.cola.id, cantidad: 3 }];
  const pedido = await ana.crearPedido({ items });
  await ana.cobrar(pedido.id);
  // Turns the lines into the routes that change them, in the same order as the items.
  const [hamburguesa, colas] = pedido.items.map(({ id }) => `/api/pedidos/${pedido.id}/items/${id}`);
  // Gives the number and total of the invoice in force and how many the order has had, which tells
  // an edit in place from a new invoice.
  const estado = async () => {
    const { vigente, facturas } = await leer(`pedido/${pedido.id}`);
    return [vigente?.numero_texto, vigente?.total, facturas.length];
  };
  // 850 + 3 × 250 = 1600.
  expect(await estado()).toEqual([numero(1), 1600, 1]);
  const pantalla = await local.pantalla();
  expect(await ana.lograr('PATCH', `${colas}`, { cantidad: 2 })).toMatchObject({ total: 1350 });
  expect(await pantalla.espera('factura:cambiada')).toMatchObject({ pedido_id: pedido.id });
  // With the till open the same invoice goes down to 1350, and there is still one.
  expect(await estado()).toEqual([numero(1), 1350, 1]);

  await ana.cerrarCaja({ efectivo_contado: 1350 });
  await ana.lograr('DELETE', `${colas}`);
  // After the closing a rectifying invoice is needed for the remaining 850, so the order now has
  // two.
  expect(await estado()).toEqual([numero(1, 'R'), 850, 2]);
  expect(await ana.lograr('DELETE', `${hamburguesa}`)).toMatchObject({ total: 0, estado_pago: 'pagado' });
  // Nothing is left to charge: no invoice stays in force, and none is added for a total of 0.
  expect(await estado()).toEqual([undefined, undefined, 2]);
});

test('an order taken in words is invoiced for what was agreed, whatever its lines are worth', async () => {
  const plato = { nombre: 'Paella', precio: 9.5 };
  // Prices come in euros and lines in cents. Two dishes at 9.50 add up to 1900: agreed at 17 they
  // drop to 850 each, and agreed at 21 a line of 200 makes up the rest. Three for 10 cannot be
  // split evenly, so 3 × 333 = 999 and a line of 1 completes the 1000.
  const casos: [platos: unknown, euros: number, lineas: number[]][] = [
    [[plato, plato], 17, [850, 850]],
    [[plato, plato], 21, [950, 950, 200]],
    [{ nombre: 'Paella', cantidad: 3 }, 10, [999, 1]],
  ];
  for (const [pedidoTexto, precioTotal, lineas] of casos) {
    const { id, total } = crearPedidoVoz(local.db, { tipo: 'mesa', pedidoTexto, precioTotal });
    expect(total).toBe(precioTotal * 100);
    const cobrado = await ana.cobrar(id);
    const { vigente } = await leer(`pedido/${id}`);
    expect(vigente.total).toBe(total);
    expect(vigente.lineas.map((linea: { total: number }) => linea.total)).toEqual(lineas);
    // The printed ticket works out its VAT separately, so its total at 10 % is compared with the
    // same agreed price.
    const [iva] = desgloseDelTicket(cobrado, {});
    expect(iva).toMatchObject({ tipo: 10, total });
  }
});
