/*
 * Checks how the target of a cash movement is chosen, judged complete and turned into fields and
 * words, and how drawer openings read in the log. The lists at the top are shared by the cases,
 * and a small builder makes the targets, so a case shows little more than a choice and its
 * expected outcome. The functions are called directly with plain data, with no server or component
 * in between.
 */
import { expect, test } from 'vitest';
import type { MotivoCaja, TipoApertura } from '../../../comun/tipos/caja.ts';
import {
  avisoEfectivoProveedor,
  type CategoriaDestino,
  type Destino,
  destinoCompleto,
  destinoDeCategoria,
  destinoMovimientoACampos,
  opcionesDestinoMovimiento,
  textoMovimientoCaja,
} from './movimientosCaja.ts';

/**
 * No reason of type «entrada» is listed on purpose of the category test below, which needs one
 * type with reasons and one without.
 */
const motivos: MotivoCaja[] = [
  { id: 3, tipo: 'salida', texto: 'Hielo' },
  { id: 4, tipo: 'sin_movimiento', texto: 'Dar cambio' },
];
const listas = {
  repartidores: [{ id: 7, nombre: 'Rubén' }],
  proveedores: [{ id: 2, nombre: 'Panadería San Blas' }],
  motivos,
};
const destino = (categoria: CategoriaDestino, valor: string, texto = ''): Destino => ({
  categoria,
  valor,
  texto,
});

// The blanks around the typed names show that they are trimmed before they reach the fields or the
// summary.
test.each<[Destino, TipoApertura, object, string]>([
  [
    destino('proveedor', 'nuevo', ' Frutas Paco '),
    'salida',
    { proveedor_nombre: 'Frutas Paco' },
    'Pago a proveedor: Frutas Paco',
  ],
  [destino('proveedor', 'p:2'), 'entrada', { proveedor_id: 2 }, 'Entrada de proveedor: Panadería San Blas'],
  [
    destino('repartidor', 'r:7'),
    'entrada',
    { repartidor_id: 7, concepto: 'Entrega de efectivo de repartidor' },
    'Entrega de efectivo de repartidor',
  ],
  [
    destino('repartidor', 'r:7'),
    'salida',
    { repartidor_id: 7, concepto: 'Pago a repartidor' },
    'Pago a repartidor',
  ],
  [destino('motivo', 'otro', ' Taxi '), 'salida', { concepto: 'Taxi', guardar_motivo: true }, 'Taxi'],
  [destino('motivo', 'm:3'), 'salida', { concepto: 'Hielo' }, 'Hielo'],
])('%o of an «%s» travels as its fields and reads in words', (elegido, tipo, campos, resumen) => {
  expect(destinoMovimientoACampos(elegido, { tipo, ...listas })).toEqual({ campos, resumen });
});

test('a category opens its list, or a new reason when none is saved', () => {
  expect(destinoDeCategoria('motivo', 'salida', motivos).valor).toBe('');
  expect(destinoDeCategoria('motivo', 'entrada', motivos).valor).toBe('otro');
  // Value and label are joined by a space, so a placeholder, whose value is empty, starts with a
  // blank.
  const rotulos = (categoria: Destino['categoria'], con = listas) =>
    opcionesDestinoMovimiento(categoria, 'salida', con).map(({ value, label }) => `${value} ${label}`);
  expect(rotulos('motivo')).toEqual([' Elige el motivo…', 'otro + Escribir un motivo nuevo', 'm:3 Hielo']);
  expect(rotulos('proveedor').at(-1)).toBe('p:2 Panadería San Blas');
  expect(rotulos('repartidor', { ...listas, repartidores: [] })).toEqual([
    ' No hay repartidores dados de alta',
  ]);
});

test('what is typed has to say something', () => {
  expect(
    [
      destino('motivo', ''),
      destino('motivo', 'otro', '  '),
      destino('motivo', 'otro', 'Taxi'),
      destino('proveedor', 'p:2'),
    ].map(destinoCompleto),
  ).toEqual([false, false, true, true]);
});

test('only suppliers have a limit in cash', () => {
  // The limit itself already warns: 100,000 cents are 1.000 €, and one cent less passes.
  expect(avisoEfectivoProveedor(destino('proveedor', 'p:2'), 100_000)).toBe(true);
  expect(avisoEfectivoProveedor(destino('proveedor', 'nuevo', 'Paco'), 99_999)).toBe(false);
  expect(avisoEfectivoProveedor(destino('repartidor', 'r:7'), 100_000)).toBe(false);
});

test.each([
  ['cobro', 'sin_movimiento', 'Cobro en efectivo · 35,50 €'],
  ['manual', 'sin_movimiento', 'Solo abrir'],
  ['manual', 'salida', 'Salida de efectivo · −35,50 €'],
  ['movimiento', 'entrada', 'Entrada de efectivo · +35,50 €'],
] as const)('the log of a drawer opened by %s for %s', (origen, tipo, texto) => {
  // The formatted amount may hold a no-break space, which would not equal the plain one typed in
  // the table.
  expect(textoMovimientoCaja({ origen, tipo, importe: 3550 }).replaceAll('\u00a0', ' ')).toBe(texto);
});
