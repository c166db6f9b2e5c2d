// A close-out report on paper: lines of 32 characters, whose centring is the printer's.
import { eurosSinSimbolo } from '../../../comun/dinero.ts';
import type { RecuentoDetallado } from '../../../comun/tipos/caja.ts';
import type { LineaTicket } from '../../../comun/tipos/impresion.ts';
import {
  type Arqueo,
  type CajaAbierta,
  type CajaCerrada,
  type InformeCierre,
  type IvaPorSeccion,
  type Seccion,
  type SeccionesDeVentas,
  TITULOS,
  type Valor,
} from '../../../comun/tipos/informeCierre.ts';
import { fechaDeUtc, nowUtc } from '../../utils/fechas.ts';
import { ANCHO, DOBLE, eur, fuerte, lineas, SEPARADOR, titular } from '../impresion/lineasTicket.ts';

interface TicketDeInforme {
  local: string;
  informe: InformeCierre;
  /**
   * Only an explicit false prints a section without tax; a section that is missing here prints
   * with it.
   */
  iva?: IvaPorSeccion;
  /**
   * A UTC instant, like those of the report, since fechaHora converts it to local time.
   */
  impreso?: string;
}

/**
 * The sections whose total is what was sold. Only beside one of these does the notice about
 * partial payments make sense.
 */
const DE_VENTAS = ['salones', 'tramos', 'articulos', 'familias'] as const;

export function lineasInformeCierre({
  local,
  informe,
  iva = {},
  impreso = nowUtc(),
}: TicketDeInforme): LineaTicket[] {
  const { modo, secciones } = informe;
  // A global report shows no start, and only a close-out shows its end; the other two modes show
  // when they were printed.
  return [
    ...lineas(DOBLE),
    ...envolver(local || 'Tavol').map(titular),
    ...envolver(tituloDe(informe)).map(titular),
    ...lineas(
      DOBLE,
      ...envolver(`Jornada: ${diaLargo(informe.jornada)}`),
      ...(modo === 'global' ? [] : [`Desde: ${fechaHora(informe.desde)}`]),
      modo === 'cierre' ? `Hasta: ${fechaHora(informe.hasta)}` : `Impreso: ${fechaHora(impreso)}`,
      ...envolver(`Caja: ${informe.cajaNombre}`),
    ),
    ...secciones.flatMap((seccion) => lineasDeSeccion(informe, seccion, iva[seccion] !== false)),
    ...avisoDeParciales(informe),
    ...lineas(DOBLE),
  ];
}

function tituloDe({ modo, cierre }: InformeCierre): string {
  if (modo === 'cierre') return `CIERRE DE CAJA Nº ${cierre}`;
  return modo === 'global' ? 'INFORME GLOBAL' : 'INFORME PARCIAL';
}

function lineasDeSeccion(informe: InformeCierre, seccion: Seccion, conIva: boolean): LineaTicket[] {
  // The cash count has a layout of its own and takes no notice of `conIva`. The other sections
  // share lineasDeVentas.
  const contenido =
    seccion === 'arqueo'
      ? informe.arqueo && lineasArqueo(informe.arqueo)
      : informe[seccion] && lineasDeVentas(seccion, informe[seccion], conIva);
  // Without data there is no heading either. A section that has data but no rows does get its
  // heading, and a line saying that it is empty.
  if (!contenido) return [];
  return [...lineas('', DOBLE), titular(TITULOS[seccion].toUpperCase()), ...lineas(DOBLE), ...contenido];
}

/** Money taken for bills still open, or taken earlier for bills settled now. */
function avisoDeParciales({ cobrado = 0, vendido = 0, secciones }: InformeCierre): LineaTicket[] {
  // Both amounts default to 0, so a report that carries neither prints no notice. With 5000 taken
  // and 4200 sold, the difference is 800 and gets a plus sign.
  if (cobrado === vendido || !DE_VENTAS.some((seccion) => secciones.includes(seccion))) return [];
  const diferencia = conSigno(cobrado - vendido);
  return lineas(
    '',
    ...envolver(
      `Cobrado ${eur(cobrado)}; en cuentas cerradas ${eur(vendido)}. La diferencia (${diferencia}) son cobros parciales de cuentas.`,
    ),
  );
}

