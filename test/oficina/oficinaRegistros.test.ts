/*
 * Builds the records meant for the office from real orders and from rows written by hand, and
 * compares them with the exact objects expected. Scene helpers or raw SQL first fill local.db;
 * item() and pdf() then read that same database at the moment of the call, so one reference can
 * give undefined before a step and a record after it. Amounts go in as cents and come out as
 * euros. The letter of an invoice reference picks its source, and the record answers with its own
 * prefix: f1 gives P-1, v1 gives F-1 and q1 gives Q-1.
 */
import { expect, test } from 'vitest';
import { setConfig } from '../../server/services/config/configService.ts';
import { construirRegistro } from '../../server/services/oficina/oficinaPayloads.ts';
import { pdfDeRegistro } from '../../server/services/oficina/pdfDeRegistro.ts';
import { isoZ } from '../../server/services/oficina/valores.ts';
import { opcion } from '../elenco/carta.ts';
import { abrirEnCadaPrueba, ana, carta, local, servirMesa } from '../elenco/escena.ts';
import { EMPRESA, hacer, numero, venta } from '../elenco/facturacion.ts';
import { paginasDe } from '../elenco/pdf.ts';
import { activarUsuarios } from '../elenco/personal.ts';

abrirEnCadaPrueba();

/**
 * Stands in for times that the clock decides. It accepts whole seconds with a final Z only, so a
 * fraction or an offset fails the test.
 */
const fecha_hora = expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/);
/**
 * Gives undefined when no record can be built, which the tests use to show that something is not
 * reportable yet.
 */
const item = (marca: string, ref: string | number) => construirRegistro(local.db, marca, `${ref}`)?.item;
const pdf = (ref: string) => pdfDeRegistro(local.db, local.servidor.app.get('lector'), ref);
/**
 * With a null id the key is left out of the expected object. The price is in euros and for one
 * unit, so two eggs at 1 € are precio 1 and cantidad 2.
 */
const modificador = (id: RegExp | null, nombre: string, tipo: string, precio = 0, cantidad = 1) => ({
  ...(id && { id: expect.stringMatching(id) }),
  ...{ nombre, tipo, cantidad, precio },
});

test('a sale gives each product at its own price, and its note as modifiers', async () => {
  const eva = await activarUsuarios(local);
  const { hamburguesa, menu, agua } = carta;
  // The note holds two phrases. The first comes back as a modifier of type opcion, and just the
  // second stays as the line's nota.
  const { id } = await eva.crearPedido({
    mesa_numero: '4',
    items: [
      {
        producto_id: hamburguesa.id,
        cantidad: 2,
        sin: ['Queso'],
        extras: ['Huevo', 'Huevo'],
        notas: 'poco hecha, bien frito',
      },
      {
        producto_id: menu.id,
        selecciones: [opcion(menu, 'Plato', 'Ensalada'), opcion(menu, 'Bebida', 'Cola')],
      },
      { producto_id: agua.id },
    ],
  });
  // An unpaid order is no sale; the same call gives one after cobrar.
  expect(item('venta', id)).toBeUndefined();
  await eva.cobrar(id);

  // The amount is passed in and not worked out from the unit price, because supplements raise it:
  // 2 × (8.50 + 2 × 1.00) = 21, while precio_unitario stays at 8.50.
  const linea = (producto: typeof agua, categoria: string, cantidad: number, importe: number) => ({
    ...{ producto: producto.nombre, producto_id: `${producto.id}`, categoria, cantidad, importe },
    precio_unitario: producto.precio / 100,
  });
  // The total is the sum of the lines: 21 + 12.50 + 1.50 = 35. The burger's modifiers may come in
  // any order, but the menu's two must keep theirs.
  expect(item('venta', id)).toEqual({
    ...{ id: 'T-1', fecha_hora, canal: 'sala', total: 35, forma_pago: 'efectivo', usuario: 'Eva', mesa: '4' },
    ...{ ticket_numero: '1', factura_numero: numero(1), estado: 'cobrada' },
    lineas: [
      {
        ...linea(hamburguesa, 'Hamburguesas', 2, 21),
        nota: 'bien frito',
        modificadores: expect.arrayContaining([
          modificador(/^i\d+$/, 'Sin queso', 'sin'),
          modificador(/^o\d+$/, 'Poco hecha', 'opcion'),
          modificador(null, 'Extra huevo', 'extra', 1, 2),
        ]),
      },
      {
        ...linea(menu, 'Menús', 1, 12.5),
        modificadores: [
          modificador(/^m\d+$/, 'Ensalada', 'menu'),
          modificador(/^m\d+$/, 'Cola', 'extra', 0.5),
        ],
      },
      linea(agua, 'Bebidas', 1, 1.5),
    ],
  });
});

