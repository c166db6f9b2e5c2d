/*
 * Drives the till's API as a user would and checks the figures that come back as JSON, as a
 * printed ticket and as CSV. Orders are created and collected through ana, while local.db is
 * written directly for settings, tax rates and rows the API calls here do not make. Several tests
 * start from the same evening of sales, so its four paid orders, 30,00 € in all, are the base of
 * most sums below. Amounts are in cents with tax included, unless a field is called base. Order
 * matters inside a test: a close-out takes what was collected before it, and later sales belong to
 * the next one.
 */
import { beforeEach, expect, test } from 'vitest';
import type { NuevoPedido } from '../../comun/tipos/pedido.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { abrirEnCadaPrueba, ana, carta, imprenta, local } from '../elenco/escena.ts';

// Has to stand ahead of the hook below, which already writes settings through local.db.
abrirEnCadaPrueba();
beforeEach(() => {
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  setConfig(local.db, 'local_nombre', 'Casa Ana');
  // The calendar day, and all of it night: the hour of the test changes nothing.
  setConfig(local.db, 'jornada_fin', '00:00');
  setConfig(local.db, 'jornada_noche', '00:00');
  // Water at 21 % beside hamburgers at 10 % gives the reports two rates, so a base worked out with
  // a single rate would not match.
  local.db.sql.run`UPDATE productos SET iva_porcentaje = 21 WHERE id = ${carta.agua.id}`;
});

type Plato = 'agua' | 'hamburguesa';

/**
 * The extra fields are spread after items, so a caller could even replace the items. Without a
 * table or a type, the order goes in with items alone.
 */
const pedir = async (plato: Plato, cantidad: number, pedido: Partial<NuevoPedido> = {}): Promise<number> =>
  (await ana.crearPedido({ items: [{ producto_id: carta[plato].id, cantidad }], ...pedido })).id;

/** Terrace 17,00 €, dining room 1,50 €, bar 3,00 €, a delivery by card 8,50 €; and one that nobody paid. */
async function unaNoche(): Promise<number[]> {
  // The orders are awaited one after another, so they are numbered in this order; a later snapshot
  // counts on it when it expects order 6.
  const ids = [
    await pedir('hamburguesa', 2, { mesa_numero: 'T1' }),
    await pedir('agua', 1, { mesa_numero: 'S2' }),
    await pedir('agua', 2, { mesa_numero: 'B1' }),
  ];
  // Collecting with no further argument takes the whole bill in cash: 1700 + 150 + 300 = 2150.
  for (const id of ids) await ana.cobrar(id);
  const reparto = await pedir('hamburguesa', 1, {
    tipo: 'delivery',
    direccion: 'Calle Mayor 1',
    cliente: { nombre: 'Luis', telefono: '600111222' },
  });
  // 850 is the price of the one hamburger, so this part settles the delivery and it counts as
  // sold.
  await ana.cobrarParte(reparto, 'tarjeta', { importe: 850 });
  // Nine hamburgers would add 76,50 € to the terrace if an unpaid order slipped into a total. Its
  // id is left out of the returned list.
  await pedir('hamburguesa', 9, { mesa_numero: 'T2' });
  return [...ids, reparto];
}

test('what is sold adds up to what was collected, by zone, article and family', async () => {
  await unaNoche();
  // A product that changes after the sale does not change the report.
  local.db.sql
    .run`UPDATE productos SET nombre = 'Otra cosa', iva_porcentaje = 4 WHERE id = ${carta.hamburguesa.id}`;
  // The report is asked for after the product was renamed and its rate lowered, so the rows below
  // must come from what the order lines kept at the time of sale.
  const informe = await ana.lograr('GET', '/api/caja/informes');
  expect(informe).toMatchObject({
    modo: 'parcial',
    caja: 'principal',
    cobrado: 3000,
    vendido: 3000,
    arqueo: { totales: { pedidos: 4, efectivo: 2150, tarjeta: 850, total: 3000 } },
  });
  // The zone follows the letter of the table: T1 is Terraza, S2 is Salón and B1 is Barra. The
  // delivery has no table and gets a row of its own.
  expect(informe.salones.filas.map(({ zona, importe }: Record<string, unknown>) => [zona, importe])).toEqual([
    ['Terraza', 1700],
    ['Salón', 150],
    ['Barra', 300],
    ['Domicilio', 850],
  ]);
  // The base is the amount without its tax, rounded to the cent: 450 / 1.21 = 372 and 2550 / 1.10
  // = 2318. With the new rate of 4 % the hamburgers would give 2452.
  expect(informe.articulos.filas).toEqual([
    { articulo: 'Agua', familia: 'Bebidas', unidades: 3, importe: 450, base: 372 },
    { articulo: 'Hamburguesa', familia: 'Hamburguesas', unidades: 3, importe: 2550, base: 2318 },
  ]);
  expect(informe.familias.filas[0]).toMatchObject({ familia: 'Hamburguesas', importe: 2550 });
  // Each section splits the same sales in its own way, so every total has to return to 3000; the
  // second argument of expect names the section that fails.
  for (const seccion of ['salones', 'tramos', 'articulos', 'familias']) {
    expect(informe[seccion].total.importe, seccion).toBe(3000);
  }
});

