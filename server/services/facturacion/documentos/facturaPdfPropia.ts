// The invoice on A4. It only draws: what it says comes already read.
import { fechaES } from '../../../../comun/dias.ts';
import { eurosTexto } from '../../../../comun/dinero.ts';
import { lineasDeDireccion } from '../../../../comun/direccionFactura.ts';
import { conComa, etiquetaFormaPago, TITULOS_DE_FACTURA } from '../../../../comun/textosFactura.ts';
import type { DesgloseIva, FacturaCompleta } from '../../../../comun/tipos/factura.ts';
import { fechaDeUtc, nowUtc } from '../../../utils/fechas.ts';
import { crearPdf, FUENTE } from '../../../utils/pdf.ts';
import { COLOR, columnasDesde, crearPluma, type Letra, type Pluma, titulosDe } from './pluma.ts';
import { type AvisoDeFactura, avisosDeFactura, type Emisor, llevaCliente, notaAlPie } from './rotulos.ts';

const MARGEN = 48;
/** Heights from the top of the page. */
const ALTURA = { continuacion: 60, ultimaParaTotales: 650, finDeLineas: 740, pie: 760 } as const;
const CABECERA: Letra = { tamano: 8.5, fuente: 'negrita', color: COLOR.gris };
const DERECHA = { alinear: 'right' } as const;

/**
 * The widths add up to 472, and five gaps of 5.45 bring them to 499.25: just inside the 499.28
 * points that A4 leaves between two margins of 48. Widening one column means narrowing another.
 */
const COLUMNAS = columnasDesde(MARGEN, 5.45, [
  ['Descripción', 235],
  ['Uds.', 40, 'cifra'],
  ['Precio', 60, 'cifra'],
  ['Dto.', 45, 'cifra'],
  ['IVA', 35, 'cifra'],
  ['Total', 57, 'cifra'],
]);

/**
 * The widths (270) and three gaps of 4.75 take 284.25, so starting at 263 this table ends at
 * 547.25, the same right edge as the table of lines (48 + 499.25). Change the start and the widths
 * together.
 */
const INICIO_DEL_DESGLOSE = 263;
const COLUMNAS_DE_DESGLOSE = columnasDesde(INICIO_DEL_DESGLOSE, 4.75, [
  ['Tipo de IVA', 60],
  ['Base imponible', 75, 'cifra'],
  ['Cuota IVA', 65, 'cifra'],
  ['Importe', 70, 'cifra'],
]);

/** Dated by its content: an invoice that has not changed is not sent to the office again for its PDF. */
const fechaDe = (facturas: readonly FacturaCompleta[]): Date =>
  fechaDeUtc(facturas.at(-1)?.emitida_at ?? nowUtc());

/** Each invoice begins on a page of its own. */
export const generarPdfFacturas = (
  facturas: readonly FacturaCompleta[],
  emisor: Emisor,
  titulo = `Factura ${facturas[0]?.numero_texto}`,
): Promise<Buffer> =>
  crearPdf({ titulo, autor: emisor.nombre, margen: MARGEN, creado: fechaDe(facturas) }, (doc) => {
    const pluma = crearPluma(doc);
    // One function for the whole document, because off() removes a listener only when given the
    // same function that on() received.
    const marcar = () => marcaDeAnulada(pluma);
    for (const [i, factura] of facturas.entries()) {
      if (i) doc.addPage();
      // The current page was added before the listener existed, so it is marked by hand; later
      // pages of this invoice are marked as they are added. The mark goes first, and the content
      // is drawn over it.
      if (factura.estado === 'anulada') {
        marcar();
        doc.on('pageAdded', marcar);
      }
      // Each part starts at the doc.y that the one before left, so the order of these calls is the
      // order on paper.
      encabezado(pluma, factura, emisor);
      for (const aviso of avisosDeFactura(factura)) recuadro(pluma, aviso);
      if (llevaCliente(factura)) cliente(pluma, factura);
      lineas(pluma, factura);
      totales(pluma, factura);
      final(pluma, factura, emisor);
      // Taken off before the next turn adds its page, or the following invoice would begin with
      // this one's mark.
      doc.off('pageAdded', marcar);
    }
  });

