/*
 * Checks the reports through their API, and their PDF versions through the text on the pages. Most
 * tests insert sales with chosen instants and amounts and compare table cells, so a wrong total
 * points to the sale that was counted or missed; others go through the real payment, invoicing and
 * deletion steps. Amounts are in cents. `informe` gives access to a report's summary by label
 * through `dice` and to its tables through `celdas` and `tabla`, so the Spanish titles used here
 * are part of what is checked.
 */
import { expect, test } from 'vitest';
import type { CatalogoDeInformes } from '../../comun/tipos/informe.ts';
import { obtenerProductoPlaceholderVoz } from '../../server/services/pedidos/lineas/productosInternos.ts';
import { hoyYMD } from '../../server/utils/fechas.ts';
import {
  abrirEnCadaPrueba,
  ana,
  carta,
  contarColas,
  local,
  quedanColas,
  servirMesa,
} from '../elenco/escena.ts';
import { hacer, leer, numero, venta } from '../elenco/facturacion.ts';
import { apuntar, apuntarVenta, informe, instante } from '../elenco/informes.ts';
import { paginasDe } from '../elenco/pdf.ts';

abrirEnCadaPrueba();

/**
 * A start without an end means that single day, as the shift that ends at the next midnight shows
 * further down.
 */
const DIA = { desde: '2026-03-10' };

/**
 * Uses `fetch` itself because the raw bytes are needed. 841.89 points is the long side of an A4
 * sheet, so a page box that starts with it is landscape.
 */
async function pdf(ruta: string) {
  const respuesta = await fetch(`${local.url}/api/informes/${ruta}`);
  const bytes = Buffer.from(await respuesta.arrayBuffer());
  const apaisado = bytes.includes('/MediaBox [0 0 841.89');
  return { nombre: respuesta.headers.get('content-disposition'), apaisado, paginas: paginasDe(bytes) };
}

test('every report of the catalogue answers on an empty base, as a sheet and as a PDF', async () => {
  const { grupos }: CatalogoDeInformes = await ana.lograr('GET', '/api/informes');
  expect(grupos.map(({ informes }) => informes.length)).toEqual([4, 3, 3, 4, 5, 2, 2]);
  for (const { id, titulo, filtroTipo, filtroCaja } of grupos.flatMap(({ informes }) => informes)) {
    // Both filters are sent to every report. One that does not declare a filter must ignore it and
    // answer null, not fail.
    const { periodo, filtros, resumen, tablas, avisos } = await informe(id, {
      tipo: 'mesa',
      caja: 'principal',
    });
    expect(periodo, id).toEqual({ desde: hoyYMD(), hasta: hoyYMD(), dias: 1 });
    expect(filtros, id).toMatchObject({
      tipo: filtroTipo ? 'mesa' : null,
      cajaNombre: filtroCaja ? 'PC principal' : null,
    });
    // Warnings and empty summary values share one array, so that a failure prints which of them
    // appeared.
    expect([...avisos, ...resumen.filter(({ valor }) => valor === null)], id).toEqual([]);
    for (const { columnas, filas } of tablas) {
      // Each row needs a key for each column, even when it has nothing to show; a missing key
      // would leave an undefined cell.
      for (const fila of filas)
        expect(Object.keys(fila), id).toEqual(expect.arrayContaining(columnas.map(({ clave }) => clave)));
    }
    expect((await pdf(`${id}/pdf`)).paginas[0], id).toContain(titulo);
  }
});

