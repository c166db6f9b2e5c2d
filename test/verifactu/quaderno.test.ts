/*
 * Covers invoicing through Quaderno, from the request that a paid order produces to the retries of
 * the sends that fail. A fake provider answers from a queue filled with contestar, and its
 * llamadas show what really went out, so many tests compare the number of calls with the state of
 * the rows. The rule behind most of them is that an order must not be invoiced twice. A send that
 * clearly failed is repeated by the retry cycle, while one whose answer was lost stays in doubt
 * until its answer arrives or a person says they have looked for it.
 */
import type { ServerResponse } from 'node:http';
import { afterEach, assert, expect, test, vi } from 'vitest';
import { ejecutarCicloReintentoFacturas } from '../../server/jobs/retryFacturas.ts';
import { setConfig, usarCifrado } from '../../server/services/config/configService.ts';
import { emitirDePedido, vigenteDePedido } from '../../server/services/facturacion/facturacionService.ts';
import { pdfDeRegistro } from '../../server/services/oficina/pdfDeRegistro.ts';
import { factura } from '../../server/services/oficina/registros/factura.ts';
import { crearPedidoVoz } from '../../server/services/telefono/pedidosVoz.ts';
import { getFactura, intentarFacturar } from '../../server/services/verifactu/facturaService.ts';
import { averiar } from '../elenco/averia.ts';
import { ana, carta, local, reabrir } from '../elenco/escena.ts';
import { EMPRESA, rechazo } from '../elenco/facturacion.ts';
import { paginasDe } from '../elenco/pdf.ts';
import {
  abrirConHacienda,
  ajustar,
  type Contestacion,
  colgar,
  facturarConQuaderno,
  hacienda,
  vender,
} from '../terceros/hacienda.ts';

abrirConHacienda();
// The test of the local day changes the time zone of the process, which would otherwise leak into
// the tests after it.
afterEach(() => void vi.unstubAllEnvs());

/**
 * A clear failure: the provider did answer, so the send can be repeated without doubt.
 */
const CAIDA: Contestacion = [503, 'Caída'];
const reintentar = () => ejecutarCicloReintentoFacturas(local.db, null);
const refacturar = (id: number) => ana.lograr('POST', `/api/pedidos/${id}/refacturar`);
/**
 * One text per row, oldest first, with its state and its count of failed tries. A success does not
 * raise the count: a row that failed once and then went out reads «enviado 1».
 */
const cola = () =>
  local.db.sql.all`SELECT * FROM facturas ORDER BY id`.map((f) => `${f.estado} ${f.intentos}`);

test('a paid order becomes a paid invoice of the account, with its prices as totals', async () => {
  facturarConQuaderno();
  const pantalla = await local.pantalla();
  local.db.sql.run`UPDATE productos SET iva_porcentaje = 21 WHERE id = ${carta.cola.id}`;
  const { id } = await ana.crearPedido({
    mesa_numero: '4',
    items: [{ producto_id: carta.cola.id, cantidad: 3, notas: 'con hielo' }, { producto_id: carta.agua.id }],
  });
  // 900 cents is the whole order, 3 × 2.50 + 1.50, so this one part completes the payment and sets
  // off the invoice.
  await ana.cobrarParte(id, 'tarjeta', { importe: 900 });
  expect(await pantalla.espera('factura:actualizada')).toMatchObject({
    pedido_id: id,
    estado: 'enviado',
    referencia_externa: 'Q1',
  });
  const [llamada] = hacienda.llamadas;
  // Basic authentication with the key as user and nothing after the colon as password.
  expect(llamada).toMatchObject({
    url: 'https://pepa.sandbox-quadernoapp.com/api/invoices',
    cabeceras: { authorization: `Basic ${btoa('llave:')}` },
  });
  const iva = (tax_1_rate: number) => ({ tax_1_name: 'IVA', tax_1_rate, tax_1_country: 'ES' });
  expect(JSON.parse(`${llamada?.cuerpo}`)).toEqual({
    issue_date: expect.stringMatching(/^\d{4}-\d\d-\d\d$/),
    currency: 'EUR',
    items: [
      { description: 'Cola (con hielo)', quantity: 3, total_amount: 7.5, ...iva(21) },
      { description: 'Agua', quantity: 1, total_amount: 1.5, ...iva(10) },
    ],
    payment_method: 'credit_card',
    contact: { first_name: 'Mesa 4' },
  });

  ajustar({ quaderno_entorno: 'produccion' });
  await vender();
  expect(hacienda.llamadas[1]?.url).toBe('https://pepa.quadernoapp.com/api/invoices');
  expect(JSON.parse(`${hacienda.llamadas[1]?.cuerpo}`)).toMatchObject({
    payment_method: 'cash',
    contact: { first_name: 'Mesa ?' },
  });
});

