/*
 * Checks the icon for one name, then the choice across a list where earlier names take icons from
 * later ones, and last that rules and drawings name the same set of icons.
 */
import { expect, test } from 'vitest';
import { iconosComida } from '../../components/catalogo/iconosComida.tsx';
import { elegirIcono, iconoDeNombre, TODOS_LOS_ICONOS } from './iconosFamilia.ts';

test.each([
  ['Agua', 'botella'],
  ['Bebidas', 'refresco'],
  ['Zumos naturales', 'zumo'],
  ['Pizzas mitad y mitad', 'pizza-mitades'],
  ['Pizza al gusto', 'pizza-gusto'],
  ['Mitades', 'cloche'],
  ['Hot dogs', 'perrito'],
  ['Té e infusiones', 'cafe'],
  ['Cañas', 'cerveza'],
  ['Niños', 'infantil'],
  ['Tartas de cumpleaños', 'tarta'],
  ['!!', 'cloche'],
])('%s: %s', (nombre, icono) => {
  expect(iconoDeNombre(nombre)).toBe(icono);
});

test('families side by side get different icons while there are any', () => {
  expect(
    elegirIcono([
      'Pizzas',
      'Pizzas especiales',
      'Pizzas mitad',
      'Hamburguesas',
      'Bebidas',
      'Refrescos',
      'Otros',
      'Varios',
    ]),
  ).toEqual([
    'pizza-entera',
    'pizza-trozo',
    'pizza-mitades',
    'hamburguesa',
    'refresco',
    'lata',
    'cloche',
    'cubiertos',
  ]);
  // There are 43 icons in all, so the first 43 equal names exhaust them; the last two fall back to
  // their first choice, «cloche», instead of failing.
  const muchas = elegirIcono(Array(45).fill('Otros'));
  expect(new Set(muchas).size).toBe(43);
  expect(muchas.slice(43)).toEqual(['cloche', 'cloche']);
});

test('every icon that a rule names is drawn', () => {
  expect([...TODOS_LOS_ICONOS].sort()).toEqual(Object.keys(iconosComida).sort());
});
