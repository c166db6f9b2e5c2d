/*
 * Feeds live events into the board store. Whole orders go in as they come, a deleted one by its
 * id, and news of printing, notification or invoice touches one field of the order it names.
 */
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';
import type { AlmacenTablero } from './almacenTablero.ts';

export function usarEventosDePedidos(tablero: AlmacenTablero): void {
  // Handed over without their object, so these store methods must not rely on `this`.
  usarEvento('pedido:nuevo', tablero.oirNuevo);
  usarEvento('pedido:actualizado', tablero.oir);
  usarEvento('pedido:eliminado', ({ pedido_id }) => tablero.quitar(pedido_id));
  usarEvento('repartidor:actualizado', tablero.ponerRepartidor);
  usarEvento('impresion:actualizada', (aviso) =>
    tablero.retocar(aviso.pedido_id, { impresion: registroDe(aviso) }),
  );
  usarEvento('notificacion:actualizada', (aviso) =>
    tablero.retocar(aviso.pedido_id, { notificacion: registroDe(aviso) }),
  );
  usarEvento('factura:actualizada', (aviso) =>
    tablero.retocar(aviso.pedido_id, { factura: registroDe(aviso) }),
  );
}

/** These events carry the whole record, or only the order's id when it has none. */
const registroDe = <R extends { estado: string }>(aviso: Partial<R>): R | undefined =>
  aviso.estado ? (aviso as R) : undefined;