test('what is refused: the report first, then the type, then the dates', async () => {
  // The first and third cases carry two faults each, and the message tells which is checked first.
  // 2026-02-30 is well formed but is no real day. An end in 2020 without a start collides with the
  // default start, which is later.
  for (const [consulta, rechazo] of [
    ['no-existe?tipo=x&desde=x', '404 Informe no encontrado'],
    ['no-existe/pdf', '404 Informe no encontrado'],
    ['cajas?tipo=terraza&desde=x', '400 El tipo de pedido no es válido'],
    ['cierre?desde=2026/01/01', '400 Las fechas deben tener el formato AAAA-MM-DD'],
    ['cierre/pdf?desde=2026-02-30', '400 Una de las fechas no es válida'],
    ['cierre?desde=0999-01-01', '400 Una de las fechas no es válida'],
    ['cierre?hasta=2020-01-01', '400 La fecha "desde" no puede ser posterior a "hasta"'],
    ['cierre?desde=2000-01-01&hasta=2010-01-08', '400 El periodo es demasiado largo (máximo 10 años)'],
  ]) {
    const { status, cuerpo } = await ana.get(`/api/informes/${consulta}`);
    expect(`${status} ${cuerpo.error}`, consulta).toBe(rechazo);
  }
  // The longest period accepted: ten years are 3653 days here, plus seven in January 2010. One day
  // more is refused above.
  const largo = await informe('cierre', { desde: '2000-01-01', hasta: '2010-01-07', caja: 'todas' });
  expect(largo).toMatchObject({
    periodo: { dias: 3660 },
    filtros: { caja: null, cajaNombre: 'Todas las cajas' },
  });
});

test('a sale belongs to the local day on which it was paid, also on a day of 23 hours', async () => {
  // Each sale has a different power of ten as its price, so a total shows at once which sales went
  // into it: 110 is the second and the third.
  const vender = (cuando: string, precio: number, campos = {}) =>
    apuntarVenta(cuando, [[carta.agua, 1, precio]], campos);
  vender('2026-03-27 23:59', 1);
  // Opened on the 27th and paid at the first instant of the 28th: the payment decides the day. The
  // next sale has no payment time and is still placed on its day.
  vender('2026-03-28 00:00', 10, { created_at: instante('2026-03-27 23:30') });
  vender('2026-03-29 23:59', 100, { pagado_at: null, tipo: 'recogida' });
  vender('2026-03-30 00:00', 1000);
  vender('2026-03-29 12:00', 10_000, { estado: 'cancelado' });
  vender('2026-03-29 12:00', 100_000, { estado_pago: 'pendiente' });
  const dias = { desde: '2026-03-28', hasta: '2026-03-29' };
  expect((await informe('cobros', dias)).celdas('Cobros por día', 'dia', 'total')).toEqual([
    ['2026-03-28', 10],
    ['2026-03-29', 100],
  ]);
  expect((await informe('cierre', { ...dias, tipo: 'recogida' })).dice['Ventas cobradas']).toBe(100);
  // Hours follow the opening, unlike days: the sale paid at 00:00 was opened at 23:30, so both
  // fall in the last hour.
  expect((await informe('tramos-horarios', dias)).celdas('Ventas', 'tramo', 'total')).toEqual([
    ['23:00 – 23:59', 110],
  ]);
  // The comparison takes the same number of days just before, where one sale of 1 cent remains.
  // The rows are total, orders, mean ticket and daily mean; the last one is 1 cent over two days,
  // 0.5, against 55.
  const analisis = await informe('analisis-ventas', dias);
  expect(analisis.dice['Periodo comparado']).toBe('26/03/2026 a 27/03/2026');
  expect(analisis.celdas('Comparativa', 'actual', 'anterior', 'variacion')).toEqual([
    [110, 1, 10_900],
    [2, 1, 100],
    [55, 1, 5400],
    [55, 0.5, 10_900],
  ]);
  expect(analisis.celdas('Por día', 'dia', 'dias', 'total').slice(4)).toEqual([
    ['Viernes', 0, 0],
    ['Sábado', 1, 10],
    ['Domingo', 1, 100],
  ]);
});

