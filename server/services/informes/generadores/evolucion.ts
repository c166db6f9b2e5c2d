// The sales over time: by hour, against the period before, and day by day or month by month.
import { cadaDia, DIAS_SEMANA, diaDeSemana, diasAnteriores, fechaES } from '../../../../comun/dias.ts';
import type { TablaDeInforme, TipoDeValor } from '../../../../comun/tipos/informe.ts';
import { fechaDeUtc, ymdLocalDeUtc } from '../../../utils/fechas.ts';
import { deMayorAMenor, deMenorAMayor, entre, pct, suma, totalesDe } from '../cuentas.ts';
import {
  desgloseIva,
  lineasDe,
  porArticulo,
  porFormaDePago,
  porTipoDePedido,
  resumenVentas,
} from '../gruposDeVentas.ts';
import { col, type Generador, graficoDeVentas, type Rango, rangoDe, tabla, valor } from '../piezas.ts';
import { cargarVentas, type Venta } from '../ventas.ts';

/**
 * Places sales on a time axis: hours of the day, days of the week, single days or whole months,
 * and one range against the one before it. Periods are laid out first and sales are then dropped
 * into them, so a gap inside the range shows as a row of zeros. Hours follow the moment the order
 * was made, while days and months follow the local date of payment. The best and worst periods are
 * picked from the finished rows.
 */
const MAX_DIAS_UNO_A_UNO = 92;

/** By the hour at which each order was made, not paid. */
export const informeTramosHorarios: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  const todo = suma(ventas, 'total');
  const porHora = Map.groupBy(ventas, ({ created_at }) => fechaDeUtc(created_at).getHours());
  // With no sales these become Infinity and -Infinity. The length below is then negative, which
  // Array.from treats as 0, so the table is simply empty.
  const [primera, ultima] = [Math.min(...porHora.keys()), Math.max(...porHora.keys())];
  // Runs from the first hour with sales to the last without skipping any: sales at 13, 14 and 16
  // give four rows, with 15 at zero.
  const filas = Array.from({ length: ultima - primera + 1 }, (_, n) => {
    const suyas = porHora.get(primera + n) ?? [];
    const hora = String(primera + n).padStart(2, '0');
    const resumen = resumenVentas(suyas);
    const unidades = suma(lineasDe(suyas), 'cantidad');
    return { tramo: `${hora}:00 – ${hora}:59`, unidades, ...resumen, pct: pct(resumen.total, todo) };
  });
  const { mejor, peor } = extremos(filas);
  return {
    resumen: [
      valor('Ventas', todo),
      valor('Pedidos', ventas.length, 'num'),
      valor('Tramo con más ventas', mejor?.tramo ?? '—', 'texto'),
      valor('Tramo con menos ventas', peor?.tramo ?? '—', 'texto'),
    ],
    tablas: [
      tabla(
        'Ventas por tramo horario (hora en que se hizo el pedido)',
        [
          col('tramo', 'Tramo'),
          col('pedidos', 'Pedidos', 'num'),
          col('unidades', 'Productos', 'num'),
          col('total', 'Ventas', 'euro'),
          col('ticket', 'Ticket medio', 'euro'),
          col('pct', '% ventas', 'pct'),
        ],
        filas,
        ['pedidos', 'unidades', 'total'],
        graficoDeVentas('tramo'),
      ),
    ],
  };
};

