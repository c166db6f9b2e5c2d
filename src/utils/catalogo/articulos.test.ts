/*
 * Checks how an option's text finds its stock article, how a search narrows the list, and how
 * quantities are written and read back. The lookups share one small list in which each name exists
 * as ingredient and as product, so a result shows which of the two won.
 */
import { expect, test } from 'vitest';
import type { ArticuloDeInventario } from '../../../comun/tipos/stock.ts';
import {
  articuloEnlazado,
  buscarArticulos,
  cantidadDeTexto,
  textoEstadoStock,
  textoStock,
} from './articulos.ts';
import { type OpcionEnEditor, opcionVacia } from './editorCarta.ts';

/**
 * The product «Queso» is not simple, so by name alone the ingredient i2 is taken.
 */
const ARTICULOS = [
  { ref: 'i1', tipo: 'ingrediente', nombre: 'coca cola' },
  { ref: 'i2', tipo: 'ingrediente', nombre: 'Queso' },
  { ref: 'p1', tipo: 'producto', nombre: 'Coca Cola', simple: true },
  { ref: 'p2', tipo: 'producto', nombre: 'Queso', simple: false },
] as ArticuloDeInventario[];

// A known ref wins over the name; an unknown one such as s9 falls back to it. A suggestion counts
// only while its text equals the option's.
test.each<[Partial<OpcionEnEditor>, string | undefined]>([
  [{ texto: 'coca cola ' }, 'p1'],
  [{ texto: 'Queso' }, 'i2'],
  [{ texto: '+ doble extra de queso' }, 'i2'],
  [{ texto: 'Queso', articulo: 'i1' }, 'i1'],
  [{ texto: 'Queso', articulo: 's9' }, 'i2'],
  [{ texto: 'Queso', articulo: 'ninguno' }, undefined],
  [{ texto: 'Coca cola', sugerido: { texto: 'Coca cola', ref: 'i1' } }, 'i1'],
  [{ texto: 'Queso', sugerido: { texto: 'Coca cola', ref: 'i1' } }, 'i2'],
])('the option %j takes its stock from %s', (opcion, ref) => {
  expect(articuloEnlazado(ARTICULOS, { ...opcionVacia(), ...opcion })?.ref).toBe(ref);
});

// «y» is dropped, and «CÓ» matches as «co».
test('a search needs every word of two letters or more', () => {
  const buscar = (texto: string) => buscarArticulos(ARTICULOS, texto).map(({ ref }) => ref);
  expect(['cola y CÓ', 'q', 'cola queso'].map(buscar)).toEqual([['i1', 'p1'], [], []]);
});

test.each([
  [3, 'ud', '3 ud', '3 uds.'],
  [1.256, 'kg', '1,256 kg', '1,26 kg'],
  [null, 'kg', 'sin contar', 'sin contar'],
])('%s %s in the inventory and beside an option', (stock, unidad, ...textos) => {
  expect([textoEstadoStock({ stock, unidad }), textoStock({ stock, unidad })]).toEqual(textos);
});

test.each([
  ['1,256 kg', 'kg', 1.256],
  ['3 UD', null, 3],
  ['12', 'kg', 12],
  // It would be stored as twelve kilos.
  ['12 g', 'kg', null],
  ['-2', 'kg', null],
])('«%s» of what is counted in %s', (texto, unidad, cantidad) => {
  expect(cantidadDeTexto(texto, unidad)).toBe(cantidad);
});