test('VAT is rounded once for each order and rate, and always adds up to what was charged', async () => {
  const { agua, cola } = carta;
  local.db.sql.run`UPDATE productos SET iva_porcentaje = 21 WHERE id = ${cola.id}`;
  // In the first case 10 cents split into 9 + 1, while two lines of 5 would give a base of 10 and
  // no VAT. In the second, lines worth 2200 are halved to the 1100 charged: 495 at 10 % and 605 at
  // 21 %. In the third the rates get 51 and 50 cents, 101 together. With nothing to share out by,
  // the whole total goes at 10 %.
  const casos: [string, Parameters<typeof apuntarVenta>[1], total: number, unknown[]][] = [
    [
      'each line alone would round to 5',
      [
        [agua, 1, 5],
        [agua, 1, 5],
      ],
      10,
      [['10 %', 9, 1]],
    ],
    [
      'scaled to the total',
      [
        [cola, 1, 1210],
        [agua, 1, 990],
      ],
      1100,
      [
        ['10 %', 450, 45],
        ['21 %', 500, 105],
      ],
    ],
    [
      'the odd cent goes to the first rate',
      [
        [cola, 1, 100],
        [agua, 1, 100],
      ],
      101,
      [
        ['10 %', 46, 5],
        ['21 %', 42, 8],
      ],
    ],
    ['no lines', [], 1100, [['10 %', 1000, 100]]],
    ['lines that are worth nothing', [[agua, 1, 0]], 1100, [['10 %', 1000, 100]]],
  ];
  // Each case has its own day, from the 10th to the 14th, so that the sales of one do not reach
  // the next.
  for (const [n, [caso, lineas, total, esperado]] of casos.entries()) {
    const desde = `2026-03-1${n}`;
    apuntarVenta(`${desde} 12:00`, lineas, { total });
    expect((await informe('cierre', { desde })).celdas('IVA', 'tipo', 'base', 'cuota'), caso).toEqual(
      esperado,
    );
  }
});

test('sales by article, family, hour, customer, driver and table', async () => {
  const { agua, cola, hamburguesa } = carta;
  const voz = { id: obtenerProductoPlaceholderVoz(local.db) };
  // Agua costs 60 and Cola a typed 0; the other products keep no cost, which the report must tell
  // apart from zero.
  local.db.sql
    .run`UPDATE productos SET coste = iif(id = ${agua.id}, 60, 0) WHERE id IN (${agua.id}, ${cola.id})`;
  const luis = apuntar('clientes', { telefono: '600111222' });
  const reparto = {
    tipo: 'delivery',
    cliente_id: luis,
    repartidor_id: apuntar('repartidores', { nombre: 'Moto' }),
    hora_salida: '2026-03-10 20:00:00',
  };
  // The table is written with spaces around it, and the next sale writes it without: both must end
  // up in the same 'Mesa 3'.
  apuntarVenta(
    '2026-03-10 13:00',
    [
      [agua, 2, 220],
      [cola, 1, 250],
    ],
    { mesa_numero: ' 3 ' },
  );
  apuntarVenta('2026-03-10 13:59', [[hamburguesa, 1, 850]], { mesa_numero: '3' });
  apuntarVenta('2026-03-10 13:59', [[agua, 1, 0]], { origen: 'kiosko' });
  // The driver is back 12.5 minutes after leaving. The other delivery has no return time, so it is
  // left out of the mean and does not count as zero.
  apuntarVenta('2026-03-10 15:00', [[voz, 1, 600, 'Lomo (sin queso) (doble)']], {
    ...reparto,
    origen: 'retell',
    hora_vuelta: '2026-03-10 20:12:30',
  });
  apuntarVenta(
    '2026-03-10 15:30',
    [
      [voz, 1, 600, 'Lomo'],
      [voz, 1, 100],
    ],
    { ...reparto, metodo_pago: 'tarjeta' },
  );

  const articulos = await informe('ventas-articulos', DIA);
  // Phone lines are grouped by their text without the notes in brackets, so both Lomo lines become
  // one article; a line without text gets the generic name. Agua's margin is 440 - 3 × 60 = 260.
  expect(articulos.celdas('Ventas', 'articulo', 'unidades', 'total', 'coste', 'margen')).toEqual([
    ['Lomo', 2, 1200, null, null],
    ['Hamburguesa', 1, 850, null, null],
    ['Agua', 3, 440, 180, 260],
    ['Cola', 1, 250, 0, 250],
    ['Pedido telefónico (sin detallar)', 1, 100, null, null],
  ]);
  // The total margin adds just the articles whose cost is known, 260 + 250. It is not the total
  // sales minus the total cost.
  expect(articulos.tabla('Ventas').totales).toEqual({ unidades: 8, total: 2840, coste: 180, margen: 510 });
  expect((await informe('ventas-familias', DIA)).celdas('Ventas', 'familia', 'pedidos', 'total')).toEqual([
    ['Pedidos por teléfono', 2, 1300],
    ['Hamburguesas', 1, 850],
    ['Bebidas', 2, 690],
  ]);
  const tramos = await informe('tramos-horarios', DIA);
  // The hour without sales between two busy ones is kept as 0, yet it is not chosen as the
  // weakest: that is picked among the hours that sold something.
  expect(tramos.celdas('Ventas', 'total').flat()).toEqual([1540, 0, 1300]);
  expect(tramos.dice['Tramo con menos ventas']).toBe('15:00 – 15:59');
  const clientes = await informe('ventas-clientes', DIA);
  expect(clientes.dice).toMatchObject({ 'Clientes con compras': 1, 'Ventas a clientes identificados': 1300 });
  expect(clientes.celdas('Ventas', 'cliente', 'ultima')).toEqual([
    ['Sin cliente (mesa / mostrador)', instante('2026-03-10 13:59')],
    ['600111222', instante('2026-03-10 15:30')],
  ]);
  const personal = await informe('ventas-personal', DIA);
  // The sale without a payment method of its own counts as cash: 600 against 700 by card.
  expect(personal.tabla('Ventas por repartidor').filas).toEqual([
    { repartidor: 'Moto', repartos: 2, total: 1300, efectivo: 600, tarjeta: 700, medio: 12.5 },
  ]);
  expect(personal.dice['Ventas por teléfono (agente de voz)']).toBe(600);
  expect(personal.celdas('Ventas por canal', 'canal').flat()).toEqual([
    'En el local (TPV)',
    'Por teléfono (agente de voz)',
    'Kiosko',
  ]);
  const mesas = await informe('ventas-mesas', DIA);
  // The two deliveries do not appear as sales without a table. That row is the kiosk order, worth
  // 0, and it is not counted as a table with sales.
  expect(mesas.celdas('Ventas por mesa', 'mesa', 'pedidos', 'pct')).toEqual([
    ['Mesa 3', 2, 100],
    ['Sin mesa asignada', 1, 0],
  ]);
  expect(mesas.dice['Mesas con ventas']).toBe(1);
});