test('a part of an open bill is collected and not yet sold, and the ticket says so', async () => {
  // Four waters are 6,00 €, so 4,00 € stay open after this part.
  await ana.cobrarParte(await pedir('agua', 4), 'efectivo', { importe: 200 });
  // The 200 count as collected at once, but the order enters the sales only when it is paid in
  // full. The unknown section "nada" is dropped without an error as long as a valid one remains.
  expect(await ana.lograr('GET', '/api/caja/informes?secciones=salones,nada')).toMatchObject({
    secciones: ['salones'],
    cobrado: 200,
    vendido: 0,
    salones: { filas: [] },
  });
  await ana.lograr('POST', '/api/caja/informes/imprimir', { secciones: ['salones'] });
  expect(imprenta.salidas('Tickets').at(-1)?.texto).toContain('La diferencia');
  // With no valid section left the request is refused, so the plain get is used to read the error
  // from the body.
  expect((await ana.get('/api/caja/informes?secciones=nada')).cuerpo.error).toBe('Marca al menos un informe');
});

test('a close-out prints on paper as it was, whatever happens to its orders later', async () => {
  const [primero] = await unaNoche();
  // This exit lowers the cash that should be there: 1000 of opening fund + 2150 of cash sales -
  // 500 = 2650.
  await ana.sacar(500);
  await ana.lograr('PATCH', `/api/pedidos/${await pedir('agua', 1)}/estado`, { estado: 'cancelado' });
  // The count is 2 x 1000 + 500 + 100 = 2600, which is 50 short of the 2650 expected. Keeping 500
  // in notes plus the 100 in coins leaves 600 to open with, and 2000 of the 2500 in notes is
  // withdrawn.
  const cierre = await ana.cerrarCaja({
    efectivo_inicial: 1000,
    recuento: { 1000: 2, 500: 1, 100: 1 },
    cambio_billetes: 500,
    notas: 'Falta cambio de monedas de dos euros y de uno',
  });
  // The deleted order held two of the three hamburgers. It goes after the close-out and before the
  // printing, so the paper would lose 17,00 € if it were worked out again from the orders.
  await ana.borrarPedido(primero as number);
  // Turning the tax off for articles prints them net, 3,72 + 23,18 = 26,90, with the 3,10 of tax
  // added at the foot. The cancellations keep their prices with tax.
  await ana.lograr('POST', `/api/caja/cierres/${cierre.id}/imprimir`, {
    secciones: ['arqueo', 'articulos', 'anulaciones'],
    iva: { articulos: false },
  });
  const papel = imprenta.salidas('Tickets').at(-1);
  // The ticket is 32 characters wide, so longer texts such as the remarks must already be wrapped
  // into lines that fit.
  expect(papel?.renglones.every(({ texto }) => texto.length <= 32)).toBe(true);
  // Dates and hours are masked to make the snapshot repeatable. The pattern for Jornada may span
  // several lines, but it stops at the first "=", otherwise it would run on to the "Desde" of the
  // ARQUEO block and swallow the heading.
  const texto = papel?.renglones
    .map((renglon) => renglon.texto.trimEnd())
    .join('\n')
    .replace(/\d\d\/\d\d\/\d\d, \d\d:\d\d/g, 'DIA, HORA')
    .replace(/\d\d:\d\d Pedido/g, 'HORA Pedido')
    .replace(/Jornada: [^=]+Desde/, 'Jornada: DIA\nDesde')
    .trim();
  // Order 6 is the one cancelled before closing, after the five of the evening. The order deleted
  // afterwards must not appear under ANULACIONES, and the four paid ones all count as night
  // because of the settings above.
  expect(texto).toMatchInlineSnapshot(`
    "================================
    Casa Ana
    CIERRE DE CAJA Nº 1
    ================================
    Jornada: DIA
    Desde: DIA, HORA
    Hasta: DIA, HORA
    Caja: PC principal

    ================================
    ARQUEO
    ================================
    Caja: PC principal
    Cierre nº 1 - DIA, HORA
    Desde: DIA, HORA
    Pedidos de dia                 0
    Pedidos de noche               4
    --------------------------------
    BILLETES
      100 x 0                   0,00
       50 x 0                   0,00
       20 x 0                   0,00
       10 x 2                  20,00
        5 x 1                   5,00
    Total billetes         25,00 EUR
    --------------------------------
    MONEDAS
        2 x 0                   0,00
        1 x 1                   1,00
     0,50 x 0                   0,00
     0,20 x 0                   0,00
     0,10 x 0                   0,00
     0,05 x 0                   0,00
    Total monedas           1,00 EUR
    --------------------------------
    Billetes de cambio      5,00 EUR
    CAMBIO PARA ABRIR       6,00 EUR
    SE RETIRA EN BILLETES  20,00 EUR
    --------------------------------
    Ventas en efectivo     21,50 EUR
    Ventas con tarjeta      8,50 EUR
    Total ventas           30,00 EUR
    --------------------------------
    Fondo inicial          10,00 EUR
    + Ventas en efectivo   21,50 EUR
    + Entradas              0,00 EUR
    - Salidas               5,00 EUR
    Deberia haber          26,50 EUR
    Contado                26,00 EUR
    FALTA                  -0,50 EUR
    --------------------------------
    Observaciones: Falta cambio de
    monedas de dos euros y de uno

    ================================
    VENTAS POR ARTÍCULOS
    ================================
    Importes SIN IVA
    BEBIDAS
    3 Agua                      3,72
    HAMBURGUESAS
    3 Hamburguesa              23,18
    --------------------------------
    Total sin IVA          26,90 EUR
    IVA                     3,10 EUR
    Total con IVA          30,00 EUR

    ================================
    ANULACIONES
    ================================
    HORA Pedido 6 - Pedido
    cancelado
      1 x Agua                  1,50
    --------------------------------
    TOTAL (IVA incluido)    1,50 EUR
    ================================"
  `);
});