/** A page may begin in the middle of a paragraph: position and letter are left as they were. */
function marcaDeAnulada({ doc, usar }: Pluma): void {
  const { x, y } = doc;
  const centro = { x: 300, y: 420 };
  doc.save().font(FUENTE.negrita, 110);
  // Shrinks the word to at most 470 points wide and never enlarges it: if it measured 550 at size
  // 110, the size would be 110 * 470 / 550 = 94.
  const tamano = Math.min(110, Math.floor((110 * 470) / doc.widthOfString('ANULADA')));
  doc
    .fontSize(tamano)
    .rotate(-35, { origin: [centro.x, centro.y] })
    .fillColor('#e0393e', 0.14);
  // Measured again at the final size, to centre it. Without line breaks PDFKit neither wraps the
  // word nor adds a page for it, which would fire the pageAdded listener from within itself.
  doc.text('ANULADA', centro.x - doc.widthOfString('ANULADA') / 2, centro.y - tamano * 0.36, {
    lineBreak: false,
  });
  // restore() undoes the rotation and the colour on the page, but not the text position or the
  // font that PDFKit keeps in the document object; those are put back separately.
  doc.restore();
  Object.assign(doc, { x, y });
  usar();
}

/**
 * Two columns from the same top: the issuer at the left, 270 wide, and the invoice's own data at
 * the right, 217 wide. Missing issuer data takes no line.
 */
function encabezado({ doc, escribir, anchoUtil }: Pluma, factura: FacturaCompleta, emisor: Emisor): void {
  const contacto = [emisor.telefono && `Tel. ${emisor.telefono}`, emisor.email].filter(Boolean).join('  ·  ');
  doc.y = MARGEN;
  escribir(emisor.nombre, { tamano: 16, fuente: 'negrita' }, { ancho: 270 });
  for (const dato of [emisor.nif && `NIF: ${emisor.nif}`, emisor.direccion, contacto].filter(Boolean)) {
    escribir(dato, { tamano: 9.5, color: COLOR.oscuro }, { ancho: 270 });
  }
  // Kept before doc.y returns to the top for the right column; at the end the taller column
  // decides where the page goes on.
  const finDelEmisor = doc.y;

  const aLaDerecha = { ...DERECHA, x: MARGEN + anchoUtil - 217, ancho: 217 };
  doc.y = MARGEN;
  escribir(TITULOS_DE_FACTURA[factura.tipo], { tamano: 14, fuente: 'negrita' }, aLaDerecha);
  escribir(factura.numero_texto, { tamano: 13, fuente: 'negrita' }, aLaDerecha);
  escribir(`Fecha: ${fechaES(factura.fecha)}`, { tamano: 10 }, aLaDerecha);
  if (factura.pedido_numero) escribir(`Pedido n.º ${factura.pedido_numero}`, { tamano: 10 }, aLaDerecha);
  doc.y = Math.max(finDelEmisor, doc.y) + 14;
}

function recuadro({ doc, usar, anchoUtil }: Pluma, { texto, critico }: AvisoDeFactura): void {
  const letra: Letra = { tamano: 10, fuente: 'negrita', color: critico ? COLOR.rojo : COLOR.oscuro };
  const [fondo, borde] = critico ? ['#fdecec', COLOR.rojo] : ['#f3f3f3', COLOR.raya];
  const { y } = doc;
  // heightOfString measures with the font in use, so the letter is set before asking for the
  // height.
  usar(letra);
  const alto = doc.heightOfString(texto, { width: anchoUtil - 16 }) + 10;
  doc.rect(MARGEN, y, anchoUtil, alto).lineWidth(0.5).fillAndStroke(fondo, borde);
  // fillAndStroke left the background as the fill colour, and text is painted with the fill
  // colour: without this the notice would vanish into its box.
  usar(letra);
  doc.text(texto, MARGEN + 8, y + 7, { width: anchoUtil - 16 });
  // Set from the box and not from the text, whose end lies inside the border.
  doc.y = y + alto + 8;
}