test('an order taken in words is invoiced, and told to the office, for what was agreed', async () => {
  facturarConQuaderno();
  const plato = { nombre: 'Paella', precio: 9.5 };
  // The two dishes add up to 19. An agreed 17 is below that and is spread over the lines, 8.50
  // each; an agreed 21 is above, so the lines keep their 9.50 and a further line carries the 2
  // that are missing.
  for (const precioTotal of [17, 21]) {
    const { id } = crearPedidoVoz(local.db, { tipo: 'mesa', pedidoTexto: [plato, plato], precioTotal });
    await ana.cobrar(id);
    await local.todoHecho();
  }
  const cuerpos = hacienda.llamadas.map(({ cuerpo }) => JSON.parse(cuerpo).items);
  const importes = cuerpos.map((items) => items.map((item: { total_amount: number }) => item.total_amount));
  expect(importes).toEqual([
    [8.5, 8.5],
    [9.5, 9.5, 2],
  ]);
  // 17 with 10 % included is 15.45 of base and 1.55 of tax.
  expect(factura(local.db, 'q1')).toMatchObject({ base: 15.45, iva: 1.55, total: 17 });
  const pdf = await pdfDeRegistro(local.db, local.servidor.app.get('lector'), 'q2');
  expect(paginasDe(pdf as Buffer)[0]).toMatch(
    /Paella +1 +9,50 € .*\n.*Paella.*\n.*acordado +1 +2,00 € +10% +2,00 €/,
  );
});

// An empty JSON object still counts as sent, though without number or link. A page that is not
// JSON counts as an error in spite of its status 200, and the text of a refusal is cut at 300
// characters.
test.each<[Contestacion, object]>([
  [
    '{"id":42,"permalink":"https://q/1"}',
    { estado: 'enviado', referencia_externa: '42', url_pdf: 'https://q/1' },
  ],
  ['{}', { estado: 'enviado', referencia_externa: null, url_pdf: null }],
  [[422, 'x'.repeat(400)], { estado: 'error', ultimo_error: `Quaderno respondió 422: ${'x'.repeat(300)}` }],
  ['<html>', { estado: 'error', ultimo_error: expect.stringContaining('JSON') }],
])('answer %# of the provider is kept in the row', async (contestacion, fila) => {
  facturarConQuaderno();
  hacienda.contestar(contestacion);
  expect(getFactura(local.db, await vender())).toMatchObject(fila);
});

test('an account that is more than a name does not take the key to another host', async () => {
  // The account becomes the start of the host name. With this value, which ends in a slash, the
  // address would point to another host and the provider's own domain would fall into the path, so
  // the send has to stop before any request.
  facturarConQuaderno({ quaderno_cuenta: 'prewww1.aeat.es/' });
  expect(getFactura(local.db, await vender())?.ultimo_error).toContain('quaderno_cuenta no es válida');
  expect(hacienda.llamadas).toEqual([]);
});