test('the staff discount reprices the supplements, and what is given away is a discount', async () => {
  const { id, items } = await ana.crearPedido({
    items: [{ producto_id: carta.hamburguesa.id, extras: ['Bacón'] }, { producto_id: carta.cola.id }],
  });
  // The fallback 0 only satisfies the type of an indexed read; both lines exist here.
  const [hamburguesa = 0, cola = 0] = items.map((linea) => linea.id);
  // A line at full price has no discount record until something is taken off it.
  expect(item('descuento', cola)).toBeUndefined();
  // The invitation comes before the staff discount on purpose: the cola must stay at 100 % and not
  // fall back to the 40 % given to the rest of the order.
  await ana.lograr('POST', `/api/pedidos/${id}/items/${cola}/invitacion`, { tipo: 'invitacion' });
  await ana.lograr('POST', `/api/pedidos/${id}/consumo-personal`, { activo: true });
  await ana.cobrar(id);

  // Staff pay 60 %: 8.50 becomes 5.10 and the bacon's 0.80 becomes 0.48, which add up to 5.58. The
  // line given away stays in the sale at zero.
  expect(item('venta', id)?.lineas).toMatchObject([
    { precio_unitario: 5.1, importe: 5.58, modificadores: [{ precio: 0.48 }] },
    { precio_unitario: 0, importe: 0 },
  ]);
  const comun = { fecha_hora, venta_id: 'T-1', ticket_numero: '1' };
  // The discount covers the supplement too: 40 % of 9.30 is 3.72, exactly what is missing from the
  // 5.58 charged. For the cola it is the whole 2.50.
  expect([item('descuento', hamburguesa), item('descuento', cola)]).toEqual([
    {
      ...comun,
      id: 'D-1',
      importe: 3.72,
      motivo: 'consumo del personal',
      concepto: 'Hamburguesa',
      porcentaje: 40,
    },
    { ...comun, id: 'D-2', importe: 2.5, motivo: 'invitación', concepto: 'Cola', porcentaje: 100 },
  ]);
});

test('a replaced or cancelled own invoice goes as cancelled, with what it was worth', async () => {
  // The order of these steps fixes the references: f1 is the first sale's invoice, f2 the full one
  // that replaces it, f3 the second sale's, which is then cancelled.
  const simplificada = await venta();
  await hacer('completa', simplificada, { cliente: EMPRESA });
  await hacer('anular', await venta(), { motivo: 'Error' });

  // 8.50 with 10 % tax included splits into 7.73 and 0.77. A cancelled invoice keeps these amounts
  // and does not drop to zero.
  const comun = {
    ...{ fecha_hora, serie: expect.any(String), numero: expect.any(String), canal: 'barra' },
    ...{ base: 7.73, iva: 0.77, total: 8.5, desglose_iva: [{ tipo: 10, base: 7.73, cuota: 0.77 }] },
  };
  // The replacing number is read from f2 itself, so the test checks that both records agree and
  // not how the number is written. No fourth invoice was issued, hence undefined.
  expect(['f1', 'f2', 'f3', 'f4'].map((ref) => item('factura', ref))).toEqual([
    {
      ...comun,
      id: 'P-1',
      tipo: 'simplificada',
      anulada: true,
      sustituida_por: item('factura', 'f2')?.numero,
    },
    {
      ...{ ...comun, id: 'P-2', tipo: 'completa', anulada: false, rectifica_numero: numero(1) },
      cliente: {
        nif: 'B12345674',
        nombre: EMPRESA.razon_social,
        direccion: 'Calle Mayor 1, 42001 Soria',
        pais: 'ES',
      },
    },
    { ...comun, id: 'P-3', tipo: 'simplificada', anulada: true },
    undefined,
  ]);
});