function cliente({ doc, escribir }: Pluma, factura: FacturaCompleta): void {
  const { cliente_nombre: nombre, cliente_nif: nif, cliente_email: email } = factura;
  doc.y += 4;
  escribir('Cliente', { tamano: 10, fuente: 'negrita' });
  // An absent tax id stays empty here instead of becoming "NIF: null", and the loop skips empty
  // data.
  for (const dato of [nombre, nif && `NIF: ${nif}`, ...lineasDeDireccion(factura), email]) {
    if (dato) escribir(dato, { tamano: 10 }, { ancho: 360 });
  }
  doc.y += 12;
}

function lineas({ doc, fila, raya, altoDeFila }: Pluma, factura: FacturaCompleta): void {
  const letra: Letra = { tamano: 9.5, color: factura.estado === 'anulada' ? '#777777' : COLOR.negro };
  const cabecera = () => {
    fila(titulosDe(COLUMNAS), COLUMNAS, CABECERA, 13);
    raya(5);
  };
  doc.y += 4;
  cabecera();
  for (const linea of factura.lineas) {
    const celdas = [
      linea.descripcion,
      conComa(linea.cantidad),
      eurosTexto(linea.precio_unitario),
      linea.descuento ? `-${eurosTexto(linea.descuento)}` : '',
      `${conComa(linea.iva_porcentaje)} %`,
      eurosTexto(linea.total),
    ];
    // The row is measured before it is drawn, so it moves whole to the next page, under a repeated
    // header. With doc.y at 730, a row of 12 would reach 742, past 740, and goes over.
    const alto = Math.max(12, altoDeFila(celdas, COLUMNAS, letra));
    if (doc.y + alto > ALTURA.finDeLineas) {
      // The position is set after addPage returns, when the pageAdded listener has already run and
      // restored its own.
      doc.addPage().y = ALTURA.continuacion;
      cabecera();
    }
    fila(celdas, COLUMNAS, letra, alto + 4);
  }
  raya(10);
}

export const celdasDeDesglose = ({ tipo, base, cuota, total }: DesgloseIva): string[] => [
  `${conComa(tipo)} %`,
  ...[base, cuota, total].map(eurosTexto),
];

function totales({ doc, fila, raya, escribir }: Pluma, factura: FacturaCompleta): void {
  // Starting below 650 would leave little room for the breakdown and the total, so the block moves
  // to a new page. A long breakdown can still run past 740, and is checked again at each group.
  if (doc.y > ALTURA.ultimaParaTotales) doc.addPage().y = ALTURA.continuacion;
  if (factura.desglose.length) {
    fila(titulosDe(COLUMNAS_DE_DESGLOSE), COLUMNAS_DE_DESGLOSE, CABECERA, 14);
    for (const grupo of factura.desglose) {
      if (doc.y > ALTURA.finDeLineas) doc.addPage().y = ALTURA.continuacion;
      fila(celdasDeDesglose(grupo), COLUMNAS_DE_DESGLOSE, { tamano: 9.5 }, 14);
    }
    raya(10, INICIO_DEL_DESGLOSE);
  }
  escribir(`TOTAL: ${eurosTexto(factura.total)}`, { tamano: 14, fuente: 'negrita' }, DERECHA);
  // The total in force is printed above in any case; the original amount is added only for a
  // cancelled invoice that has one stored.
  if (factura.estado === 'anulada' && factura.total_original !== null) {
    const texto = `Importe de la factura anulada: ${eurosTexto(factura.total_original)}`;
    escribir(texto, { tamano: 10, color: COLOR.rojo }, DERECHA);
  }
  if (factura.forma_pago)
    escribir(`Forma de pago: ${etiquetaFormaPago(factura.forma_pago)}`, { tamano: 10 }, DERECHA);
}

function final({ doc, escribir }: Pluma, factura: FacturaCompleta, { pie }: Emisor): void {
  const nota = notaAlPie(factura);
  doc.y += 12;
  if (nota) escribir(nota, { tamano: 9, fuente: 'cursiva', color: COLOR.gris });
  if (!pie) return;
  // The footer sits at 760, or lower when the note reaches further down: a note ending at 300
  // leaves it at 760, one ending at 755 pushes it to 767.
  doc.y = Math.max(ALTURA.pie, doc.y + (nota ? 12 : 0));
  escribir(pie, { tamano: 8.5, color: COLOR.gris }, { alinear: 'center' });
}