test('a failing order holds back the newer ones, and after five failures it rests for half an hour', async () => {
  facturarConQuaderno();
  // Seven failures are enough for three sales and four retries of the oldest. The other two of the
  // six passes send nothing, because the oldest is resting after its fifth failure and the newer
  // ones still wait behind it.
  hacienda.contestar(...Array(7).fill(CAIDA));
  for (let vez = 0; vez < 3; vez++) await vender();
  for (let vez = 0; vez < 6; vez++) await reintentar();
  expect(cola()).toEqual(['error 5', 'error 1', 'error 1']);
  const trasMinutos = async (minutos: number) => {
    // Moves the last change of the rows into the past instead of waiting. At 25 minutes the calls
    // stay at 7; at 30 the three orders go out and make 10.
    local.db.sql.run`UPDATE facturas SET updated_at = datetime('now', ${`-${minutos} minutes`})`;
    await reintentar();
    return hacienda.llamadas.length;
  };
  expect([await trasMinutos(25), await trasMinutos(30)]).toEqual([7, 10]);
  expect(cola()).toEqual(['enviado 5', 'enviado 1', 'enviado 1']);
});

test('a key that this PC cannot read leaves the sales waiting for it, and makes no own invoice', async () => {
  facturarConQuaderno();
  const secreto = { disponible: () => true, cifrar: Buffer.from, descifrar: String };
  usarCifrado(local.db, secreto);
  setConfig(local.db, 'quaderno_api_key', 'llave', { secret: true });
  // From here on the stored key can be found but not deciphered, as when the base is opened on a
  // different computer.
  usarCifrado(local.db, { ...secreto, descifrar: () => assert.fail('otro equipo') });
  const id = await vender();
  for (let vez = 0; vez < 5; vez++) await reintentar();
  expect(getFactura(local.db, id)).toMatchObject({
    estado: 'error',
    ultimo_error: expect.stringMatching(/^API Key de Quaderno: No se pudo leer la clave guardada/),
  });
  // Neither path may take the sale: no request goes to the provider, and no own invoice is made in
  // its place.
  expect([vigenteDePedido(local.db, id), hacienda.llamadas]).toEqual([null, []]);
  setConfig(local.db, 'quaderno_api_key', 'nueva');
  // One pass is enough after the sale and five failed retries. If those had counted as failures of
  // the order, it would now be resting for half an hour.
  await reintentar();
  expect(getFactura(local.db, id)?.estado).toBe('enviado');
});

test('an invoice is dated by the local day', async () => {
  const utc = new Date().toISOString().slice(0, 10);
  // The sign of these zones is inverted: Etc/GMT+12 is twelve hours behind UTC and Etc/GMT-14 is
  // fourteen ahead. At 09:00 UTC the first gives 21:00 of the day before, and at 15:00 UTC the
  // second gives 05:00 of the next day, so the local date differs from the UTC one at whatever
  // hour the test runs.
  vi.stubEnv('TZ', new Date().getUTCHours() < 12 ? 'Etc/GMT+12' : 'Etc/GMT-14');
  facturarConQuaderno();
  await vender();
  const { issue_date } = JSON.parse(`${hacienda.llamadas[0]?.cuerpo}`);
  // The Swedish locale writes dates as year-month-day, the same form as the invoice.
  expect(issue_date).toBe(new Date().toLocaleDateString('sv'));
  expect(issue_date).not.toBe(utc);
});

test('a payment does not wait for the provider, and attempts that overlap send the order once', async () => {
  facturarConQuaderno();
  // A function given as answer receives the open response. The promise therefore resolves when the
  // request arrives, and the provider stays silent until the test calls end.
  const llega = new Promise<ServerResponse>((listo) => hacienda.contestar(listo));
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.agua.id }] });
  await ana.cobrar(id);
  // Both start while the first send is still unanswered, and have to find the order taken.
  const otros = [reintentar(), intentarFacturar(local.db, null, id, 'efectivo')];
  (await llega).end('{"number":"Q1"}');
  await Promise.all(otros);
  expect(hacienda.llamadas).toHaveLength(1);
  expect(cola()).toEqual(['enviado 0']);
});