// ---- The cash count

function lineasArqueo({ cajas, totales }: Arqueo): LineaTicket[] {
  if (!cajas.length) return lineas('Sin movimientos');
  // The rule goes between tills only: index 0 is falsy, so the first has none above it.
  const bloques = cajas.flatMap((caja, indice) => [...(indice ? lineas(DOBLE) : []), ...lineasCaja(caja)]);
  // With a single till the totals would repeat its own block. With several, the counted figures
  // appear only if at least one is closed.
  if (cajas.length === 1) return bloques;
  return [
    ...bloques,
    ...lineas(DOBLE),
    fuerte('TODAS LAS CAJAS'),
    ...dosColumnas('Pedidos de dia', String(totales.pedidos_dia)),
    ...dosColumnas('Pedidos de noche', String(totales.pedidos_noche)),
    ...lineasVentas(totales),
    ...(cajas.some(({ estado }) => estado === 'cerrada')
      ? [
          ...dosColumnas('Contado (cerradas)', eur(totales.contado)),
          ...dosColumnas('Cambio para abrir', eur(totales.cambio_apertura)),
          ...dosColumnas('Retirado', eur(totales.retirado)),
          ...dosColumnas('Diferencia', conSigno(totales.descuadre), true),
        ]
      : []),
  ];
}

function lineasCaja(caja: CajaAbierta | CajaCerrada): LineaTicket[] {
  // Narrows the union once: below, non-null means closed, which gives access to the fields that an
  // open till lacks, such as the count and the notes.
  const cerrada = caja.estado === 'cerrada' ? caja : null;
  // A null `pedidos_dia` leaves out both order lines, not just its own. The couriers' cash stands
  // in brackets below the expected amount, and only when it isn't zero.
  return [
    fuerte(`Caja: ${caja.nombre}`),
    cerrada ? { texto: `Cierre nº ${cerrada.cierre} - ${fechaHora(cerrada.hasta)}` } : fuerte('SIN CERRAR'),
    ...lineas(`Desde: ${fechaHora(caja.desde)}`),
    ...(cerrada?.usuario ? lineas(...envolver(`Cierra: ${cerrada.usuario}`)) : []),
    ...(caja.pedidos_dia === null
      ? []
      : [
          ...dosColumnas('Pedidos de dia', String(caja.pedidos_dia)),
          ...dosColumnas('Pedidos de noche', String(caja.pedidos_noche ?? 0)),
        ]),
    ...(cerrada?.recuento ? lineasRecuento(cerrada, cerrada.recuento) : []),
    ...lineas(SEPARADOR),
    ...lineasVentas(caja),
    ...lineas(SEPARADOR),
    ...dosColumnas('Fondo inicial', eur(caja.fondo)),
    ...dosColumnas('+ Ventas en efectivo', eur(caja.efectivo)),
    ...dosColumnas('+ Entradas', eur(caja.entradas)),
    ...dosColumnas('- Salidas', eur(caja.salidas)),
    ...dosColumnas('Deberia haber', eur(caja.esperado), true),
    ...(caja.entregas ? dosColumnas('(Entregado por repartidores)', eur(caja.entregas)) : []),
    ...(cerrada ? lineasCuadre(cerrada) : []),
    ...(cerrada?.notas ? lineas(SEPARADOR, ...envolver(`Observaciones: ${cerrada.notas}`)) : []),
  ];
}

const lineasVentas = ({
  efectivo,
  tarjeta,
  total,
}: Pick<CajaAbierta, 'efectivo' | 'tarjeta' | 'total'>): LineaTicket[] => [
  ...dosColumnas('Ventas en efectivo', eur(efectivo)),
  ...dosColumnas('Ventas con tarjeta', eur(tarjeta)),
  ...dosColumnas('Total ventas', eur(total), true),
];

