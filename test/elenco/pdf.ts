import { execFileSync } from 'node:child_process';

/** The text of each page, as a reader that is not ours lays it out; `-raw` keeps the order of drawing. */
export const paginasDe = (pdf: Uint8Array, modo: '-layout' | '-raw' = '-layout'): string[] =>
  execFileSync('pdftotext', [modo, '-', '-'], { input: pdf, encoding: 'utf8' }).split('\f').slice(0, -1);