test('an invoice whose answer was lost is sent again only by who has looked for it, and holds nothing back', async () => {
  facturarConQuaderno();
  const pantalla = await local.pantalla();
  hacienda.contestar(colgar, CAIDA);
  // The first sale loses its answer and the second gets a plain 503. The array keeps the id of the
  // first, the doubtful one.
  const [dudoso] = [await vender(), await vender()];
  expect(await pantalla.espera('factura:actualizada')).toMatchObject({
    en_duda: 1,
    numero_dia: 1,
    ultimo_error: expect.stringMatching(/^Se perdió la respuesta.*revísalo en el proveedor/),
  });
  await reintentar();
  await refacturar(dudoso);
  // Three calls: the two sales and the retry of the second. The doubtful one was not sent by the
  // cycle nor by a refacturar without «revisada», and the newer one did not have to wait for it.
  expect([cola(), hacienda.llamadas.length]).toEqual([['error 1', 'enviado 1'], 3]);
  await ana.lograr('POST', `/api/pedidos/${dudoso}/refacturar`, { revisada: true });
  expect(getFactura(local.db, dudoso)).toMatchObject({ estado: 'enviado', en_duda: 0 });
});

test('while the provider is answering, a sale is not undone or lowered; a deleted one comes back as it went', async () => {
  facturarConQuaderno();
  // Prepares a withheld answer for the next request and creates an order of 3.00, which the caller
  // pays in whichever way it wants to test.
  const pedir = async () => {
    const llega = new Promise<ServerResponse>((listo) => hacienda.contestar(listo));
    return { llega, ...(await ana.crearPedido({ items: [{ producto_id: carta.agua.id, cantidad: 2 }] })) };
  };
  const recuperar = async () => {
    const { pedidos } = await ana.lograr('GET', '/api/pedidos/borrados');
    return (await ana.lograr('POST', `/api/pedidos/borrados/${pedidos[0].id}/recuperar`)).pedido.factura;
  };
  const enDuda = { status: 409, cuerpo: { error: expect.stringContaining('sin confirmar') } };

  const porPartes = await pedir();
  await ana.cobrarParte(porPartes.id, 'efectivo', { importe: 300 });
  const respuesta = await porPartes.llega;
  // Undoing the payment now could leave the provider with an invoice for a sale that is no longer
  // paid, so it is refused with 409. Deleting is allowed.
  expect(await ana.delete(`/api/pedidos/${porPartes.id}/cobros`)).toMatchObject(enDuda);
  await ana.borrarPedido(porPartes.id);
  respuesta.end('{"number":"Q7"}');
  await local.todoHecho();
  // The answer came while the order was deleted, and still has to be found on it when it is
  // recovered.
  expect(await recuperar()).toMatchObject({ estado: 'enviado', referencia_externa: 'Q7', en_duda: 0 });

  const deUnaVez = await pedir();
  await ana.cobrar(deUnaVez.id);
  const otra = await deUnaVez.llega;
  const linea = `/api/pedidos/${deUnaVez.id}/items/${deUnaVez.items[0]?.id}`;
  expect(await ana.patch(linea, { cantidad: 1 })).toMatchObject(enDuda);
  await ana.borrarPedido(deUnaVez.id);
  // This time the order is recovered before any answer, so its invoice comes back in doubt.
  expect(await recuperar()).toMatchObject({ estado: 'error', en_duda: 1 });
  hacienda.contestar(CAIDA);
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.agua.id }] });
  await ana.cobrar(id);
  // The payment does not wait for the provider, so the failure of the third order has to be waited
  // for here.
  await vi.waitFor(() => expect(cola()).toEqual(['enviado 0', 'error 0', 'error 1']));
  await reintentar();
  // The retry goes past the order in doubt and sends the third.
  expect(cola()).toEqual(['enviado 0', 'error 0', 'enviado 1']);
  otra.end('{"number":"Q8"}');
  await local.todoHecho();
  // The late answer still settles its row, although the order was deleted and recovered in
  // between.
  expect(cola()).toEqual(['enviado 0', 'enviado 0', 'enviado 1']);
});