export const informeAnalisis: Generador = (db, r, filtros) => {
  // The earlier range is loaded with the same filters as the current one, so that both sides of
  // the comparison cover the same kind of sales.
  const previo = rangoDe(diasAnteriores(r));
  const antes = resumenVentas(cargarVentas(db, previo, filtros));
  const ventas = cargarVentas(db, r, filtros);
  const ahora = resumenVentas(ventas);
  const enVentas = comparar('Ventas', ahora.total, antes.total, 'euro');
  // With no earlier sales the variation is null; the headline shows 0 and raises no warning, while
  // the comparison table keeps the null.
  const cambio = enVentas.variacion ?? 0;
  const fechas = `${fechaES(previo.desde)} a ${fechaES(previo.hasta)}`;
  // Both top and bottom lists are cut from this one, so it relies on porArticulo giving the
  // largest total first. With fewer than 20 articles the lists overlap: out of 12, eight appear in
  // both.
  const articulos = porArticulo(ventas).map(({ articulo, unidades, total }) => ({
    articulo,
    unidades,
    total,
  }));
  const deArticulos = [
    col('articulo', 'Artículo'),
    col('unidades', 'Uds.', 'num'),
    col('total', 'Ventas', 'euro'),
  ];
  // The row for sales per day reuses the variation of the totals, because dividing both sides by
  // the same number of days does not change it: 700 against 560 over 7 days is 100 against 80, a
  // rise of a quarter either way.
  return {
    resumen: [
      valor('Ventas', ahora.total),
      valor('Variación vs. periodo anterior', cambio, 'pct', cambio < 0),
      valor('Pedidos', ahora.pedidos, 'num'),
      valor('Ticket medio', ahora.ticket),
      valor('Periodo comparado', antes.pedidos ? fechas : `(sin ventas) ${fechas}`, 'texto'),
    ],
    tablas: [
      tabla(
        'Comparativa con el periodo anterior (misma duración)',
        [
          col('concepto', 'Concepto'),
          col('actual', 'Este periodo', 'mixto'),
          col('anterior', 'Periodo anterior', 'mixto'),
          col('variacion', 'Variación', 'pct'),
        ],
        [
          enVentas,
          comparar('Pedidos cobrados', ahora.pedidos, antes.pedidos, 'num'),
          comparar('Ticket medio', ahora.ticket, antes.ticket, 'euro'),
          {
            ...enVentas,
            concepto: 'Ventas por día',
            actual: ahora.total / r.dias,
            anterior: antes.total / r.dias,
          },
        ],
      ),
      tablaDeLaSemana(r, ventas),
      tabla('Los 10 artículos que más venden', deArticulos, articulos.slice(0, 10)),
      tabla(
        'Los 10 artículos que menos venden (con ventas)',
        deArticulos,
        articulos.toReversed().slice(0, 10),
      ),
    ],
  };
};

/**
 * Measured against the earlier value: 120 after 100 is 20 over 100. An earlier value of 0 gives
 * null instead of a division by zero. The row carries its own tipo because its columns mix euros
 * and counts.
 */
const comparar = (concepto: string, actual: number, anterior: number, tipo: TipoDeValor) => ({
  concepto,
  actual,
  anterior,
  variacion: anterior ? pct(actual - anterior, anterior) : null,
  tipo,
});

function tablaDeLaSemana(r: Rango, ventas: Venta[]): TablaDeInforme {
  const porDia = porDiaDeCobro(ventas);
  // Weekdays are counted from the calendar and not from the sales, so a day that sold nothing
  // still lowers the average: two Mondays with 300 and 0 give 150. The number from diaDeSemana
  // must match the positions in DIAS_SEMANA.
  const porSemana = Map.groupBy(cadaDia(r), diaDeSemana);
  return tabla(
    'Por día de la semana',
    [
      col('dia', 'Día'),
      col('dias', 'Días en el periodo', 'num'),
      col('pedidos', 'Pedidos', 'num'),
      col('total', 'Ventas', 'euro'),
      col('media', 'Media por día', 'euro'),
      col('ticket', 'Ticket medio', 'euro'),
    ],
    DIAS_SEMANA.map((dia, n) => {
      // A range shorter than a week lacks some weekdays; they keep their row with 0 days.
      const dias = porSemana.get(n) ?? [];
      const resumen = resumenVentas(dias.flatMap((fecha) => porDia.get(fecha) ?? []));
      return { dia, dias: dias.length, ...resumen, media: entre(resumen.total, dias.length) };
    }),
    ['dias', 'pedidos', 'total'],
    graficoDeVentas('dia'),
  );
}

