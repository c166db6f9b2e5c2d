/*
 * Checks the life of a sheet without drawing any screen: a stored product is opened with
 * `fichaDe`, changed by the same functions that the cards use, and turned into the body to send.
 * The cases share one product and one first sheet, so they depend on changes that return new
 * values and leave those two alone. Further tests cover the order and numbering of the steps, the
 * notice about what a server dropped, and ingredients turned into options.
 */
import { expect, test } from 'vitest';
import type { CuerpoDeProducto, ProductoCompleto } from '../../../../comun/tipos/producto.ts';
import { numerarPasos } from '../../../utils/catalogo/gruposEnEditor.ts';
import {
  anadirIngredientesComoOpciones,
  conGrupoCambiado,
  conGrupoClonado,
  conGrupoNuevo,
  conPasoMovido,
  secuenciaDe,
  sinGrupo,
} from './cambiosDePasos.ts';
import { cuerpoDeProducto, type Ficha, fichaDe, loQueNoSeGuardo } from './ficha.ts';

/**
 * `suplemento` is in cents here, as stored; the sheet holds it as text in euros, so -50 becomes
 * «-0.50».
 */
const opcion = (uid: number, texto: string, suplemento = 0) => ({
  uid,
  texto,
  suplemento,
  producto_id: null,
  articulo: null,
});
const TAMANO = {
  uid: 1,
  nombre: 'Tamaño',
  obligatorio: true,
  max_selecciones: 1,
  opciones: [opcion(1, 'Grande', 150)],
};
const SALSA = { ...TAMANO, uid: 2, nombre: 'Salsa', opciones: [opcion(2, 'Brava', -50)] };
/**
 * The condition is stored with the names in plain lower case, «tamano» and «grande», while the
 * body sent back is expected to carry them as written in the groups.
 */
const PIZZA = {
  nombre: 'Pizza',
  precio: 1250,
  iva_porcentaje: 5,
  disponible: 1,
  stock_gestionado: 1,
  stock_actual: 7,
  ingredientes: ['Queso'],
  titulos_pasos: {},
  grupos: [
    { ...TAMANO, solo_si: null },
    { ...SALSA, solo_si: { grupo: 'tamano', opcion: 'grande' } },
  ],
} as ProductoCompleto;

type Cambio = (ficha: Ficha) => Partial<Ficha>;
const inicial = fichaDe(PIZZA);
/**
 * Applies the changes in order, each on the result of those before it. Only the outer object is
 * copied, which is enough because the changes replace lists instead of altering them.
 */
function tras(...cambios: Cambio[]): Ficha {
  const ficha = { ...inicial };
  for (const cambio of cambios) Object.assign(ficha, cambio(ficha));
  return ficha;
}
const guardar = (...cambios: Cambio[]) => cuerpoDeProducto(tras(...cambios), inicial);
/**
 * Changes the options of whichever group is second when it runs, so its place after a move
 * matters.
 */
const enLaSalsa =
  (cambio: object): Cambio =>
  (ficha) =>
    conGrupoCambiado(ficha, ficha.grupos[1]?._id ?? '', ({ opciones }) => ({
      opciones: opciones.map((suya) => ({ ...suya, ...cambio })),
    }));

test('only what was edited is sent, and all of a new product', () => {
  // «queso» is already there as «Queso», and «Jamón» is saved although it was never added from the
  // field.
  expect(guardar(() => ({ precio: '13,5 €', escrito: 'queso; Jamón' }))).toEqual({
    precio: 1350,
    ingredientes: ['Queso', 'Jamón'],
  });
  expect(guardar(() => ({ stock: '', disponible: false }))).toEqual({ stock_actual: 0, disponible: false });
  // `grupos` is compared and sent as one value, so an edit in Salsa brings Tamaño along unchanged.
  // The blank supplement counts as 0.
  expect(guardar(enLaSalsa({ suplemento: '' }))).toEqual({
    grupos: [
      TAMANO,
      { ...SALSA, opciones: [opcion(2, 'Brava')], solo_si: { grupo: 'Tamaño', opcion: 'Grande' } },
    ],
  });
  // An empty first sheet fails the check for name and price, and that failure is what makes
  // `cuerpoDeProducto` send everything.
  expect(cuerpoDeProducto({ ...inicial, precioLibre: false }, fichaDe())).toMatchObject({
    nombre: 'Pizza',
    precio: 1250,
    coste: null,
    precio_libre: false,
  });
});

