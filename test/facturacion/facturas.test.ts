/*
 * Tests the restaurant's own invoicing: issuing on payment, the lines and VAT of an invoice, the
 * step from simplified to full, and the settings behind them. Paying an order is what sets off the
 * issue, so most tests pay through the API and then look at the result with the service's
 * functions or with SQL. Some prices and customer data are written straight into the database to
 * reach cases that ordering alone would not give. Amounts are in cents with VAT included, and each
 * series counts its numbers separately.
 */
import { expect, test, vi } from 'vitest';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import {
  convertirEnCompleta,
  emitirCompletaDePedido,
  emitirDePedido,
  facturasDePedido,
  historial,
} from '../../server/services/facturacion/facturacionService.ts';
import { reservarNumero } from '../../server/services/facturacion/registroFacturas.ts';
import { averiar } from '../elenco/averia.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { numero } from '../elenco/facturacion.ts';

abrirEnCadaPrueba();

/**
 * The order is read again after the payment, because the invoice is issued then and the order as
 * created does not carry it. Without other data it is one hamburger, 850.
 */
const pagado = async (
  datos: Partial<Parameters<typeof ana.crearPedido>[0]> = {},
): Promise<PedidoCompleto> => {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.hamburguesa.id }], ...datos });
  await ana.cobrar(id);
  return ana.pedido(id);
};

const EMPRESA = { nif: 'b-1234', razon_social: 'Bar Sol SL', direccion: 'Calle Mayor 1', localidad: 'Soria' };

test('an issue that fails leaves the payment alone and gives its number back', async () => {
  // The failure is logged and not thrown, so the spy both keeps the output quiet and proves that
  // it was reported.
  const fallos = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Breaks the insertion of the lines until arreglar() is called, so the issue fails partway and
  // has to be undone as a whole.
  const arreglar = averiar(local.db, 'INSERT ON fact_lineas', 'lleno');
  const sinFactura = await pagado();
  expect(sinFactura).toMatchObject({ estado_pago: 'pagado' });
  expect(sinFactura.factura).toBeUndefined();
  expect(fallos).toHaveBeenCalledWith('[factura]', 'lleno');
  fallos.mockRestore();
  arreglar();
  // The failed issue left no gap: this later order gets number 1, and the earlier one gets 2 when
  // it is invoiced again.
  expect((await pagado()).factura?.referencia_externa).toBe(numero(1));
  await ana.lograr('POST', `/api/pedidos/${sinFactura.id}/refacturar`);
  expect((await ana.pedido(sinFactura.id)).factura?.referencia_externa).toBe(numero(2));
  // Numbers run by series and year: 2031 gives 1 and 2, and 2032 starts again at 1.
  expect([2031, 2031, 2032].map((deAnio) => reservarNumero(local.db, 'R', deAnio))).toEqual([1, 2, 1]);
});

test('an invoice says what was charged: charges, gifts and the staff discount with their own VAT', async () => {
  // With the hamburger left at 10 %, the order now mixes three rates.
  local.db.sql.run`UPDATE productos SET iva_porcentaje = 21 WHERE id = ${carta.cola.id}`;
  local.db.sql.run`UPDATE productos SET iva_porcentaje = 0 WHERE id = ${carta.agua.id}`;
  for (const [clave, valor] of Object.entries({
    fact_iva_bolsa: 21,
    cargo_bolsa_activo: 1,
    cargo_bolsa_centimos: 15,
  })) {
    setConfig(local.db, clave, valor);
  }
  const { id } = await ana.crearPedido({
    tipo: 'recogida',
    items: [
      { producto_id: carta.hamburguesa.id, cantidad: 2, notas: 'poco hecha' },
      { producto_id: carta.cola.id },
      { producto_id: carta.agua.id },
    ],
  });
  // Stands for a staff discount: two units go from 850 to 510, so the line has a discount of (850
  // - 510) × 2 = 680 and a total of 1020.
  local.db.sql.run`UPDATE items_pedido SET precio_sin_dto = 850, precio_unitario = 510
    WHERE pedido_id = ${id} AND producto_id = ${carta.hamburguesa.id}`;
  local.db.sql.run`UPDATE items_pedido SET precio_unitario = 0, invitacion_tipo = 'invitacion'
    WHERE pedido_id = ${id} AND producto_id = ${carta.agua.id}`;
  // The lines were changed behind the order's back, so its total is set by hand: 1020 + 250 + 0 +
  // 15 for the bag = 1285.
  local.db.sql.run`UPDATE pedidos SET total = 1285 WHERE id = ${id}`;
  await ana.cobrar(id);
  const [factura] = facturasDePedido(local.db, id);
  const lineas = factura?.lineas.map(({ descripcion, precio_unitario, descuento, iva_porcentaje, total }) => [
    descripcion,
    precio_unitario,
    descuento,
    iva_porcentaje,
    total,
  ]);
  expect(lineas).toEqual([
    [`${carta.hamburguesa.nombre} (poco hecha)`, 850, 680, 10, 1020],
    [carta.cola.nombre, 250, 0, 21, 250],
    [`${carta.agua.nombre} (invitación)`, 0, 0, 0, 0],
    ['Bolsa de plástico', 15, 0, 21, 15],
  ]);
  expect(factura).toMatchObject({ total: 1285, edicion: 'directo', forma_pago: 'efectivo' });
  // VAT is taken out of the sum of a rate, not line by line: cola and bag make 265, and 265 / 1.21
  // gives a base of 219 and 46 of tax. At 10 %, 1020 / 1.1 gives 927 and 93. The gift keeps its
  // own rate, with zeros.
  expect(factura?.desglose).toEqual([
    { tipo: 0, base: 0, cuota: 0, total: 0 },
    { tipo: 10, base: 927, cuota: 93, total: 1020 },
    { tipo: 21, base: 219, cuota: 46, total: 265 },
  ]);
});