test('the statistics go by day up to 92 days, and their daily mean counts days also by month', async () => {
  for (const [dia, precio] of [
    ['01-02', 300],
    ['01-03', 100],
    ['03-31', 200],
  ] as const)
    apuntarVenta(`2026-${dia} 12:00`, [[carta.agua, 1, precio]]);
  // 31 + 28 + 31 + 2 = 92 days, the last length shown by day; one day more switches to months.
  // Days without sales get a row but cannot be the weakest.
  const porDias = await informe('estadistica-facturacion', { desde: '2026-01-01', hasta: '2026-04-02' });
  expect(porDias.tabla('Facturación por día').filas).toHaveLength(92);
  expect(porDias.dice).toMatchObject({ 'Mejor día': '2026-01-02', 'Día más flojo': '2026-01-03' });
  const porMeses = await informe('estadistica-facturacion', { desde: '2026-01-01', hasta: '2026-04-03' });
  expect(porMeses.celdas('Facturación por mes', 'periodo', 'acumulado')).toEqual([
    ['2026-01', 400],
    ['2026-02', 400],
    ['2026-03', 600],
    ['2026-04', 600],
  ]);
  // The mean is 600 over the three days that sold, although the rows are months. February sold
  // nothing, so the weakest month is March with 200.
  expect(porMeses.dice).toMatchObject({ 'Media por día con ventas': 200, 'Mes más flojo': '2026-03' });
});

