/*
 * Checks the analytics of a period and the costs behind them, from sales inserted with fixed dates
 * and prices. The first part reads one week through the API together with its comparison, its
 * grouping and its CSV export. The rest concerns cost: the API mixes known costs with an estimate
 * and says how much of the result is estimated, while `crearCalculadorDeCostes` is called directly
 * to see how a dish and its options add up. Sales are in cents, but the calculator answers in
 * euros.
 */
import { expect, test } from 'vitest';
import type { Analitica } from '../../comun/tipos/analitica.ts';
import { crearCalculadorDeCostes } from '../../server/services/gestion/costeLinea.ts';
import { obtenerProductoPlaceholderVoz } from '../../server/services/pedidos/lineas/productosInternos.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { apuntar, apuntarVenta, instante } from '../elenco/informes.ts';

abrirEnCadaPrueba();

const consulta = (desde: string, hasta: string, comparar = '') =>
  `?periodo=personalizado&desde=${desde}&hasta=${hasta}&comparar=${comparar}`;

const analizar = (...dias: Parameters<typeof consulta>): Promise<Analitica> =>
  ana.lograr('GET', `/api/analitica${consulta(...dias)}`);

/**
 * The two columns use different units: `coste` is in cents and `coste_gestion` in euros, so 246
 * and 2.4599 are nearly the same cost.
 */
const costar = ({ id }: { id: number }, coste: number | null, gestion: number | null = null) =>
  local.db.sql.run`UPDATE productos SET coste = ${coste}, coste_gestion = ${gestion} WHERE id = ${id}`;

test('a period in figures and sentences, against the one before', async () => {
  const { agua, hamburguesa } = carta;
  const voz = { id: obtenerProductoPlaceholderVoz(local.db) };
  const cliente_id = apuntar('clientes', { nombre: 'Luis', created_at: instante('2026-03-09 00:00') });
  // This is the whole previous week: one order of 2000. Against it, the week's 5000 in four orders
  // give +150 % in sales, +300 % in orders, and a mean of 1250 instead of 2000, which is -37.5 %.
  apuntarVenta('2026-03-01 13:00', [[hamburguesa, 1, 2000]]);
  apuntarVenta('2026-03-09 13:00', [[hamburguesa, 2, 850]], { updated_at: instante('2026-03-09 13:45') });
  // Ready but not paid: it counts as a sale here, and it is also the table that is occupied now.
  apuntarVenta('2026-03-09 14:00', [[agua, 2, 150]], {
    estado: 'listo',
    estado_pago: 'pendiente',
    mesa_numero: '4',
  });
  apuntarVenta('2026-03-14 23:00', [[voz, 1, 1250]], { tipo: 'delivery', origen: 'retell', cliente_id });
  // The last second of the last day still belongs to the period. With the order before it, the
  // customer has spent 3000 in two orders, a mean of 1500.
  apuntarVenta('2026-03-14 23:59:59', [[hamburguesa, 1, 1750]], { tipo: 'delivery', cliente_id });
  apuntarVenta('2026-03-14 12:00', [[agua, 1, 9000]], { estado: 'cancelado' });

  // No product has a cost yet, so the cost is estimated at 30 % of sales: 1500 of 5000.
  // Hamburguesa's 92 % is 3450 of 3750, as the phone line without detail is left out of the
  // products; the categories do include it, with 1250 of 5000.
  const semana = await analizar('2026-03-08', '2026-03-14', 'anterior');
  expect(semana).toMatchObject({
    rangoComparado: { desde: '2026-03-01', hasta: '2026-03-07' },
    resumen: {
      ventas: 5000,
      numPedidos: 4,
      costeProducto: 1500,
      costeInfo: 'estimado',
      origenCoste: 'manual',
    },
    variaciones: { ventas: 150, pedidos: 300, ticketMedio: -37.5 },
    evolucion: [
      { clave: '2026-03-09', ventas: 2000, ticketMedio: 1000 },
      { clave: '2026-03-14', ventas: 3000, margen: 2100 },
    ],
    productos: [
      { nombre: 'Hamburguesa', unidades: 3, pctVentas: 92 },
      { nombre: 'Agua', costeReal: false },
    ],
    categorias: [
      { nombre: 'Hamburguesas' },
      { nombre: 'Teléfono (sin desglosar)', pct: 25 },
      { nombre: 'Bebidas' },
    ],
    origenes: [
      { nombre: 'Manual', pedidos: 3 },
      { nombre: 'Teléfono', pedidos: 1 },
    ],
    mesas: { ocupadasAhora: 1, ticketMedioMesa: 1000, tiempoMedioMin: 45 },
    clientes: { clientesUnicos: 1, nuevos: 1, recurrentes: 1, pedidosPorCliente: 2, ticketMedio: 1500 },
  });
  expect(semana.insights).toEqual([
    'Sábado concentra el 60% de las ventas del periodo — es el día con más facturación.',
    'La franja de 23:00 a 00:00 concentra la mayor facturación del día.',
    'La categoría "Hamburguesas" representa el 69% de las ventas.',
    'El ticket medio ha bajado un 37.5% respecto al periodo comparado.',
    '"Delivery" es el canal con más ventas: el 60% del total.',
  ]);
  // The step of the chart grows with the period: hours for one day, days up to 31, weeks up to 98
  // days and months beyond. A week is named by its Monday, so its key can fall before the period
  // starts. Reversed dates give an empty chart.
  for (const [desde, hasta, claves] of [
    ['2026-03-09', '2026-03-09', ['13:00', '14:00']],
    ['2026-03-01', '2026-03-31', ['2026-03-01', '2026-03-09', '2026-03-14']],
    ['2026-03-01', '2026-04-01', ['2026-02-23', '2026-03-09']],
    ['2026-03-01', '2026-06-06', ['2026-02-23', '2026-03-09']],
    ['2026-03-01', '2026-06-07', ['2026-03']],
    ['2026-03-14', '2026-03-01', []],
  ] as const) {
    expect(
      (await analizar(desde, hasta)).evolucion.map(({ clave }) => clave),
      hasta,
    ).toEqual(claves);
  }
  expect(await analizar('2027-03-01', '2027-03-31', 'ano_anterior')).toMatchObject({
    resumen: { ventas: 0, costeInfo: 'sin_datos' },
    resumenComparado: { ventas: 7000 },
    insights: ['El ticket medio ha bajado un 100.0% respecto al periodo comparado.'],
  });
  // The day before had no sales, and growth from zero is reported as 100 instead of a division by
  // zero.
  expect((await analizar('2026-03-01', '2026-03-01', 'anterior')).variaciones?.ventas).toBe(100);

  const csv = await ana.get(`/api/analitica/exportar.csv${consulta('2026-03-08', '2026-03-14')}`);
  expect(csv.cabeceras.get('content-disposition')).toContain('"analitica_2026-03-08_a_2026-03-14.csv"');
  // After the header come the days, newest first. For the 14th: 2 orders, 30,00 sold, 15,00 on
  // average, 9,00 of cost and 21,00 of margin.
  expect(csv.cuerpo.split('\r\n').slice(1)).toEqual([
    '2026-03-14;2;30,00;15,00;9,00;21,00;30,0',
    '2026-03-09;2;20,00;10,00;6,00;14,00;30,0',
  ]);
  expect((await ana.get(`/api/analitica${consulta('ayer', '')}`)).status).toBe(400);
});

