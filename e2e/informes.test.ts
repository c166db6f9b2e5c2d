/*
 * Follows orders, waste and old sales through the history, analytics, reports and till screens,
 * and compares them with the exported files. One server and one window serve all the tests, so
 * data and the current screen carry over and the order of the tests matters: the first expects no
 * orders at all. Ana works through the server while the page stays open, which also shows that the
 * screens refresh by themselves.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fechaIso } from '../src/utils/fechas.ts';
import { amueblarCarta, type Carta } from '../test/elenco/carta.ts';
import { paginasDe } from '../test/elenco/pdf.ts';
import type { Persona } from '../test/elenco/restaurante.ts';
import { abrirLocal, type Local } from './navegador.ts';

let local: Local;
let carta: Carta;
let ana: Persona;
let pagina: Page;

beforeAll(async () => {
  local = await abrirLocal();
  carta = amueblarCarta(local.db);
  ana = local.persona('Ana');
  // The tap on the chart further down needs a context with touch enabled.
  pagina = await local.abrirVentana({ hasTouch: true });
});
afterAll(() => local.cerrar());

/**
 * Strings must match the whole name, patterns only what they describe; where several buttons
 * match, the first is taken.
 */
const tocar = (name: string | RegExp) =>
  pagina
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click();
/**
 * Limited to the navigation, because the content can hold a button of the same name, such as
 * 'Informes' inside a report.
 */
const irA = (name: string) => pagina.getByRole('navigation').getByRole('button', { name }).click();
const seLee = (texto: string | RegExp) => pagina.getByText(texto).first().waitFor();

async function elegir(selector: string, opcion: string) {
  await tocar(selector);
  await pagina.getByRole('option', { name: opcion, exact: true }).click();
}

async function bajar(boton: string) {
  // Listening starts before the click so the download cannot slip by; `path` then waits until the
  // file is complete.
  const [descarga] = await Promise.all([pagina.waitForEvent('download'), tocar(boton)]);
  return { nombre: descarga.suggestedFilename(), bytes: readFileSync(await descarga.path()) };
}

test('the owner follows a day in the history, the analytics and a report', async () => {
  await irA('Analítica');
  await seLee('No hay datos en este periodo.');
  await irA('Historial');
  await seLee('No hay pedidos en este rango de fechas.');
  // Each order is two hamburgers at 8,50 €, 17,00 € in all.
  const pedir = (origen: 'tpv' | 'camarero') =>
    ana.crearPedido({
      origen,
      items: [{ producto_id: carta.hamburguesa.id, cantidad: 2, notas: 'sin sal' }],
    });
  const { id } = await pedir('tpv');
  await ana.ponerEstado((await pedir('tpv')).id, 'cancelado');
  await pedir('camarero');
  // The cancelled order is counted but adds no money: 3 orders, 2 × 17,00 € = 34,00 €.
  await seLee(/3 pedidos\s*Total facturado: 34,00/);
  await seLee('2× Hamburguesa (sin sal)');
  await elegir('Origen', 'Manual');
  // Leaves the two 'tpv' orders, one of them cancelled, hence 17,00 €.
  await seLee(/2 pedidos\s*Total facturado: 17,00/);
  const ventanas: Page[] = [];
  pagina.on('popup', (ventana) => ventanas.push(ventana));
  const pedidos = await bajar('Exportar CSV');
  expect(pedidos.nombre).toMatch(/^pedidos_[\d-]{10}\.csv$/);
  expect(String(pedidos.bytes).split('\r\n')).toHaveLength(4);
  // The desktop shell would leave such a window open and blank.
  expect(ventanas).toEqual([]);

  await irA('Analítica');
  const ventas = pagina.getByRole('region', { name: 'Ventas', exact: true });
  // There were no sales to compare with, and growth from nothing is shown as 100 %.
  await ventas.getByText('+100,0%').waitFor();
  await pagina.getByRole('img', { name: 'Ventas por hora' }).tap();
  // A tap lands in the middle of the element, so either of the two central hours is accepted.
  await seLee(/^1[12]:00 — /);
  await elegir('Comparación', 'Sin comparación');
  await ventas.getByText('+100,0%').waitFor({ state: 'detached' });

  await irA('Informes');
  await tocar(/^Ventas por artículos/);
  // The orders exist but none is paid yet, and this report counts a sale only once it is charged.
  await seLee('Sin datos en este periodo.');
  await ana.cobrar(id);
  // Appears without a reload, and with the paid order alone: 2 units, 17,00 €, so 8,50 € each in
  // the CSV.
  await pagina.getByRole('row', { name: /^Hamburguesa Hamburguesas 2 17,00 €/ }).waitFor();
  const csv = await bajar('Exportar CSV');
  expect(csv.nombre).toMatch(/^informe-ventas-por-articulos-/);
  expect(String(csv.bytes)).toContain('Hamburguesa;Hamburguesas;2;17,00;100,00;8,50;;');
  expect(paginasDe((await bajar('Exportar PDF')).bytes)[0]).toContain('Ventas: 17,00 €');
  await pagina.getByRole('main').getByRole('button', { name: 'Informes' }).click();
});

