// What all PDF documents share: the standard fonts, the texts that they can write, and the way to bytes.

export type DocumentoPdf = PDFKit.PDFDocument;

export const FUENTE = {
  normal: 'Helvetica',
  negrita: 'Helvetica-Bold',
  cursiva: 'Helvetica-Oblique',
} as const;

interface OpcionesDePdf {
  titulo: string;
  /** The program's name when it is empty. */
  autor?: string;
  /** In points, on all four sides. */
  margen: number;
  apaisado?: boolean;
  /** Now, unless the same content has to give the same bytes. */
  creado?: Date;
}

/** The bytes of an A4 document. Every text that `dibujar` writes or measures passes `textoPdf` by itself. */
export async function crearPdf(
  { titulo, autor, margen, apaisado = false, creado = new Date() }: OpcionesDePdf,
  dibujar: (doc: DocumentoPdf) => void,
): Promise<Buffer> {
  // The writer takes long to load, and most starts never make a PDF.
  const { default: Documento } = await import('pdfkit');
  const doc = new Documento({
    size: 'A4',
    layout: apaisado ? 'landscape' : 'portrait',
    margin: margen,
    info: { Title: titulo, Author: autor || 'Tavol', CreationDate: creado },
  });
  for (const metodo of ['text', 'widthOfString', 'heightOfString'] as const) {
    const original = doc[metodo].bind(doc) as (texto: string, ...resto: unknown[]) => never;
    doc[metodo] = (texto: string, ...resto: unknown[]) => original(textoPdf(texto), ...resto);
  }
  dibujar(doc);
  doc.end();
  return Buffer.concat(await doc.toArray());
}

/** The standard fonts have the characters of Windows-1252; any other would come out as a wrong one. */
const AJENO = /[^\n -~\u00a0-\u00ff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]/gu;

/** A text as the fonts can write it: «−» becomes «-», an accent that they lack is dropped, the rest is «?». */
export function textoPdf(texto: string | null | undefined): string {
  return (texto ?? '').normalize('NFC').replace(AJENO, (ajeno) => {
    if (ajeno === '−') return '-';
    if (ajeno === '\r') return '';
    if (/\s/.test(ajeno)) return ' ';
    return ajeno.normalize('NFD').replace(/\p{M}/gu, '').replace(AJENO, '?');
  });
}
