// An amount of cash as it is typed at a till.
import { centimosDeTexto } from '../../../comun/dinero.ts';

/** Cash has two decimals at most: whoever types «1.200» does not mean 1,20 €, so it is no amount. */
export const centimosDeEfectivo = (texto = ''): number | null =>
  /[.,]\d{3}/.test(texto) ? null : centimosDeTexto(texto);

/** What to say under the field; nothing while it is blank or can be read. */
export const errorDeEfectivo = (texto = ''): string | null =>
  texto.trim() && centimosDeEfectivo(texto) === null ? 'Escribe un importe como 1200 o 1200,50.' : null;
