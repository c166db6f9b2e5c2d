/*
 * Checks how normalizarCarta judges a document: which errors and warnings it gives, at which paths
 * and in which order, and what an accepted product turns into. Small builders wrap a fragment in
 * an otherwise valid menu, so that each row of a table shows only what it tests. Whole messages
 * are compared in the first test alone; the tables compare paths, cut down to the part below the
 * product or the extras. Since the lists must match exactly, an extra message fails a test as much
 * as a lost one.
 */
import { expect, test } from 'vitest';
import { normalizarCarta } from './cartaFormato.ts';

const archivo = (categorias: unknown) => ({ formato: 'tavol-carta', version: 1, categorias });
/**
 * The given fields are spread last, so a row can replace even the valid price.
 */
const conProducto = (campos: object) =>
  normalizarCarta(archivo([{ nombre: 'F', productos: [{ nombre: 'P', precio: 1, ...campos }] }]));
/**
 * Cuts by length without comparing the text: with PRODUCTO as the prefix,
 * 'categorias[0].productos[0].iva' becomes '.iva', and an error on the prefix itself becomes ''.
 */
const rutas = (mensajes: { ruta: string }[], prefijo = '') =>
  mensajes.map(({ ruta }) => ruta.slice(prefijo.length));
const PRODUCTO = 'categorias[0].productos[0]';
const muchos = <T>(cuantos: number, hacer: (i: number) => T) =>
  Array.from({ length: cuantos }, (_, i) => hacer(i));

test('a bad file gets all its errors, in order, and no menu', () => {
  // One document with faults at every level, which shows that a wrong format or version does not
  // stop the reading. ' PIZZÁS' must clash with 'Pizzas', and its null list is refused although a
  // missing one would be accepted.
  const visto = normalizarCarta({
    formato: 'otra-cosa',
    version: 2,
    futuro: true,
    categorias: [
      { nombre: ' ', productos: [{ nombre: 'Agua' }] },
      {
        nombre: 'Pizzas',
        productos: [
          { nombre: 'Margarita', precio: -1 },
          { nombre: 'margarita', precio: 5 },
          { nombre: 'Rara', precio: '9', cocina: 7 },
        ],
      },
      { nombre: ' PIZZÁS', productos: null },
    ],
  });
  expect(visto.errores.map(({ ruta, mensaje }) => `${ruta}: ${mensaje}`)).toEqual([
    'formato: debe ser "tavol-carta"',
    'version: esta versión de Tavol entiende la versión 1 del formato',
    'categorias[0].nombre: no puede estar vacío',
    'categorias[0].productos[0].precio: es obligatorio',
    'categorias[1].productos[0].precio: debe estar entre 0 y 100000',
    'categorias[1].productos[1].nombre: «margarita» está repetido en esta categoría (también en productos[0])',
    'categorias[1].productos[2].precio: debe ser un número',
    'categorias[1].productos[2].cocina: debe ser "familia" (la de su familia), 1, 2 o "ninguna"',
    'categorias[2].nombre: «PIZZÁS» está repetida (también en categorias[1]; no se distingue entre mayúsculas, tildes ni espacios)',
    'categorias[2].productos: debe ser una lista',
  ]);
  // An unknown field gives a warning only; it is the errors that leave carta null.
  expect(visto).toMatchObject({ ok: false, carta: null, advertencias: [{ ruta: 'futuro' }] });
});

// The limits are tried on both sides for families: 200 pass and 201 do not. Too many products are
// reported on categorias, as they are counted over the whole file, and a bad installation id gives
// no error at all.
test.each([
  ['null', null, ['']],
  ['no families', archivo([]), ['categorias']],
  ['200 families', archivo(muchos(200, (i) => ({ nombre: `F${i}` }))), []],
  ['201 families', archivo(muchos(201, (i) => ({ nombre: `F${i}` }))), ['categorias']],
  [
    '5001 products',
    archivo([{ nombre: 'F', productos: muchos(5001, (i) => ({ nombre: `${i}`, precio: 1 })) }]),
    ['categorias'],
  ],
  ['a bad installation id', { ...archivo([{ nombre: 'F' }]), instalacion: 'x'.repeat(65) }, []],
])('the whole document: %s', (_, documento, errores) => {
  expect(rutas(normalizarCarta(documento).errores)).toEqual(errores);
});

const tamano = { nombre: 'Tamaño', opciones: ['Grande'] };
/**
 * The condition spells its group and option otherwise than tamano does. The accepted case expects
 * the spelling of the target, 'Tamaño' and 'Grande'; the refused one puts borde first, because a
 * condition must point to an earlier group.
 */
