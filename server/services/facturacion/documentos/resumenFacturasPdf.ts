// A list of invoices on A4, which says what it covers and what it leaves out.
import { fechaES } from '../../../../comun/dias.ts';
import { eurosTexto } from '../../../../comun/dinero.ts';
import { claseDeFactura, etiquetaFormaPago, totalEnVigor } from '../../../../comun/textosFactura.ts';
import type { Agrupacion } from '../../../../comun/tipos/envioFacturas.ts';
import type { EstadoFactura, FacturaCompleta } from '../../../../comun/tipos/factura.ts';
import { crearPdf } from '../../../utils/pdf.ts';
import { numeracion, porFormaDePago, porPeriodos, porTipoDeIva, sumasDe } from './datosResumen.ts';
import { celdasDeDesglose } from './facturaPdfPropia.ts';
import { COLOR, columnasDesde, crearPluma, type Letra, type Pluma, titulosDe } from './pluma.ts';
import type { Emisor } from './rotulos.ts';

type Facturas = readonly FacturaCompleta[];

/**
 * Rows start at this margin on the left, and no row may end below `FIN_DE_PAGINA`. An A4 page is
 * about 842 points tall, so 790 stays a little above the bottom margin and the page breaks are
 * decided here, not by the PDF library.
 */
const MARGEN = 40;
const FIN_DE_PAGINA = 790;
const HUECO = 6;
/** A numbering with thousands of breaks goes on in further rows, so that none is taller than a page. */
const TRAMOS_POR_FILA = 120;

/**
 * Both tables end in these three columns, in the order in which `importes` gives its figures.
 */
const IMPORTES = [
  ['Base', 64, 'cifra'],
  ['IVA', 54, 'cifra'],
  ['Total', 67, 'cifra'],
] as const;
/**
 * The widths add up to 479 and the six gaps to 36: 515 points, just what A4 leaves between two
 * margins of 40. Widening one column means narrowing another.
 */
const POR_FACTURA = columnasDesde(MARGEN, HUECO, [
  ['Fecha', 52],
  ['Número', 86],
  ['Tipo', 66],
  ['Pago', 90],
  ...IMPORTES,
]);
/**
 * Also 515 points: 485 of columns and five gaps of 6. The numbering gets the widest one because it
 * is the text that wraps most.
 */
const POR_PERIODO = columnasDesde(MARGEN, HUECO, [
  ['Periodo', 76],
  ['N.º', 26, 'cifra'],
  ['Numeración', 198],
  ...IMPORTES,
]);

interface OpcionesDeResumen {
  agrupar: Agrupacion;
  /** How many invoices of the same dates are not in it. */
  fueraDelPeriodo: number;
}

/** The invoices come by date, series and number. */
export const generarPdfResumen = (
  facturas: Facturas,
  emisor: Emisor,
  { agrupar, fueraDelPeriodo }: OpcionesDeResumen,
): Promise<Buffer> =>
  crearPdf({ titulo: 'Resumen de facturas emitidas', autor: emisor.nombre, margen: MARGEN }, (doc) => {
    // All the parts write through this one pen and share the height in `doc.y`, so the order of
    // the calls is the order on the paper.
    const pluma = crearPluma(doc);
    encabezado(pluma, facturas, emisor, fueraDelPeriodo);
    listado(pluma, facturas, agrupar);
    const iva = porTipoDeIva(facturas).map(celdasDeDesglose);
    cuadro(pluma, 'Desglose de IVA', ['Tipo de IVA', 'Base imponible', 'Cuota IVA', 'Importe'], iva);
    const pagos = porFormaDePago(facturas).map(({ pago, cuantas, total }) => [
      pago,
      `${cuantas}`,
      eurosTexto(total),
    ]);
    cuadro(pluma, 'Por forma de pago', ['Forma de pago', 'Facturas', 'Importe'], pagos);
    doc.y += 10;
    // The gap is added before asking for room, so the total is never cut off from the space it
    // needs.
    hacerSitio(pluma, 30);
    pluma.escribir(
      `TOTAL: ${eurosTexto(totalEnVigor(facturas))}`,
      { tamano: 14, fuente: 'negrita' },
      { alinear: 'right' },
    );
  });

function encabezado({ doc, escribir }: Pluma, facturas: Facturas, emisor: Emisor, faltan: number): void {
  escribir(emisor.nombre, { tamano: 15, fuente: 'negrita' });
  // An empty tax number or address is dropped, so it leaves no blank line.
  for (const dato of [emisor.nif && `NIF: ${emisor.nif}`, emisor.direccion].filter(Boolean)) {
    escribir(dato, { tamano: 9.5, color: COLOR.gris });
  }
  doc.y += 10;
  escribir('RESUMEN DE FACTURAS EMITIDAS', { tamano: 14, fuente: 'negrita' });
  escribir(periodo(facturas), { tamano: 9.5 });
  escribir(`Numeración incluida: ${numeracion(facturas)}`, { tamano: 9.5 });
  escribir(
    faltan
      ? `ATENCIÓN: este resumen NO incluye ${faltan} factura(s) emitida(s) entre esas fechas.`
      : 'Incluye todas las facturas emitidas entre esas fechas.',
    { tamano: 9.5, fuente: 'negrita', color: faltan ? COLOR.rojo : COLOR.negro },
  );
  escribir(
    `Este documento es un listado, no una factura: no sustituye a las facturas que relaciona. Generado el ${new Date().toLocaleDateString('es-ES')}.`,
    { tamano: 8.5, color: COLOR.gris },
  );
  doc.y += 12;
}

