// What a caller says gets to whoever cooks or delivers it: two kitchens with printers, and a driver.
import { expect, test } from 'vitest';
import type { LineaPedido } from '../../comun/tipos/pedido.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { imprimirHojaRuta } from '../../server/services/impresion/impresionReparto.ts';
import { carta, montarCocinasEnCadaPrueba, salio } from '../elenco/cocinas.ts';
import { ana, imprenta, local } from '../elenco/escena.ts';
import { agente, descolgarEnCadaPrueba, voz } from '../elenco/voz.ts';

descolgarEnCadaPrueba();
montarCocinasEnCadaPrueba();

const aCasa = { tipo: 'domicilio', direccion: 'Sol 3, 2º B', nombre_cliente: 'Lola' };
/**
 * Sends the same order by either agent and gives back its id as a number. The own voice uses one
 * call id throughout, so a second order from it within a test belongs to the same call.
 */
const pedirA = {
  agente: async (args: object) =>
    (await agente.lograr('POST', '/api/pedidos-retell', { args })).pedido_id as number,
  voz: async (args: object) =>
    Number((await voz.lograr('POST', '/api/voz/pedido', { llamada_id: 'c1', args })).pedido_id),
};

test.each(['agente', 'voz'] as const)(
  '%s: what is said beside the dishes is on every paper',
  async (quien) => {
    const notas = 'Timbre roto, llamar al móvil';
    // 'Sin observaciones' and 'N/A' are ways of saying nothing, so the kitchen paper must carry
    // only the remark made for the whole order.
    const encargo = { items: [{ producto_id: carta.burger.id, notas: 'Sin observaciones', sin: 'N/A' }] };
    const id = await pedirA[quien]({ ...aCasa, ...encargo, notas, alergias: 'Ninguna.' });
    expect(await salio()).toEqual(['PLANCHA Timbre roto, llamar al móvil 1 Hamburguesa']);
    // An allergy answered with 'Ninguna.' must not print a warning, or the real ones would lose
    // their weight.
    expect(imprenta.salidas()[0]?.texto).not.toContain('ALERGIA');

    setConfig(local.db, 'impresora_nombre', 'Barra');
    const eva = local.db.sql.run`INSERT INTO repartidores (nombre) VALUES ('Eva')`.lastInsertRowid;
    // The order is put on the road with this driver, so that it is on the route sheet printed
    // next.
    local.db.sql.run`UPDATE pedidos SET estado = 'en_reparto', repartidor_id = ${eva} WHERE id = ${id}`;
    await imprimirHojaRuta(local.db, eva);
    // The remark has a line of its own on the driver's sheet, just above what is still to be paid.
    expect(imprenta.salidas('Barra')[0]?.texto).toMatch(/ {3}Timbre roto, llamar al móvil\n {3}Pendiente/);
  },
);

test('a text order keeps them too, but not the address once more, nor «ninguna»', async () => {
  // A remark is dropped when it only repeats the address, whatever its case, punctuation or
  // lead-in, but kept whole once it adds something, like the blue door. 'Sin cebolla' and 'No
  // llamar al timbre' start like an empty answer and still say something. The Cyrillic row guards
  // against treating text without Latin letters as blank.
  for (const [notas, queda] of [
    ['Para las 21:30', 'Para las 21:30'],
    ['sol 3, 2 B.', null],
    ['Entregar en Sol 3', null],
    ['Sol 3, portal azul', 'Sol 3, portal azul'],
    ['ninguna', null],
    ['Sin observaciones.', null],
    ['Sin cebolla', 'Sin cebolla'],
    ['No llamar al timbre', 'No llamar al timbre'],
    ['-', null],
    ['Без лука', 'Без лука'],
  ]) {
    const encargo = { ...aCasa, pedido: 'una hamburguesa', precio_total: 8, notas };
    expect((await ana.pedido(await pedirA.agente(encargo))).notas).toBe(queda);
  }
  // A pick-up has no address to compare with, and the remark must survive that too.
  const enLaBarra = { tipo: 'recogida', pedido: 'una hamburguesa', notas: 'Без лука' };
  expect((await ana.pedido(await pedirA.agente(enLaBarra))).notas).toBe('Без лука');
});

