/*
 * Puts a fixed set of 2020 invoices straight into the database before each test and compares what
 * the book, the VAT summary and the daily close make of them. Amounts are whole cents, so 1100 is
 * 11,00 €. A correction and the invoice it replaces point at each other, and the expected figures
 * depend on whether both fall in the period asked for. emitir has to run before rectificar, which
 * finds the earlier invoice by its name in ids.
 */
import { beforeEach, expect, test } from 'vitest';
import { calcularLinea } from '../../comun/calculoFactura.ts';
import { abrirEnCadaPrueba, local } from '../elenco/escena.ts';
import { apuntar, informe } from '../elenco/informes.ts';
import { paginasDe } from '../elenco/pdf.ts';

abrirEnCadaPrueba();

const ids = new Map<string, number>();

/**
 * campos goes in last and wins over the rest, but the breakdown is still worked out from total. D
 * is therefore stored with total 0 and a breakdown of 2200, which the reports must not count.
 */
function emitir(nombre: string, dia: string, total: number, tipo: number, campos = {}): number {
  const { base, cuota } = calcularLinea({ precio_unitario: total, iva_porcentaje: tipo });
  const desglose_json = JSON.stringify([{ tipo, base, cuota, total }]);
  const serie = { serie: nombre, anio: 2020, numero: 1, numero_texto: nombre, tipo: 'simplificada' };
  const id = apuntar('fact_facturas', { ...serie, fecha: `2020-${dia}`, total, desglose_json, ...campos });
  ids.set(nombre, id);
  return id;
}

function rectificar(nombre: string, dia: string, total: number, campos = {}): void {
  // A correction can itself be corrected: emitir keeps it under R plus the name, so 'RG' is found
  // here and its own correction becomes 'RRG'.
  const rectifica_id = ids.get(nombre) ?? null;
  const nueva = emitir(`R${nombre}`, dia, total, 10, { tipo: 'rectificativa', rectifica_id, ...campos });
  local.db.sql
    .run`UPDATE fact_facturas SET estado = 'modificada', reemplazada_por_id = ${nueva} WHERE id = ${rectifica_id}`;
}

beforeEach(() => {
  emitir('A', '02-10', 1100, 10);
  emitir('B', '02-11', 1210, 21, { forma_pago: 'tarjeta' });
  emitir('C', '02-12', 104, 4, { forma_pago: 'otro' });
  emitir('D', '02-13', 2200, 10, { estado: 'anulada', total: 0, total_original: 2200 });
  emitir('E', '03-05', 1100, 10);
  rectificar('E', '03-20', 990);
  emitir('G', '03-08', 1100, 10);
  rectificar('G', '05-10', 990);
  emitir('H', '07-01', 2200, 10);
});

const entre = (desde: string, hasta: string) => ({ desde: `2020-${desde}`, hasta: `2020-${hasta}` });

test('the book lists every invoice and counts each chain once; a later correction, only its difference', async () => {
  // E and RE both fall in this quarter, so only RE counts. G is corrected in May and still counts
  // in full here: 1100 (A) + 1210 (B) + 104 (C) + 1100 (G) + 990 (RE) = 4504.
  const primero = await informe('libro-facturas', entre('01-01', '03-31'));
  expect(
    primero.celdas('Libro de facturas emitidas del 01/01/2020 al 31/03/2020', 'numero', 'total', 'estado'),
  ).toEqual([
    ['A', 1100, 'Emitida'],
    ['B', 1210, 'Emitida'],
    ['C', 104, 'Emitida'],
    ['D', 0, 'Anulada (importe anulado 22,00 €)'],
    ['E', 1100, 'Sustituida por RE (no suma)'],
    ['G', 1100, 'Sustituida por RG (en otro periodo)'],
    ['RE', 990, 'Emitida · sustituye a E'],
  ]);
  expect(primero.tabla('Libro').totales).toEqual({
    base10: 2900,
    cuota10: 290,
    base21: 1000,
    cuota21: 210,
    baseOtros: 100,
    cuotaOtros: 4,
    total: 4504,
  });
  expect(primero.celdas('Resumen', 'tipo', 'total')).toEqual([
    ['4 %', 104],
    ['10 %', 3190],
    ['21 %', 1210],
  ]);
  expect(Object.values(primero.dice)).toEqual([4504, 4000, 504, 4, 1, 1, 2200, 2]);

  const segundo = await informe('libro-facturas', entre('04-01', '06-30'));
  expect(segundo.celdas('Libro', 'total', 'estado')).toEqual([
    [990, 'Emitida · corrige a G (suma la diferencia)'],
  ]);
  // The first quarter has already counted G's 1100, so this one takes only 990 - 1100 = -110.
  expect(segundo.tabla('Libro').totales).toMatchObject({ base10: -100, cuota10: -10, total: -110 });
});