const cuantasEn = (facturas: Facturas, estado: EstadoFactura): number =>
  facturas.filter((factura) => factura.estado === estado).length;

/**
 * For ten invoices, eight in force, one cancelled and one replaced, it ends in "10 factura(s): 8
 * en vigor, 1 anulada(s) y 1 modificada(s) (no suman)". States with no invoices are not mentioned.
 */
function periodo(facturas: Facturas): string {
  const dias = new Set([facturas[0], facturas.at(-1)].map((factura) => fechaES(factura?.fecha ?? '')));
  const noSuman = (['anulada', 'modificada'] as const)
    .filter((estado) => cuantasEn(facturas, estado))
    .map((estado) => `${cuantasEn(facturas, estado)} ${estado}(s)`)
    .join(' y ');
  const cuenta = `${facturas.length} factura(s): ${cuantasEn(facturas, 'emitida')} en vigor`;
  return `Del ${[...dias].join(' al ')} · ${cuenta}${noSuman && `, ${noSuman} (no suman)`}.`;
}

function listado(pluma: Pluma, facturas: Facturas, agrupar: Agrupacion): void {
  const { fila, raya, altoDeFila } = pluma;
  const letra: Letra = { tamano: 8.5 };
  // The cells of the total row must be as many as the columns before the amounts, four by invoice
  // and three by period, so that the sums added later fall under Base, IVA and Total.
  const [columnas, filas, total] =
    agrupar === 'factura'
      ? [POR_FACTURA, facturas.map(filaDeFactura), ['TOTAL', '', '', '']]
      : [
          POR_PERIODO,
          [...porPeriodos(facturas, agrupar)].flatMap(filasDePeriodo),
          ['TOTAL', `${facturas.length}`, ''],
        ];
  const cabecera = () => {
    fila(titulosDe(columnas), columnas, { ...letra, fuente: 'negrita', color: COLOR.gris }, 12);
    raya(4);
  };
  // The heading takes 12 + 4 points and the lowest row 11 + 3, which makes 30: a heading is not
  // left alone at the foot of a page.
  hacerSitio(pluma, 30);
  cabecera();
  for (const celdas of filas) {
    // Measured before drawing, because a long text wraps; the row then moves down by its height
    // and 3 points of air.
    const alto = Math.max(11, altoDeFila(celdas, columnas, letra));
    // The room is asked for before the row is drawn, so a row is not split between pages, and each
    // new page repeats the heading.
    if (hacerSitio(pluma, alto)) cabecera();
    fila(celdas, columnas, letra, alto + 3);
  }
  // Rule and totals take 5 + 14 points, so they stay together.
  hacerSitio(pluma, 20);
  raya(5);
  fila([...total, ...importes(facturas)], columnas, { ...letra, fuente: 'negrita' }, 14);
}

const importes = (facturas: Facturas): string[] => sumasDe(facturas).map(eurosTexto);

/**
 * A single invoice goes through the same sums as the totals, so row and total follow one rule.
 */
const filaDeFactura = (factura: FacturaCompleta): string[] => [
  fechaES(factura.fecha),
  factura.numero_texto,
  claseDeFactura(factura),
  etiquetaFormaPago(factura.forma_pago),
  ...importes([factura]),
];

function filasDePeriodo([nombre, facturas]: [string, Facturas]): string[][] {
  const noSuman = facturas.length - cuantasEn(facturas, 'emitida');
  // The split keeps each ", " at the end of its piece, so joining the pieces gives back the exact
  // text.
  const tramos = `${numeracion(facturas)}${noSuman ? ` (${noSuman} no suman)` : ''}`.split(/(?<=, )/);
  // Each call removes the pieces it returns, which is what ends the loop below. With 250 pieces
  // the rows carry 120, 120 and 10, and only the first shows the period, the count and the
  // amounts.
  const trozo = () => tramos.splice(0, TRAMOS_POR_FILA).join('');
  const filas = [[nombre, `${facturas.length}`, trozo(), ...importes(facturas)]];
  while (tramos.length) filas.push(['', '', trozo()]);
  return filas;
}

function cuadro(pluma: Pluma, titulo: string, titulos: string[], filas: string[][]): void {
  if (!filas.length) return;
  const columnas = columnasDesde(
    MARGEN,
    HUECO,
    titulos.map((texto, i) => [texto, 94, i ? 'cifra' : undefined]),
  );
  // Room for the whole table at once, so it is not split: three rows ask for 34 + 39 = 73 points.
  hacerSitio(pluma, 34 + 13 * filas.length);
  pluma.doc.y += 10;
  pluma.escribir(titulo, { tamano: 10, fuente: 'negrita' });
  pluma.fila(titulos, columnas, { tamano: 9, fuente: 'negrita', color: COLOR.gris }, 13);
  for (const celdas of filas) pluma.fila(celdas, columnas, { tamano: 9 }, 13);
}

/** Begins a page when this one has no room for `alto`; true when it did. */
function hacerSitio({ doc }: Pluma, alto: number): boolean {
  // A block may end exactly on the limit: at height 779 a row of 11 fits, at 780 it starts a new
  // page.
  if (doc.y + alto <= FIN_DE_PAGINA) return false;
  doc.addPage();
  return true;
}