test("the tax agency's and the provider's invoices are drawn once, with a QR only under VeriFactu", async () => {
  // Makes order 1, to which the rows below refer by number. Its items are what the PDF lists.
  await servirMesa();
  // The tax breakdown is expected to match these figures: rate 10, base 20 and tax 2.
  const xml = `<sf:TipoImpositivo>10.00</sf:TipoImpositivo>
    <sf:BaseImponibleOimporteNoSujeto>20.00</sf:BaseImponibleOimporteNoSujeto>
    <sf:CuotaRepercutida>2.00</sf:CuotaRepercutida>`;
  // The columns hold cents (2200 is 22.00 €) and dates with the day first. The second record is a
  // full invoice replacing A1, and its customer's address sits in solicitudes_factura, tied by
  // registro_id 2. Of the two provider invoices one was sent and one failed.
  local.db.exec(`INSERT INTO verifactu_registros (pedido_id, serie, numero, num_serie_factura, fecha_expedicion,
      tipo_factura, cuota_total, importe_total, huella_actual, fecha_hora_huso_gen_registro, xml_firmado, qr_url,
      destinatario_nif, destinatario_nombre, factura_sustituida)
    VALUES (1, 'A', 1, 'A1', '07-11-2026', 'F2', 200, 2200, 'H1', '', '${xml}', 'https://qr.example/1', NULL, NULL, NULL),
      (1, 'A', 2, 'A2', '07-11-2026', 'F3', 200, 2200, 'H2', '', '${xml}', 'https://qr.example/2', 'B1', 'Peña SL', 'A1');
    INSERT INTO solicitudes_factura (solicitud_id, registro_id, direccion, cp) VALUES ('s', 2, 'Mayor 1', '42001');
    INSERT INTO facturas (pedido_id, estado) VALUES (1, 'enviado'), (1, 'error')`);
  const importes = { base: 20, iva: 2, total: 22, desglose_iva: [{ tipo: 10, base: 20, cuota: 2 }] };
  const comun = { ...importes, fecha_hora, tipo: 'simplificada', anulada: false, canal: 'sala' };
  // The failed provider invoice gives no record. The comparison is exact, so it also proves that
  // v1 has no verifactu block while the setting is off.
  expect(['v1', 'q1', 'q2'].map((ref) => item('factura', ref))).toEqual([
    { ...comun, id: 'F-1', serie: 'A', numero: 'A1' },
    { ...comun, id: 'Q-1', numero: 'Q-1' },
    undefined,
  ]);
  const sinQr = (await pdf('v1')) as Buffer;
  // The line comes from the order (2 × 2,50 € = 5,00 €) and the total from the stored record. The
  // end anchor matters: nothing may follow the total, so no QR caption was drawn.
  expect(paginasDe(sinQr)[0]).toMatch(
    /SIMPLIFICADA A1\s+Fecha: 2026-11-07.*Cola +2 +2,50 € +10% +5,00 €.*22,00 €\s*$/s,
  );

  setConfig(local.db, 'verifactu_activo', 'si');
  // The setting is now on, yet the same bytes come back: an invoice already drawn is not drawn
  // again.
  expect(await pdf('v1')).toEqual(sinQr);
  // This record is asked for only after the switch, so it carries the fingerprint and the QR
  // address.
  expect(item('factura', 'v2')).toMatchObject({
    tipo: 'completa',
    cliente: { nif: 'B1', nombre: 'Peña SL', direccion: 'Mayor 1', cp: '42001', pais: 'ES' },
    verifactu: { huella: 'H2', qr_url: 'https://qr.example/2', estado: 'pendiente' },
  });
  expect(paginasDe((await pdf('v2')) as Buffer)[0]).toMatch(
    /FACTURA A2.*simplificada A1.*Peña SL.*VERI\*FACTU/s,
  );
});

test('close-outs, deleted orders and logged actions carry nothing of the customer', () => {
  // The customer's name and phone and the blank note are there to be left out: toEqual fails on an
  // extra key that holds a value.
  local.db.exec(`INSERT INTO cierres_caja (desde, hasta, pedidos_contados, ventas_efectivo, ventas_tarjeta,
      ventas_total, efectivo_inicial, efectivo_contado, descuadre, notas)
    VALUES ('2026-11-07 09:00:00', '2026-11-07 23:30:00', 31, 20000, 44050, 64050, 10000, 29800, -200, ' ');
    INSERT INTO pedidos_anulados (pedido_id, total, cliente_nombre, cliente_telefono, usuario_nombre)
    VALUES (7, 1890, 'Pepa', '600111222', 'Eva');
    INSERT INTO registro_acciones (accion, pedido_id, motivo) VALUES ('DELETE /api/pedidos/7/cobros', 7, 'Error')`);
  // The shortfall is 298 counted against 100 of float plus 200 of cash, so -2. What is neither
  // cash nor card is 640.50 - 200 - 440.50 = 0. A deletion without a reason gets 'Eliminado', and
  // an action without an amount gets 0.
  expect([item('cierre_caja', 1), item('anulacion', 1), item('accion', 1)]).toEqual([
    {
      ...{ id: 'C-1', fecha_hora: '2026-11-07T23:30:00Z', jornada: '2026-11-07', num_tickets: 31, otros: 0 },
      ...{
        total_ventas: 640.5,
        efectivo: 200,
        tarjeta: 440.5,
        fondo_inicial: 100,
        contado: 298,
        descuadre: -2,
      },
    },
    {
      ...{ id: 'A-1', fecha_hora, importe: 18.9, usuario: 'Eva', motivo: 'Eliminado' },
      ...{ tipo: 'ticket', venta_id: 'T-7', ticket_numero: '7' },
    },
    {
      id: 'X-1',
      fecha_hora,
      importe: 0,
      motivo: 'Error',
      tipo: 'DELETE /api/pedidos/7/cobros',
      venta_id: 'T-7',
    },
  ]);
});

test('any form of an instant goes as UTC, to the second', () => {
  // A date alone means midnight, a text without a zone counts as UTC, .999 is cut and not rounded
  // up, and +01:00 moves the hour back by one. What cannot be read gives null and does not throw.
  expect(
    ['2026-11-07', '2026-11-07T10:00:00.999', '2026-11-07 10:00:00+01:00', 'ayer', ''].map(isoZ),
  ).toEqual(['2026-11-07T00:00:00Z', '2026-11-07T10:00:00Z', '2026-11-07T09:00:00Z', null, null]);
});
