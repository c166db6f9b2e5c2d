// Tries again the ready notices that did not reach their customer.
import type { Base } from '../db/sqlite.ts';
import { intentarNotificar } from '../services/pedidos/cambios/notificacionesService.ts';
import type { ServidorIo } from '../utils/io.ts';
import { cadaCierto } from '../utils/segundoPlano.ts';

/** Failed attempts after which only a person tries again. */
export const MAX_INTENTOS = 5;

export const iniciarReintentosNotificaciones = (
  db: Base,
  io: ServidorIo | null,
  { intervaloMs = 60_000 } = {},
): (() => void) => cadaCierto('notificacion', intervaloMs, () => reintentarNotificaciones(db, io));

/** One pass: one attempt for each order, one after another. */
export async function reintentarNotificaciones(db: Base, io: ServidorIo | null): Promise<void> {
  const pedidos = db.sql.all<{ pedido_id: number }>`SELECT DISTINCT pedido_id FROM notificaciones
    WHERE estado IN ('pendiente', 'error') AND intentos < ${MAX_INTENTOS}`;
  for (const { pedido_id: id } of pedidos) {
    if (!db.isOpen) return;
    await intentarNotificar(db, io, id);
  }
}
