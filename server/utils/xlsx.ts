// A spreadsheet of one sheet (Office Open XML): a header, typed rows, a row of totals and a filter.
import { escaparXml } from './escaparXml.ts';
import { esDia } from './fechas.ts';
import { crearZip } from './zip.ts';

type Valor = string | number | null | undefined;

/**
 * The order of the columns gives their letters, and `clave` picks the value from each row and from
 * the totals alike.
 */
export interface ColumnaXlsx {
  clave: string;
  titulo: string;
  /** In characters. */
  ancho?: number;
  /** A date is a YYYY-MM-DD text; money is in euros. */
  tipo: 'texto' | 'fecha' | 'dinero' | 'entero';
}

/**
 * `hoja` is escaped but not shortened, so the caller keeps to what spreadsheets accept as a sheet
 * name, 31 characters at most. Keys of a row that no column names are left out.
 */
interface HojaXlsx {
  hoja: string;
  columnas: readonly ColumnaXlsx[];
  filas: readonly Readonly<Record<string, Valor>>[];
  totales?: { etiqueta: string; valores: Readonly<Record<string, number>> };
}

/**
 * These addresses are names that the format compares letter by letter; nothing is fetched from
 * them.
 */
const OFICINA = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const PAQUETE = 'http://schemas.openxmlformats.org/package/2006';
const HOJAS = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const DECLARACION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

/** Positions among the cell formats of `ESTILOS`. */
const FORMATO = { texto: 0, cabecera: 1, fecha: 2, dinero: 3, etiqueta: 4, total: 5, entero: 6 } as const;

/**
 * The parts find each other by path and id: `rId1` in the workbook is the first relation of its
 * `.rels` part, the sheet. `parte` puts the XML declaration before each part except the sheet,
 * whose first piece brings its own.
 */
