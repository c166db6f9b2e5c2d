// How the restaurant sells in a period, and against another one: all that the analytics screen shows.
import { textoCsv } from '../../../../comun/csv.ts';
import { contarDias, type Dias, diasAnteriores, diasDePeriodo } from '../../../../comun/dias.ts';
import { celdaCsv, decimalSinAgrupar } from '../../../../comun/formatoInformes.ts';
import type {
  Analitica,
  FiltrosAnalitica,
  Granularidad,
  ResumenDeAnalitica,
} from '../../../../comun/tipos/analitica.ts';
import type { Base } from '../../../db/sqlite.ts';
import { hoyYMD } from '../../../utils/fechas.ts';
import { entre, pct, suma } from '../cuentas.ts';
import {
  construirCanales,
  construirCategorias,
  construirClientes,
  construirEvolucion,
  construirMesas,
  construirOrigenes,
  construirPorDiaSemana,
  construirProductos,
  construirTablaDetallada,
  construirVentasPorHora,
} from './bloques.ts';
import { generarInsights } from './insights.ts';
import { type Seleccion, seleccionar } from './pedidosDelPeriodo.ts';

export function obtenerAnalitica(db: Base, filtros: FiltrosAnalitica = {}): Analitica {
  const rango = resolverPeriodo(filtros);
  const rangoComparado = resolverComparacion(filtros.comparar, rango);
  // Without a comparison the null passes on and the orders are selected once; with one, the other
  // period is selected and summed up in the same way.
  const resumenComparado = rangoComparado && calcularResumen(seleccionar(db, rangoComparado));
  const { pedidos, lineas } = seleccionar(db, rango);
  const resumen = calcularResumen({ pedidos, lineas });
  const granularidad = granularidadDe(contarDias(rango));
  // Kept in a variable, like the categories, because the costs block shows the same rows again.
  const evolucion = construirEvolucion(pedidos, granularidad);
  const categorias = construirCategorias(lineas);
  const analitica = {
    rango,
    rangoComparado,
    granularidad,
    resumen,
    resumenComparado,
    variaciones: resumenComparado && comparar(resumen, resumenComparado),
    evolucion,
    ventasPorHora: construirVentasPorHora(pedidos),
    productos: construirProductos(lineas),
    categorias,
    canales: construirCanales(pedidos),
    origenes: construirOrigenes(pedidos),
    diaSemana: construirPorDiaSemana(pedidos),
    mesas: construirMesas(db, pedidos),
    clientes: construirClientes(db, pedidos, rango),
    costes: {
      total: resumen.costeProducto,
      foodCostPct: resumen.foodCostPct,
      margen: resumen.margen,
      margenPct: resumen.margenPct,
      estadoDatos: resumen.costeInfo,
      origen: resumen.origenCoste,
      ventasSinIva: resumen.ventasSinIva,
      foodCostSinIvaPct: resumen.foodCostSinIvaPct,
      sinCoste: resumen.sinCoste,
      porCategoria: categorias,
      evolucion,
    },
    tablaDetallada: construirTablaDetallada(pedidos),
  };
  // The insights are drawn from the finished figures, so they have to come last.
  return { ...analitica, insights: generarInsights(analitica) };
}

/** The daily table as a spreadsheet. */
export const analiticaACsv = (db: Base, dias: Dias): string =>
  textoCsv([
    ['Fecha', 'Pedidos', 'Ventas (€)', 'Ticket medio (€)', 'Coste producto (€)', 'Margen (€)', 'Food Cost %'],
    ...construirTablaDetallada(seleccionar(db, dias).pedidos).map((dia) => [
      dia.fecha,
      dia.pedidos,
      ...[dia.ventas, dia.ticketMedio, dia.coste, dia.margen].map((centimos) => celdaCsv(centimos, 'euro')),
      decimalSinAgrupar(dia.foodCostPct, 1),
    ]),
  ]);

export function resolverPeriodo({ periodo, desde, hasta }: FiltrosAnalitica): Dias {
  const hoy = hoyYMD();
  // Only a custom period reads desde and hasta, and a missing end of it becomes today.
  return periodo === 'personalizado'
    ? { desde: desde || hoy, hasta: hasta || hoy }
    : diasDePeriodo(periodo, hoy);
}

