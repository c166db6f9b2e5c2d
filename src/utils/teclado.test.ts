/*
 * Checks the keyboard's pure rules on plain strings and numbers, with no real field or panel. Null
 * selections stand for fields that do not tell where their caret is.
 */
import { expect, test } from 'vitest';
import {
  borrarAtras,
  esNumeroParcial,
  insertarTexto,
  mayusculaAutomatica,
  tipoDeTeclado,
  vaArriba,
} from './teclado.ts';

test.each([
  ['tel', '', '', 'telefono'],
  ['text', 'TEL', '', 'telefono'],
  ['text', 'decimal', '', 'decimal'],
  ['text', 'numeric', '', 'entero'],
  ['number', '', '', 'entero'],
  ['number', '', '5', 'entero'],
  ['number', '', '0.01', 'decimal'],
  ['number', '', 'any', 'decimal'],
  ['text', '', '', 'texto'],
  [undefined, undefined, undefined, 'texto'],
])('a field of type %s, mode %s and step %s gets the keyboard «%s»', (tipo, modo, paso, teclado) => {
  expect(tipoDeTeclado(tipo, modo, paso)).toBe(teclado);
});

// A full stop counts only once a space follows it, and the type of field can rule capitals out.
test.each([
  ['text', '', true],
  ['text', '   ', true],
  ['text', 'Sin sal. ', true],
  ['text', '¿Seguro?  ', true],
  ['text', 'Sin sal.', false],
  ['text', 'Sin ', false],
  ['email', '', false],
])('%s after «%s» starts with a capital: %s', (tipo, antes, mayuscula) => {
  expect(mayusculaAutomatica(tipo, antes)).toBe(mayuscula);
});

test('typing replaces the selection and keeps to the maximum length', () => {
  // The ends may come reversed: 3 and 1 become 1 and 3, so `bc` goes and the caret lands at 1 + 1
  // = 2.
  expect(insertarTexto('abcd', 3, 1, 'X')).toEqual({ valor: 'aXd', posicion: 2 });
  expect(insertarTexto('ab', null, null, 'c')).toEqual({ valor: 'abc', posicion: null });
  expect(insertarTexto('1234', 4, 4, '5', 4)).toBeNull();
  expect(insertarTexto('12', 0, 2, '9', 2)).toEqual({ valor: '9', posicion: 1 });
});

test('deleting takes the selection or one whole character', () => {
  expect(borrarAtras('abc', 0, 0)).toBeNull();
  expect(borrarAtras('abc', 1, 2)).toEqual({ valor: 'ac', posicion: 1 });
  // The pizza takes two UTF-16 units, so the cut goes from 3 back to 1, not to 2.
  expect(borrarAtras('a🍕b', 3, 3)).toEqual({ valor: 'ab', posicion: 1 });
  expect(borrarAtras('abc', null, null)).toEqual({ valor: 'ab', posicion: null });
  expect(borrarAtras('', null, null)).toBeNull();
});

test('a number being typed', () => {
  expect(['', '-', '12', '12.', '-0.5', '.5'].every(esNumeroParcial)).toBe(true);
  expect(['.', '-.', '1.5.', '1,5', '1-', 'a'].some(esNumeroParcial)).toBe(false);
});

test('the panel moves to the top only for a field that it would cover below and not above', () => {
  const campo = (arribaCampo: number) =>
    vaArriba({ altoVentana: 768, altoPanel: 300, arribaCampo, abajoCampo: arribaCampo + 44 });
  // The limits are 768 - 300 - 24 = 444 for the bottom edge and 300 + 24 = 324 for the top one. At
  // 390 the field ends at 434 and is clear; at 420 it ends at 464.
  expect([campo(100), campo(390), campo(420), campo(700)]).toEqual([false, false, true, true]);
  // Covered in both places (294 > 176, but 250 is not above 324), so the panel stays below.
  expect(vaArriba({ altoVentana: 500, altoPanel: 300, arribaCampo: 250, abajoCampo: 294 })).toBe(false);
});
