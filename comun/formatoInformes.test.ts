/*
 * Checks that a value is written correctly both for people and for a spreadsheet, and that a whole
 * report becomes the expected CSV rows and file name. The `fechahora` case with a real instant
 * holds only where the process runs one hour ahead of UTC on that date, since such values are
 * written in local time.
 */
import { expect, test } from 'vitest';
import { celdaCsv, formatearValor, informeACsv, nombreCsvInforme } from './formatoInformes.ts';

// Euro values are cents: 100.5 is 1.005 euros and rounds up to 1,01, while -0.3 rounds to zero and
// loses its sign. Spanish leaves four figures ungrouped, so the point first shows in 12.345,67.
test.each([
  [null, 'euro', '—', ''],
  ['', 'texto', '—', ''],
  [123456, 'euro', '1234,56 €', '1234,56'],
  [-1234567, 'euro', '-12.345,67 €', '-12345,67'],
  [100.5, 'euro', '1,01 €', '1,01'],
  [-0.3, 'euro', '0,00 €', '0,00'],
  [7, 'num', '7', '7'],
  [2.5, 'num', '2,50', '2,5'],
  [2.999, 'num', '3,00', '3'],
  [12.345, 'pct', '12,3 %', '12,35'],
  [37.6, 'min', '38 min', '38'],
  ['2026-10-26', 'fecha', '26/10/2026', '26/10/2026'],
  ['2026-03-10 23:30:00', 'fechahora', '11/03/2026 00:30', '11/03/2026 00:30'],
  ['nunca', 'fechahora', 'nunca', 'nunca'],
  [1500, 'mixto', '15,00 €', '15,00'],
] as const)('%s as %s reads «%s», and «%s» in a spreadsheet', (valor, tipo, enHoja, enCsv) => {
  // Settles the `mixto` case, where 1500 is then read as cents.
  const fila = { tipo: 'euro' };
  expect([formatearValor(valor, tipo, fila), celdaCsv(valor, tipo, fila)]).toEqual([enHoja, enCsv]);
});

test('a report as a spreadsheet, where no typed text becomes a formula', () => {
  const columnas = [
    { clave: 'articulo', titulo: 'Artículo', tipo: 'texto' },
    { clave: 'total', titulo: 'Ventas', tipo: 'euro' },
    { clave: 'coste', titulo: 'Coste', tipo: 'euro' },
  ] as const;
  const informe: Parameters<typeof informeACsv>[0] = {
    titulo: 'Ventas "por" artículos',
    periodo: { desde: '2026-03-01', hasta: '2026-03-31', dias: 31 },
    resumen: [{ etiqueta: 'Más vendido', valor: 'Café; con leche', tipo: 'texto', aviso: false }],
    tablas: [
      {
        titulo: 'Detalle',
        columnas,
        filas: [{ articulo: '=1+1', total: -1050 }],
        totales: null,
        grafico: null,
      },
      { titulo: 'Vacía', columnas, filas: [], totales: { total: 0 }, grafico: null },
    ],
  };
  // The typed `=1+1` gets an apostrophe, yet the negative amount must stay a bare number. The last
  // empty text is what follows the closing line break.
  expect(informeACsv(informe).split('\r\n')).toEqual([
    '\uFEFF"Ventas ""por"" artículos"',
    'Periodo;01/03/2026 - 31/03/2026',
    '',
    'Más vendido;"Café; con leche"',
    ...['', 'Detalle', 'Artículo;Ventas;Coste', "'=1+1;-10,50;"],
    ...['', 'Vacía', 'Artículo;Ventas;Coste', 'Total;0,00;'],
    '',
  ]);
  expect(nombreCsvInforme(informe)).toBe('informe-ventas-por-articulos-2026-03-01_2026-03-31.csv');
});
