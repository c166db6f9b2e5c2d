/*
 * Pins down the text rules that the menu shares: name keys, the parts of a note, extras written
 * and read back, names that mark special rows, and conditional steps. Most cases are tables of
 * input and expected result. Extras make a full circle, since the text one function writes is what
 * another must parse. The last test feeds steps and choices through one helper to see which steps
 * stay active.
 */
import { describe, expect, test } from 'vitest';
import {
  claveBase,
  esParteExtra,
  esPasoDeExtras,
  esProductoGrande,
  leerParteExtra,
  sinImporte,
  textoExtra,
} from './extras.ts';
import { esCategoriaDeSistema, esProductoDeSistema } from './filasDeSistema.ts';
import { clave, clavesDeOpcion, limpiarIngrediente } from './nombres.ts';
import { esParteSin, partesDeNota, sinesDeNota } from './notas.ts';
import { pasosActivos } from './pasos.ts';

describe('names', () => {
  // Accents, case and runs of white space vanish, the no-break space included, while «½» and
  // «(+18)» survive. A missing name gives an empty key.
  test.each([
    ['  Lácteos ', 'lacteos'],
    ['JAMÓN\tYork', 'jamon york'],
    ['Año', 'ano'],
    ['½ barbacoa (+18)', '½ barbacoa (+18)'],
    [12, '12'],
    [undefined, ''],
    ['\n\u00a0 ', ''],
  ])('the key of %j is %j', (texto, esperada) => expect(clave(texto)).toBe(esperada));

  // The candidates go from the literal key to the loosest: first as said, then with the half
  // written as «mitad», then without a leading «mitad». «1/2» keeps «mitad» at the end because
  // nothing else would be left, and «Mediana» shows that «media» counts only as a whole word.
  test.each([
    ['½ Barbacoa', '½ barbacoa', 'mitad barbacoa', 'barbacoa'],
    ['Mitad-Barbacoa', 'mitad-barbacoa', 'mitad barbacoa', 'barbacoa'],
    ['Pizza 1/2 barbacoa', 'pizza 1/2 barbacoa', 'pizza mitad barbacoa', 'pizza mitad barbacoa'],
    ['1/2', '1/2', 'mitad', 'mitad'],
    ['Media ración', 'media racion', 'mitad racion', 'mitad racion'],
    ['Mediana', 'mediana', 'mediana', 'mediana'],
  ])('a voice that says %j means %j, or else %j, or else %j', (texto, ...claves) =>
    expect(clavesDeOpcion(texto)).toEqual(claves),
  );

  // A comma, semicolon or line break left inside an ingredient would split it into two parts once
  // written in a note.
  test('an ingredient never holds what separates the parts of a note', () => {
    expect(limpiarIngrediente('Queso, rallado;\n fino')).toBe('Queso rallado fino');
    expect(limpiarIngrediente('x'.repeat(61))).toHaveLength(60);
  });
});

describe('notes', () => {
  // The comma of «+1,20 €» must not cut the amount in two, and «queso,2 panes» stays whole as
  // well. Before a letter a comma splits even without a space, and empty pieces are dropped.
  test.each([
    ['Grande, extra bacón +1,20 €, poco hecha', ['Grande', 'extra bacón +1,20 €', 'poco hecha']],
    ['Grande,,  ,poco hecha,', ['Grande', 'poco hecha']],
    ['queso,2 panes', ['queso,2 panes']],
    ['Patatas gajo, Cerveza (+18)', ['Patatas gajo', 'Cerveza (+18)']],
    [null, []],
  ])('%j has its parts', (nota, partes) => expect(partesDeNota(nota)).toEqual(partes));

  // A removal may start in the middle of a part, but «sin» must be a whole word. It ends at a
  // separator, a closing bracket or «con»; «ni» does not end it, so «pollo ni cebolla» is one
  // removal.
  test.each([
    ['mitad Barbacoa (sin pollo)', ['pollo']],
    ['Grande sin pollo ni cebolla', ['pollo ni cebolla']],
    ['sin cebolla con doble queso', ['cebolla']],
    ['poco hecha, SIN sal!; sin masa fina', ['sal', 'masa fina']],
    ['sinceramente, asin queso', []],
  ])('%j removes what it says', (nota, quitados) => expect(sinesDeNota(nota)).toEqual(quitados));

  test('only a part that begins with «sin» is a removal', () => {
    expect(['SIN  Queso', ' sin x', 'sin ', 'sinqueso', 'poco hecha sin sal'].map(esParteSin)).toEqual([
      true,
      true,
      false,
      false,
      false,
    ]);
  });
});