function resolverComparacion(modo: string | undefined, dias: Dias): Dias | null {
  if (modo === 'anterior') return diasAnteriores(dias);
  // A 29 February that the year before lacks is read as its 1 March.
  const unAnoAntes = (dia: string) => `${Number(dia.slice(0, 4)) - 1}${dia.slice(4)}`;
  // Only the year changes in the text: '2026-04-05' becomes '2025-04-05'. An absent or unknown
  // mode gives null, which means no comparison.
  return modo === 'ano_anterior' ? { desde: unAnoAntes(dias.desde), hasta: unAnoAntes(dias.hasta) } : null;
}

/**
 * Up to one day goes by hours, 2 to 31 by days, 32 to 98 (14 whole weeks) by weeks, and from 99 on
 * by months. The hourly key in bloques.ts ignores the date, so 'hora' must stay limited to a
 * single day.
 */
function granularidadDe(dias: number): Granularidad {
  if (dias <= 1) return 'hora';
  if (dias <= 31) return 'dia';
  return dias <= 98 ? 'semana' : 'mes';
}

function calcularResumen({ pedidos, lineas }: Seleccion): ResumenDeAnalitica {
  // Sales come from the order totals, while costs, units and sales without VAT come from the
  // lines, so the two sides are added up separately.
  const ventas = suma(pedidos, 'total');
  const costeProducto = suma(lineas, 'coste');
  const ventasSinIva = suma(lineas, 'ventasSinIva');
  const estimadas = lineas.filter(({ origenCoste }) => origenCoste === 'estimado');
  const deGestion = lineas.filter(({ origenCoste }) => origenCoste === 'gestion');
  const unidades = suma(lineas, 'unidades');
  const ventasEstimadas = suma(estimadas, 'ventas');
  // costeInfo is judged by units and origenCoste by number of lines. With 4 estimated units out of
  // 10 the cost is 'parcial'; no units at all gives 'sin_datos', since segunParte would read 0 of
  // 0 as 'real'. pctVentas divides by the sales of the lines because its numerator is also summed
  // from lines.
  return {
    ventas,
    numPedidos: pedidos.length,
    ticketMedio: entre(ventas, pedidos.length),
    costeProducto,
    foodCostPct: pct(costeProducto, ventas),
    margen: ventas - costeProducto,
    margenPct: pct(ventas - costeProducto, ventas),
    costeInfo: unidades
      ? segunParte(suma(estimadas, 'unidades'), unidades, 'real', 'parcial', 'estimado')
      : 'sin_datos',
    ventasSinIva,
    foodCostSinIvaPct: pct(costeProducto, ventasSinIva),
    origenCoste: segunParte(deGestion.length, lineas.length, 'manual', 'mixto', 'gestion'),
    sinCoste: {
      lineas: estimadas.length,
      lineasTotal: lineas.length,
      ventas: ventasEstimadas,
      pctVentas: pct(ventasEstimadas, suma(lineas, 'ventas')),
    },
  };
}

/**
 * The const type parameter keeps the three words as literal types instead of widening them to
 * string.
 */
function segunParte<const T>(parte: number, total: number, nada: T, algo: T, todo: T): T {
  // Tested before the equality, so 0 of 0 counts as none and not as all.
  if (!parte) return nada;
  return parte === total ? todo : algo;
}

function comparar(
  ahora: ResumenDeAnalitica,
  antes: ResumenDeAnalitica,
): NonNullable<Analitica['variaciones']> {
  return {
    ventas: variacionPct(ahora.ventas, antes.ventas),
    pedidos: variacionPct(ahora.numPedidos, antes.numPedidos),
    ticketMedio: variacionPct(ahora.ticketMedio, antes.ticketMedio),
    costeProducto: variacionPct(ahora.costeProducto, antes.costeProducto),
    margen: variacionPct(ahora.margen, antes.margen),
  };
}

/** From nothing to something is 100. */
function variacionPct(ahora: number, antes: number): number {
  // A fall comes out negative: from 1200 to 900 is -300 against 1200. The check keeps zero from
  // being the divisor.
  if (antes) return pct(ahora - antes, antes);
  return ahora ? 100 : 0;
}
