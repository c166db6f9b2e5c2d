/*
 * Checks the way of an invoice's data from what is typed to what is told: lines with their
 * amounts, the customer's tax data, and the words of the trail. The functions are called directly
 * with plain objects, without screen or server. Amounts are whole cents, while typed values are
 * text. Nothing is carried from one test to the next; the shared line `pan` is copied where it has
 * to differ.
 */
import { expect, test } from 'vitest';
import type { ClienteFiscal } from '../../../comun/tipos/cliente.ts';
import type { FilaFactura, RegistroAuditoria } from '../../../comun/tipos/factura.ts';
import { clienteEscritoDe, datosFiscalesQueFaltan } from './clienteEscrito.ts';
import { textoHistorial } from './historial.ts';
import { FILA_NUEVA, type FilaEscrita, validarLineasFactura } from './lineasEscritas.ts';

// Each row holds the typed fields, the line expected (undefined for none) and the message. Prices
// include the tax: 3 × 2,50 makes 750, split into 682 and 68 at 10 %. A discount comes off before
// the split: 12.10 less 1 leaves 1110, which at 21 % is 917 and 193. A discount that is too large
// gives both a line and a message.
test.each<[Partial<FilaEscrita>, object | undefined, string]>([
  [{ cantidad: '3', precio: '2,50' }, { total: 750, base: 682, cuota: 68 }, ''],
  [{ precio: '12.10', descuento: '1', iva: '21' }, { total: 1110, base: 917, cuota: 193 }, ''],
  [{ cantidad: '1,5', precio: '2' }, { cantidad: 1.5, total: 300 }, ''],
  [{ precio: '1', descuento: '2' }, { total: -100 }, 'En la línea 1 el descuento es mayor que el importe'],
  [{ precio: '1.200' }, undefined, 'El precio de la línea 1 no es válido'],
  [{ precio: '1', cantidad: '0' }, undefined, 'La cantidad de la línea 1 no es válida'],
  [{ precio: '1', descuento: '-1' }, undefined, 'El descuento de la línea 1 no es válido'],
  [{ descripcion: ' ', precio: '1' }, undefined, 'La línea 1 no tiene descripción'],
  [{ descripcion: '' }, undefined, 'La factura necesita al menos una línea'],
])('a typed line after a blank one: %j', (fila, linea, error) => {
  expect(validarLineasFactura([FILA_NUEVA, { ...FILA_NUEVA, descripcion: 'Menú', ...fila }])).toMatchObject({
    lineas: linea ? [linea] : [],
    error,
  });
});

test('tax data need an id, a name and an address; a foreign id will do', () => {
  // Without arguments every text comes out empty. An address of one space counts as missing, and
  // `a@b` fails for want of a dot after the at sign.
  const vacio = clienteEscritoDe();
  expect(datosFiscalesQueFaltan({ ...vacio, direccion: ' ', email: 'a@b' })).toEqual([
    'Falta el NIF',
    'Falta la razón social o el nombre',
    'Falta la dirección',
    'El email no es válido',
  ]);
  // Postcode, town, province and email stay empty here, and none of them is demanded.
  expect(
    datosFiscalesQueFaltan({ ...vacio, nif: 'fr-834', razon_social: 'Sol', direccion: 'Rue 1' }),
  ).toEqual([]);
});

test('a full invoice is offered to the company in the record, not to the person who gave the order', () => {
  const ficha = { id: 3, nombre: 'Marta', nif: 'B12345674', razon_social: 'Peña SL' } as ClienteFiscal;
  const suya = { ...ficha, direccion_fiscal: 'Calle Sol 3' };
  const ticket = { cliente_id: 3, cliente_nif: null, cliente_nombre: 'Marta' } as FilaFactura;
  // With a tax id of its own the invoice shuts out the record altogether: its missing address
  // stays empty and is not filled with Calle Sol 3.
  const corregida = { ...ticket, cliente_nif: 'A58818501', cliente_nombre: 'Otra SA' };
  expect(clienteEscritoDe(ticket, suya)).toMatchObject({ razon_social: 'Peña SL', direccion: 'Calle Sol 3' });
  expect(clienteEscritoDe(ticket, { ...ficha, razon_social: null })).toMatchObject({ razon_social: 'Marta' });
  expect(clienteEscritoDe(corregida, suya)).toMatchObject({ razon_social: 'Otra SA', direccion: '' });
});

const pan = {
  descripcion: 'Pan',
  cantidad: 1,
  precio_unitario: 100,
  descuento: 0,
  iva_porcentaje: 4,
  total: 100,
};

// In the first row the date is equal and gives no line, and the missing form of payment is written
// as a dash. One `pan` is left afterwards, which is enough for neither of the two to count as
// removed.
test.each<[string, RegistroAuditoria['antes'], RegistroAuditoria['despues'], string[]]>([
  [
    'editar',
    { total: 200, forma_pago: null, fecha: '2026-03-01', lineas: [pan, pan] },
    { total: 123_450, forma_pago: 'mixto', fecha: '2026-03-01', lineas: [pan, { ...pan, descuento: 50 }] },
    [
      'Total: 2,00 € → 1.234,50 €',
      'Forma de pago: — → Efectivo y tarjeta',
      'Línea nueva o cambiada: 1 × Pan (1,00 €, descuento 0,50 €, IVA 4 %)',
    ],
  ],
  [
    'anular',
    null,
    { total_anulado: 850, devolucion: null },
    ['Se anuló la factura (8,50 €)', 'Sin devolución'],
  ],
  ['devolucion', null, { tipo: 'salida_caja', importe: 850 }, ['Salida de caja por 8,50 €']],
  ['diferida', null, { pedido: 7, total: 850, nota: 'Tarde' }, ['Pedido 7 · 8,50 €', 'Tarde']],
])('the trail tells of %s', (accion, antes, despues, detalles) => {
  // `\s` also matches non-breaking spaces, so the expected texts can be written with ordinary
  // ones.
  expect(
    textoHistorial({ accion, antes, despues }).detalles.map((texto) => texto.replace(/\s/g, ' ')),
  ).toEqual(detalles);
});
