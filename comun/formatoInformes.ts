// How the values of a report are written: alike on the sheet and in the PDF, and bare in the CSV.
import { textoCsv } from './csv.ts';
import { fechaES } from './dias.ts';
import { clave } from './nombres.ts';
import type {
  ColumnaDeInforme,
  FilaDeInforme,
  Informe,
  TablaDeInforme,
  TipoDeValor,
  ValorDeInforme,
} from './tipos/informe.ts';

/**
 * One table with eight columns is enough to turn the report; seven are not.
 */
const COLUMNAS_TABLA_ANCHA = 8;

/** The row is needed only by a `mixto` column. */
export function formatearValor(valor: ValorDeInforme, tipo: TipoDeValor, fila?: FilaDeInforme): string {
  // Must come before the conversion: `Number` makes 0 of null and of an empty text, and a missing
  // amount would read «0,00 €».
  if (estaVacio(valor)) return '—';
  const numero = Number(valor);
  switch (tipoEfectivo(tipo, fila)) {
    case 'euro':
      // Amounts come in cents: 123456 gives «1234,56 €».
      return `${formatoDecimal(numero / 100, 2)} €`;
    case 'num':
      // Wholeness is judged before rounding, so 2.999 gives «3,00» and a true 3 gives «3».
      return Number.isInteger(numero) ? formatoDecimal(numero, 0) : formatoDecimal(aCentesimas(numero), 2);
    case 'pct':
      return `${formatoDecimal(numero, 1)} %`;
    case 'min':
      return `${Math.round(numero)} min`;
    case 'fecha':
      return fechaES(String(valor));
    case 'fechahora':
      return formatearFechaHora(String(valor));
    default:
      return String(valor);
  }
}

/**
 * The rows are the title, the period, a blank, the summary, and then for each table a blank, its
 * title, its headings, its lines and, if it has them, its totals. A table without lines still
 * shows its headings.
 */
export function informeACsv(informe: Pick<Informe, 'titulo' | 'periodo' | 'resumen' | 'tablas'>): string {
  const { desde, hasta } = informe.periodo;
  const filas = [
    [informe.titulo],
    ['Periodo', `${fechaES(desde)} - ${fechaES(hasta)}`],
    [],
    ...informe.resumen.map(({ etiqueta, valor, tipo }) => [etiqueta, celdaCsv(valor, tipo)]),
    ...informe.tablas.flatMap((tabla) => [
      [],
      [tabla.titulo],
      tabla.columnas.map(({ titulo }) => titulo),
      ...tabla.filas.map((fila) =>
        tabla.columnas.map(({ clave, tipo }) => celdaCsv(fila[clave], tipo, fila)),
      ),
      ...(tabla.totales ? [celdasDeTotales(tabla, celdaCsv)] : []),
    ]),
  ];
  return `${textoCsv(filas)}\r\n`;
}

/** Without unit or grouping, so that a spreadsheet reads a number. */
export function celdaCsv(valor: ValorDeInforme, tipo: TipoDeValor, fila?: FilaDeInforme): string {
  if (estaVacio(valor)) return '';
  const numero = Number(valor);
  switch (tipoEfectivo(tipo, fila)) {
    case 'euro':
      return decimalSinAgrupar(numero / 100, 2);
    case 'pct':
      return decimalSinAgrupar(numero, 2);
    case 'num':
      // No fixed decimals here: 2.5 gives «2,5» and 2.999 gives «3».
      return String(aCentesimas(numero)).replace('.', ',');
    case 'min':
      return String(Math.round(numero));
    default:
      // Dates and texts need no barer form. The row goes along so that a `mixto` value resolves to
      // the same type again.
      return formatearValor(valor, tipo, fila);
  }
}

/** A column without a total stays blank, but for the first one, which names the line. */
export const celdasDeTotales = ({ columnas, totales }: TablaDeInforme, escribir = formatearValor): string[] =>
  columnas.map(({ clave, tipo }, posicion) => {
    // Only an undefined total counts as absent; null is passed on and written as an empty value.
    // No row goes with a total, so a `mixto` column writes its total as `num`.
    const total = totales?.[clave];
    if (total !== undefined) return escribir(total, tipo);
    return posicion ? '' : 'Total';
  });

/** "informe-ventas-por-articulos-2026-01-01_2026-01-31.csv" */
export function nombreCsvInforme({ titulo, periodo }: Pick<Informe, 'titulo' | 'periodo'>): string {
  // Each run of other characters becomes a single hyphen, so at most one is left at either end for
  // the last step to cut.
  const llano = clave(titulo)
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return `informe-${llano}-${periodo.desde}_${periodo.hasta}.csv`;
}

/**
 * The id goes in as it is, unlike the title in the CSV's name.
 */
export const nombrePdfInforme = (id: string, { desde, hasta }: Informe['periodo']): string =>
  `informe-${id}-${desde}_${hasta}.pdf`;

/** It goes on paper in landscape. */
export const esInformeAncho = ({ tablas }: Pick<Informe, 'tablas'>): boolean =>
  tablas.some(({ columnas }) => columnas.length >= COLUMNAS_TABLA_ANCHA);

/** Figures stand at the right. */
export const esColumnaDeCifras = ({ tipo }: ColumnaDeInforme): boolean =>
  tipo !== 'texto' && tipo !== 'fecha' && tipo !== 'fechahora';

/** "10/03/2026 13:30", in local time, of an instant of the base; any other text stays. */
export function formatearFechaHora(instante: string): string {
  // The added Z makes the text read as UTC, and the getters below turn it into local time. A text
  // that already ends in Z becomes invalid and is returned unchanged.
  const fecha = new Date(`${instante.replace(' ', 'T')}Z`);
  if (Number.isNaN(fecha.getTime())) return instante;
  const dos = (n: number) => String(n).padStart(2, '0');
  const dia = `${dos(fecha.getDate())}/${dos(fecha.getMonth() + 1)}/${fecha.getFullYear()}`;
  return `${dia} ${dos(fecha.getHours())}:${dos(fecha.getMinutes())}`;
}

type Decimales = 0 | 1 | 2;

/**
 * `signDisplay: 'negative'` drops the minus of what rounds to zero: -0.003 gives «0,00», not
 * «-0,00».
 */
const conDecimales = (decimales: Decimales) =>
  new Intl.NumberFormat('es-ES', {
    minimumFractionDigits: decimales,
    maximumFractionDigits: decimales,
    signDisplay: 'negative',
  });

/**
 * Built once on loading; the position of each is its number of decimals, so the order matters.
 */
const DECIMALES = [conDecimales(0), conDecimales(1), conDecimales(2)] as const;

/** "1234,56", but "12.345,67". */
const formatoDecimal = (numero: number, decimales: Decimales): string => DECIMALES[decimales].format(numero);

/**
 * In Spanish format the point only groups thousands, so removing it leaves the decimal comma:
 * «-12.345,67» becomes «-12345,67».
 */
export const decimalSinAgrupar = (numero: number, decimales: Decimales): string =>
  formatoDecimal(numero, decimales).replaceAll('.', '');

const aCentesimas = (numero: number): number => Math.round(numero * 100) / 100;

/**
 * Zero is a value, not an empty one.
 */
const estaVacio = (valor: ValorDeInforme): boolean => (valor ?? '') === '';

/**
 * A `mixto` column takes the type that each row names in its own `tipo`, and `num` where there is
 * no row or it names none.
 */
const tipoEfectivo = (tipo: TipoDeValor, fila?: FilaDeInforme): ValorDeInforme =>
  tipo === 'mixto' ? (fila?.tipo ?? 'num') : tipo;