test('each sale says what became of its invoice, and the close-out counts those that have none', async () => {
  // The sales are awaited one after another, which fixes their invoice numbers. The first is left
  // untouched and stays as a plain issued invoice.
  const [, anulada, completa] = [await venta(), await venta(), await venta()];
  await hacer('anular', anulada, { motivo: 'Error' });
  await hacer('completa', completa, {
    cliente: {
      nif: 'B12345674',
      razon_social: 'Peña SL',
      direccion: 'Calle Mayor 1',
      cp: '42001',
      localidad: 'Soria',
    },
  });
  // Inserts a sale directly, without issuing an invoice, at the last second of today so that it
  // sorts after the three real ones. Each call makes a new order, and the four calls give four
  // different outcomes.
  const sinPropia = () => ({ pedido_id: apuntarVenta(`${hoyYMD()} 23:59:59`, [[carta.agua, 1, 150]]) });
  apuntar('facturas', { ...sinPropia(), estado: 'enviado', referencia_externa: 'Q-7' });
  apuntar('facturas', { ...sinPropia(), estado: 'error' });
  apuntar('fact_sin_factura', sinPropia());
  sinPropia();
  const facturacion = await informe('facturacion');
  expect(facturacion.celdas('Facturación', 'factura').flat()).toEqual([
    `Emitida (${numero(1)})`,
    `Anulada (${numero(2)})`,
    `Emitida (${numero(1, 'F')}) · completa`,
    'Emitida (Q-7)',
    'Error al emitir',
    'Sin factura (descartada)',
    'Sin factura',
  ]);
  // A failed invoice is counted apart, and a sale that was set aside on purpose is not reported as
  // lacking one.
  expect(facturacion.dice).toMatchObject({ 'Cobrados sin factura emitida': 1, 'Facturas con error': 1 });
  // Of 7 documents 4 were issued, the voided one included, and 2 are still to issue: the failed
  // one and the bare one. The discarded sale is in neither figure.
  expect(
    (await informe('cierre')).celdas('Datos de facturación', 'documentos', 'emitidas', 'sinEmitir'),
  ).toEqual([[7, 4, 2]]);
  const diario = async () =>
    (await informe('cierre-diario-facturas')).celdas('Cierre', 'sinFactura', 'cerrado');
  expect(await diario()).toEqual([[2, 'No']]);
  // Closing the till changes the mark of the day but not the count of sales without an invoice.
  await ana.cerrarCaja();
  expect(await diario()).toEqual([[2, 'Sí']]);
});

test('a deleted order is a void until it is brought back, and its cancelled invoice outlives it', async () => {
  const { id } = await servirMesa();
  await ana.cobrar(id);
  // The invoice is voided while its order still exists, because it is looked up through the order.
  await hacer('anular', (await leer(`pedido/${id}`)).vigente, { motivo: 'Error' });
  await ana.borrarPedido(id);
  // A free item in a cancelled order, so that price and amount differ: 150 and 0 in the report of
  // lines.
  const regalo = { producto_id: carta.agua.id, invitacion: 'invitacion' } as const;
  await ana.ponerEstado((await ana.crearPedido({ tipo: 'recogida', items: [regalo] })).id, 'cancelado');

  const anulados = await informe('anulados');
  // The order is gone, so the invoice's row has no order number or place, but it is still listed.
  expect(anulados.celdas('Facturas', 'numero', 'donde', 'cobrado', 'devolucion')).toEqual([
    ['', '—', 'No', 'Sin devolución'],
  ]);
  expect(anulados.celdas('Pedidos', 'numero', 'donde', 'metodo', 'total', 'motivo')).toEqual([
    ['#0001', 'Mesa 4', 'Efectivo', 2200, 'Eliminado'],
    ['#0002', 'Recogida', '', 0, 'Cancelado'],
  ]);
  // The close-out adds the sale once: it went with its invoice.
  expect((await informe('cierre')).celdas('Facturas anuladas / abonos', 'factura', 'importe')).toEqual([
    [numero(1), 2200],
    ['', 0],
  ]);
  expect(
    (await informe('anulados-lineas', { tipo: 'recogida' })).celdas(
      'Líneas de los pedidos',
      'precio',
      'importe',
    ),
  ).toEqual([[150, 0]]);
  // The gift does not count as an invitation, since its order was cancelled.
  expect((await informe('invitaciones')).dice.Líneas).toBe(0);
  expect((await informe('mesas-anuladas')).dice['Importe de esos cobrados']).toBe(2200);
  // The restoration is marked straight in the table: the row of the deleted order remains, and the
  // mark alone takes it out of the report.
  local.db.sql.run`UPDATE pedidos_anulados SET restaurado_en = datetime('now')`;
  expect((await informe('mesas-anuladas')).dice['Pedidos anulados']).toBe(0);
});

