// What orders ask of the areas that build on them. Each area hands in its own functions from areas.ts; while
// one is missing, its step is skipped.
import type { Server as ServidorIo } from 'socket.io';
import type { LineaPedido, OrigenPedido, TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';

export interface Enganches {
  /** Whether the customer ticket of an order being created is due to print as it comes in. */
  ticketAlCrear(db: Base, pedido: { origen: OrigenPedido; tipo: TipoPedido; pagado?: boolean }): boolean;
  /** Write down, inside the transaction of the change, what it makes the order print. */
  apuntarAlEntrar(db: Base, pedidoId: number): void;
  apuntarAlPreparar(db: Base, pedidoId: number): void;
  /** After the answer: print what was written down. */
  imprimirAlEntrar(db: Base, io: ServidorIo, pedidoId: number, port: number): unknown;
  imprimirAlPreparar(db: Base, io: ServidorIo, pedidoId: number, port: number): unknown;
  /** Prints the units added to an order since its tickets went out. */
  imprimirPendientes(
    db: Base,
    io: ServidorIo,
    pedidoId: number,
    opciones?: { soloCocinas?: boolean; titulo?: string },
  ): unknown;

  /** Sets `cocina` and `cocina_prestada` on every line, and `cocinas` on every order. */
  adjuntarCocinas(
    db: Base,
    pedidos: { tipo: TipoPedido; items: LineaPedido[]; cocinas: number[] }[],
  ): unknown;
  /** Kitchens that have a printer and print orders of this type by themselves at some moment. */
  cocinasPorImprimir(db: Base, tipo: TipoPedido): number[];

  /**
   * Frees the driver when no order of theirs is left on the road. It runs inside the change's transaction:
   * tell the screens in the background.
   */
  sincronizarRepartidor(db: Base, repartidorId: number): unknown;
}

export const enganches: Partial<Enganches> = {};

export function enganchar(funciones: Partial<Enganches>): void {
  Object.assign(enganches, funciones);
}
