/*
 * Puts each value in a second row, so the mark, CR LF and semicolon are checked along with the
 * quoting.
 */
import { expect, test } from 'vitest';
import { textoCsv } from './csv.ts';

// «-5,00» is an amount and stays bare; with words after it, it counts as a formula.
test.each([
  ['Calle Mayor, 1', 'Calle Mayor, 1'],
  ['sin sal; "poco" hecha', '"sin sal; ""poco"" hecha"'],
  ['dos\nlíneas', '"dos\nlíneas"'],
  ['=1+1', "'=1+1"],
  ['+34600111222', "'+34600111222"],
  ['@casa; 2', '"\'@casa; 2"'],
  ['-5,00', '-5,00'],
  ['-5,00 de más', "'-5,00 de más"],
  [-1.5, '-1.5'],
  [null, ''],
])('the cell %j reads %j', (valor, esperado) =>
  expect(textoCsv([['a'], [valor, 'b']])).toBe(`\uFEFFa\r\n${esperado};b`),
);