test('what a driver hands in is no entry; openings, shifts and online attempts are listed', async () => {
  const created_at = instante('2026-03-10 22:00');
  const repartidor_id = apuntar('repartidores', { nombre: 'Moto' });
  // Cash with a driver attached is money from orders that are counted elsewhere. It gets its own
  // summary figure and must stay out of the entries, or it would be added twice.
  apuntar('salidas_caja', {
    tipo: 'entrada',
    concepto: 'Entrega',
    importe: 20_000,
    repartidor_id,
    created_at,
  });
  apuntar('salidas_caja', {
    tipo: 'entrada',
    concepto: 'Cambio',
    importe: 1000,
    origen: 'cajon',
    created_at,
  });
  apuntar('cajon_aperturas', { tipo: 'sin_movimiento', motivo: 'Mirar', abierto: 0, created_at });
  // Two shifts end within the day and the third exactly at the next midnight, which is already
  // outside. Two shifts of 3 orders and 500 give the 6 and 1000 expected at the end.
  for (const hasta of [created_at, created_at, instante('2026-03-11 00:00')]) {
    apuntar('cierres_turno_repartidor', {
      repartidor_id,
      desde: created_at,
      hasta,
      pedidos_contados: 3,
      efectivo_total: 500,
    });
  }
  // An open bill of 900 with 400 paid in cash, to separate what is in the drawer from what has
  // been sold.
  const pedido_id = apuntarVenta('2026-03-10 22:00', [], { estado_pago: 'pendiente', total: 900 });
  apuntar('cobros_pedido', { pedido_id, importe: 400, metodo: 'efectivo', created_at });
  for (const estado of ['denegado', 'iniciado'])
    apuntar('pagos', { pedido_id, estado, importe: 500, created_at });

  const movimientos = await informe('caja-movimientos', DIA);
  expect(movimientos.dice['Efectivo entregado por repartidores']).toBe(20_000);
  expect(movimientos.celdas('Entradas', 'importe', 'origen', 'cierre')).toEqual([
    [1000, 'Al abrir el cajón', 'Pendiente de cierre'],
  ]);
  expect(movimientos.celdas('Aperturas', 'tipo', 'abierto')).toEqual([
    ['Solo abrir', 'No (sin respuesta de la impresora)'],
  ]);
  // Another till sees none of these rows.
  expect(
    (await informe('caja-movimientos', { ...DIA, caja: 't9' })).tablas.flatMap(({ filas }) => filas),
  ).toEqual([]);
  // The part of an open bill is money in the drawer, and not yet a sale.
  expect((await informe('cajas', DIA)).celdas('Cada caja', 'efectivo', 'entradas', 'neto')).toEqual([
    [400, 1000, 1400],
  ]);
  const cobros = await informe('cobros', DIA);
  // The 400 are not yet part of the total, because their order is pending. Of the two online
  // attempts just the denied one is counted; the unfinished one is merely listed.
  expect(cobros.dice).toMatchObject({
    'Total cobrado': 0,
    'Intentos de pago online denegados o con error': 1,
  });
  expect(cobros.celdas('Intentos', 'pedido', 'estado')).toEqual([
    [`#${pedido_id}`, 'Denegado'],
    [`#${pedido_id}`, 'Iniciado (no completado)'],
  ]);
  expect((await informe('cierre-turnos', DIA)).tabla('Resumen').filas).toEqual([
    { repartidor: 'Moto', turnos: 2, pedidos: 6, efectivo: 1000 },
  ]);
});

