// Writes the cells of a table straight into the page. A year's book has a million of them, and the PDF writer's own
// `text` takes several times as long for each, laying out what here is always one plain line.
import iconv from 'iconv-lite';
import { colapsar } from '../../../comun/nombres.ts';
import { type DocumentoPdf, textoPdf } from '../../utils/pdf.ts';

const LETRA = 7.5;

/** A text up to this many times as wide as its cell is narrowed, not cut. A figure is never cut. */
const HOLGURA = 1.3;

/** In points. */
export interface Hueco {
  x: number;
  ancho: number;
  aLaDerecha: boolean;
}

/** Gives what writes one row in that standard font, its letters standing on the height `y`. */
export function crearEscritorDeCeldas(doc: DocumentoPdf, fuente: string, huecos: readonly Hueco[]) {
  const nombre = `Celda-${fuente}`;
  const recurso = doc.ref({ Type: 'Font', Subtype: 'Type1', BaseFont: fuente, Encoding: 'WinAnsiEncoding' });
  recurso.end(undefined);
  const anchos: number[] = [];
  const anchoDe = (codigo: number): number =>
    (anchos[codigo] ??= doc.font(fuente, LETRA).widthOfString(String.fromCharCode(codigo)));

  /** What does not fit gives way to an ellipsis. */
  function encajar(texto: string, ancho: number): [texto: string, mide: number] {
    let [mide, letras] = [0, 0];
    while (letras < texto.length && mide <= ancho) mide += anchoDe(texto.charCodeAt(letras++));
    if (mide <= ancho) return [texto, mide];
    mide += anchoDe('…'.charCodeAt(0));
    while (letras && mide > ancho) mide -= anchoDe(texto.charCodeAt(--letras));
    return [`${texto.slice(0, letras)}…`, mide];
  }

  /** Where a cell stands, and what it says, as the page's orders have them around its height. */
  function colocar(celda: string, { x, ancho, aLaDerecha }: Hueco): [sitio: string, escrito: string] {
    const [texto, mide] = encajar(textoPdf(colapsar(celda)), aLaDerecha ? Infinity : ancho * HOLGURA);
    const escala = mide > ancho ? (ancho / mide).toFixed(3) : 1;
    const desde = Math.round((aLaDerecha ? x + Math.max(ancho - mide, 0) : x) * 10) / 10;
    // The writer turns the page upside down, to count from its top: each text is turned back.
    return [`${escala} 0 0 -1 ${desde}`, `(${texto.replace(/[\\()]/g, '\\$&')})`];
  }

  // The dates, the rates and most amounts of a book come back in row after row.
  const columnas = huecos.map((hueco) => {
    const colocadas = new Map<string, [string, string]>();
    return (celda: string) => colocadas.getOrInsertComputed(celda, () => colocar(celda, hueco));
  });

  return (celdas: readonly string[], y: number): void => {
    const altura = y.toFixed(1);
    let ordenes = `BT /${nombre} ${LETRA} Tf`;
    columnas.forEach((enSuSitio, n) => {
      const [sitio, escrito] = enSuSitio(celdas[n] ?? '');
      ordenes += ` ${sitio} ${altura} Tm ${escrito} Tj`;
    });
    doc.page.fonts[nombre] = recurso;
    doc.page.write(iconv.encode(`${ordenes} ET\n`, 'win1252'));
  };
}