export const informeEstadistica: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  const porDia = porDiaDeCobro(ventas);
  // A range of 92 days still gets a row for each day; from 93 on, the rows are months.
  const porMeses = r.dias > MAX_DIAS_UNO_A_UNO;
  const tipo = porMeses ? 'texto' : 'fecha';
  let acumulado = 0;
  // The first seven characters of a YYYY-MM-DD day are its year and month. That key is not a full
  // date, which is why the column is then typed as text.
  const periodos = Map.groupBy(cadaDia(r), (dia) => (porMeses ? dia.slice(0, 7) : dia));
  // The callback adds to acumulado as it goes, so the periods must be visited in date order; the
  // Map keeps the order in which cadaDia gives the days. Totals of 100, 0 and 50 accumulate to
  // 100, 100 and 150, and the last value serves as the headline turnover.
  const filas = Array.from(periodos, ([periodo, dias]) => {
    const suyas = dias.flatMap((dia) => porDia.get(dia) ?? []);
    const resumen = resumenVentas(suyas);
    acumulado += resumen.total;
    return { periodo, ...totalesDe(suyas, ['base', 'iva']), ...resumen, acumulado };
  });
  const { mejor, peor } = extremos(filas);
  return {
    resumen: [
      valor('Facturación', acumulado),
      valor('Pedidos', ventas.length, 'num'),
      valor('Media por día con ventas', entre(acumulado, porDia.size)),
      valor(porMeses ? 'Mejor mes' : 'Mejor día', mejor?.periodo ?? '—', tipo),
      valor(porMeses ? 'Mes más flojo' : 'Día más flojo', peor?.periodo ?? '—', tipo),
    ],
    tablas: [
      tabla(
        porMeses ? 'Facturación por mes' : 'Facturación por día',
        [
          col('periodo', porMeses ? 'Mes' : 'Día', tipo),
          col('pedidos', 'Pedidos', 'num'),
          col('base', 'Base', 'euro'),
          col('iva', 'IVA', 'euro'),
          col('total', 'Total', 'euro'),
          col('ticket', 'Ticket medio', 'euro'),
          col('acumulado', 'Acumulado', 'euro'),
        ],
        filas,
        ['pedidos', 'base', 'iva', 'total'],
        graficoDeVentas('periodo'),
      ),
      tabla(
        'Por forma de pago y tipo de pedido',
        [
          col('concepto', 'Concepto'),
          col('pedidos', 'Pedidos', 'num'),
          col('total', 'Ventas', 'euro'),
          col('pct', '% del total', 'pct'),
        ],
        [
          ...porFormaDePago(ventas).map((forma) => ({ ...forma, pedidos: forma.cobros })),
          ...porTipoDePedido(ventas),
        ].map(({ nombre, pedidos, total, pct }) => ({ concepto: nombre, pedidos, total, pct })),
      ),
      desgloseIva(ventas),
    ],
  };
};

/**
 * Only days with at least one sale get a key, so the size of this Map is the number of days with
 * sales, the divisor of the daily average. Its keys must have the same form as the days of
 * cadaDia, or lookups would find nothing.
 */
const porDiaDeCobro = (ventas: Venta[]): Map<string, Venta[]> =>
  Map.groupBy(ventas, ({ cobrado_at }) => ymdLocalDeUtc(cobrado_at));

/** Among the rows that have sales; the earlier one wins a tie. */
function extremos<Fila extends { pedidos: number; total: number }>(filas: Fila[]) {
  // Without this, an empty hour or day would win as the worst. If no row has sales both results
  // are undefined, and callers show a dash; with a single row it is both best and worst.
  const conVentas = filas.filter(({ pedidos }) => pedidos);
  return { mejor: deMayorAMenor(conVentas, 'total')[0], peor: deMenorAMayor(conVentas, 'total')[0] };
}