test('waste is recorded once however often it is sent, listed newest first, and deleted', async () => {
  contarColas(10);
  const rotura = { producto_id: carta.cola.id, cantidad: 2, valor: 150, motivo: 'Rotura' };
  // The same request is sent twice. Both answers must be equal and the stock must fall once, from
  // 10 to 8.
  const { primera, repetida } = await local.pedirDosVeces(ana, 'POST', '/api/informes/mermas', rotura);
  expect([repetida, quedanColas()]).toEqual([primera, 8]);
  // Waste without a product or a value is accepted, in fractions too. It is listed with 0 and
  // leaves the stock of colas alone.
  expect(
    (await ana.post('/api/informes/mermas', { concepto: 'Pan', cantidad: 0.5, motivo: 'Otro' })).status,
  ).toBe(201);
  const mermas = await informe('mermas');
  // `valor` is sent for each unit and shown for the line: 2 × 150 = 300.
  expect(mermas.celdas('Roturas', 'concepto', 'valor')).toEqual([
    ['Pan', 0],
    ['Cola', 300],
  ]);
  expect(mermas).toMatchObject({ avisos: ['Valor perdido (a coste)'], acciones: { registrarMerma: true } });
  expect((await informe('cierre')).dice['Roturas y mermas (a coste)']).toBe(300);
  const borrar = async () => (await ana.delete(`/api/informes/mermas/${primera.id}`)).status;
  // The elements are evaluated in order, so the stock is read after both deletions. The second
  // finds nothing, and the 2 colas are given back once.
  expect([await borrar(), await borrar(), quedanColas()]).toEqual([204, 404, 10]);
});

test('a PDF repeats the head of a long table, cuts long texts and writes what its fonts can', async () => {
  // Brackets and backslashes have a meaning inside PDF strings and a line break would split the
  // row, so the name holds all of them. It is long enough to be cut, which is why 'FIN' must not
  // be reached.
  const cliente_id = apuntar('clientes', {
    nombre: `Peña (la \\ de\nsiempre) ${'muy largo '.repeat(30)}FIN`,
  });
  // Each sale is 1100,00 €, that is 1000,00 of base and 100,00 of VAT, and sixty rows do not fit
  // on one page.
  for (let n = 0; n < 60; n++) apuntarVenta('2026-03-10 13:30', [[carta.menu, 1, 110_000]], { cliente_id });
  const { nombre, apaisado, paginas } = await pdf('facturacion/pdf?desde=2026-03-01&hasta=2026-03-31');
  expect([nombre, apaisado]).toEqual([
    'attachment; filename="informe-facturacion-2026-03-01_2026-03-31.pdf"',
    true,
  ]);
  expect(paginas).toHaveLength(2);
  expect(paginas[0]).toContain('Del 01/03/2026 al 31/03/2026 · generado el');
  for (const pagina of paginas) expect(pagina).toMatch(/Cobrado +Pedido +Tipo/);
  // Counts whole rows over both pages, so a row lost or split at the page break would show. The
  // name must end in an ellipsis, with the line break turned into a space.
  expect(
    paginas
      .join('')
      .match(
        /10\/03\/2026 13:30 .* Peña \(la \\ de siempre\) muy[a-z ]*… +1000,00 € +100,00 € +1100,00 € +Efectivo +Sin factura +—/g,
      ),
  ).toHaveLength(60);
  // The total stands on the last page: 60 × 1000 and 60 × 100. Thousands get a point from five
  // digits on, so 6000,00 has none.
  expect(paginas[1]).toMatch(/Total +60\.000,00 € +6000,00 € +66\.000,00 €/);

  const [cierre] = (await pdf('cierre/pdf?tipo=delivery&caja=principal')).paginas;
  expect(cierre).toContain('Solo Domicilio · PC principal');
  expect(cierre).toContain('(cobrado + entradas - salidas): 0,00 €');
  // With few columns the page stays upright. An empty report still prints its total row, followed
  // by the note.
  const vacio = await pdf('ventas-familias/pdf');
  expect(vacio.apaisado).toBe(false);
  expect(vacio.paginas[0]).toMatch(/Total +0 +0,00 €\s+Sin datos en este periodo\./);
});