test('waste is recorded and deleted on its sheet; a long one shows by turns and prints whole', async () => {
  await irA('Informes');
  await tocar(/^Roturas/);
  await elegir('Producto de la carta', 'Cola');
  await pagina.getByLabel('Cantidad').fill('1,5');
  await pagina.getByLabel(/^Valor por unidad/).fill('uno');
  await tocar('Registrar');
  // A value that is not a number is refused, and no row may come of it.
  await seLee('El valor por unidad debe ser un número en euros');
  await pagina.getByLabel(/^Valor por unidad/).fill('2,00');
  await tocar('Registrar');
  // 1,5 units at 2,00 € make a loss of 3,00 €.
  await pagina.getByRole('row', { name: /Cola 1,50 Rotura 3,00 €/ }).waitFor();
  await tocar('Borrar');
  await pagina.getByRole('alertdialog').getByRole('button', { name: 'Borrar' }).click();
  await seLee('Sin datos en este periodo.');

  // The recursive query counts from 1 to 310 and adds a row for each. Written straight to the
  // database, they reach the page only through 'Actualizar'.
  local.db.exec(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 310)
    INSERT INTO mermas (concepto, cantidad, motivo) SELECT 'Vaso', 1, 'Rotura' FROM n`);
  await tocar('Actualizar');
  await seLee('Mostrar más (faltan 10)');
  // The screen shows 300 rows and holds back 10, but the paper must carry all 310, without buttons
  // or navigation.
  const papel = paginasDe(await pagina.pdf({ preferCSSPageSize: true })).join('');
  expect(papel.match(/Vaso/g)).toHaveLength(310);
  expect(papel).not.toMatch(/Borrar|Registrar|Analítica|Exportar/);
});

test('a long range comes in parts, under its days, and no sale has it read again', async () => {
  // Adds 310 paid orders dated 50 days ago and a drawer opening for each. Totals are in cents: 310
  // × 100 gives the 310,00 expected below. No other order here totals 100, so the last condition
  // picks just these.
  local.db.exec(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 310)
    INSERT INTO pedidos (tipo, estado, estado_pago, metodo_pago, total, created_at, pagado_at)
    SELECT 'mesa', 'entregado', 'pagado', 'efectivo', 100, dia, dia FROM (SELECT datetime('now', '-50 days') AS dia FROM n);
    INSERT INTO cajon_aperturas (motivo, tipo, origen, created_at)
    SELECT 'Cobro', 'sin_movimiento', 'cobro', pagado_at FROM pedidos WHERE total = 100`);
  // The range from 60 to 40 days ago leaves ample room around day 50, so a time zone shift cannot
  // push the orders out.
  const hace = (dias: number) => fechaIso(new Date(Date.now() - dias * 86_400_000));
  await irA('Historial');
  await pagina.getByLabel('Desde').fill(hace(60));
  await pagina.getByLabel('Hasta').fill(hace(40));
  await seLee('Día y hora');
  await seLee(/310 pedidos\s*Total facturado: 310,00/);
  await tocar('Mostrar más (faltan 10)');
  await expect.poll(() => pagina.getByRole('row', { name: 'Entregado' }).count()).toBe(310);

  await irA('Caja');
  await pagina.getByRole('tab', { name: 'Resumen del día' }).click();
  await pagina.getByLabel('Desde el día').fill(hace(60));
  await elegir('Entradas y salidas de caja', 'Solo aperturas del cajón');
  const masDe = (tabla: string) =>
    pagina.getByRole('table', { name: tabla }).getByRole('button', { name: 'Mostrar más' });
  await masDe('Entradas, salidas y aperturas').waitFor();
  const leidas: string[] = [];
  // Attached once both tables are on screen, so the first reading of the data is not recorded.
  pagina.on('request', (peticion) => leidas.push(new URL(peticion.url()).pathname));
  await masDe('Pedidos cobrados').click();
  await masDe('Pedidos cobrados').waitFor({ state: 'detached' });
  expect(leidas).not.toContain('/api/caja/movimientos');
  // Emptied in place, because the listener goes on adding to this same array.
  leidas.length = 0;
  await ana.cobrar((await ana.crearPedido({ items: [{ producto_id: carta.agua.id }] })).id);
  // This request shows that the page has noticed the sale; without waiting for it, the two
  // absences below would prove nothing.
  await expect.poll(() => leidas).toContain('/api/caja/cajas');
  expect(leidas).not.toContain('/api/caja/resumen');
  expect(leidas).not.toContain('/api/caja/movimientos');
});
