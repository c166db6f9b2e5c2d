// Tells every screen what became of some orders and drivers.
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { getRepartidorDetallado } from './repartidoresService.ts';

/**
 * Reads each given order and driver afresh from the database and broadcasts it, orders before
 * drivers. Ids that no longer lead to a row are passed over, and without a socket server nothing
 * is read.
 */
type Ids = readonly (number | null | undefined)[];

export function emitirCambios(
  io: ServidorIo | null | undefined,
  db: Base,
  { pedidosIds = [], repartidoresIds = [] }: { pedidosIds?: Ids; repartidoresIds?: Ids },
): void {
  if (!io) return;
  for (const id of distintos(pedidosIds)) {
    const pedido = getPedidoCompleto(db, id);
    if (pedido) io.emit('pedido:actualizado', pedido);
  }
  for (const id of distintos(repartidoresIds)) {
    const repartidor = getRepartidorDetallado(db, id);
    if (repartidor) io.emit('repartidor:actualizado', repartidor);
  }
}

/**
 * Zero goes out with null and undefined: [3, null, 3, 0] leaves one event, for 3.
 */
const distintos = (ids: Ids): Set<number> => new Set(ids.filter((id): id is number => !!id));
