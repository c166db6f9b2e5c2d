// What a customer said about his whole order. Its note holds that beside what the system writes there.
import type { FilaPedido, PedidoListado } from './tipos/pedido.ts';

/** The beginning of the note of a web order. */
export const notaDeWeb = (codigo: string): string => `Web ${codigo}`;

/** The end of a phone order's note: the minutes that the system worked out, or those that another agent promised. */
export const notaDeTiempo = (minutos: string | number, delAgente = false): string =>
  `Tiempo estimado${delAgente ? ' según el agente' : ''}: ${minutos} min`;

/** What the system adds to the note of an order that came by itself. */
const DEL_SISTEMA: Partial<Record<FilaPedido['origen'], RegExp>> = {
  web: /^Web .*?(?: · |$)/s,
  retell: /(?:^| · )Tiempo estimado(?: según el agente)?: [^·]* min$/,
};

/** Everything that a customer of the web or of the phone said, how to find his door included. */
export function indicacionesDe({ origen, notas }: Pick<FilaPedido, 'origen' | 'notas'>): string {
  const sobra = DEL_SISTEMA[origen];
  return sobra && notas ? notas.replace(sobra, '') : '';
}

/** What of that is for whoever prepares the order: the web keeps the way to the door apart. */
export const observacionesDe = (pedido: Pick<PedidoListado, 'origen' | 'notas' | 'web'>): string =>
  pedido.origen === 'retell' ? indicacionesDe(pedido) : (pedido.web?.observaciones ?? '');
