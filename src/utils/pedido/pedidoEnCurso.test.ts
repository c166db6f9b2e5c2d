/*
 * Checks the rules of the order in progress without any screen: when an added product joins an
 * existing line, what the totals come to, and what a menu read again does to the lines. Orders are
 * built by chaining the same change functions that the module exports, starting from a new order.
 * The results are then compared as quantities for each line, as amounts in cents, or by object
 * identity.
 */
import { expect, test } from 'vitest';
import { grupo, producto } from '../../../test/elenco/productoSuelto.ts';
import { conciliarConCarta } from './conciliarConCarta.ts';
import {
  anadirConOpciones,
  anadirLibre,
  anadirProducto,
  cambiarLinea,
  type EleccionDeMenu,
  invitarLinea,
  type PedidoEnCurso,
  pedidoNuevo,
  sumarUnidades,
} from './pedidoEnCurso.ts';
import { calcularTotales } from './totalesPedido.ts';

type Cambio = (pedido: PedidoEnCurso) => PedidoEnCurso;

/**
 * Applies the changes from left to right, each on the order that the one before returned.
 */
const tras = (...cambios: Cambio[]): PedidoEnCurso =>
  cambios.reduce((pedido, cambio) => cambio(pedido), pedidoNuevo());
/**
 * Line ids are random, so the id is read only when the change runs. On an order without lines it
 * passes an empty id.
 */
const enPrimera =
  (cambio: (lineaId: string) => Cambio): Cambio =>
  (pedido) =>
    cambio(pedido.items[0]?.lineaId ?? '')(pedido);

const cana = producto();
/**
 * A complete choice, of which a case states only the fields that matter to it.
 */
const menu = (datos: Partial<EleccionDeMenu>): EleccionDeMenu => ({
  ids: [1, 2],
  textos: [],
  precio: 900,
  notas: [],
  extras: [],
  ...datos,
});
/**
 * Two extras that differ in text and times, so that listing them in either order tests the sorting
 * in the comparison key.
 */
const [huevo, pan] = [
  { texto: 'Huevo', veces: 2, suplemento: 100 },
  { texto: 'Pan', veces: 1, suplemento: 50 },
];

// Each row holds a name, the changes, and the quantities expected line by line: `[2]` is one line
// of two units, `[1, 1]` two separate lines.
test.each<[string, Cambio[], number[]]>([
  ['the same product twice', [anadirProducto(cana), anadirProducto(cana)], [2]],
  [
    'a line with a note stands alone',
    [
      anadirProducto(cana),
      enPrimera((id) => cambiarLinea(id, { nota: 'sin alcohol' })),
      anadirProducto(cana),
    ],
    [1, 1],
  ],
  [
    'a treat stands alone',
    [anadirProducto(cana), enPrimera((id) => invitarLinea(id, 'invitacion')), anadirProducto(cana)],
    [1, 1],
  ],
  [
    'a treat of free price stands alone',
    [
      anadirLibre(cana, 'Hielo', 100),
      enPrimera((id) => invitarLinea(id, 'invitacion')),
      anadirLibre(cana, 'Hielo', 100),
    ],
    [1, 1],
  ],
  [
    'the same choices in another order',
    [
      anadirConOpciones(cana, menu({ ids: [2, 1], extras: [huevo, pan] })),
      anadirConOpciones(cana, menu({ ids: [1, 2], extras: [pan, huevo] })),
    ],
    [2],
  ],
  [
    'another extra, another note',
    [
      anadirConOpciones(cana, menu({ extras: [huevo] })),
      anadirConOpciones(cana, menu({ extras: [pan] })),
      anadirConOpciones(cana, menu({ extras: [pan], notas: ['sin sal'] })),
    ],
    [1, 1, 1],
  ],
  [
    'free price: the same thing at the same price',
    [anadirLibre(cana, 'Hielo', 100), anadirLibre(cana, 'Hielo', 100), anadirLibre(cana, 'Hielo', 150)],
    [2, 1],
  ],
  [
    'the last unit takes its line along',
    [anadirProducto(cana), enPrimera((id) => sumarUnidades(id, -1))],
    [],
  ],
])('%s', (_, cambios, cantidades) => {
  expect(tras(...cambios).items.map(({ cantidad }) => cantidad)).toEqual(cantidades);
});