test("a cost is the management web's, else the product's own, even 0, else an estimate that says so", async () => {
  const { agua, cola, hamburguesa, menu } = carta;
  costar(menu, 246, 2.4599);
  costar(cola, 150);
  costar(agua, 0);
  apuntar('gestion_costes_opcion', { opcion_ref: 'o7', coste: 0.3 });
  apuntarVenta('2026-03-10 13:00', [
    [menu, 2, 1000],
    [cola, 1, 400],
    [agua, 1, 100],
  ]);
  apuntarVenta('2026-03-11 13:00', [[hamburguesa, 1, 400]]);
  // The menu's lines get an option with a cost of its own: (2.4599 + 0.3) × 2 units = 5.5198
  // euros, the 551.98 cents expected below.
  local.db.sql
    .run`UPDATE items_pedido SET detalle_json = '{"opciones":[{"opcion_id":"o7"}]}' WHERE producto_id = ${menu.id}`;
  const { resumen, productos } = await analizar('2026-03-10', '2026-03-11');
  // Cola adds its 150, Agua's typed 0 counts as known, and Hamburguesa, the one line without a
  // cost, is estimated at 30 % of 400 = 120.
  expect(resumen).toMatchObject({
    costeProducto: expect.closeTo(551.98 + 150 + 120),
    ventasSinIva: expect.closeTo(2900 / 1.1),
    costeInfo: 'parcial',
    origenCoste: 'mixto',
    sinCoste: { lineas: 1, lineasTotal: 4, ventas: 400 },
  });
  expect(productos.map(({ costeReal, costeGestion }) => [costeReal, costeGestion])).toEqual([
    [true, true],
    [true, false],
    [true, false],
    [false, false],
  ]);
  // Without the day of the estimated dish, nothing is left to estimate.
  expect((await analizar('2026-03-10', '2026-03-10')).resumen.costeInfo).toBe('real');
});

test('the cost of a line is its dish and its options', () => {
  const { agua, cola, hamburguesa, menu } = carta;
  costar(menu, 200);
  costar(hamburguesa, 0, 0);
  costar(cola, 50);
  costar(agua, 0);
  apuntar('gestion_costes_opcion', { opcion_ref: 'o1', coste: 0.25 });
  // A row for one dish takes precedence over the general row of the same option, and may be
  // negative when the option makes the dish cheaper.
  apuntar('gestion_costes_opcion', { opcion_ref: 'o1', producto_ref: `p${menu.id}`, coste: -0.5 });
  // Builds an order line's detail. An option may name a linked product, whose cost serves when the
  // option has no row.
  const con = (...opciones: [string, { id: number }?][]) => ({
    opciones: opciones.map(([opcion_id, enlazado]) => ({
      opcion_id,
      producto_id: enlazado && `p${enlazado.id}`,
    })),
  });
  const { costeUnitario } = crearCalculadorDeCostes(local.db);
  // For the menu with 'o1' twice: 2 + 2 × (-0.5) = 1, and the linked cola is ignored. In the
  // fourth case cola adds 0.5 and the unknown option nothing, so 2.5. One part priced by the web
  // is enough for the origin to be 'gestion'. A dish of unknown cost stays null, even if its
  // option has a price.
  for (const [caso, { id }, detalle_json, coste, origen] of [
    ['a damaged detail', menu, '{no es json', 2, 'manual'],
    ["the dish's own row wins, for each unit", menu, con(['o1', cola], ['o1']), 1, 'gestion'],
    ['the general row, on a 0 from the web', hamburguesa, con(['o1']), 0.25, 'gestion'],
    ['a linked product, and an option of unknown cost', menu, con(['o2', cola], ['o3', agua]), 2.5, 'manual'],
    ['a linked product that the web priced', menu, con(['o2', hamburguesa]), 2, 'gestion'],
    ['a typed 0 is no cost', agua, con(['o1']), null, null],
  ] as const) {
    expect(costeUnitario({ producto_id: id, detalle_json }), caso).toEqual({
      coste,
      origen,
      completo: coste !== null,
    });
  }
});
