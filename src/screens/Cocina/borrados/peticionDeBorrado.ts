// What the question before orders are deleted together says of them.
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';

export interface PeticionDeBorrado {
  /** The orders that were on show when the button was tapped: later ones are not touched. */
  ids: number[];
  /** Where they are on show: "la columna «Finalizado» de Local". */
  donde: string;
  /** Cents that their customers have paid. */
  cobrado: number;
  /** Those of them that the board has: a list of deliveries goes further back. */
  pedidos: readonly PedidoListado[];
}

export function peticionDeBorrado(
  suyos: readonly Pick<PedidoListado, 'id' | 'estado' | 'estado_pago' | 'total'>[],
  donde: string,
  tablero: readonly PedidoListado[],
): PeticionDeBorrado {
  const ids = suyos.map(({ id }) => id);
  const pedidos = tablero.filter(({ id }) => ids.includes(id));
  const cobrados = new Map(pedidos.map(({ id, cobrado }) => [id, cobrado]));
  const cobrado = suyos
    .filter(({ estado }) => estado !== 'cancelado')
    .reduce(
      (suma, { id, estado_pago, total }) =>
        suma + (cobrados.get(id) ?? (estado_pago === 'pagado' ? total : 0)),
      0,
    );
  return { ids, donde, cobrado, pedidos };
}