test('the close-outs open in a spreadsheet', async () => {
  await ana.cobrar(await pedir('agua', 1));
  // 5000 kept in notes plus 300 in coins gives 53,00 to open with, and 180000 - 5000 gives 1750,00
  // withdrawn. The remark begins with "=" and holds a semicolon and quotes to try the escaping.
  await ana.cerrarCaja({ recuento: { 5000: 36, 100: 3 }, cambio_billetes: 5000, notas: '=1+1; "hola"' });
  // A close-out written straight into the table, with neither a count nor remarks, to see how
  // missing values are exported.
  await local.db.sql.run`INSERT INTO cierres_caja (desde, hasta, descuadre, jornada) VALUES
    ('2026-03-04 10:00:00', '2026-03-05 08:05:00', -500, '2026-03-05')`;
  const { cuerpo, cabeceras } = await ana.get('/api/caja/cierres.csv');
  expect(cabeceras.get('content-disposition')).toBe('attachment; filename="cierres_de_caja_todos.csv"');
  // The byte order mark is removed so that the first title matches "Cierre". Three pieces mean a
  // header and two rows, with no line break after the last.
  const filas = cuerpo.replace('\uFEFF', '').split('\r\n');
  // Pairs titles and cells by position with a plain split that ignores quotes. That works because
  // the remarks, which hold a semicolon, come last and cannot shift the other columns.
  const celdas = (fila: string) =>
    Object.fromEntries(filas[0].split(';').map((titulo: string, i: number) => [titulo, fila.split(';')[i]]));
  expect(filas).toHaveLength(3);
  // The apostrophe keeps a spreadsheet from running the remark as a formula. The field is quoted
  // for its semicolon, and its inner quotes are doubled.
  expect(filas[1].endsWith(`;"'=1+1; ""hola"""`)).toBe(true);
  expect(celdas(filas[1])).toMatchObject({
    Cierre: '1',
    Caja: 'PC principal',
    'Billetes de 50 €': '36',
    'Billetes de 20 €': '0',
    'Cambio para abrir': '53,00',
    'Retirado en billetes': '1750,00',
    'Ventas efectivo': '1,50',
  });
  // An uncounted close-out leaves its note cells empty, while a counted one shows 0 for a note it
  // had none of.
  expect(celdas(filas[2])).toMatchObject({
    Jornada: '05/03/2026',
    Cerrada: '5/3/26, 9:05',
    'Billetes de 50 €': '',
    'Cambio para abrir': '',
    Diferencia: '-5,00',
  });
  const deUnDia = await ana.get('/api/caja/cierres.csv?desde=2026-03-05&hasta=2026-03-06');
  expect(deUnDia.cabeceras.get('content-disposition')).toContain('caja_2026-03-05_a_2026-03-06.csv');
  expect(deUnDia.cuerpo.split('\r\n')).toHaveLength(2);
});

