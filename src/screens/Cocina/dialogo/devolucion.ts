// What goes back to the customer when something is taken off a paid order, and which way.
import { porDevolver } from '../../../../comun/devolucion.ts';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { LineaPedido, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { nombreDeLinea } from '../textosPedido.ts';

/**
 * Any other method, or none at all, is worded as money from the till.
 */
const conTarjeta = ({ metodo_pago }: PedidoListado): boolean => metodo_pago === 'tarjeta';

export const textoDevolucion = (pedido: PedidoListado, importe: number): string =>
  `Devuelve ${formatoEuros(importe)} al cliente${
    conTarjeta(pedido) ? ' en su tarjeta, no de la caja.' : '. La caja ya lo tiene en cuenta.'
  }`;

/** Asks before units leave a paid order: they cannot be put back. */
export function preguntarSiQuitar(
  pedido: PedidoListado,
  linea: LineaPedido,
  unidades: number,
): Promise<boolean> {
  // Value of the lines as they stand, in cents. With 2 × 300 and 1 × 500 it is 1100, and taking
  // off one unit of 300 leaves 800. `Math.min` keeps the new total from rising above the current
  // one: if the order's total were 700, 700 would be used.
  const valor = pedido.items.reduce((suma, una) => suma + una.precio_unitario * una.cantidad, 0);
  const importe = porDevolver(pedido, Math.min(pedido.total, valor - linea.precio_unitario * unidades));
  const aDevolver = `Habrá que devolver al cliente ${formatoEuros(importe)} ${
    conTarjeta(pedido) ? 'en su tarjeta, no de la caja' : 'de la caja'
  }.`;
  // Is `false` when nothing was given back before, so the `||` below moves on to the plain
  // «nothing to return» text.
  const yaDevuelto = pedido.devuelto > 0 && 'Ese dinero ya se devolvió con su factura.';
  return preguntar({
    titulo: `¿Quitar ${unidades} × ${nombreDeLinea(linea)} de un pedido pagado?`,
    texto: `${importe > 0 ? aDevolver : yaDevuelto || 'No hay nada que devolver.'} No se podrá volver a poner.`,
    seguir: 'Quitar',
  });
}
