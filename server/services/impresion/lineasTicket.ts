// The narrow tickets of the till and of the drivers: lines of 32 characters, turned into bytes at the end.
import { eurosSinSimbolo } from '../../../comun/dinero.ts';
import type { LineaTicket } from '../../../comun/tipos/impresion.ts';
import { fechaDeUtc } from '../../utils/fechas.ts';
import * as escpos from './escpos.ts';

export const ANCHO = 32;
export const SEPARADOR = '-'.repeat(ANCHO);
export const DOBLE = '='.repeat(ANCHO);
/** What the paper can still take when two texts do not fit in the normal width. */
const ANCHO_MAXIMO = 40;

export function aBuffer(lineas: readonly LineaTicket[]): Buffer {
  return Buffer.concat([
    escpos.iniciar(),
    escpos.seleccionarCodepage(),
    ...lineas.flatMap(({ texto, centrado = false, negrita = false }) => [
      escpos.centrar(centrado),
      escpos.negrita(negrita),
      escpos.texto(`${texto}\n`),
    ]),
    escpos.negrita(false),
    escpos.centrar(false),
    escpos.avanzar(4),
    escpos.cortar(),
  ]);
}

/** "23,50 EUR" */
export const eur = (centimos: number | null | undefined): string => `${eurosSinSimbolo(centimos)} EUR`;

const FECHA_HORA = new Intl.DateTimeFormat('es-ES', { dateStyle: 'short', timeStyle: 'short' });

/** "5/4/26, 20:30" in this PC's time. */
export const fechaHora = (instante: string | null | undefined): string =>
  instante ? FECHA_HORA.format(fechaDeUtc(instante)) : '-';

/** One text at each edge. When both are too long the left one is cut: the right one is an amount. */
export function lr(izquierda: string, derecha: string): string {
  const cabe = Math.max(0, ANCHO_MAXIMO - derecha.length - 1);
  return escpos.alinear(izquierda.slice(0, cabe), derecha, ANCHO);
}

/** Wraps words after an indent; a word that fits nowhere stays whole on a line of its own. */
export function envolverTicket(texto: string, sangria = 0): string[] {
  const lineas: string[] = [];
  for (const palabra of texto.split(/\s+/).filter(Boolean)) {
    const actual = lineas.at(-1);
    if (actual === undefined || `${actual} ${palabra}`.length > ANCHO - sangria) lineas.push(palabra);
    else lineas[lineas.length - 1] = `${actual} ${palabra}`;
  }
  return lineas.map((linea) => ' '.repeat(sangria) + linea);
}

export const lineas = (...textos: string[]): LineaTicket[] => textos.map((texto) => ({ texto }));
export const fuerte = (texto: string): LineaTicket => ({ texto, negrita: true });
export const titular = (texto: string): LineaTicket => ({ texto, negrita: true, centrado: true });
export const centrada = (texto: string): LineaTicket => ({ texto, centrado: true });

export const cabecera = (local: string, titulo: string): LineaTicket[] => [
  centrada(DOBLE),
  titular(local || 'Tavol'),
  titular(titulo),
  centrada(DOBLE),
];
