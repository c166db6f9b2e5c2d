import { expect, it } from 'vitest';
import { modificacionesDeCocina } from './modificacionesCocina.ts';

const leer = (nota: string, ...partes: number[][]): string[] =>
  modificacionesDeCocina(nota, ...partes).map(({ texto, sangria }) => ' '.repeat(sangria - 3) + texto);

it.each<[nota: string, filas: string[], partesExtra?: number[], partesElegidas?: number[]]>([
  ['Grande, sin cebolla, extra bacón +1,20 €', ['(Grande)', '- CEBOLLA', '+ BACÓN']],
  // Removals come before extras, whatever the note says.
  ['extra anchoas +1,60 €, sin cebolla', ['- CEBOLLA', '+ ANCHOAS']],
  ['sin queso, sin cebolla, poco hecha', ['(poco hecha)', '- QUESO', '- CEBOLLA']],
  ['doble extra de bacón +2,40 €, Cerveza (+18)', ['(Cerveza +18)', '+ DOBLE BACÓN']],
  [
    'Mediana, Extra de mozzarella, Queso extra, Doble masa, Sin gluten, + Atún, sin champiñones',
    ['(Mediana)', '+ QUESO', '+ DOBLE MASA', '+ ATÚN', '(SIN GLUTEN)', '- CHAMPIÑONES', '+ MOZZARELLA'],
    [1, 2, 3, 4, 5],
  ],
  ['Fina, Sin sirope extra, Bacón x2', ['(Fina)', '+ BACÓN X2', '(SIN SIROPE EXTRA)'], [1, 2]],
  // A removal hangs under the option that it names, when that option was chosen.
  [
    'Ensalada, Cola, sin tomate (Ensalada), sin hielo (Agua)',
    ['(Ensalada)', '  - TOMATE', '(Cola)', '- HIELO - AGUA'],
  ],
  [
    'Grande, 1/2 5 Quesos, 1/2 Capricho, sin orégano (1/2 5 Quesos), sin jamón york (1/2 Capricho)',
    ['(Grande)', '(1/2 5 Quesos)', '  - ORÉGANO', '(1/2 Capricho)', '  - JAMÓN YORK'],
  ],
  // Halves keep the order of the note: what a half was given in its own step stands under it.
  [
    '1/2 Barbacoa, Extra de bacón, Doble masa, 1/2 Cuatro Quesos, Salsa barbacoa, sin aceitunas',
    [
      '(1/2 Barbacoa)',
      '  + BACÓN',
      '  + DOBLE MASA',
      '(1/2 Cuatro Quesos)',
      '  + SALSA BARBACOA',
      '- ACEITUNAS',
    ],
    [1, 2, 4],
  ],
  // A size of that name is no extra; what was typed by hand still is.
  ['Extra grande, sin sal, extra queso', ['(Extra grande)', '- SAL', '+ QUESO'], [], [0, 1]],
])('the kitchen reads «%s»', (nota, filas, partesExtra = [], partesElegidas = []) => {
  expect(leer(nota, partesExtra, partesElegidas)).toEqual(filas);
});
