import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';

/** A sale that is paid before anything of it prints: what the payment dialog is given. */
export interface CobroPendiente {
  /** Cents, as the sale screen computed them; once the order exists, what it has pending counts. */
  total: number;
  /**
   * Creates the order, held from printing until it is paid. Called again for the same sale it gives the same
   * order as it is now, which may already be paid: the answer of an earlier charge may have been lost.
   */
  crear(): Promise<PedidoCompleto>;
  /** It is paid. The dialog still shows the change, but nothing of the sale may come back with a reload. */
  alPagar(): void;
}
