// Orders that arrive without a person at a screen.
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { amueblarCarta, type Carta } from '../../../../test/elenco/carta.ts';
import { openDatabase } from '../../../db/connection.ts';
import type { Base } from '../../../db/sqlite.ts';
import { crearPedidoWeb } from '../../cartaWeb/pedidosWeb.ts';
import { crearPedidoVoz, repartirPrecio } from '../../telefono/pedidosVoz.ts';
import { eliminarPedido } from '../borrados/eliminarPedido.ts';
import { createPedido } from './crearPedido.ts';
import { dividirEnPlatos, extraerTexto, textoDeDireccion } from './textoDeVoz.ts';

let db: Base;
let carta: Carta;
// Each test gets a new database in memory, so customers, day numbers and call ids do not carry
// over.
beforeEach(() => {
  db = openDatabase(':memory:');
  carta = amueblarCarta(db);
});
afterEach(() => db.close());

describe('what a voice agent sends', () => {
  // Wraps a word in as many lists as asked. Five is deeper than both readers go, so they give no
  // dish and an empty text.
  const dentro = (veces: number): unknown => (veces ? [dentro(veces - 1)] : 'hondo');

  // The comma of '1,5 L' does not split, but the one before 'dos colas' does. A quantity of ''
  // reads as 0 and becomes 1; a price of '12,50' is no number for Number() and becomes null. A
  // note said under two keys appears once, and the bare number of mesa gives no dish.
  test.each<[valor: unknown, platos: [string, number, (number | null)?][]]>([
    [
      'dos pizzas, una cola',
      [
        ['dos pizzas', 1],
        ['una cola', 1],
      ],
    ],
    [
      'Pizza (sin ajo, sin sal), Cola',
      [
        ['Pizza (sin ajo, sin sal)', 1],
        ['Cola', 1],
      ],
    ],
    [
      [{ producto: 'Pizza', cantidad: 2, notas: 'sin queso, extra de bacon', precio_unitario: 9.5 }],
      [['Pizza (sin queso) (extra de bacon)', 2, 950]],
    ],
    [[{ plato: 'Pizza', unidades: '', precio: '12,50' }], [['Pizza', 1, null]]],
    [
      { pedido: 'una pizza, una cola' },
      [
        ['una pizza', 1],
        ['una cola', 1],
      ],
    ],
    [
      'un agua 1,5 L,dos colas',
      [
        ['un agua 1,5 L', 1],
        ['dos colas', 1],
      ],
    ],
    [
      [
        {
          plato: 'Pizza',
          modificaciones: [],
          notas: 'sin salsa',
          extra: 'bacon',
          observaciones: 'sin salsa',
        },
      ],
      [['Pizza (sin salsa) (bacon)', 1, null]],
    ],
    [
      { pedido: { platos: [{ producto: 'Pizza', cantidad: 2, precio: 9.5 }, 'una cola'] } },
      [
        ['Pizza', 2, 950],
        ['una cola', 1],
      ],
    ],
    [
      { aviso: 'sin prisa', mesa: 3, lineas: [{ producto: 'Pizza', cantidad: 2 }] },
      [
        ['sin prisa', 1],
        ['Pizza', 2, null],
      ],
    ],
    [null, []],
    [dentro(5), []],
  ])('dishes of %j', (valor, platos) => {
    // The third value tells two cases apart: null is a dish object without a readable price, while
    // a dish from plain text has no price field at all.
    expect(
      dividirEnPlatos(valor).map(({ texto, cantidad, precioUnitario }) =>
        precioUnitario === undefined ? [texto, cantidad] : [texto, cantidad, precioUnitario],
      ),
    ).toEqual(platos);
  });

  // When an object holds direct texts, its numbers are left out; with none, everything inside is
  // joined, which is why the 3 shows up only in the nested case.
  test.each<[valor: unknown, texto: string]>([
    [12, '12'],
    [true, 'true'],
    [{ x: 'Mayor 1', y: 3 }, 'Mayor 1'],
    [{ x: { valor: 'Mayor 1' }, y: 3 }, 'Mayor 1, 3'],
    [dentro(5), ''],
  ])('text of %j', (valor, texto) => expect(extraerTexto(valor)).toBe(texto));

  // Addresses have a reader of their own: extraerTexto would take an object with 'nombre' for a
  // dish and lose 'detalle'. Numbers stay and booleans go.
  test.each<[valor: unknown, texto: string]>([
    [{ calle: 'Calle Mayor', numero: 12, piso: 3, ascensor: true, puerta: 'B' }, 'Calle Mayor, 12, 3, B'],
    [{ nombre: 'Calle Sol 4', detalle: ' portal azul ', notas: null }, 'Calle Sol 4, portal azul'],
    [{ via: { tipo: 'Avda.', nombre: 'Sur' }, resto: [2, 'B'] }, 'Avda., Sur, 2, B'],
    [' Calle Sol 4 ', 'Calle Sol 4'],
  ])('address of %j', (valor, texto) => expect(textoDeDireccion(valor)).toBe(texto));

  // The last dish without a price takes what rounding leaves: 1000 less 333 twice is 334, or 167
  // each for a quantity of 2. Known prices are taken off first, so 2 at 400 leave 200; if they
  // exceed the total, the rest get 0. Quantities below one count as one here, and an absurd price
  // is ignored.
  test.each<[platos: [cantidad: number, precioUnitario?: number][], total: number, precios: number[]]>([
    [[[1], [1], [1]], 1000, [333, 333, 334]],
    [[[1], [1], [2]], 1000, [333, 333, 167]],
    [[[2, 400], [1]], 1000, [400, 200]],
    [[[0.5], [-2]], 1000, [500, 500]],
    [[[2, 600], [1]], 1000, [600, 0]],
    [[[1, 1e17], [1]], 1000, [500, 500]],
  ])('shares of %j in %i', (platos, total, precios) => {
    const dichos = platos.map(([cantidad, precioUnitario]) => ({ texto: 'x', cantidad, precioUnitario }));
    expect(repartirPrecio(dichos, total).map(({ precio_unitario }) => precio_unitario)).toEqual(precios);
  });
});