export function crearXlsx(datos: HojaXlsx): Buffer {
  const parte = (xml: string) => Buffer.from(DECLARACION + xml);
  return crearZip({
    '[Content_Types].xml': parte(TIPOS),
    '_rels/.rels': parte(relaciones(['officeDocument', 'xl/workbook.xml'])),
    'xl/workbook.xml': parte(
      `<workbook xmlns="${HOJAS}" xmlns:r="${OFICINA}"><sheets><sheet name="${escapar(datos.hoja)}" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    ),
    'xl/_rels/workbook.xml.rels': parte(
      relaciones(['worksheet', 'worksheets/sheet1.xml'], ['styles', 'styles.xml']),
    ),
    'xl/styles.xml': parte(ESTILOS),
    // Row by row: the whole sheet may be longer than one text can be.
    'xl/worksheets/sheet1.xml': Buffer.concat(Array.from(trozosDeHoja(datos), (trozo) => Buffer.from(trozo))),
  });
}

/**
 * Rows count from 1. With three rows of data the header is row 1, the data are rows 2 to 4, row 5
 * stays empty and the totals go in row 6. The filter ends at row 4, so sorting or filtering leaves
 * the totals alone. The format also fixes the order of the elements: views, columns, data, filter.
 */
function* trozosDeHoja({ columnas, filas, totales }: HojaXlsx): Generator<string> {
  const letras = columnas.map((_, i) => letraDeColumna(i));
  const fila = (n: number, celda: (ref: string, columna: ColumnaXlsx, i: number) => string) =>
    `<row r="${n}">${columnas.map((columna, i) => celda(`${letras[i]}${n}`, columna, i)).join('')}</row>`;
  const anchos = columnas.map(
    ({ ancho = 12 }, i) => `<col min="${i + 1}" max="${i + 1}" width="${ancho}" customWidth="1"/>`,
  );
  yield `${DECLARACION}<worksheet xmlns="${HOJAS}">${CABECERA_FIJA}<cols>${anchos.join('')}</cols><sheetData>`;
  yield fila(1, (ref, { titulo }) => celdaDeTexto(ref, titulo, FORMATO.cabecera));
  for (const [i, valores] of filas.entries()) {
    yield fila(i + 2, (ref, { clave, tipo }) => celdaDe(ref, valores[clave], tipo));
  }
  if (totales) {
    // The first column holds the label, so a total given under its key is not shown.
    yield fila(filas.length + 3, (ref, { clave }, i) =>
      i
        ? celdaDe(ref, totales.valores[clave], 'total')
        : celdaDeTexto(ref, totales.etiqueta, FORMATO.etiqueta),
    );
  }
  yield `</sheetData><autoFilter ref="A1:${letras.at(-1)}${filas.length + 1}"/></worksheet>`;
}

/** An empty value gives no cell; one that does not fit its column is written as text. */
function celdaDe(ref: string, valor: Valor, tipo: ColumnaXlsx['tipo'] | 'total'): string {
  if (valor === null || valor === undefined || valor === '') return '';
  // Rounds to cents, so 3.14159 is stored as 3.14. A whole-number column is rounded no further:
  // 2.5 stays 2.5 in the cell and only its format shows it without decimals.
  const numero = tipo === 'fecha' ? numeroDeFecha(String(valor)) : Math.round(Number(valor) * 100) / 100;
  // A text that is no number gives NaN and a text that is no day gives null; neither is finite, so
  // both end up as plain text instead of a broken cell.
  if (tipo === 'texto' || !Number.isFinite(numero)) return celdaDeTexto(ref, String(valor), FORMATO.texto);
  return `<c r="${ref}" s="${FORMATO[tipo]}"><v>${numero}</v></c>`;
}

/**
 * The text lies in the cell itself, which spares a part of shared strings. Without `preserve`,
 * spaces at either end could be lost. Format 0 is the default and is not written.
 */
const celdaDeTexto = (ref: string, texto: string, formato: number): string =>
  `<c r="${ref}"${formato ? ` s="${formato}"` : ''} t="inlineStr"><is><t xml:space="preserve">${escapar(texto)}</t></is></c>`;

/** 0 is A, 25 is Z, 26 is AA. */
const letraDeColumna = (indice: number): string =>
  (indice < 26 ? '' : letraDeColumna(Math.floor(indice / 26) - 1)) + String.fromCharCode(65 + (indice % 26));

/** Days since 30 December 1899, as spreadsheets count them; null for what is no day. */
const numeroDeFecha = (texto: string): number | null =>
  esDia(texto) ? (Date.parse(texto) - Date.UTC(1899, 11, 30)) / 86_400_000 : null;

/** One character that XML forbids would make the whole file unreadable. */
const PROHIBIDOS = /[^\t\n\r -\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

/**
 * Half of a surrogate pair is dropped as well, while a whole emoji stays.
 */
const escapar = (texto: string): string => escaparXml(texto.replace(PROHIBIDOS, ''));

/**
 * Ids follow the order of the arguments, so in the workbook's call the sheet must stay first to be
 * `rId1`. Each path is relative to the folder of the part that owns the relations.
 */
const relaciones = (...destinos: [tipo: string, ruta: string][]): string =>
  `<Relationships xmlns="${PAQUETE}/relationships">${destinos
    .map(([tipo, ruta], i) => `<Relationship Id="rId${i + 1}" Type="${OFICINA}/${tipo}" Target="${ruta}"/>`)
    .join('')}</Relationships>`;

/**
 * Here the path counts from the root of the package, hence the `/xl/` that the relations do
 * without.
 */
const tipoDe = (ruta: string, tipo: string): string =>
  `<Override PartName="/xl/${ruta}" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${tipo}+xml"/>`;

/**
 * The defaults go by extension; a part with a type of its own needs its own line here besides its
 * entry in `crearXlsx`.
 */
const TIPOS = [
  `<Types xmlns="${PAQUETE}/content-types">`,
  '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
  '<Default Extension="xml" ContentType="application/xml"/>',
  tipoDe('workbook.xml', 'sheet.main'),
  tipoDe('worksheets/sheet1.xml', 'worksheet'),
  tipoDe('styles.xml', 'styles'),
  '</Types>',
].join('');

/**
 * Freezes the header row, so that scrolling starts at row 2.
 */
const CABECERA_FIJA =
  '<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews>';

/** Of the number formats, 1 (whole) and 4 (two decimals) are built in; 164 is our date. */
const formato = (numero: number, negrita = 0, relleno = 0): string =>
  `<xf numFmtId="${numero}" fontId="${negrita}" fillId="${relleno}" borderId="0" xfId="0" applyNumberFormat="1" applyFont="1" applyFill="1"/>`;

/**
 * The list inside `cellXfs` must keep the order of `FORMATO`, since cells name a format by
 * position alone: the third, with number format 164, is `fecha`, 2. A new format goes at the end
 * and raises the count. Spreadsheets reserve the first two fills, so the header's colour is fill
 * 2.
 */
const ESTILOS = [
  `<styleSheet xmlns="${HOJAS}">`,
  '<numFmts count="1"><numFmt numFmtId="164" formatCode="dd/mm/yyyy"/></numFmts>',
  '<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts>',
  '<fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>',
  '<fill><patternFill patternType="solid"><fgColor rgb="FFEEF1F5"/></patternFill></fill></fills>',
  '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
  '<cellXfs count="7">',
  ...[formato(0), formato(0, 1, 2), formato(164), formato(4), formato(0, 1), formato(4, 1), formato(1)],
  '</cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>',
].join('');
