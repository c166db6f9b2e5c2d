/*
 * Drives the board store and the news store together, as the screen does. Orders go in through
 * `cargarTablero`, `oir` or `oirNuevo`; the subscription hands the resulting list to `mirar`; the
 * tests then read the marks left on the cards and count the beeps. The clock moves only by hand.
 * Saved memory lasts for one test, so opening a second board within a test acts as a reload of the
 * page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LineaPedido, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { pedidoDePrueba } from '../pedidoDePrueba.ts';
import { crearTablero } from './almacenTablero.ts';
import { cambiosDe } from './loVisto.ts';
import { crearNovedades, porNovedad } from './novedades.ts';

/**
 * The position gives the product's id: Pizza 1, Calzone 2, Cola 3.
 */
const PLATOS = ['Pizza', 'Calzone', 'Cola'];
const HORNO = 2;

/** "2 Pizza sin queso; 1 Cola": the drink is another kitchen's. */
const lineasDe = (texto: string): LineaPedido[] =>
  texto
    .split('; ')
    .filter(Boolean)
    .map((linea, i) => {
      // "1 Pizza sin queso" gives 1 unit, the dish "Pizza" and the note "sin queso"; without
      // further words the note is null. Line ids are positions in the text, so a later version of
      // an order uses the same ids again.
      const [unidades, plato = '', ...nota] = linea.split(' ');
      return {
        id: i + 1,
        producto_id: PLATOS.indexOf(plato) + 1,
        producto_nombre: plato,
        cantidad: Number(unidades),
        notas: nota.join(' ') || null,
        cocina: plato === 'Cola' ? 1 : HORNO,
      } as LineaPedido;
    });

/**
 * Each order built is stamped one second after the one before; it starts again with each test.
 */
let segundo = 0;
/**
 * The kitchens follow from the lines, without repeats: "1 Pizza; 1 Cola" is for 2 and 1, and an
 * empty text has neither lines nor kitchens. `datos` goes last, so a test can override any of it.
 */
const pedido = (platos: string, { alergias = [], ...datos }: Partial<PedidoListado> = {}): PedidoListado =>
  pedidoDePrueba({
    items: lineasDe(platos),
    cocinas: [...new Set(lineasDe(platos).flatMap(({ cocina }) => cocina ?? []))],
    alergias,
    updated_at: `2026-10-29 12:00:${String(++segundo).padStart(2, '0')}`,
    ...datos,
  });