test('a voice order in words keeps the agent total and knows the caller', () => {
  // The name is marked as corrected by hand but the address is not, so a later call may change
  // only the address.
  db.sql.run`INSERT INTO clientes (nombre, telefono, nombre_manual, direccion)
    VALUES ('Luis', '+34612345678', 1, 'Vieja 1')`;
  const recogida = crearPedidoVoz(db, {
    tipo: 'recogida',
    telefono: '612 345 678',
    pedidoTexto: 'una pizza, una cola',
    precioTotal: '12,50 €',
    tiempoEstimado: 25,
  });
  // The two dishes share 1250 as 625 each, and the bag brings the total to 1265. The caller is
  // found although the number is written differently. A pick-up without a name only links the
  // customer, so the call count stays at 0.
  expect(recogida).toMatchObject({
    origen: 'retell',
    total: 1265,
    notas: 'Tiempo estimado según el agente: 25 min',
    cliente: { nombre: 'Luis', veces_llamado: 0 },
    items: [
      { notas: 'una pizza', precio_unitario: 625 },
      { notas: 'una cola' },
      { notas: 'Bolsa de plástico' },
    ],
  });
  // Both uses send the same vozLlamadaId, which makes the second one a repeated call.
  const llamar = () =>
    crearPedidoVoz(db, {
      tipo: 'delivery',
      nombreCliente: 'Lois',
      telefono: '+34612345678',
      direccion: { calle: 'Nueva 2' },
      pedidoTexto: 'pizza',
      vozLlamadaId: 'c1',
    });
  expect(llamar().cliente).toMatchObject({ nombre: 'Luis', direccion: 'Nueva 2', veces_llamado: 1 });
  // The intake knows a repeated call by this failure; it leaves nothing behind.
  expect(llamar).toThrow('UNIQUE');
  // The second call had already raised the count when the order failed; the 1 shows that this was
  // undone with it.
  expect(db.sql.get`SELECT veces_llamado FROM clientes`).toEqual({ veces_llamado: 1 });
  expect(() => crearPedidoVoz(db, { tipo: 'mesa', pedidoTexto: [] })).toThrow(
    'falta la descripción del pedido (campo "pedido")',
  );
});

