// A plain A4 for an invoice that was issued through the tax agency or a provider. It only lays out what it is given.
import { eurosTexto } from '../../../comun/dinero.ts';
import { TITULOS_DE_FACTURA } from '../../../comun/textosFactura.ts';
import type { TipoFactura } from '../../../comun/tipos/factura.ts';
import { crearPdf, type DocumentoPdf } from '../../utils/pdf.ts';

/**
 * Amounts are in cents and are printed as given: nothing here adds up the lines or checks them
 * against `totalCents`. Without `destinatario` the customer block is left out.
 */
export interface DatosDePdfFactura {
  emisor: { nombre: string; nif: string; direccion: string };
  factura: { numeroSerie: string; fecha: string; tipo: TipoFactura; sustituye?: string | null };
  destinatario?: { razonSocial: string; nif: string; direccion: string } | null;
  lineas: ({ descripcion: string } & Record<
    'cantidad' | 'precio_unitario_cents' | 'total_cents' | 'iva_porcentaje',
    number
  >)[];
  desglose: { tipo_iva: number; base_cents: number; iva_cents: number }[];
  totalCents: number;
  qrUrl?: string | null;
}

/**
 * Positions are in PDF points from the top left corner. `DERECHA` is also where the Total column
 * ends: 490 + 57 = 547.
 */
const IZQUIERDA = 48;
const DERECHA = 547;
const PRIMERA_FILA = 60;
const ULTIMA_FILA = 700;
const GRIS = '#444';

export async function generarPdfFactura(datos: DatosDePdfFactura): Promise<Buffer> {
  const { emisor, factura, qrUrl } = datos;
  // The QR image is made beforehand because the drawing callback below is synchronous. The library
  // is loaded only for an invoice that has a `qrUrl`.
  const qr = qrUrl ? await (await import('qrcode')).default.toBuffer(qrUrl, { margin: 1, width: 160 }) : null;
  const titulo = `Factura ${factura.numeroSerie}`;
  return crearPdf({ titulo, autor: emisor.nombre, margen: IZQUIERDA }, (doc) => {
    cabecera(doc, datos);
    pie(doc, tabla(doc, datos.lineas), datos, qr);
  });
}

function cabecera(doc: DocumentoPdf, { emisor, factura, destinatario }: DatosDePdfFactura): void {
  // Skips empty texts, so an issuer without a NIF gets no bare label, and leaves one blank line
  // after the block.
  const escribir = (...textos: (string | null | undefined)[]) => {
    for (const texto of textos) if (texto) doc.text(texto);
    doc.moveDown();
  };
  doc.fontSize(18).text(emisor.nombre).fontSize(10).fillColor(GRIS);
  escribir(emisor.nif && `NIF: ${emisor.nif}`, emisor.direccion);
  doc.fontSize(16).fillColor('black').text(`${TITULOS_DE_FACTURA[factura.tipo]} ${factura.numeroSerie}`);
  doc.fontSize(10).fillColor(GRIS);
  escribir(
    `Fecha: ${factura.fecha}`,
    factura.sustituye && `Sustituye a la factura simplificada ${factura.sustituye}`,
  );
  if (!destinatario) return;
  doc.fontSize(11).fillColor('black').text('Cliente', { underline: true }).fontSize(10);
  escribir(destinatario.razonSocial, `NIF: ${destinatario.nif}`, destinatario.direccion);
}

const COLUMNAS = [
  ['Uds.', 300, 50],
  ['Precio', 350, 60],
  ['IVA', 420, 60],
  ['Total', 490, 57],
] as const;

/** Gives the height at which it ends. */
function tabla(doc: DocumentoPdf, lineas: DatosDePdfFactura['lineas']): number {
  // Each `doc.text` moves the document's own cursor, so the row's height is kept apart in `y` and
  // every cell is placed by it.
  let y = doc.y;
  const cifras = (textos: readonly string[]) => {
    for (const [i, [, x, width]] of COLUMNAS.entries())
      doc.text(textos[i] ?? '', x, y, { width, align: 'right' });
  };
  doc.fontSize(9).fillColor(GRIS).text('Descripción', IZQUIERDA, y, { width: 240 });
  cifras(COLUMNAS.map(([rotulo]) => rotulo));
  y += 16;
  raya(doc, y - 4);
  doc.fontSize(10).fillColor('black');
  for (const { descripcion, cantidad, iva_porcentaje, ...importes } of lineas) {
    const { precio_unitario_cents: precio, total_cents: total } = importes;
    if (y > ULTIMA_FILA) y = otraPagina(doc);
    // The figures go before the description: if that one runs on into the next page, they still
    // stand beside its first line.
    cifras([`${cantidad}`, eurosTexto(precio), `${iva_porcentaje}%`, eurosTexto(total)]);
    const pagina = doc.page;
    doc.text(descripcion, IZQUIERDA, y, { width: 245 });
    // A long description may run on into the next page by itself.
    y = (doc.page === pagina ? Math.max(doc.y, y + 14) : doc.y) + 2;
  }
  return y;
}

function pie(doc: DocumentoPdf, desde: number, datos: DatosDePdfFactura, qr: Buffer | null): void {
  raya(doc, desde);
  // The totals stay together, and the QR never lies on a line of the table.
  const alto = 10 + datos.desglose.length * 14 + (qr ? 130 : 24);
  let y = (desde + alto > doc.page.maxY() ? otraPagina(doc) : desde) + 10;
  const aLaDerecha = { width: DERECHA - IZQUIERDA, align: 'right' } as const;
  for (const { tipo_iva: tipo, base_cents, iva_cents } of datos.desglose) {
    const texto = `Base imponible ${tipo}%: ${eurosTexto(base_cents)}   ·   IVA ${tipo}%: ${eurosTexto(iva_cents)}`;
    doc.text(texto, IZQUIERDA, y, aLaDerecha);
    y += 14;
  }
  doc.fontSize(13).text(`TOTAL: ${eurosTexto(datos.totalCents)}`, IZQUIERDA, y + 6, aLaDerecha);
  if (!qr) return;
  doc
    .image(qr, IZQUIERDA, y + 40, { width: 90 })
    .fontSize(8)
    .fillColor(GRIS);
  // Starts at 145 to clear the QR, which ends at 48 + 90 = 138.
  doc.text('Factura verificable en la sede electrónica de la AEAT (VERI*FACTU)', 145, y + 70, { width: 300 });
}

/**
 * Gives the height for the next row. Callers must take it as their new `y`, or they would go on at
 * the old page's height.
 */
function otraPagina(doc: DocumentoPdf): number {
  doc.addPage();
  return PRIMERA_FILA;
}

const raya = (doc: DocumentoPdf, y: number): void =>
  void doc.moveTo(IZQUIERDA, y).lineTo(DERECHA, y).strokeColor('#999').stroke();