test('months add up to their quarters and those to the year, also when a chain ends cancelled', async () => {
  // RG stood at 990 and its replacement is cancelled at 0, so the fourth quarter takes 990 back.
  // The year comes to 4504 - 110 + 2200 - 990 = 5604.
  rectificar('RG', '11-02', 880, { estado: 'anulada', total: 0, total_original: 880 });
  const ano = await informe('resumen-iva', entre('01-01', '12-31'));
  expect(ano.celdas('IVA', 'periodo', 'base4', 'base10', 'repercutido', 'total', 'anuladas')).toEqual([
    ['2020 T1', 100, 2900, 504, 4504, 1],
    ['2020 T2', 0, -100, -10, -110, 0],
    ['2020 T3', 0, 2000, 200, 2200, 0],
    ['2020 T4', 0, -900, -90, -990, 1],
  ]);
  expect(ano.tabla('Detalle').filas).toHaveLength(12);
  expect(ano.tabla('Detalle').totales).toEqual(ano.tabla('IVA').totales);
  const libro = await informe('libro-facturas', entre('01-01', '12-31'));
  for (const { dice } of [ano, libro]) expect(dice['Total facturado (IVA incluido)']).toBe(5604);
  expect((await informe('resumen-iva', entre('02-15', '05-31'))).celdas('IVA', 'cubre').flat()).toEqual([
    '15/02/2020 – 31/03/2020',
    '01/04/2020 – 31/05/2020',
  ]);
});

test('the daily close takes the invoices as they stand', async () => {
  const cierre = await informe('cierre-diario-facturas', entre('02-10', '03-20'));
  const dias = cierre.celdas(
    'Cierre',
    'dia',
    'facturado',
    'efectivo',
    'tarjeta',
    'modificadas',
    'importeAnulado',
  );
  // Days without invoices have a row too: 20 in February, as 2020 is a leap year, and 20 in March.
  expect(dias).toHaveLength(40);
  // Unlike in the book, G is worth 0 on its own day although its correction lies outside the
  // range. C counts as invoiced, but neither as cash nor as card.
  expect(dias.filter(([, ...cifras]) => cifras.some(Boolean))).toEqual([
    ['2020-02-10', 1100, 1100, 0, 0, 0],
    ['2020-02-11', 1210, 0, 1210, 0, 0],
    ['2020-02-12', 104, 0, 0, 0, 0],
    ['2020-02-13', 0, 0, 0, 0, 2200],
    ['2020-03-05', 0, 0, 0, 1, 0],
    ['2020-03-08', 0, 0, 0, 1, 0],
    ['2020-03-20', 990, 990, 0, 0, 0],
  ]);
});

test('the book says on paper all that became of an invoice', async () => {
  const cliente_nombre = 'Construcciones y Reformas Hermanos Peña SL';
  const [vieja, nueva] = ['A-2020-00012', 'R-2020-00001'];
  emitir(vieja, '06-30', 1_234_567, 21, { cliente_nombre });
  rectificar(vieja, '09-01', 1_234_500, { numero_texto: nueva, cliente_nombre });
  const dias = new URLSearchParams(entre('07-01', '09-30'));
  const respuesta = await fetch(`${local.url}/api/informes/libro-facturas/pdf?${dias}`);
  const [pagina] = paginasDe(await respuesta.bytes());
  expect(pagina).toContain(`Emitida · corrige a ${vieja} (suma la diferencia)`);
});

test('the sixteen columns of the VAT summary cut no figure and no head on paper', async () => {
  // Four times 1.234.567,89 € makes the 4.938.271,56 € looked for in the last quarter, where the
  // common set has nothing.
  for (const tipo of [4, 5, 10, 21]) emitir(`M${tipo}`, '12-01', 123_456_789, tipo);
  const respuesta = await fetch(
    `${local.url}/api/informes/resumen-iva/pdf?desde=2020-01-01&hasta=2020-12-31`,
  );
  const [pagina] = paginasDe(new Uint8Array(await respuesta.arrayBuffer()), '-raw');
  expect(pagina).toMatch(/2020 T4.*4\.938\.271,56 ?€/);
  expect(pagina).not.toContain('…');
});
