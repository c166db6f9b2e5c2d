// The numbered pagers handed to customers. Which are taken is worked out from the orders.
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import type { AvisadorEnUso } from '../../../../comun/tipos/avisador.ts';
import type { FilaPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { numeroDe } from '../../../utils/entradas.ts';
import { fallo } from '../../../utils/fallo.ts';
import { getConfig } from '../../config/configService.ts';

/**
 * Reads how many pagers there are, checks a number that comes in, and keeps two open orders from
 * holding the same one. Both guards ask the same list of pagers in use: one refuses with a 409,
 * the other clears the pager of the order it is given. Nothing is reserved between the check and
 * the write that follows, so they belong in one transaction.
 */
const CLAVE_CANTIDAD = 'avisadores_cantidad';
const CANTIDAD_POR_DEFECTO = 20;
const CANTIDAD_MAXIMA = 200;
const NUMERO_MAXIMO = 999;

export function cantidadAvisadores(db: Base): number {
  // A missing or unreadable setting gives 20, while "-3" gives 0 and "500" gives 200.
  const cantidad = Number.parseInt(getConfig(db, CLAVE_CANTIDAD) ?? '', 10);
  return Number.isNaN(cantidad) ? CANTIDAD_POR_DEFECTO : Math.min(Math.max(cantidad, 0), CANTIDAD_MAXIMA);
}

/** Null for no pager. */
export function normalizarAvisador(valor: unknown): number | null {
  // Blank text counts as no pager, but 0 does not: it goes on to the range check and is refused.
  if (valor === undefined || valor === null || String(valor).trim() === '') return null;
  const numero = numeroDe(valor);
  if (Number.isInteger(numero) && numero >= 1 && numero <= NUMERO_MAXIMO) return numero;
  throw fallo('El avisador tiene que ser un número entero entre 1 y 999', 400);
}

/** An order forgotten open stops holding its pager after 12 hours. */
export const avisadoresEnUso = (db: Base): AvisadorEnUso[] =>
  db.sql.all<AvisadorEnUso>`SELECT avisador, id AS pedido_id, numero_dia, estado, total FROM pedidos
    WHERE avisador IS NOT NULL AND estado NOT IN ('entregado', 'cancelado')
      AND created_at >= datetime('now', '-12 hours')
    ORDER BY avisador, id`;

/**
 * With a null `pedidoId`, as for an order not saved yet, no row is left out of the search.
 */
const enOtroPedido = (
  db: Base,
  avisador: number | null,
  pedidoId: number | null,
): AvisadorEnUso | undefined =>
  avisador === null
    ? undefined
    : avisadoresEnUso(db).find((uso) => uso.avisador === avisador && uso.pedido_id !== pedidoId);

export function exigirAvisadorLibre(db: Base, avisador: number | null, pedidoId: number | null = null): void {
  const otro = enOtroPedido(db, avisador, pedidoId);
  if (!otro) return;
  throw fallo(`El avisador ${avisador} ya está en uso en el pedido #${numeroDePedido(otro)}`, 409);
}

/** For a finished order that comes back: another customer may have got its pager since. */
export function quitarAvisadorAjeno(db: Base, { id, avisador }: Pick<FilaPedido, 'id' | 'avisador'>): void {
  // The order passed in loses the pager; the one that holds it now is not touched.
  if (enOtroPedido(db, avisador, id)) db.sql.run`UPDATE pedidos SET avisador = NULL WHERE id = ${id}`;
}