function lineasRecuento(caja: CajaCerrada, recuento: RecuentoDetallado): LineaTicket[] {
  // Face values are padded to five characters so that they line up: '   50 x 3' above '    5 x 2'.
  // dosColumnas keeps those leading blanks, which envolver alone would drop.
  const bloque = (titulo: string, filas: RecuentoDetallado['billetes'], total: number): LineaTicket[] => [
    ...lineas(SEPARADOR),
    fuerte(titulo),
    ...filas.flatMap(({ valor, unidades, importe }) =>
      dosColumnas(`${valorFacial(valor).padStart(5)} x ${unidades}`, eurosSinSimbolo(importe)),
    ),
    ...dosColumnas(`Total ${titulo.toLowerCase()}`, eur(total), true),
  ];
  return [
    ...bloque('BILLETES', recuento.billetes, recuento.totalBilletes),
    ...bloque('MONEDAS', recuento.monedas, recuento.totalMonedas),
    ...lineas(SEPARADOR),
    ...dosColumnas('Billetes de cambio', eur(caja.cambio_billetes)),
    ...dosColumnas('CAMBIO PARA ABRIR', eur(caja.cambio_apertura), true),
    ...dosColumnas('SE RETIRA EN BILLETES', eur(caja.retirado), true),
  ];
}

/**
 * A negative difference means that less was counted than expected: -250 prints FALTA, 250 prints
 * SOBRA with a plus sign.
 */
const lineasCuadre = ({ contado, descuadre }: CajaCerrada): LineaTicket[] => [
  ...dosColumnas('Contado', eur(contado), true),
  ...dosColumnas(
    descuadre === 0 ? 'LA CAJA CUADRA' : descuadre < 0 ? 'FALTA' : 'SOBRA',
    conSigno(descuadre),
    true,
  ),
];

// ---- Sales and voids

function lineasDeVentas<S extends keyof SeccionesDeVentas>(
  seccion: S,
  datos: SeccionesDeVentas[S],
  conIva: boolean,
): LineaTicket[] {
  // Returns before the totals, so an empty section prints no zeros.
  if (!datos.filas.length) return lineas(seccion === 'anulaciones' ? 'Sin anulaciones' : 'Sin ventas');
  // Chosen once and handed to the row printers, so that rows and total cannot disagree about the
  // tax.
  const valor = (fila: Valor): number => (conIva ? fila.importe : fila.base);
  const { importe, base } = datos.total;
  // The tax is the difference of the two totals, never a sum of its own, so the three lines always
  // add up: 1100 less 1000 prints 100.
  return [
    ...(conIva ? [] : lineas('Importes SIN IVA')),
    ...FILAS[seccion](datos, valor),
    ...lineas(SEPARADOR),
    ...(conIva
      ? dosColumnas('TOTAL (IVA incluido)', eur(importe), true)
      : [
          ...dosColumnas('Total sin IVA', eur(base), true),
          ...dosColumnas('IVA', eur(importe - base)),
          ...dosColumnas('Total con IVA', eur(importe)),
        ]),
  ];
}

/**
 * Ties each section to the shape of its own data; that is what lets lineasDeVentas call the entry
 * for a generic section, and a new section needs its entry here to compile.
 */
type Filas = {
  [S in keyof SeccionesDeVentas]: (
    datos: SeccionesDeVentas[S],
    valor: (fila: Valor) => number,
  ) => LineaTicket[];
};

const FILAS: Filas = {
  salones: ({ filas }, valor) =>
    filas.flatMap((fila) => dosColumnas(`${fila.zona} (${fila.pedidos})`, eur(valor(fila)))),
  tramos: ({ filas }, valor) =>
    filas.flatMap((fila) => dosColumnas(`${fila.tramo} (${fila.pedidos})`, eur(valor(fila)))),
  familias: ({ filas }, valor) =>
    filas.flatMap((fila) => dosColumnas(`${fila.familia} (${fila.unidades})`, eur(valor(fila)))),
  // A family heading is printed whenever the family changes from the row before, so the rows must
  // come sorted by family, or headings would repeat. The first row compares with undefined and
  // gets one.
  articulos: ({ filas }, valor) =>
    filas.flatMap((fila, indice) => [
      ...(fila.familia === filas[indice - 1]?.familia
        ? []
        : envolver(fila.familia.toUpperCase()).map(fuerte)),
      ...dosColumnas(`${fila.unidades} ${fila.articulo}`, eurosSinSimbolo(valor(fila))),
    ]),
  // The last text is wrapped two characters short to leave room for its indent. Null names and a
  // false `cobrado` drop out, and if nothing is left no line is printed.
  anulaciones: ({ filas }, valor) =>
    filas.flatMap((fila) => [
      ...lineas(...envolver(`${hora(fila.fecha)} Pedido ${fila.pedido ?? '-'} - ${fila.tipo}`)),
      ...dosColumnas(`  ${fila.unidades} x ${fila.articulo}`, eurosSinSimbolo(valor(fila))),
      ...lineas(
        ...envolver(
          [fila.quien, fila.equipo, fila.cobrado && 'YA COBRADO'].filter(Boolean).join(' - '),
          ANCHO - 2,
        ).map((texto) => `  ${texto}`),
      ),
    ]),
};