describe('extras', () => {
  // The amount covers all units: 2 at 120 cents are written as 2,40 €, and reading divides 240 by
  // 2 to get 120 again. A text that already starts with «extra» does not get the word twice, and a
  // zero supplement writes no amount.
  test.each([
    [{ texto: 'Bacón', veces: 1, suplemento: 120 }, 'extra bacón +1,20 €', 120, 120],
    [{ texto: 'Bacón', veces: 2, suplemento: 120 }, 'doble extra bacón +2,40 €', 240, 120],
    [
      { texto: 'Extra de mozzarella', veces: 3, suplemento: 120 },
      'triple extra de mozzarella +3,60 €',
      360,
      120,
    ],
    [{ texto: 'Anchoas', veces: 4, suplemento: -160 }, '4x extra anchoas -6,40 €', -640, -160],
    [
      { texto: 'Trufa', veces: 10, suplemento: 1_000_000 },
      '10x extra trufa +100000,00 €',
      10_000_000,
      1_000_000,
    ],
    [{ texto: 'Pepinillos', veces: 1, suplemento: 0 }, 'extra pepinillos', 0, 0],
  ])('%j is written and read back', (parte, texto, importe, unidad) => {
    expect(textoExtra(parte)).toBe(texto);
    expect(leerParteExtra(texto)).toMatchObject({ veces: parte.veces, importe, unidad });
    expect(sinImporte(texto)).not.toMatch(/€/);
  });

  test('hand-typed parts', () => {
    expect(leerParteExtra('0x extra queso +1,00 €')).toMatchObject({ veces: 1, unidad: 100 });
    // An amount needs decimals to be read, so «+1 €» remains in the name and the price is 0.
    expect(leerParteExtra('extra bacón +1 €')).toMatchObject({ nombre: 'extra bacón +1 €', importe: 0 });
    expect(leerParteExtra('sin queso')).toBeNull();
    expect([esParteExtra('Extra de queso'), esParteExtra('extras')]).toEqual([true, false]);
  });

  // «doble» is dropped only in front of «extra»; «doble carne» keeps it.
  test.each([
    ['Extra de mozzarella', 'mozzarella'],
    ['2x EXTRA DEL queso', 'queso'],
    ['doble carne', 'doble carne'],
  ])('%j is looked for as %j', (texto, esperada) => expect(claveBase(texto)).toBe(esperada));

  test('what a name says of a step or a product', () => {
    expect(['¿Quieres algún extra?', 'Extras primera', 'Extraordinario'].map(esPasoDeExtras)).toEqual([
      true,
      true,
      false,
    ]);
    // The size counts only in brackets; as a plain word it is part of the name.
    expect(['Pizza X ( Grande )', 'Pizza grande'].map(esProductoGrande)).toEqual([true, false]);
    expect(['coste EXTRA ', 'Coste extra grande'].map(esProductoDeSistema)).toEqual([true, false]);
    expect(['Bebidas ( no tocar )', 'Bebidas no tocar'].map(esCategoriaDeSistema)).toEqual([true, false]);
  });
});

// Names are compared without regard to case: «mitad» finds «Mitad» and «KEBAB» finds «Kebab».
test('a conditional step follows the nearest earlier step of that name, along the whole chain', () => {
  const paso = (nombre: string, grupo?: string, opcion = '') => ({
    nombre,
    solo_si: grupo ? { grupo, opcion } : null,
  });
  const pasos = [
    paso('Mitad'),
    paso('Mitad'),
    paso('Salsa', 'mitad', 'KEBAB'),
    paso('Picante', 'Salsa', 'Roja'),
    paso('Suelto', 'No existe', 'Nada'),
  ];
  // The two steps called «Mitad» are told apart by object identity, which is why the choices are
  // looked up with indexOf and not by name.
  const activos = (elegidos: string[][], siRota: boolean) =>
    pasosActivos(pasos, (p) => elegidos[pasos.indexOf(p)] ?? [], siRota);
  // The nearer «Mitad» has «Pollo», so «Salsa» is off, and «Picante» falls with it although «Roja»
  // is chosen. «Suelto» names no existing step and takes the value of siRota.
  expect(activos([['Kebab'], ['Pollo'], ['Roja']], true)).toEqual([true, true, false, false, true]);
  expect(activos([['Pollo'], ['Kebab'], ['Roja']], false)).toEqual([true, true, true, true, false]);
});
