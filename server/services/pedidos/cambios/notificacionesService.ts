// The message that tells a customer that their order is ready. A change of state only queues it.
import type { FilaPedido, NotificacionPedido, TipoPedido } from '../../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../../db/sqlite.ts';
import { enFila } from '../../../utils/enFila.ts';
import type { ServidorIo } from '../../../utils/io.ts';
import { enviarMensaje, hayMensajeria } from '../../clientes/twilio.ts';
import { getConfig } from '../../config/configService.ts';
import { nombreLocal } from '../../config/datosLocal.ts';

const MENSAJE_POR_TIPO: Record<TipoPedido, (local: string) => string> = {
  mesa: (local) => `Tu pedido en ${local} ya está listo.`,
  recogida: (local) => `Tu pedido en ${local} ya está listo para recoger.`,
  delivery: (local) => `Tu pedido de ${local} está en camino.`,
};

/** The notice waits in its queue: sending it never holds up the kitchen. */
export function encolarAviso(db: Base, { id, cliente_id }: FilaPedido): void {
  const canal = getConfig(db, 'notificaciones_canal') === 'whatsapp' ? 'whatsapp' : 'sms';
  db.sql.run`INSERT INTO notificaciones (pedido_id, canal)
    SELECT ${id}, ${canal} FROM clientes WHERE id = ${cliente_id} AND telefono <> ''`;
}

/** The oldest first. Without an account a failed one is left out: it would only offer to fail again. */
export function notificacionesDePedidos(db: Base, ids: readonly number[]): NotificacionPedido[] {
  const avisos = db.sql.all<NotificacionPedido>`SELECT * FROM notificaciones
    WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY id`;
  const enviados = avisos.filter(({ estado }) => estado !== 'error');
  return enviados.length === avisos.length || hayMensajeria(db) ? avisos : enviados;
}

/**
 * One attempt for the order's latest notice; resolves when its outcome is recorded. Attempts for one order
 * wait for each other: two at a time would send the customer the same message twice.
 */
export const intentarNotificar = (db: Base, io: ServidorIo | null, pedidoId: number): Promise<void> =>
  enFila(db, `notificacion:${pedidoId}`, () => intentar(db, io, pedidoId));

const getNotificacion = (db: Base, pedidoId: number): NotificacionPedido | undefined =>
  db.sql.get<NotificacionPedido>`SELECT * FROM notificaciones
    WHERE pedido_id = ${pedidoId} ORDER BY id DESC LIMIT 1`;

async function intentar(db: Base, io: ServidorIo | null, pedidoId: number): Promise<void> {
  const aviso = getNotificacion(db, pedidoId);
  if (!aviso || aviso.estado === 'enviado') return;
  const pedido = db.sql.get<{ tipo: TipoPedido; telefono: string }>`SELECT p.tipo, c.telefono
    FROM pedidos p JOIN clientes c ON c.id = p.cliente_id
    WHERE p.id = ${pedidoId} AND p.estado <> 'cancelado' AND c.telefono <> ''`;
  if (!pedido) return;
  const local = nombreLocal(db) || 'nuestro restaurante';
  const texto = MENSAJE_POR_TIPO[pedido.tipo](local);
  const error = await enviarMensaje(db, { to: pedido.telefono, canal: aviso.canal, texto }).then(
    () => null,
    (fallido: Error) => fallido.message,
  );
  // The program may have closed meanwhile; the next start tries again.
  if (!db.isOpen) return;
  anotar(db, aviso, error);
  io?.emit('notificacion:actualizada', {
    ...notificacionesDePedidos(db, [pedidoId]).at(-1),
    pedido_id: pedidoId,
  });
}

/** A notice queued while the message was on its way keeps waiting for its own. */
function anotar(db: Base, { id, pedido_id }: NotificacionPedido, error: string | null): void {
  db.sql.run`UPDATE notificaciones SET estado = ${error === null ? 'enviado' : 'error'},
      intentos = intentos + ${error === null ? 0 : 1}, ultimo_error = coalesce(${error}, ultimo_error),
      updated_at = datetime('now')
    WHERE pedido_id = ${pedido_id} AND id <= ${id} AND estado <> 'enviado'`;
}
