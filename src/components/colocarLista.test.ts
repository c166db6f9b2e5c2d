/*
 * Checks where a selector's list is placed: whole positions in a window of 1000 by 800, then the
 * clamped values in a tiny one.
 */
import { expect, test } from 'vitest';
import { colocarLista } from './colocarLista.ts';

const ventana = { ancho: 1000, alto: 800 };
const boton = (left: number, top: number, width = 200) => ({ left, top, bottom: top + 44, width });

// For the button at top 700, 44 px are left below and 688 above, so the list opens upwards, 800 -
// 700 + 6 = 106 from the foot.
test.each([
  ['below when there is room', boton(100, 100), {}, { left: 100, width: 260, maxHeight: 560, top: 150 }],
  ['above near the foot', boton(100, 700), {}, { left: 100, width: 260, maxHeight: 560, bottom: 106 }],
  [
    'inside the window at the right',
    boton(900, 100, 90),
    {},
    { left: 732, width: 260, maxHeight: 560, top: 150 },
  ],
  [
    'a grid is wider',
    boton(100, 100),
    { rejilla: true },
    { left: 100, width: 340, maxHeight: 560, top: 150 },
  ],
  ['as wide as its button', boton(100, 100, 400), {}, { left: 100, width: 400, maxHeight: 560, top: 150 }],
])('the list opens %s', (_, sobre, { rejilla = false }: { rejilla?: boolean }, sitio) => {
  expect(colocarLista(sobre, ventana, rejilla)).toEqual(sitio);
});

// Here 94 px below beat 88 above, and both are too little, so the height is raised to its floor of
// 160.
test('in a tiny window it keeps its edges and a readable height', () => {
  expect(colocarLista(boton(0, 100), { ancho: 300, alto: 250 }, true)).toMatchObject({
    left: 8,
    width: 284,
    maxHeight: 160,
  });
});