test('a full invoice takes the place of the simplified one and remembers the customer', async () => {
  const { db } = local;
  const { id } = await pagado({ cliente: { nombre: 'Eva', telefono: '600111222' } });
  const casos: [datos: object, mensaje: string][] = [
    [{ ...EMPRESA, nif: '' }, 'Falta el NIF'],
    [{ ...EMPRESA, razon_social: ' ' }, 'Falta la razón social o el nombre del cliente'],
    [{ ...EMPRESA, direccion: null }, 'Falta la dirección del cliente'],
  ];
  for (const [datos, mensaje] of casos) {
    expect(() => emitirCompletaDePedido(db, id, datos), mensaje).toThrow(mensaje);
  }
  // The three refusals above consumed nothing, as this is number 1 of its series.
  const completa = emitirCompletaDePedido(db, id, EMPRESA);
  const [simplificada] = facturasDePedido(db, id);
  // The simplified invoice keeps its number and its 850, but a null edicion means that it can no
  // longer be edited; it names the invoice that replaced it.
  expect(simplificada).toMatchObject({
    numero_texto: numero(1),
    estado: 'modificada',
    total: 850,
    edicion: null,
    reemplazada_por_numero: numero(1, 'F'),
  });
  expect(completa).toMatchObject({
    numero_texto: numero(1, 'F'),
    rectifica_id: simplificada?.id,
    total: 850,
    cliente_nif: 'B1234',
    cliente_localidad: 'Soria',
    cliente_cp: null,
  });
  // The tax data were added to the customer the order already had, with the NIF cleaned from
  // b-1234 to B1234, and the name Eva was left as it was.
  expect(
    db.sql.get`SELECT nombre, nif, razon_social FROM clientes WHERE id = ${completa.cliente_id}`,
  ).toEqual({
    nombre: 'Eva',
    nif: 'B1234',
    razon_social: 'Bar Sol SL',
  });
  expect(() => emitirCompletaDePedido(db, id, EMPRESA)).toThrow(
    `ya tiene factura completa (${numero(1, 'F')})`,
  );
  // Asking by invoice instead of by order is refused too, since the simplified one is no longer in
  // force.
  expect(() => convertirEnCompleta(db, simplificada?.id ?? 0, EMPRESA)).toThrow('una factura en vigor');
  expect(historial(db, completa.id)).toMatchObject([
    { accion: 'completa', antes: { numero: numero(1), estado: 'emitida' }, despues: { total: 850 } },
  ]);

  // From now on this customer always gets a full one, also by name alone; bad data give a simplified one.
  db.sql.run`UPDATE clientes SET siempre_factura_completa = 1 WHERE id = ${completa.cliente_id}`;
  const cliente = { nombre: 'Eva', telefono: '600111222' };
  expect((await pagado({ cliente })).factura?.referencia_externa).toBe(numero(2, 'F'));
  db.sql.run`UPDATE clientes SET razon_social = NULL WHERE id = ${completa.cliente_id}`;
  expect((await pagado({ cliente })).factura?.referencia_externa).toBe(numero(3, 'F'));
  // An unusable NIF must not get in the way of the payment, so a simplified invoice comes out. It
  // is number 2 because the full ones count in a series of their own.
  db.sql.run`UPDATE clientes SET nif = '???' WHERE id = ${completa.cliente_id}`;
  expect((await pagado({ cliente })).factura?.referencia_externa).toBe(numero(2));
});

