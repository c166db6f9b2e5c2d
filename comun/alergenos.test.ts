/*
 * Checks how a text is matched to an allergen key and how a whole declaration is normalised and
 * then printed for the kitchen.
 */
import { expect, it } from 'vitest';
import { claveAlergeno, normalizarAlergias, textoAlergias } from './alergenos.ts';

// The whole text must match: «langostino» is no synonym although «langostinos» is, and a sentence
// that contains «gluten» names nothing.
it.each([
  ['Celíaca', 'gluten'],
  ['MANÍ', 'cacahuetes'],
  ['marisco', 'crustaceos'],
  ['Frutos de  cáscara', 'frutos_cascara'],
  ['Sin lactosa', 'lacteos'],
  ['langostino', null],
  ['alergia al gluten', null],
])('«%s» es %s', (dicho, alergeno) => {
  expect(claveAlergeno(dicho)).toBe(alergeno);
});

it('lo que declara un cliente queda en su orden, sin repetir, y la cocina lo lee en mayúsculas', () => {
  // The blank and the number are skipped, «Kiwi» repeats the key of «kiwi», and «trigo» repeats
  // «gluten».
  const alergias = normalizarAlergias(['Frutos secos', 'gluten', ' ', 'kiwi', 'Kiwi', 'trigo', 7]);
  expect(alergias).toEqual(['frutos_cascara', 'gluten', 'kiwi']);
  expect(textoAlergias([...alergias, 'constructor'])).toBe('FRUTOS DE CÁSCARA, GLUTEN, KIWI, CONSTRUCTOR');
  expect(normalizarAlergias('gluten, lácteos; apio')).toEqual(['gluten', 'lacteos', 'apio']);
  for (const dicho of ['Marisco', 'sin mariscos'])
    expect(normalizarAlergias([dicho, 'mejillones'])).toEqual(['crustaceos', 'moluscos']);
  for (const nada of [
    ...['Ninguna', ' NO. ', ['sin alergias'], 'No tiene alergias.', 'no, ninguna', 'No tiene ninguna.'],
    ...['Ninguna alergia', 'Sin observaciones.', 'sin notas', 'No hay', 'no tiene', 'nada', 'N/A'],
  ])
    expect(normalizarAlergias(nada)).toEqual([]);
  for (const algo of ['sin alergias a mariscos pero frutos secos', 'no tolera la soja', 'nada de gluten'])
    expect(normalizarAlergias(algo)).toEqual([algo]);
  // «no» empties the list only when every entry denies; beside «gluten» it stays.
  expect(normalizarAlergias('no, sin gluten')).toEqual(['no', 'gluten']);
  expect(normalizarAlergias(Array.from({ length: 25 }, (_, i) => `alergia ${i}`))).toHaveLength(20);
});
