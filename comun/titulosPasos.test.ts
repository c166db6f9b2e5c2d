/*
 * Pins down how a product's step names and step order are cleaned, stored, read back and laid out.
 * Two tables feed raw values to limpiarTitulosPasos, one for what it keeps and one for what it
 * refuses. The tests after them cover stored text and how the order is merged with the group
 * indexes.
 */
import { expect, it } from 'vitest';
import { leerTitulosPasos, limpiarTitulosPasos, ordenarPasos, textoParaGuardar } from './titulosPasos.ts';

it.each([
  [undefined, undefined],
  [null, {}],
  [{ extras: '  ¿Algo\n\u0007 más? ', ingredientes: ' \t ', raro: 1 }, { extras: '¿Algo más?' }],
  [{ opciones: 'ñ'.repeat(40) }, { opciones: 'ñ'.repeat(40) }],
  [{ extras: 'Más', orden: [] }, { extras: 'Más' }],
  [
    { orden: ['#', 'extras', '#'], extras: 'Más' },
    { extras: 'Más', orden: ['#', 'extras', '#'] },
  ],
])('%j se guarda como %j', (valor, limpio) => {
  // toEqual treats an undefined key as absent, so the first row matches a result that has no
  // valor.
  expect(limpiarTitulosPasos(valor)).toEqual({ ok: true, valor: limpio });
});

it.each([
  [['extras'], 'titulos_pasos debe ser un objeto'],
  [{ opciones: 5 }, 'El nombre del paso «Opciones» debe ser un texto'],
  [
    { extras: 'x'.repeat(41) },
    'El nombre del paso «Añadir extra» no puede pasar de 40 caracteres (tiene 41)',
  ],
  [{ orden: 'extras' }, 'El orden de los pasos debe ser una lista'],
  [{ orden: Array(61).fill('#') }, 'no puede tener más de 60 elementos'],
  [{ orden: ['#', 'raro'] }, '(no «raro»)'],
  [{ orden: ['extras', '#', 'extras'] }, 'El paso «Añadir extra» sale más de una vez'],
])('%j se rechaza', (valor, error) => {
  expect(limpiarTitulosPasos(valor)).toEqual({ ok: false, error: expect.stringContaining(error) });
});

it('lo guardado que no se entiende cuenta como nada', () => {
  // The second text is good JSON with a good name, but its bad order costs it the name too.
  expect(['{roto', '{"extras":"Más","orden":["x"]}', 'null', null].map(leerTitulosPasos)).toEqual([
    {},
    {},
    {},
    {},
  ]);
  expect(textoParaGuardar({})).toBeNull();
});

it('el orden coloca los grupos donde dicen las marcas, y el resto al final', () => {
  expect(ordenarPasos(undefined, 2)).toEqual([0, 1, 'ingredientes', 'extras', 'opciones']);
  expect(ordenarPasos(['extras', '#', 'ingredientes'], 3)).toEqual([
    'extras',
    0,
    'ingredientes',
    1,
    2,
    'opciones',
  ]);
  // With one group, the second mark finds no group left and adds nothing.
  expect(ordenarPasos(['#', '#', 'opciones'], 1)).toEqual([0, 'opciones', 'ingredientes', 'extras']);
});
