// Writing XML. What is written here is signed, so every reader has to read it back as the same characters.
import { escaparXml } from '../../utils/escaparXml.ts';

/** One element on one line. */
export const dato = (nombre: string, valor: string): string => `<${nombre}>${escaparXml(valor)}</${nombre}>`;

/** An element around its children, one a line; an empty text among them is left out. */
export function bloque(nombre: string, hijos: readonly string[], atributos = ''): string {
  const lineas = hijos.filter(Boolean).flatMap((hijo) => hijo.split('\n'));
  const apertura = atributos ? `<${nombre} ${atributos}>` : `<${nombre}>`;
  return [apertura, ...lineas.map((linea) => `  ${linea}`), `</${nombre}>`].join('\n');
}

export const DECLARACION = '<?xml version="1.0" encoding="UTF-8"?>\n';

/** Without what XML forbids. Line ends, on which readers disagree, become blanks. */
export const textoXml = (texto: string, maximo = Number.POSITIVE_INFINITY): string =>
  texto
    .replace(/[\t\n\r\u0085\u2028\u2029]/g, ' ')
    .replace(/[\p{Cc}\p{Cs}\ufffe\uffff]/gu, '')
    .trim()
    .slice(0, maximo)
    .replace(/\p{Cs}$/u, '');