test('the summary of some days splits the money by method, origin and driver', async () => {
  local.db.exec("INSERT INTO repartidores (id, nombre) VALUES (1, 'Moto 1')");
  const [, , , reparto] = await unaNoche();
  // Two waters, 3,00 €, paid 100 in cash and 200 by card, so one order feeds both methods.
  const aMedias = await pedir('agua', 2, { tipo: 'delivery', direccion: 'Calle Sol 2' });
  await ana.cobrarParte(aMedias, 'efectivo', { importe: 100 });
  await ana.cobrarParte(aMedias, 'tarjeta', { importe: 200 });
  local.db.sql.run`UPDATE pedidos SET repartidor_id = 1 WHERE id IN (${reparto as number}, ${aMedias})`;
  const resumen = async (filtro = '') => (await ana.lograr('GET', `/api/caja/resumen?${filtro}`)).resumen;
  // Cards on delivery are 850 + 200 = 1050, and 2150 + 100 + 1050 = 3300. The list by driver holds
  // cash alone, hence one order there although the driver carries two.
  expect(await resumen()).toEqual({
    efectivoLocal: 2150,
    efectivoReparto: 100,
    efectivoPorRepartidor: [{ repartidor_id: 1, nombre: 'Moto 1', total: 100, pedidos: 1 }],
    tarjetaLocal: 0,
    tarjetaReparto: 1050,
    total: 3300,
    pedidos: 5,
  });
  // The filter by method takes the cash part of the split order, not its whole 300.
  expect(await resumen('metodo=efectivo&origen=reparto')).toMatchObject({ total: 100, pedidos: 1 });
  expect(await resumen('repartidor_id=1')).toMatchObject({ total: 1150, pedidos: 2 });
  expect(await resumen('desde=2026-01-01')).toMatchObject({ total: 0, pedidos: 0 });
  // The limit shortens the list, newest first, but the summary still counts all five orders.
  expect(await ana.lograr('GET', '/api/caja/resumen?limite=2')).toMatchObject({
    resumen: { pedidos: 5 },
    pedidos: [{ id: aMedias }, { id: reparto }],
  });
  expect((await ana.get('/api/caja/resumen?desde=ayer')).status).toBe(400);
  await ana.lograr('POST', '/api/caja/resumen/imprimir', { repartidor_id: 1 });
  expect(imprenta.salidas('Tickets').at(-1)?.texto).toContain('Repartidor: Moto 1');
});

test('the report of a day holds its close-outs and the tills still open', async () => {
  await ana.cobrar(await pedir('agua', 1));
  // The 150 counted equals the cash sale, so the difference is 0. The next sale falls into a new,
  // open period of the same till.
  const { id } = await ana.cerrarCaja({ efectivo_contado: 150 });
  await ana.cobrar(await pedir('agua', 2));
  // The global mode joins the closed 150 and the open 300 into 450.
  const { arqueo, ...informe } = await ana.lograr('GET', '/api/caja/informes?modo=global');
  expect(arqueo.cajas).toMatchObject([
    { estado: 'cerrada', cierre: id, total: 150, descuadre: 0 },
    { estado: 'abierta', caja: 'principal', total: 300 },
  ]);
  expect(informe).toMatchObject({
    caja: 'todas',
    cobrado: 450,
    vendido: 450,
    articulos: { total: { unidades: 3 } },
  });
  // Outside the global mode "todas" falls back to the user's own till, and only what was collected
  // since its last close-out counts.
  const parcial = await ana.lograr('GET', '/api/caja/informes?caja=todas&secciones=arqueo');
  expect(parcial).toMatchObject({ caja: 'principal', cobrado: 300, arqueo: { totales: { total: 300 } } });
});

test('what was given away shows at its menu value, apart from the sales', async () => {
  const { id, items } = await ana.crearPedido({
    items: [{ producto_id: carta.hamburguesa.id, cantidad: 2 }],
  });
  // Two hamburgers at their full price are worth 1700, although the order now costs nothing.
  await ana.lograr('POST', `/api/pedidos/${id}/items/${items[0]?.id}/invitacion`, { tipo: 'invitacion' });
  // The staff discount is 40 %, so 340 of the 850 is given away and 510 remains to be paid. The
  // value given is the discount, not the price.
  await pedir('hamburguesa', 1, { descuento_personal: true });
  const { lineas, ...totales } = await ana.lograr('GET', '/api/caja/invitaciones');
  expect(totales).toMatchObject({
    unidades: 3,
    valor: 2040,
    invitacion: { unidades: 2, valor: 1700 },
    consumo_personal: { unidades: 1, valor: 340 },
  });
  expect(lineas).toMatchObject([
    { tipo: 'invitacion', caja: 'principal' },
    { descuento: 40, valor: 340 },
  ]);
  // Neither order was collected, so the gifts must not show up as takings.
  expect((await ana.get('/api/caja/pendiente')).cuerpo.resumen.ventasTotal).toBe(0);
});
