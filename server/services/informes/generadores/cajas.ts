// The money of each till and each device, dated when it was taken: a part of a bill that is still open counts.
import { compararNombres } from '../../../../comun/orden.ts';
import { PRINCIPAL } from '../../../../comun/tipos/equipo.ts';
import type { Base } from '../../../db/sqlite.ts';
import { lectorDeNombres } from '../../equipos/equiposService.ts';
import { agrupar, suma, totalesDe } from '../cuentas.ts';
import { col, type Generador, type Rango, tabla, valor } from '../piezas.ts';
import { cargarAperturas, cargarCierres, cargarEntradasYSalidas } from '../registrosDeCaja.ts';

/**
 * Sums the money taken in a date range twice over, once by till and once by device. A single
 * grouped query gives a row for each pair of device and till, and both tables are built from those
 * rows. The till side also adds cash put in, cash taken out, drawer openings and closings, each
 * loaded for the same range. Tills are matched by their stored key, and names replace the keys
 * only once the sums are done. The report's filters are not used here, so it covers the whole
 * range.
 */
type Cobrado = Record<'equipo' | 'caja', string> & Record<'cobros' | 'efectivo' | 'tarjeta', number>;

export const informeCajas: Generador = (db, r) => {
  const nombreDe = lectorDeNombres(db);
  const cobrado = cargarCobrado(db, r);
  // Naming comes after porCaja because the matching there needs the raw till key. Sorting comes
  // last so that the order follows the names the reader sees.
  const cajas = porCaja(db, r, cobrado)
    .map((fila) => ({ ...fila, caja: nombreDe(fila.caja) }))
    .sort((a, b) => compararNombres(a.caja, b.caja));
  const equipos = agrupar(
    cobrado,
    ({ equipo }) => equipo,
    (partes, equipo) => {
      const cifras = totalesDe(partes, ['cobros', 'efectivo', 'tarjeta']);
      return { equipo: nombreDe(equipo), ...cifras, total: cifras.efectivo + cifras.tarjeta };
    },
  ).sort((a, b) => compararNombres(a.equipo, b.equipo));
  const descuadre = suma(cajas, 'descuadre');
  return {
    resumen: [
      valor('Efectivo cobrado (todas las cajas)', suma(cajas, 'efectivo')),
      valor('Entradas de caja', suma(cajas, 'entradas')),
      valor('Salidas de caja', suma(cajas, 'salidas')),
      valor('Efectivo neto movido', suma(cajas, 'neto')),
      valor('Aperturas del cajón', suma(cajas, 'aperturas'), 'num'),
      valor('Descuadre de los cierres', descuadre, 'euro', descuadre !== 0),
    ],
    tablas: [
      tabla(
        'Cada caja (efectivo cobrado + entradas − salidas en el periodo)',
        [
          col('caja', 'Caja'),
          col('efectivo', 'Efectivo cobrado', 'euro'),
          col('entradas', 'Entradas', 'euro'),
          col('salidas', 'Salidas', 'euro'),
          col('neto', 'Efectivo neto', 'euro'),
          col('aperturas', 'Aperturas del cajón', 'num'),
          col('cierres', 'Cierres', 'num'),
          col('descuadre', 'Descuadre', 'euro'),
        ],
        cajas,
        ['efectivo', 'entradas', 'salidas', 'neto', 'aperturas', 'cierres', 'descuadre'],
      ),
      tabla(
        'Cobros por equipo (de dónde viene cada cobro)',
        [
          col('equipo', 'Equipo / origen'),
          col('cobros', 'Cobros', 'num'),
          col('efectivo', 'Efectivo', 'euro'),
          col('tarjeta', 'Tarjeta', 'euro'),
          col('total', 'Total', 'euro'),
        ],
        equipos,
        ['cobros', 'efectivo', 'tarjeta', 'total'],
      ),
    ],
  };
};

/**
 * The range is half open: a payment at exactly r.fin belongs to the next one. Whatever is not
 * 'tarjeta' counts as cash, a null method included. Payments of 10 in cash and 15 by card on one
 * device and till give cobros 2, efectivo 10, tarjeta 15.
 */
const cargarCobrado = (db: Base, r: Rango): Cobrado[] =>
  db.sql
    .all<Cobrado>`SELECT equipo, caja, count(*) AS cobros, sum(iif(metodo = 'tarjeta', 0, importe)) AS efectivo,
      sum(iif(metodo = 'tarjeta', importe, 0)) AS tarjeta
    FROM cobrado WHERE cuando >= ${r.inicio} AND cuando < ${r.fin} GROUP BY equipo, caja`;

/** The principal's till is always there. */
function porCaja(db: Base, r: Rango, cobrado: Cobrado[]) {
  const movimientos = cargarEntradasYSalidas(db, r);
  const aperturas = cargarAperturas(db, r);
  const cierres = cargarCierres(db, r);
  // A pair that took only cards has efectivo 0 and is dropped, so card payments alone do not add a
  // row for a till.
  const enEfectivo = cobrado.filter(({ efectivo }) => efectivo);
  const apuntes = [enEfectivo, movimientos.entradas, movimientos.salidas, aperturas, cierres].flat();
  // The Set keeps one entry per till, however many lists mention it.
  return [...new Set([PRINCIPAL, ...apuntes.map(({ caja }) => caja)])].map((caja) => {
    const suyos = <Apunte extends { caja: string }>(todos: Apunte[]) =>
      todos.filter((apunte) => apunte.caja === caja);
    const efectivo = suma(suyos(enEfectivo), 'efectivo');
    const entradas = suma(suyos(movimientos.entradas), 'importe');
    const salidas = suma(suyos(movimientos.salidas), 'importe');
    // With 200 charged in cash, 50 put in and 30 taken out, neto is 220.
    return {
      caja,
      efectivo,
      entradas,
      salidas,
      neto: efectivo + entradas - salidas,
      aperturas: suyos(aperturas).length,
      cierres: suyos(cierres).length,
      descuadre: suma(suyos(cierres), 'descuadre'),
    };
  });
}
