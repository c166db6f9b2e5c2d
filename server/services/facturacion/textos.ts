import { colapsar } from '../../../comun/nombres.ts';

/** A free text as invoices keep it: blanks made one, both ends trimmed, cut to its field. */
export const limpiar = (valor: unknown, maximo: number): string => colapsar(valor).slice(0, maximo);

export const limpiarOpcional = (valor: unknown, maximo: number): string | null =>
  limpiar(valor, maximo) || null;
