/*
 * Draws each text with a real `crearPdf` and reads the page back, so the wrapped drawing method is
 * tested together with `textoPdf`.
 */
import { expect, test } from 'vitest';
import { paginasDe } from '../../test/elenco/pdf.ts';
import { crearPdf } from './pdf.ts';

test.each([
  ['Peña — «café» 2,50 €', 'Peña — «café» 2,50 €'],
  ['−3,00', '-3,00'],
  ['Dvořák Ştefan', 'Dvorák Stefan'],
  ['Jose\u0301', 'José'],
  ['寿司 🍕', '?? ?'],
])('a PDF writes %s as %s', async (texto, escrito) => {
  const pdf = await crearPdf({ titulo: 'Prueba', margen: 40 }, (doc) => doc.text(texto));
  expect(paginasDe(pdf)[0]?.trim()).toBe(escrito);
});