test('only what is paid is invoiced, and with an outside provider the order waits in its queue', async () => {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.agua.id }] });
  expect(() => emitirDePedido(local.db, id)).toThrow('todavía no está cobrado');
  expect(() => emitirDePedido(local.db, 99)).toThrow('No existe el pedido');
  // Both values are set before paying, so that the payment finds an outside provider in charge.
  setConfig(local.db, 'quaderno_cuenta', 'bar');
  setConfig(local.db, 'quaderno_api_key', 'clave');
  await ana.cobrar(id);
  // Paid a second time on purpose: the queue must still hold a single row for the order.
  await ana.cobrar(id);
  // The sending goes on after the payment has answered, so the test waits for it before reading
  // the queue.
  await local.todoHecho();
  expect(local.db.sql.all`SELECT pedido_id, estado FROM facturas`).toEqual([
    { pedido_id: id, estado: 'error' },
  ]);
  expect(facturasDePedido(local.db, id)).toEqual([]);
  await ana.ponerEstado(id, 'cancelado');
  expect(() => emitirDePedido(local.db, id)).toThrow('El pedido está cancelado: no se factura');
});

test('the invoicing settings are saved all or nothing, fall back to the restaurant’s data and leave a trail', async () => {
  const guardar = (cuerpo: object) => ana.put('/api/facturacion/ajustes', cuerpo);
  await ana.lograr('PUT', '/api/config/local_nombre', { valor: 'Bar Luna' });
  // The first case joins a valid footer to a wrong NIF; further down fact_pie is still empty, so
  // the good half was not saved. In the last one, the lowercase letter still clashes with another
  // series.
  const errores: [cuerpo: object, error: string][] = [
    [
      { fact_emisor_nif: '123', fact_pie: 'Gracias' },
      'NIF: El NIF/CIF no es válido (revisa los números y la letra de control)',
    ],
    [{ fact_serie_completa: 'F1' }, 'Las series son de 1 a 3 letras'],
    [
      { fact_iva_defecto: '99', fact_modo_verifactu: 'yes' },
      'El IVA tiene que estar entre 0 y 30. El modo Veri*Factu es «si» o «no»',
    ],
    [
      { fact_serie_completa: 'a' },
      'Las series de las facturas simplificadas, de las completas y de las rectificativas tienen que ser distintas (cada una lleva su propia numeración)',
    ],
  ];
  for (const [cuerpo, error] of errores) {
    expect(await guardar(cuerpo), error).toMatchObject({ status: 400, cuerpo: { error } });
  }
  // Values are tidied before they are stored: the NIF loses its dots and dash, the series goes to
  // capitals and 10,5 is read as 10.5. The unknown key is left out without an error.
  const { cuerpo } = await guardar({
    fact_emisor_nif: '12.345.678-z',
    fact_serie_simplificada: 't',
    fact_iva_defecto: '10,5',
    otra: 'x',
  });
  expect(cuerpo.valores).toMatchObject({
    fact_emisor_nif: '12345678Z',
    fact_serie_simplificada: 'T',
    fact_pie: '',
  });
  // valores holds what was saved, and efectivos what will be used: the name was never set here, so
  // it comes from local_nombre.
  expect(cuerpo.efectivos).toMatchObject({
    nombre: 'Bar Luna',
    nif: '12345678Z',
    serieSimplificada: 'T',
    serieCompleta: 'F',
    ivaDefecto: 10.5,
    modoVerifactu: false,
  });
  // The checks are compared by position, so adding one or moving it means changing this list.
  expect(cuerpo.comprobaciones.map(({ ok }: { ok: boolean }) => ok)).toEqual([
    true,
    true,
    false,
    false,
    true,
    true,
    true,
    false,
  ]);
  await guardar({ fact_serie_simplificada: 'T' });
  // One row for the whole test: neither the refused attempts nor saving the same series again
  // leaves a trace.
  expect(local.db.sql.all`SELECT accion, motivo FROM fact_auditoria`).toEqual([
    {
      accion: 'ajustes',
      motivo: 'Ajustes de facturación: fact_emisor_nif, fact_serie_simplificada, fact_iva_defecto',
    },
  ]);
  // The new series starts its own numbering at 1.
  expect((await pagado()).factura?.referencia_externa).toBe(numero(1, 'T'));
});