test('a retry that a power cut leaves without its outcome is not repeated', async () => {
  facturarConQuaderno();
  hacienda.contestar(CAIDA);
  const id = await vender();
  // Makes the write of the successful outcome fail, so the provider has the invoice while the row
  // does not know it.
  averiar(local.db, "UPDATE ON facturas WHEN NEW.estado = 'enviado'", 'corte');
  await expect(reintentar()).rejects.toThrow('corte');
  await reabrir();
  await reintentar();
  // The sale and one retry. The pass after reopening adds no call, because the row is then in
  // doubt and no longer a plain failure.
  expect(hacienda.llamadas).toHaveLength(2);
  expect((await ana.pedido(id)).factura).toMatchObject({
    estado: 'error',
    en_duda: 1,
    ultimo_error: expect.stringContaining('La app se reinició'),
  });
});

test('an invoice in doubt is not made here either, until somebody has looked for it', async () => {
  facturarConQuaderno();
  hacienda.contestar(colgar);
  const id = await vender();
  // Without an account the house makes its own invoices, the other path by which this sale could
  // end up invoiced twice.
  ajustar({ quaderno_cuenta: '' });
  await refacturar(id);
  expect(await rechazo('completa-de-pedido', { pedido_id: id, cliente: EMPRESA })).toContain('sin confirmar');
  const lote = await ana.lograr('POST', '/api/facturas/pendientes/facturar', { pedido_ids: [id] });
  expect(lote).toMatchObject({
    emitidas: [],
    fallidas: [{ error: expect.stringContaining('sin confirmar') }],
  });
  expect(vigenteDePedido(local.db, id)).toBeNull();
  // Somebody vouches for having looked, so the doubt is lifted and the own invoice is made, for
  // 850 cents.
  await ana.lograr('POST', `/api/pedidos/${id}/refacturar`, { revisada: true });
  expect(vigenteDePedido(local.db, id)).toMatchObject({ total: 850 });
});

test('a restored copy sends only what was still owed when it took the place of the base, and knows what was sent', async () => {
  facturarConQuaderno();
  // In order: both sales fail, then the retry after the copy gets the first one through and fails
  // with the second. The copy therefore holds as owed an order that has since been sent.
  hacienda.contestar(CAIDA, CAIDA, '{"number":"Q3"}', CAIDA);
  const [tomada, debida] = [await vender(), await vender()];
  const { ruta } = await ana.lograr('POST', '/api/backup/completa/ahora');
  await reintentar();
  expect(cola()).toEqual(['enviado 1', 'error 2']);
  await ana.lograr('POST', '/api/backup/completa/restaurar', { ruta });
  await reabrir();
  await reintentar();
  // The copy was made before Q3 existed, so its number has to come from the base that the copy
  // replaced.
  expect(getFactura(local.db, tomada)).toMatchObject({ estado: 'enviado', referencia_externa: 'Q3' });
  expect(getFactura(local.db, debida)).toMatchObject({ estado: 'enviado' });
  // Two sales, two retries and the one send after restoring. A sixth call would be the first order
  // going out again.
  expect(hacienda.llamadas).toHaveLength(5);
});

test('a change of path invoices no order twice, and what is no longer owed holds nothing back', async () => {
  facturarConQuaderno();
  const enviado = await vender();
  hacienda.contestar(CAIDA, CAIDA, CAIDA);
  // All three sales fail; the third has no name because it is seen only in the queue at the end.
  const [resuelto, cancelado] = [await vender(), await vender(), await vender()];
  await ana.ponerEstado(cancelado, 'cancelado');

  ajustar({ quaderno_cuenta: '' });
  await reintentar();
  await refacturar(enviado);
  emitirDePedido(local.db, resuelto);
  // Neither the retry cycle nor refacturar has made an own invoice for an order that the provider
  // already has; the single row is the one issued by hand just above.
  expect(local.db.sql.all`SELECT pedido_id FROM fact_facturas`).toEqual([{ pedido_id: resuelto }]);

  facturarConQuaderno();
  await refacturar(resuelto);
  await reintentar();
  // Back with the provider, the order invoiced here and the cancelled one stay as errors and are
  // not sent, and the last one goes out behind them. That makes five calls: four sales and one
  // retry.
  expect(cola()).toEqual(['enviado 0', 'error 1', 'error 1', 'enviado 1']);
  expect(hacienda.llamadas).toHaveLength(5);
});
