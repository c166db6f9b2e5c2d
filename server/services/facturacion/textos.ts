import { colapsar } from '../../../comun/nombres.ts';
import { numeroDe } from '../../utils/entradas.ts';

/** A free text as invoices keep it: blanks made one, both ends trimmed, cut to its field. */
export const limpiar = (valor: unknown, maximo: number): string => colapsar(valor).slice(0, maximo);

export const limpiarOpcional = (valor: unknown, maximo: number): string | null =>
  limpiar(valor, maximo) || null;

/** The whole numbers of a list of ids as it came; what is no list holds none. */
export const enterosDe = (valores: unknown): number[] =>
  Array.isArray(valores) ? valores.map(numeroDe).filter(Number.isSafeInteger) : [];