// Two units of 350 and a charge of 100 make 800, and 800 / 1.1 leaves a base of 727.27. The staff
// discount reaches the charge as well: 2 × 210 + 60 = 480, which is 320 less. Treats and a free
// price of 0 bring everything to zero, discount included.
test.each([
  [
    'full price',
    {},
    [{ importe: 100 }],
    false,
    { total: 800, sinDescuento: 800, descuento: 0, base: 727.27 },
  ],
  [
    'staff discount',
    {},
    [{ importe: 100 }],
    true,
    { total: 480, sinDescuento: 800, descuento: 320, base: 436.36 },
  ],
  [
    'a treat',
    { invitacion: 'invitacion' as const },
    [],
    true,
    { total: 0, sinDescuento: 0, descuento: 0, base: 0 },
  ],
  [
    'free of charge by price',
    { precioLibre: 0 },
    [],
    false,
    { total: 0, sinDescuento: 0, descuento: 0, base: 0 },
  ],
])('totals: %s', (_, cambio, cargos, descuentoPersonal, esperado) => {
  // The line is added first and then changed, so each case can set its treat or free price on two
  // units.
  const { items } = tras(
    anadirProducto(cana),
    enPrimera((id) => cambiarLinea(id, { cantidad: 2, ...cambio })),
  );
  const totales = calcularTotales(items, 10, cargos, descuentoPersonal);
  // The base comes unrounded, so it is rounded to two decimals before comparing; `iva` is left out
  // of the match and checked through the sum below.
  expect({ ...totales, base: Math.round(totales.base * 100) / 100 }).toMatchObject(esperado);
  // Close, not equal: the division leaves floating-point remainders.
  expect(totales.base + totales.iva).toBeCloseTo(totales.total);
});

test('a menu read again: nothing new is no change; what is gone leaves with a word', () => {
  const tamano = grupo('Tamaño', [{ texto: 'Grande', suplemento: 100 }]);
  const [grande] = tamano.opciones;
  const pizza = producto({ id: 2, nombre: 'Pizza', precio: 900, grupos: [tamano] });
  const pedido = tras(
    anadirProducto(cana),
    anadirConOpciones(pizza, menu({ ids: [grande?.id ?? 0], precio: 1000 })),
  );
  // Cloned so that no product is the same object as before; only equal content can explain that
  // the very same order comes back.
  const leida = structuredClone([cana, pizza]);
  expect(conciliarConCarta(pedido, leida).pedido).toBe(pedido);

  // A saved product gives its options new ids; the uid stays.
  const guardada = structuredClone(pizza);
  // The uid is left alone while id, text and supplement change. The line must follow it to id 77,
  // and its price goes from 1000 to 900 + 150 = 1050.
  Object.assign(guardada.grupos[0]?.opciones[0] ?? {}, { id: 77, texto: 'XL', suplemento: 150 });
  const { pedido: alDia, avisos } = conciliarConCarta(pedido, [cana, guardada]);
  expect(alDia.items[1]?.menu).toMatchObject({ ids: [77], precio: 1050 });
  expect(avisos).toEqual([]);

  // Both ways of leaving at once: the first product is missing from the menu, the second is there
  // without the chosen option. The messages follow the order of the lines.
  expect(conciliarConCarta(pedido, [{ ...pizza, grupos: [] }])).toMatchObject({
    pedido: { items: [] },
    avisos: [
      '«Caña» ya no está en la carta: se ha quitado del pedido.',
      '«Pizza» ha cambiado en la carta: vuelve a añadirlo.',
    ],
  });
});
