// Any report on A4 paper. Every cell is one line, so a table of any length is drawn in one pass.
import { fechaES } from '../../../comun/dias.ts';
import {
  celdasDeTotales,
  esColumnaDeCifras,
  esInformeAncho,
  formatearFechaHora,
  formatearValor,
} from '../../../comun/formatoInformes.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { FilaDeInforme, Informe, TablaDeInforme } from '../../../comun/tipos/informe.ts';
import { crearPdf, type DocumentoPdf, FUENTE } from '../../utils/pdf.ts';
import { crearEscritorDeCeldas, type Hueco } from './celdasPdf.ts';
import { TIPO_LABEL } from './piezas.ts';

// Lengths are points.
const MARGEN = 36;
const ALTO_FILA = 12;
const AIRE = 2;
/**
 * How far below the top of a row lies the y given to the cell writers; with rows of 12 it leaves
 * 3.5 beneath.
 */
const PIE_DE_LETRA = 8.5;
/**
 * Only the first rows are measured, which bounds the work on long tables. A longer text further
 * down does not widen its column.
 */
const FILAS_QUE_SE_MIDEN = 200;

/**
 * Everything is drawn from top to bottom at the cursor of the document, so the order of these
 * calls is the order on paper.
 */
export const informeAPdf = (informe: Informe): Promise<Buffer> =>
  crearPdf({ titulo: informe.titulo, margen: MARGEN, apaisado: esInformeAncho(informe) }, (doc) => {
    const { periodo, filtros, generado, nota, resumen } = informe;
    const dias = `Del ${fechaES(periodo.desde)} al ${fechaES(periodo.hasta)}`;
    doc.font(FUENTE.negrita, 16).text(informe.titulo);
    doc
      .font(FUENTE.normal, 9)
      .fillColor('#555')
      .text(`${dias} · generado el ${formatearFechaHora(generado)}`);
    doc.fillColor('black').moveDown(0.6);
    // The till is tested before its name is used, because the name reads "Todas las cajas" when no
    // till was chosen, and that is no restriction to print.
    const parte = conPuntos(filtros.tipo && TIPO_LABEL[filtros.tipo], filtros.caja && filtros.cajaNombre);
    if (parte) doc.font(FUENTE.negrita).text(`Solo ${parte}`).moveDown(0.6);
    if (nota) doc.font(FUENTE.negrita).text(nota).moveDown(0.6);
    for (const { etiqueta, valor, tipo } of resumen) {
      // The continued option keeps the line open, so the value in bold follows its label on the
      // same line.
      doc.font(FUENTE.normal).text(`${etiqueta}: `, { continued: true });
      doc.font(FUENTE.negrita).text(formatearValor(valor, tipo));
    }
    if (resumen.length) doc.moveDown(0.8);
    for (const tabla of informe.tablas) dibujarTabla(doc, tabla);
  });

function dibujarTabla(doc: DocumentoPdf, tabla: TablaDeInforme): void {
  // Read from the page and not fixed, since wide reports are laid out in landscape.
  const ancho = doc.page.width - 2 * MARGEN;
  const huecos = repartirAncho(tabla, ancho);
  // Both writers get the same slots, so bold headings and totals line up with the normal rows.
  const enNormal = crearEscritorDeCeldas(doc, FUENTE.normal, huecos);
  const enNegrita = crearEscritorDeCeldas(doc, FUENTE.negrita, huecos);
  const titulos = tabla.columnas.map(({ titulo }) => titulo);
  // Tells whether that many rows still fit above the bottom margin. On a page 842 high the limit
  // is 806: from y 790 one row ends at 802 and fits, but two would end at 814.
  const cabe = (filas: number) => doc.y + filas * ALTO_FILA <= doc.page.height - MARGEN;

  function dibujarFila(celdas: string[], destacada = false): void {
    if (!cabe(1)) doc.addPage();
    const { y } = doc;
    // The fill goes back to black after the background, or the text would be drawn in the
    // background colour.
    if (destacada) doc.rect(MARGEN, y, ancho, ALTO_FILA).fill('#eef1f5').fillColor('black');
    (destacada ? enNegrita : enNormal)(celdas, y + PIE_DE_LETRA);
    // Set from the y saved before drawing, so that each row takes exactly its height whatever the
    // writers did to the cursor.
    doc.y = y + ALTO_FILA;
  }

  // Asks for room for three rows, so that a title is not left alone at the foot of a page.
  if (!cabe(3)) doc.addPage();
  doc.font(FUENTE.negrita, 10).text(tabla.titulo, MARGEN, doc.y).moveDown(0.3);
  dibujarFila(titulos, true);
  for (const fila of tabla.filas) {
    // When the next row does not fit, drawing the headings opens the new page by itself, and the
    // row then follows beneath them.
    if (!cabe(1)) dibujarFila(titulos, true);
    dibujarFila(celdasDe(tabla, fila));
  }
  if (tabla.totales) dibujarFila(celdasDeTotales(tabla), true);
  if (!tabla.filas.length)
    doc.font(FUENTE.cursiva, 8).text('Sin datos en este periodo.', MARGEN, doc.y + AIRE);
  doc.moveDown();
}

const celdasDe = ({ columnas }: TablaDeInforme, fila: FilaDeInforme): string[] =>
  columnas.map(({ clave, tipo }) => formatearValor(fila[clave], tipo, fila));

/** Each column weighs as much as its longest text, within limits. The totals count: they are the longest figures. */
function repartirAncho(tabla: TablaDeInforme, ancho: number): Hueco[] {
  const muestra = tabla.filas.slice(0, FILAS_QUE_SE_MIDEN).map((fila) => celdasDe(tabla, fila));
  if (tabla.totales) muestra.push(celdasDeTotales(tabla));
  const pesos = tabla.columnas.map((columna, n) => {
    const aLaDerecha = esColumnaDeCifras(columna);
    const largo = Math.max(columna.titulo.length, ...muestra.map((celdas) => celdas[n]?.length ?? 0));
    // Limits in characters, lower and upper. A note of 200 letters weighs 42, so it cannot squeeze
    // out the other columns, and a text column of 3 letters still weighs 6.
    const [minimo, maximo] = aLaDerecha ? [7, 14] : [6, 42];
    return { aLaDerecha, peso: Math.min(Math.max(largo, minimo), maximo) };
  });
  // Points for each unit of weight, so that the columns together fill the width exactly. With 500
  // points and weights of 42 and 8, they take 420 and 80, and the text in them gets 416 and 76
  // once the air on both sides is off.
  const porPeso = ancho / pesos.reduce((suma, { peso }) => suma + peso, 0);
  let borde = MARGEN;
  return pesos.map(({ aLaDerecha, peso }) => {
    const x = borde + AIRE;
    borde += peso * porPeso;
    return { x, ancho: peso * porPeso - 2 * AIRE, aLaDerecha };
  });
}
