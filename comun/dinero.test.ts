/*
 * Checks that cents are written in four euro formats and that typed euros are read back as cents
 * or refused.
 */
import { expect, test } from 'vitest';
import {
  centimosDeTexto,
  eurosSinSimbolo,
  formatoEuros,
  formatoEurosAgrupado,
  formatoEurosConSigno,
} from './dinero.ts';

// Plain Spanish format groups thousands only from five digits on, hence «1234,50 €» beside
// «12.345,50 €».
test.each([
  [0, '0,00 €', '0,00 €', '0,00 €', '0,00'],
  [undefined, '0,00 €', '0,00 €', '0,00 €', '0,00'],
  [Number.NaN, '0,00 €', '0,00 €', '0,00 €', '0,00'],
  [150, '1,50 €', '+1,50 €', '1,50 €', '1,50'],
  [-150, '-1,50 €', '-1,50 €', '-1,50 €', '-1,50'],
  [123450, '1234,50 €', '+1234,50 €', '1.234,50 €', '1234,50'],
  [1234550, '12.345,50 €', '+12.345,50 €', '12.345,50 €', '12345,50'],
])('%s cents read %s', (centimos, euros, conSigno, agrupado, sinSimbolo) => {
  // The formatter puts a no-break space before «€»; it becomes a plain one to match the table.
  const textos = [formatoEuros, formatoEurosConSigno, formatoEurosAgrupado, eurosSinSimbolo].map((f) =>
    f(centimos).replace(/\u00a0/g, ' '),
  );
  expect(textos).toEqual([euros, conSigno, agrupado, sinSimbolo]);
});

// Three digits after the last separator could be thousands or parts of a cent, so «1.200» is
// refused while «1.200,00» is read.
test.each([
  ['12,5', 1250],
  ['12.50', 1250],
  [' 3 ', 300],
  ['-3', -300],
  [',5', 50],
  ['1.15', 115],
  ['0,80 €', 80],
  ['5 euros', 500],
  ['12.50 EUR', 1250],
  ['1.200,00', 120_000],
  ['1.234.567,89 €', 123_456_789],
  ['1.200', null],
  ['1,200', null],
  ['0,805', null],
  ['12 € y pico', null],
  ['€', null],
  ['', null],
  ['abc', null],
])('«%s» is %s cents', (texto, centimos) => {
  expect(centimosDeTexto(texto)).toBe(centimos);
});

// The bounds are in cents and inclusive: 2 euros are exactly the 200 allowed.
test('an amount outside its bounds is none', () => {
  expect([0, 1, 2, 3].map((euros) => centimosDeTexto(`${euros}`, { min: 1, max: 200 }))).toEqual([
    null,
    100,
    200,
    null,
  ]);
});
