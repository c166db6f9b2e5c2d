// The note of an order line: parts joined by a comma and a blank («Grande, sin queso, extra bacón +1,20 €»).
import { colapsar } from './nombres.ts';

/** A comma before a digit is the decimal comma of an amount and never separates. */
const SEPARADOR_NOTA = /,(?!\d)\s*/;

const SIN_SUELTO =
  /(?<=^|[\s,;(])sin\s+([^,;()]+?)(?=[,;()]|\s+(?:con|pero|más|mas|extra|doble)(?![a-z0-9_])|$)/gi;

export const partesDeNota = (notas: unknown): string[] =>
  String(notas ?? '')
    .split(SEPARADOR_NOTA)
    .map((parte) => parte.trim())
    .filter(Boolean);

/** True for a part that removes something: «sin queso». */
export const esParteSin = (parte: unknown): boolean => /^sin\s+\S/i.test(String(parte ?? '').trim());

/** What is removed anywhere in a note, also inside other parts: «mitad Barbacoa (sin pollo)» gives «pollo». */
export const sinesDeNota = (notas: unknown): string[] =>
  [...colapsar(notas).matchAll(SIN_SUELTO)]
    .map(([, quitado = '']) => quitado.replace(/[\s.!?¡¿]+$/, '').trim())
    .filter(Boolean);