test('the own voice may leave out what a dish does not hold: the order comes in with a warning', () => {
  const pedido = createPedido(db, {
    tipo: 'recogida',
    origen: 'retell',
    voz_llamada_id: 'c2',
    total_agente: 849.6,
    items: [{ producto_id: carta.hamburguesa.id, sin: ['piña'] }],
  });
  // The 849.6 of the agent is rounded to whole cents.
  expect(pedido).toMatchObject({
    aviso_menu: 'sin',
    total_agente: 850,
    historial: [{ evento: 'menu_sin_revisar' }],
  });
  // The answer carries the same wording as the history entry.
  expect(pedido.avisos_sin).toEqual([pedido.historial[0]?.detalle]);
});

test('a web order is stored once, as it was paid', () => {
  const web = {
    id: 77,
    codigo: 'AB1',
    lineas: [
      {
        ref: `P${carta.hamburguesa.id}`,
        cantidad: 2,
        precio_cents: 1000,
        modificaciones: [{ texto: 'Sin queso' }, ' ', 'Sin cebolla'],
        opciones: ['Sin cebolla'],
        nota: 'bien hecha',
      },
      { ref: 'P999', nombre: 'Tarta', precio_cents: '300', nota: 'con vela' },
    ],
    total_cents: 2550,
    cliente: { nombre: 'Eva', telefono: '600111222' },
    entrega: { direccion: 'Mayor 1', piso: ' ', cp: '28001', ciudad: 'Madrid', indicaciones: 'Timbre 2' },
    pagado_en: '2026-11-09T19:30:00+01:00',
  };
  // The lines come to 2 × 1000 + 300 = 2300; the 250 missing from the paid 2550 becomes the
  // delivery line. 'Sin cebolla' is given twice but noted once, and blank pieces of notes and
  // address vanish. The payment time is stored in UTC, one hour earlier than the +01:00 sent.
  const { nuevo, pedido, fila } = crearPedidoWeb(db, web, 'tienda');
  expect(nuevo).toBe(true);
  expect(fila).toMatchObject({ externo_id: 77, estado_web: 'recibido', ack_pendiente: 1, total: 2550 });
  expect(pedido).toMatchObject({
    tipo: 'delivery',
    origen: 'web',
    estado: 'pendiente',
    estado_pago: 'pagado',
    metodo_pago: 'tarjeta',
    pagado_at: '2026-11-09 18:30:00',
    total: 2550,
    direccion: 'Mayor 1, 28001 Madrid',
    notas: 'Web AB1 · Indicaciones: Timbre 2',
    web: { codigo: 'AB1', devolucion_pendiente: false },
    cliente: { direccion: 'Mayor 1, 28001 Madrid' },
    items: [
      { producto_id: carta.hamburguesa.id, notas: 'Sin queso, Sin cebolla, bien hecha' },
      { notas: 'Tarta (con vela)', precio_unitario: 300 },
      { producto_nombre: 'Gastos de envío (web)', precio_unitario: 250 },
    ],
  });
  // The same id again gives back the stored order and row.
  expect(crearPedidoWeb(db, web, 'tienda')).toEqual({ nuevo: false, pedido, fila });
  eliminarPedido(db, pedido?.id as number);
  // The web order stays known after its order was deleted, so sending it again does not bring the
  // order back.
  expect(crearPedidoWeb(db, web, 'tienda')).toMatchObject({ nuevo: false, pedido: null });
  expect(() => crearPedidoWeb(db, { id: 78, lineas: [] }, 'tienda')).toThrow('no válido');
});
