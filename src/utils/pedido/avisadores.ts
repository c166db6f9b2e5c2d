// Pagers that customers carry to know when to fetch their order.
import type { AvisadorEnUso } from '../../../comun/tipos/avisador.ts';

/** `cantidad` is missing until it has been read. */
export interface AvisadoresDelLocal {
  cantidad?: number | undefined;
  en_uso: readonly AvisadorEnUso[];
}

/** Every pager of the place, with the order that holds it; `pedidoId` is an order that does not count. */
export const listaAvisadores = (
  { cantidad = 0, en_uso }: AvisadoresDelLocal,
  pedidoId?: number | null,
): { numero: number; ocupado: AvisadorEnUso | undefined }[] =>
  Array.from({ length: Math.max(0, cantidad) }, (_, i) => ({
    numero: i + 1,
    ocupado: en_uso.find((uso) => uso.avisador === i + 1 && uso.pedido_id !== pedidoId),
  }));

/** True when the order still needs a pager: none yet, one that does not exist, or one that another order holds. */
export function avisadorObligatorio(
  mostrar: boolean,
  avisadores: AvisadoresDelLocal,
  avisador: number | null | undefined,
  pedidoId?: number | null,
): boolean {
  const lista = listaAvisadores(avisadores, pedidoId);
  if (!mostrar || !lista.length) return false;
  const suyo = lista.find(({ numero }) => numero === avisador);
  return !suyo || suyo.ocupado !== undefined;
}