const borde = { nombre: 'Borde', opciones: ['Sí'], solo_si: { grupo: 'tamano', opcion: 'GRANDE' } };

// Each row holds the fields, what they must become and the paths of the warnings. Prices turn into
// whole cents: 0.1 + 0.2 gives 30, and 1.005 gives 100. A null iva stays null, while a null cocina
// becomes undefined. A repeated ingredient is merged, and the ids keep step with the ingredients
// that remain, hence ['i4', undefined]. A minimum of 2 and a maximum of 9 over two options become
// a mandatory group with at most 2 selections, with a warning for each.
test.each<[object, object, string[]?]>([
  [{ precio: 0.1 + 0.2 }, { precio: 30 }],
  [{ precio: 1.005 }, { precio: 100 }],
  [
    { iva: null, pasos: null, cocina: null, descripcion: '', alergenos: null },
    { iva: null, pasos: {}, cocina: undefined, descripcion: '', alergenos: undefined },
  ],
  [{ alergenos: ['Lácteos', 'sin gluten', 'leche'] }, { alergenos: ['gluten', 'lacteos'] }],
  [
    {
      ingredientes: ['Queso', ' queso ', 'Tomate,'],
      ingredientes_ids: ['i4'],
      opciones: ['sin  QUESO', 'Sin sal'],
    },
    { ingredientes: ['Queso', 'Tomate'], ingredientesIds: ['i4', undefined], opciones: ['Sin sal'] },
    ['.ingredientes[2]', '.opciones'],
  ],
  [
    { canales: { web: true, constructor: true, barra: false }, pasos: { raro: 'x' } },
    { canales: { barra: false }, pasos: {} },
    ['.canales.web', '.canales.constructor', '.pasos.raro'],
  ],
  [
    { grupos: [{ nombre: 'G', minimo: 2, maximo: 9, opciones: ['x', { texto: 'y', suplemento: -0.5 }] }] },
    {
      grupos: [{ obligatorio: true, max_selecciones: 2, opciones: [{ suplemento: 0 }, { suplemento: -50 }] }],
    },
    ['.grupos[0].minimo', '.grupos[0].maximo'],
  ],
  [{ grupos: [tamano, borde] }, { grupos: [{}, { solo_si: { grupo: 'Tamaño', opcion: 'Grande' } }] }],
])('a product with %j is accepted', (campos, esperado, avisos = []) => {
  const { carta, advertencias } = conProducto(campos);
  // A refused file has no carta, so the chain gives undefined and the match fails.
  expect(carta?.categorias[0]?.productos[0]).toMatchObject(esperado);
  // Rows without a third element get an empty list, and so also assert that there is no warning.
  expect(rutas(advertencias, PRODUCTO)).toEqual(avisos);
});

// The expected paths follow the order in which the product is read, not that of the keys in the
// row: orden is written before iva, yet iva is reported first.
test.each([
  [{ opciones: null, grupos: null }, ['.opciones', '.grupos']],
  [{ alergenos: ['gluten', 'azucar'], ingredientes: 'queso' }, ['.ingredientes', '.alergenos[1]']],
  [{ orden: 2.5, iva: 101, alergenos_revisados: 'si' }, ['.iva', '.orden', '.alergenos_revisados']],
  [{ pasos: { orden: ['extras', 'extras'] } }, ['.pasos']],
  [
    { grupos: [{ nombre: 'G', minimo: 3, maximo: 2, opciones: [] }] },
    ['.grupos[0].opciones', '.grupos[0].minimo'],
  ],
  [
    { grupos: [{ nombre: 'G', opciones: [5, {}] }] },
    ['.grupos[0].opciones[0]', '.grupos[0].opciones[1].texto'],
  ],
  [{ grupos: [borde, tamano] }, ['.grupos[0].solo_si']],
])('a product with %j is refused', (campos, errores) => {
  expect(rutas(conProducto(campos).errores, PRODUCTO)).toEqual(errores);
});

test.each([
  [{ precio_defecto: 0.1 + 0.2, precios: [{ ingrediente: 'Queso, azul', precio: 1 }] }, []],
  [{ precio_defecto: 1.234 }, ['.precio_defecto']],
  [{ precios: [{ ingrediente: 'Queso' }, { precio: 1 }] }, ['.precios[0].precio', '.precios[1].ingrediente']],
  [
    { precios: ['Bacón', ' bacon '].map((ingrediente) => ({ ingrediente, precio: 1 })) },
    ['.precios[1].ingrediente'],
  ],
  ['mucho', ['']],
])('the extras %j', (extras, errores) => {
  const visto = normalizarCarta(archivo([{ nombre: 'F', extras }]));
  expect(rutas(visto.errores, 'categorias[0].extras')).toEqual(errores);
});
