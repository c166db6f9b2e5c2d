// The one form of every CSV: a spreadsheet with Spanish settings opens it without asking anything.

export type CeldaCsv = string | number | null | undefined;

/** ";" between cells, CR LF between rows, the UTF-8 mark in front. */
export const textoCsv = (filas: readonly (readonly CeldaCsv[])[]): string => `\uFEFF${filasCsv(filas)}`;

/** More rows of a text that `textoCsv` began. */
export const filasCsv = (filas: readonly (readonly CeldaCsv[])[]): string =>
  filas.map((fila) => fila.map(celda).join(';')).join('\r\n');

/** A text that a spreadsheet would take for a formula gets an apostrophe in front; an amount does not. */
function celda(valor: CeldaCsv): string {
  const texto = String(valor ?? '');
  const esFormula = typeof valor === 'string' && /^[=+\-@\t]/.test(texto) && !/^-?\d+(,\d+)?$/.test(texto);
  const segura = esFormula ? `'${texto}` : texto;
  return /[";\r\n]/.test(segura) ? `"${segura.replaceAll('"', '""')}"` : segura;
}
