/*
 * Checks how typed amounts and terms are read, and which are refused.
 */
import { expect, test } from 'vitest';
import { formularioProveedor, proveedorDeFormulario } from './fichaProveedor.ts';

const leer = (campos: object) => proveedorDeFormulario({ ...formularioProveedor(null), ...campos });

test.each([
  ['', null],
  ['60,5', 6050],
  ['60.50', 6050],
  ['1.200,50', 120_050],
  ['60 €', 6000],
])('a minimum order of «%s» is %s cents', (pedido_minimo, centimos) => {
  expect(leer({ pedido_minimo }).pedido_minimo).toBe(centimos);
});

test.each([{ pedido_minimo: '1.200' }, { pedido_minimo: '-5' }, { plazo_pago_dias: '30d' }])(
  '%j is refused',
  (campos) => {
    // This fragment is common to both error messages, so one check serves the minimum order and
    // the term.
    expect(() => leer(campos)).toThrow('debe ser un');
  },
);
