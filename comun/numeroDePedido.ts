/** An order, or a row that names one. */
type ConPedido = { numero_dia?: number | null } & ({ id: number; pedido_id?: never } | { pedido_id: number });

/** What people call an order by: its number of the day, or its id where it has none. */
export const numeroDePedido = (fila: ConPedido): number =>
  fila.numero_dia ?? (fila.pedido_id === undefined ? fila.id : fila.pedido_id);