// The last two cases break the condition without editing it: Salsa depends on Tamaño, which is
// either removed or left behind it.
test.each<[string, Cambio]>([
  ['El precio debe', () => ({ precio: '-1' })],
  ['El precio debe', () => ({ precio: '1.200' })],
  ['El coste', () => ({ coste: 'abc' })],
  ['Las unidades disponibles', () => ({ stock: '24 latas' })],
  ['Las unidades disponibles', () => ({ stock: '-3' })],
  ['El suplemento de "Brava"', enLaSalsa({ suplemento: '1.5 cada' })],
  [
    'En el paso «Salsa», «Elegir hasta»',
    (ficha) => conGrupoCambiado(ficha, ficha.grupos[1]?._id ?? '', () => ({ max_selecciones: 'dos' })),
  ],
  ['«Salsa» no tiene ninguna opción con nombre', enLaSalsa({ texto: ' ', producto_id: 3 })],
  ['Hay un paso sin nombre', conGrupoNuevo],
  ['«Salsa» solo sale si', (ficha) => sinGrupo(ficha, 0)],
  ['«Salsa» solo sale si', (ficha) => conPasoMovido(ficha, 1, -1)],
])('it is refused with «%s…»', (mensaje, cambio) => {
  expect(guardar(cambio)).toMatchObject({ error: expect.stringContaining(mensaje) });
});

/**
 * Takes Salsa from position 1 to 2, past the ingredients, which turns the default order into one
 * of the user's.
 */
const bajarSalsa: Cambio = (ficha) => conPasoMovido(ficha, 1, 1);

test.each<[string, Cambio[]]>([
  ['Tamaño Salsa + ingredientes extras opciones', [conGrupoNuevo]],
  ['Tamaño ingredientes Salsa extras opciones +', [bajarSalsa, conGrupoNuevo]],
  [
    'Tamaño Tamaño (copia) ingredientes Salsa extras opciones',
    [bajarSalsa, (ficha) => conGrupoClonado(ficha, 0)],
  ],
  ['ingredientes Salsa extras opciones', [bajarSalsa, (ficha) => sinGrupo(ficha, 0)]],
])('the steps end as %s', (esperado, cambios) => {
  const ficha = tras(...cambios);
  // Numbers are positions in `ficha.grupos`, and texts are fixed steps. A group without a name is
  // written as «+».
  const pasos = secuenciaDe(ficha).map((paso) =>
    typeof paso === 'number' ? ficha.grupos[paso]?.nombre || '+' : paso,
  );
  expect(pasos.join(' ')).toBe(esperado);
});

// The only extra is queso, which the pizza already has as an ingredient, so the extras step is
// expected to count as empty.
test('only the steps that the sale will ask are numbered', () => {
  const ficha = tras(bajarSalsa, conGrupoNuevo);
  const extras = [{ texto: 'queso', suplemento: 80, ingrediente: true as const }];
  expect(numerarPasos(secuenciaDe(ficha), { ...ficha, extras })).toEqual([
    'Paso 1',
    'Paso 2',
    'Paso 3',
    'sin contenido: no sale',
    'sin contenido: no sale',
    'sin opciones: no se guarda ni sale',
  ]);
});

test('what a server drops is told, and the default order is never sent', () => {
  // `movido` carries an order. In `devuelto` the second move cancels the first, so no order goes,
  // and the edit to «Alioli» is what makes `grupos` part of the body.
  const [movido, devuelto] = [
    guardar(bajarSalsa),
    guardar(bajarSalsa, (ficha) => conPasoMovido(ficha, 2, -1), enLaSalsa({ texto: 'Alioli' })),
  ] as [CuerpoDeProducto, CuerpoDeProducto];
  const sinCondiciones = PIZZA.grupos.map((grupo) => ({ ...grupo, solo_si: null }));
  expect(loQueNoSeGuardo(devuelto, PIZZA)).toBe('');
  // The groups are missing as well, but the order is checked first and its message is the one
  // returned.
  expect(loQueNoSeGuardo(movido, { ...PIZZA, grupos: [] })).toContain('el orden de los pasos');
  expect(loQueNoSeGuardo(devuelto, { ...PIZZA, grupos: [] })).toContain('han guardado 2 pasos');
  expect(loQueNoSeGuardo(devuelto, { ...PIZZA, grupos: sinCondiciones })).toContain('las condiciones');
});

// Matching ignores case, so «brava» is not added again. A blank cost is valid and means 0, whereas
// «abc» leaves the options as they were.
test.each([
  ['0,5', ['brava', 'Queso'], 'Añadidos 1 ingrediente con +0,50 €.', ['-0.50', '0.50']],
  ['', ['Brava'], 'Todos los ingredientes ya están en este paso.', ['-0.50']],
  ['abc', ['Queso'], 'Escribe un coste válido (por ejemplo 0,50).', ['-0.50']],
])('ingredients become options at the cost «%s»', (coste, ingredientes, mensaje, suplementos) => {
  expect(
    anadirIngredientesComoOpciones(inicial.grupos[1] as Ficha['grupos'][0], ingredientes, coste),
  ).toMatchObject({
    mensaje,
    opciones: suplementos.map((suplemento) => ({ suplemento })),
  });
});