// ---- Texts

/** Word wrap; a word longer than the line is cut. */
function envolver(texto: string, ancho = ANCHO): string[] {
  const salida: string[] = [];
  let linea = '';
  // Does nothing on an empty line, so calling it twice adds no blank one.
  const cerrar = (): void => {
    if (linea) salida.push(linea);
    linea = '';
  };
  // Runs of blanks collapse and leading ones vanish; an empty text gives no lines at all.
  for (const palabra of texto.split(/\s+/).filter(Boolean)) {
    let resto = palabra;
    // The line under way goes out first, or the pieces of the long word would be printed before
    // the words that precede it.
    if (resto.length > ancho) cerrar();
    // At width 32, a word of 70 gives two pieces of 32, and the remaining 6 start the next line,
    // where further words may join them.
    for (; resto.length > ancho; resto = resto.slice(ancho)) salida.push(resto.slice(0, ancho));
    // The 1 is the space between words: 20 characters and a word of 11 just fit in 32.
    if (linea && linea.length + 1 + resto.length > ancho) cerrar();
    linea = linea ? `${linea} ${resto}` : resto;
  }
  cerrar();
  return salida;
}

/** A text that wraps under its own indent, and an amount that ends at the right edge. */
function dosColumnas(izquierda: string, derecha: string, negrita = false): LineaTicket[] {
  // The leading blanks are set aside because envolver would swallow them; each wrapped line gets
  // them back, and the width shrinks by as much.
  const sangria = izquierda.slice(0, izquierda.length - izquierda.trimStart().length);
  const textos = envolver(izquierda, ANCHO - sangria.length).map((texto) => sangria + texto);
  // Only the last line shares its row with the amount. An empty text leaves '' here, so the amount
  // is still printed.
  const ultima = textos.pop() ?? '';
  // At least one blank must part them: 24 characters and an amount of 7 fill the 32 exactly. With
  // 25, the amount moves to a line of its own, still at the right edge.
  const juntas =
    ultima.length + 1 + derecha.length <= ANCHO
      ? [ultima + derecha.padStart(ANCHO - ultima.length)]
      : [ultima, derecha.padStart(ANCHO)];
  return [...textos, ...juntas].map((texto) => (negrita ? fuerte(texto) : { texto }));
}

/**
 * Adds only the plus; zero gets no sign.
 */
const conSigno = (centimos: number): string => `${centimos > 0 ? '+' : ''}${eur(centimos)}`;

/** «50» for a note of 50 euros, «0,50» for the coin. */
export const valorFacial = (centimos: number): string =>
  centimos >= 100 ? String(centimos / 100) : eurosSinSimbolo(centimos);

/**
 * No time zone is set in these formats, so they use the server's, as the hour bands of the report
 * do.
 */
const FECHA_HORA = new Intl.DateTimeFormat('es-ES', {
  day: '2-digit',
  month: '2-digit',
  year: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
});
const HORA = new Intl.DateTimeFormat('es-ES', { hour: '2-digit', minute: '2-digit' });
const DIA_LARGO = new Intl.DateTimeFormat('es-ES', { dateStyle: 'full' });

/**
 * An empty instant prints a dash, since formatting an invalid date would throw.
 */
const fechaHora = (instante: string): string => (instante ? FECHA_HORA.format(fechaDeUtc(instante)) : '-');
const hora = (instante: string): string => HORA.format(fechaDeUtc(instante));
/**
 * A bare date would be read as midnight UTC, which is still the day before west of Greenwich; noon
 * without a zone is local and stays on its day. The comma removed is the one after the weekday.
 */
const diaLargo = (ymd: string): string => DIA_LARGO.format(new Date(`${ymd}T12:00`)).replace(',', '');
