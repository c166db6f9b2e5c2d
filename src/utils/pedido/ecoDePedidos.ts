import type { PedidoListado } from '../../../comun/tipos/pedido.ts';

/** An answer trails its own event by less than this; the same order read later is news again. */
const ECO_MS = 2_000;

/**
 * For a screen that hears of its orders and changes them too. The answer of a change whose event came first is no
 * news: it would undo later events. Nor is that of a save that was tried again: it has the order as it was then.
 */
export function crearEco(ahora = Date.now) {
  let oidos: { texto: string; cuando: number }[] = [];
  const recientes = () => oidos.filter(({ cuando }) => ahora() - cuando < ECO_MS);
  return {
    oir(pedido: PedidoListado): void {
      oidos = [...recientes(), { texto: JSON.stringify(pedido), cuando: ahora() }];
    },
    /** `vigente`: the order as the screen has it. */
    esNoticia(pedido: PedidoListado, vigente: PedidoListado | null | undefined): boolean {
      if ((vigente?.updated_at ?? '') > pedido.updated_at) return false;
      const texto = JSON.stringify(pedido);
      return !recientes().some((oido) => oido.texto === texto);
    },
  };
}
