import { execFileSync } from 'node:child_process';

/** The text of each page, as a reader that is not ours lays it out. */
export const paginasDe = (pdf: Uint8Array): string[] =>
  execFileSync('pdftotext', ['-layout', '-', '-'], { input: pdf, encoding: 'utf8' }).split('\f').slice(0, -1);