beforeEach(() => {
  segundo = 0;
  // A new map for each test: what one kitchen was shown must not leak into the next test.
  const guardado = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (clave: string) => guardado.get(clave) ?? null,
    setItem: (clave: string, texto: string) => guardado.set(clave, texto),
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

/** The board of the oven, opened with these orders; time passes only when told to. */
async function abrirHorno(...pedidos: PedidoListado[]) {
  // An object, so that a test can move the time after the clock function has been handed over.
  const reloj = { ms: 0 };
  const pitar = vi.fn();
  const novedades = crearNovedades(pitar, () => reloj.ms);
  const tablero = crearTablero(novedades.anunciar);
  // Must come before the load: `mirar` does nothing while no kitchen is open.
  novedades.abrir(HORNO);
  // Takes the place of the hook `usarNovedades`. Without the check, a look at a board not yet
  // loaded would count as the first one and save an empty memory over the kept one.
  tablero.datos.suscribir(() => {
    if (tablero.datos.leer().cargado) novedades.mirar(tablero.datos.leer().pedidos);
  });
  const cargar = (...nuevos: PedidoListado[]) =>
    tablero.cargarTablero({
      // The drivers are refused, and the orders have to load all the same.
      getTablero: async () => ({ pedidos: nuevos, anteriores: 0 }),
      getRepartidores: () => Promise.reject(new Error('Sin permiso')),
    });
  // The marks of one card as text: those on its lines first, then what was taken off, then
  // allergies. An order without news is not in the store and gives an empty list.
  const marcas = (id = 1): string[] => {
    const recuerdo = novedades.datos.leer().get(id);
    const suyo = tablero.datos.leer().pedidos.find((uno) => uno.id === id);
    if (!recuerdo || !suyo) return [];
    const { lineas, quitados, alergias } = cambiosDe(recuerdo, suyo);
    return [
      ...suyo.items.flatMap((linea) =>
        (lineas.get(linea.id) ?? []).map((cambio) => `${linea.producto_nombre} ${cambio}`),
      ),
      ...quitados.map((quitado) => `Quitado ${quitado}`),
      ...alergias.map((alergia) => `Nueva ${alergia}`),
    ];
  };
  await cargar(...pedidos);
  return { novedades, tablero, pitar, reloj, cargar, marcas };
}

// Each row has the versions of one order, the first being what the kitchen was sent, and the marks
// left after the last. With 1, 3 and then 2 pizzas, two were added and one went again: one is
// still new and one is shown as taken off.
test.for<[string, string[], string[]]>([
  ['a unit more', ['1 Pizza', '2 Pizza'], ['Pizza +1']],
  ['another dish', ['1 Pizza', '1 Pizza; 1 Calzone'], ['Calzone +1']],
  ['a dish taken off', ['1 Pizza; 1 Calzone', '1 Pizza'], ['Quitado x1 Calzone']],
  ['the only dish taken off', ['1 Pizza; 1 Cola', '1 Cola'], ['Quitado x1 Pizza']],
  ['a note', ['2 Pizza', '1 Pizza; 1 Pizza sin queso'], ['Pizza Nota cambiada']],
  ['a note written twice', ['1 Pizza', '1 Pizza poco', '1 Pizza muy hecha'], ['Pizza Nota cambiada']],
  ['a note on a new dish', ['1 Pizza', '2 Pizza', '1 Pizza; 1 Pizza poco'], ['Pizza +1']],
  ['a noted dish more', ['1 Pizza', '1 Pizza; 1 Pizza sin queso'], ['Pizza +1']],
  ['added and taken off again', ['1 Pizza', '2 Pizza', '1 Pizza'], ['Quitado x1 Pizza']],
  ['taken off and brought back', ['1 Pizza', '', '1 Pizza'], ['Pizza +1']],
  ['some of those added', ['1 Pizza', '3 Pizza', '2 Pizza'], ['Pizza +1', 'Quitado x1 Pizza']],
  ['taken off, and added with a note', ['1 Pizza', '', '1 Pizza poco'], ['Pizza +1', 'Quitado x1 Pizza']],
  ['a first dish for this kitchen', ['1 Cola', '1 Cola; 1 Pizza'], ['Pizza +1']],
  ["another kitchen's dish", ['1 Pizza', '1 Pizza; 1 Cola', '1 Pizza'], []],
  ['a line divided by a gift', ['2 Pizza', '1 Pizza; 1 Pizza'], []],
])('%s', async ([, [enviado = '', ...cambios], esperado]) => {
  const { tablero, pitar, marcas } = await abrirHorno(pedido(enviado));
  expect([marcas(), pitar.mock.calls.length]).toEqual([[], 0]);
  for (const cambio of cambios) tablero.oir(pedido(cambio));
  expect(marcas()).toEqual(esperado);
  // 0 when no mark is expected, otherwise 1: the clock stands still, so several changes to the
  // order share one beep.
  expect(pitar).toHaveBeenCalledTimes(esperado.length && 1);
  // The same dishes, now paid: payment is not news for a cook.
  tablero.oir(pedido(cambios.at(-1) ?? '', { estado_pago: 'pagado', cobrado: 900 }));
  expect(pitar).toHaveBeenCalledTimes(esperado.length && 1);
});

test('an allergy declared late is news to the kitchens that cook for the order, and to no other', async () => {
  const { tablero, pitar, marcas } = await abrirHorno(pedido('1 Pizza'), pedido('1 Cola', { id: 2 }));
  tablero.oir(pedido('1 Cola', { id: 2, alergias: ['pescado'] }));
  expect(pitar).not.toHaveBeenCalled();
  // `constructor` is also a name that plain objects inherit, so looking it up in one finds
  // something that nobody stored.
  tablero.oir(pedido('1 Pizza', { alergias: ['pescado', 'constructor'] }));
  expect([marcas(1), marcas(2)]).toEqual([['Nueva pescado', 'Nueva constructor'], []]);
  expect(pitar).toHaveBeenCalledOnce();
});

test('changes to one order sound once in ten seconds; those found after a cut, all together once', async () => {
  const { tablero, pitar, reloj, cargar } = await abrirHorno(pedido('1 Pizza'), pedido('1 Pizza', { id: 2 }));
  // The beep at 0 silences the change at 9 000; at 10 000 the time is up, since only less than ten
  // seconds counts as recent.
  for (const [ms, platos, veces] of [
    [0, '2 Pizza', 1],
    [9_000, '3 Pizza', 1],
    [10_000, '4 Pizza', 2],
  ] as const) {
    reloj.ms = ms;
    tablero.oir(pedido(platos));
    expect(pitar).toHaveBeenCalledTimes(veces);
  }
  reloj.ms = 60_000;
  // Order 1 drops from four pizzas to one, order 2 gains two and order 3 is unknown: three pieces
  // of news in one look, one beep.
  await cargar(pedido('1 Pizza'), pedido('3 Pizza', { id: 2 }), pedido('1 Pizza', { id: 3 }));
  expect(pitar).toHaveBeenCalledTimes(3);
  await cargar(pedido('1 Pizza'), pedido('3 Pizza', { id: 2 }), pedido('1 Pizza', { id: 3 }));
  expect(pitar).toHaveBeenCalledTimes(3);
  reloj.ms = 120_000;
  // All that was deleted is brought back, one by one.
  for (const id of [4, 5, 6]) tablero.oir(pedido('1 Pizza', { id }));
  // Unannounced arrivals share one id in the record of beeps, so 4 sounds and 5 and 6 fall within
  // its ten seconds.
  expect(pitar).toHaveBeenCalledTimes(4);
});

test('a new order and a released one sound once each, and one that comes back from «Finalizado» does not', async () => {
  const { tablero, pitar, cargar, marcas } = await abrirHorno(
    pedido('1 Pizza', { id: 9, estado: 'entregado', estado_pago: 'pagado' }),
  );
  // The announcement beeps by itself and makes the order known, so the look at the board does not
  // beep for it again.
  tablero.oirNuevo(pedido('1 Pizza'));
  expect(pitar).toHaveBeenCalledTimes(1);
  tablero.oirNuevo(pedido('1 Pizza', { id: 2, cocina_retenida: 1 }));
  // A change while the order is held is skipped. On release the two pizzas are the first thing the
  // kitchen is sent, so they carry no mark.
  tablero.oir(pedido('2 Pizza', { id: 2, cocina_retenida: 1 }));
  tablero.oir(pedido('2 Pizza', { id: 2 }));
  // It was known from the first load, though finished, so its return is no arrival.
  tablero.oir(pedido('1 Pizza', { id: 9, estado_pago: 'pagado' }));
  await cargar(...tablero.datos.leer().pedidos);
  expect(pitar).toHaveBeenCalledTimes(2);
  expect([1, 2, 9].flatMap(marcas)).toEqual([]);
});

test('a reload finds what changed meanwhile and marks what was not seen; a touch clears what its card showed', async () => {
  const antes = await abrirHorno(
    pedido('1 Pizza'),
    pedido('1 Pizza', { id: 2, created_at: '2026-10-29 11:30:00' }),
  );
  antes.tablero.oir(pedido('2 Pizza'));
  const mostrado = pedido('2 Pizza; 1 Calzone');
  // Opens with what the first board saved: the extra pizza is still marked, and only the calzone
  // is new and beeps.
  const { novedades, tablero, pitar, marcas } = await abrirHorno(
    pedido('1 Pizza', { id: 2, created_at: '2026-10-29 11:30:00' }),
    mostrado,
  );
  expect(marcas()).toEqual(['Pizza +1', 'Calzone +1']);
  expect(pitar).toHaveBeenCalledOnce();
  // It comes while the finger is on the card.
  tablero.oir(pedido('2 Pizza; 1 Calzone', { alergias: ['huevo'] }));
  // The card as it was shown becomes the new base, not the live order, so the allergy stays
  // marked.
  novedades.atender(mostrado);
  expect(marcas()).toEqual(['Nueva huevo']);
  const { pedidos } = tablero.datos.leer();
  // The board has 2 first. By news, order 1 counts from its change, later than the 11:30 of order
  // 2, and goes ahead.
  expect(
    [pedidos, porNovedad(pedidos, novedades.datos.leer())].map((lista) => lista.map(({ id }) => id)),
  ).toEqual([
    [2, 1],
    [1, 2],
  ]);
  expect((await abrirHorno(...pedidos)).pitar).not.toHaveBeenCalled();
});

test('what is added to an account that was finished and paid is news, also when it was reopened unseen', async () => {
  const cerrado = { estado: 'entregado', estado_pago: 'pagado' } as const;
  const { tablero, pitar, marcas, cargar } = await abrirHorno(pedido('2 Pizza'));
  tablero.oir(pedido('3 Pizza'));
  // Closing makes the three pizzas the new base and clears the mark.
  tablero.oir(pedido('3 Pizza', cerrado));
  // An older one comes when more of them are asked for.
  await cargar(pedido('1 Pizza', cerrado), pedido('1 Pizza', { id: 2, ...cerrado }));
  expect([marcas(), pitar.mock.calls.length]).toEqual([[], 1]);
  // The closed order was last remembered with one pizza, so after the reload only the calzone is
  // new.
  const luego = await abrirHorno(pedido('1 Pizza; 1 Calzone'));
  expect([luego.marcas(), luego.pitar.mock.calls.length]).toEqual([['Calzone +1'], 1]);
});
