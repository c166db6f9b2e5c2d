// Writes on a page from top to bottom. Lengths are points.
import { type DocumentoPdf, FUENTE } from '../../../utils/pdf.ts';

export const COLOR = {
  negro: '#111111',
  oscuro: '#333333',
  gris: '#666666',
  raya: '#bbbbbb',
  rojo: '#c0272d',
} as const;

export interface Letra {
  tamano: number;
  fuente?: keyof typeof FUENTE;
  color?: string;
}

/** By default, the whole width between the margins. */
interface Franja {
  x?: number;
  ancho?: number;
  alinear?: 'left' | 'right' | 'center';
}

interface ColumnaPdf {
  titulo: string;
  x: number;
  ancho: number;
  /** Figures keep to the right, on one line however long; texts wrap. */
  cifra?: boolean;
}

export type Pluma = ReturnType<typeof crearPluma>;

export function crearPluma(doc: DocumentoPdf) {
  const izquierda = doc.page.margins.left;
  const anchoUtil = doc.page.width - 2 * izquierda;
  let ultima: Letra = { tamano: 10 };

  /** Without a letter, takes up again the last one. */
  function usar(letra: Letra = ultima): void {
    ultima = letra;
    doc.font(FUENTE[letra.fuente ?? 'normal'], letra.tamano).fillColor(letra.color ?? COLOR.negro);
  }

  return {
    doc,
    izquierda,
    anchoUtil,
    usar,

    /** A paragraph at the current height, which then stands below it. */
    escribir(
      texto: string,
      letra: Letra,
      { x = izquierda, ancho = anchoUtil, alinear = 'left' }: Franja = {},
    ): void {
      usar(letra);
      doc.text(texto || ' ', x, doc.y, { width: ancho, align: alinear, lineGap: 2 });
    },

    altoDeFila(celdas: readonly string[], columnas: readonly ColumnaPdf[], letra: Letra): number {
      usar(letra);
      return Math.max(
        ...columnas.map(({ ancho, cifra }, i) =>
          cifra ? 0 : doc.heightOfString(celdas[i] ?? '', { width: ancho }),
        ),
      );
    },

    /** A row of a table at the current height, which then moves `avance` down. */
    fila(celdas: readonly string[], columnas: readonly ColumnaPdf[], letra: Letra, avance: number): void {
      const { y } = doc;
      usar(letra);
      for (const [i, { x, ancho, cifra }] of columnas.entries()) {
        const texto = celdas[i];
        if (!texto) continue;
        if (cifra) doc.text(texto, x + ancho - doc.widthOfString(texto), y, { lineBreak: false });
        else doc.text(texto, x, y, { width: ancho });
      }
      doc.y = y + avance;
    },

    /** A thin rule at the current height, up to the right margin. */
    raya(avance: number, desde = izquierda): void {
      doc
        .moveTo(desde, doc.y)
        .lineTo(izquierda + anchoUtil, doc.y)
        .lineWidth(0.5)
        .stroke(COLOR.raya);
      doc.y += avance;
    },
  };
}

export const titulosDe = (columnas: readonly ColumnaPdf[]): string[] => columnas.map(({ titulo }) => titulo);

/** Columns side by side from `x`, with `hueco` between them. */
export function columnasDesde(
  x: number,
  hueco: number,
  columnas: readonly (readonly [titulo: string, ancho: number, clase?: 'cifra'])[],
): ColumnaPdf[] {
  let siguiente = x;
  return columnas.map(([titulo, ancho, clase]) => {
    const columna = { titulo, x: siguiente, ancho, cifra: clase === 'cifra' };
    siguiente += ancho + hueco;
    return columna;
  });
}