test.each([
  ['agente', 'Timbre roto. '.repeat(400)],
  ['voz', ['Timbre roto. '.repeat(400), { detalle: 'Timbre roto. '.repeat(400) }]],
] as const)('%s: remarks without end are cut, and the order is taken', async (quien, notas) => {
  // Each text is 5,200 characters long, and the own voice sends it inside a list, once as text and
  // once in an object. At least 299 whole repeats, 3,887 characters, have to be left.
  const id = await pedirA[quien]({ ...aCasa, items: [{ producto_id: carta.burger.id }], notas });
  expect((await ana.pedido(id)).notas).toMatch(/^(Timbre roto\. ){299}.*$/);
});

test('the same order, asked for again with as little to say, has not changed', async () => {
  const encargo = { ...aCasa, items: [{ producto_id: carta.burger.id }] };
  const id = await pedirA.voz({ ...encargo, notas: 'Sol 3', alergias: 'ninguna' });
  // The remarks differ in wording and place, but all come down to nothing said. So the second
  // order equals the first and leaves neither a notice nor history.
  await pedirA.voz({ ...aCasa, items: [{ ...encargo.items[0], notas: 'N/A' }], alergias: ['No'] });
  expect(await ana.pedido(id)).toMatchObject({ aviso_menu: null, historial: [] });
  // A real remark is a change, and the order is marked to be looked at again.
  await pedirA.voz({ ...encargo, notas: 'Para las 21:30' });
  expect((await ana.pedido(id)).aviso_menu).toBe('revisar');
});

// Kitchen 1 makes the pizzas and kitchen 2 the burgers. Prices are in cents per unit, and the
// parts must add up to 2001: 1000 + 1001 for two, 667 each for three. With three units at 667,
// each splits into 333 and 334, so 999 + 1002. A drink stays with the dish beside it, and what
// follows 'con' or stands in brackets is not cut off as a dish of its own.
test.each<[pedido: unknown, lineas: [texto: string, cantidad: number, precio: number, cocina: number][]]>([
  [
    'Dos pizzas carbonara y una hamburguesa',
    [
      ['Dos pizzas carbonara', 1, 1000, 1],
      ['una hamburguesa', 1, 1001, 2],
    ],
  ],
  [
    'una cocacola y 2 hamburguesas y tres pizzas carbonara y una hamburguesa',
    [
      ['una cocacola y 2 hamburguesas', 1, 667, 2],
      ['tres pizzas carbonara', 1, 667, 1],
      ['una hamburguesa', 1, 667, 2],
    ],
  ],
  [
    [{ producto: 'pizza carbonara y una hamburguesa', cantidad: 3, precio_unitario: 6.67 }],
    [
      ['pizza carbonara', 3, 333, 1],
      ['una hamburguesa', 3, 334, 2],
    ],
  ],
  [
    'pizza carbonara y unas hamburguesas y media pizza carbonara',
    [
      ['pizza carbonara', 1, 667, 1],
      ['unas hamburguesas', 1, 667, 2],
      ['media pizza carbonara', 1, 667, 1],
    ],
  ],
  ['hamburguesa con pizza carbonara y queso', [['hamburguesa con pizza carbonara y queso', 1, 2001, 1]]],
  [
    'pizza carbonara (con nata y una hamburguesa)',
    [['pizza carbonara (con nata y una hamburguesa)', 1, 2001, 1]],
  ],
])('each kitchen hears of its dishes in %j, at the same price', async (pedido, lineas) => {
  const id = await pedirA.agente({ tipo: 'mesa', pedido, precio_total: 20.01 });
  const { items, total } = await ana.pedido(id);
  const leidas = items.map(({ notas, cantidad, precio_unitario, cocina }: LineaPedido) => [
    notas,
    cantidad,
    precio_unitario,
    cocina,
  ]);
  // The total is compared as well, since a cent lost in the split would change what the customer
  // pays.
  expect([leidas, total]).toEqual([lineas, 2001]);
});

test('a dish whose name sounds like two goes whole to its own kitchen', async () => {
  const nombre = 'Hamburguesa y media pizza carbonara';
  // The name holds both the joining 'y' and a pizza of the other kitchen. The text may be cut only
  // at the second 'y', after the whole product name.
  crearProducto(local.db, { categoria_id: carta.burger.categoria_id, nombre, precio: 1200 });
  const pedido = `una ${nombre} y una pizza carbonara`;
  const { items } = await ana.pedido(await pedirA.agente({ tipo: 'mesa', pedido, precio_total: 22 }));
  expect(items.map(({ notas, cocina }) => [notas, cocina])).toEqual([
    [`una ${nombre}`, 2],
    ['una pizza carbonara', 1],
  ]);
});
