// What the mobile app ends by hand: the wait of an order for its kitchens, and the order itself.
import type { MetodoPago, PedidoCompleto } from '../../../../comun/tipos/pedido.ts';
import { sinClave } from '../../../db/claveDePeticion.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import type { ServidorIo } from '../../../utils/io.ts';
import { apuntarCambios } from '../../cocinas/cambiosACocina.ts';
import { soltarCocina } from '../../cocinas/soltarCocina.ts';
import { registrarHistorial } from '../lectura/historialPedido.ts';
import { getPedidoCompleto } from '../lectura/pedidoCompleto.ts';
import { cambiarPedido } from './cambiarPedido.ts';
import { actualizarEstado } from './estadosPedido.ts';

interface Liberacion {
  pedido: PedidoCompleto;
  /** The release has already told the screens, and nothing changed since. */
  anunciado: boolean;
  /** Settles when the kitchen tickets of the release have ended. */
  impresion: Promise<void>;
}

export function liberarPedido(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  { pagoPrevisto, cerrar, puerto }: { pagoPrevisto: MetodoPago | null; cerrar: boolean; puerto: number },
): Liberacion {
  // A retried request runs again until the order is closed too; what was released stays so.
  const { soltada, impresion } = sinClave(() => soltarCocina(db, io, pedidoId, { pagoPrevisto, puerto }));
  if (!soltada && pagoPrevisto) {
    cambiarPedido(db, pedidoId, ({ id }) => {
      db.sql.run`UPDATE pedidos SET pago_previsto = ${pagoPrevisto}, updated_at = datetime('now')
        WHERE id = ${id}`;
    });
  }
  const pedido = getPedidoCompleto(db, pedidoId) as PedidoCompleto;
  if (!cerrar || pedido.estado === 'entregado' || pedido.estado === 'cancelado') {
    return { pedido, anunciado: soltada, impresion };
  }
  const cerrado = transaccion(db, () => {
    // What was added since the release has waited for this.
    apuntarCambios(db, pedidoId, ['anadido']);
    return actualizarEstado(db, pedidoId, 'entregado');
  });
  return { pedido: cerrado, anunciado: false, impresion };
}

const MOTIVO_DE_AVISO = { corregido: 'corregido automáticamente', sin: 'un «sin» que no es ingrediente' };

/** A person has looked at what the voice order had in doubt. */
export const revisarAvisoDeMenu = (db: Base, pedidoId: number): PedidoCompleto =>
  cambiarPedido(db, pedidoId, ({ id, aviso_menu: aviso }) => {
    if (!aviso) return;
    const motivo = aviso === 'revisar' ? 'revisar menú' : MOTIVO_DE_AVISO[aviso];
    db.sql.run`UPDATE pedidos SET aviso_menu = NULL, updated_at = datetime('now') WHERE id = ${id}`;
    registrarHistorial(db, id, 'menu_revisado', `Aviso de menú (${motivo}) marcado como revisado.`);
  });
