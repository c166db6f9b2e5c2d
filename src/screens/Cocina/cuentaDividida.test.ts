/*
 * Checks the arithmetic of split bills: sharing cents, limiting the number of parts, and pricing
 * and cutting a choice of lines.
 */
import { describe, expect, test } from 'vitest';
import {
  esCobrable,
  importeSeleccion,
  lineasDeSeleccion,
  partesEfectivas,
  recortarSeleccion,
  repartirEnPartes,
  unidadesLibres,
} from './cuentaDividida.ts';

// 2200 for 7 gives a base of 314 with 2 cents over, so the first two pay 315. Fewer than one
// person counts as one, a negative amount as zero, and 2.9 people as 2.
test.each([
  [1000, 3, [334, 333, 333]],
  [1000, 2, [500, 500]],
  [1001, 2, [501, 500]],
  [2200, 7, [315, 315, 314, 314, 314, 314, 314]],
  [500, 0, [500]],
  [500, -3, [500]],
  [-50, 2, [0, 0]],
  [500.4, 2.9, [250, 250]],
  [1, 3, [1, 0, 0]],
])('%d cents for %d people', (importe, personas, partes) => {
  expect(repartirEnPartes(importe, personas)).toEqual(partes);
});

// The smallest of people, cents and 30 wins, but never below 1, even with nothing pending.
test.each([
  [2, 1000, 2],
  [5, 3, 3],
  [40, 10_000, 30],
  [2, 0, 1],
])('%d parts of %d cents are %d', (pedidas, pendiente, partes) => {
  expect(partesEfectivas(pedidas, pendiente)).toBe(partes);
});

describe('paying by lines', () => {
  const raciones = { id: 1, cantidad: 3, precio_unitario: 600 };
  const lineas = [
    raciones,
    { id: 2, cantidad: 2, precio_unitario: 200 },
    { id: 3, cantidad: 1, precio_unitario: 0 },
  ];

  test('a line has the units that nobody has paid', () => {
    // Five units paid out of three give 0, not -2.
    expect([1, 0, 5].map((pagadas) => unidadesLibres(raciones, { 1: pagadas }))).toEqual([2, 3, 0]);
    expect(unidadesLibres(raciones, {})).toBe(3);
    expect(lineas.filter(esCobrable).map(({ id }) => id)).toEqual([1, 2]);
  });

  test('what is chosen has its price and travels without the zeros', () => {
    expect(importeSeleccion(lineas, { 1: 2, 2: 1 })).toBe(1400);
    expect(lineasDeSeleccion({ 3: 1, 2: 0, 1: 2 })).toEqual([
      { item_id: 1, unidades: 2 },
      { item_id: 3, unidades: 1 },
    ]);
  });

  test('the choice shrinks when others pay, and stays the same object when they do not', () => {
    const seleccion = { 1: 2, 2: 2 };
    // Identity matters here and not just equal content: PorArticulos sets its state whenever it
    // gets a different object.
    expect(recortarSeleccion(seleccion, lineas, { 1: 1 })).toBe(seleccion);
    expect(recortarSeleccion(seleccion, lineas, { 1: 2, 2: 2 })).toEqual({ 1: 1 });
    expect(recortarSeleccion(seleccion, [raciones], {})).toEqual({ 1: 2 });
  });
});
