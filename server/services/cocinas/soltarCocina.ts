// Orders that wait: a kiosk order until its card payment, a waiter's until he closes it, a counter sale until
// it is charged. Whoever releases one first prints it; everyone after finds nothing to release.
import type { MetodoPago, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { enElActo } from '../../utils/segundoPlano.ts';
import { apuntarAlCobrar, imprimirAlCobrar } from '../impresion/momentosImpresion.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { imprimirAnulaciones, imprimirPendientes } from './anadidosCocina.ts';
import { apuntarCambios } from './cambiosACocina.ts';

interface OpcionesAlSoltar {
  soloSiPagado?: boolean;
  /** Stored when given. */
  pagoPrevisto?: MetodoPago | null;
  /** The server's own port, for the payment link of a customer ticket. */
  puerto?: number | null;
}

/** `impresion` settles when the printing of this release has ended; it never rejects. */
export function soltarCocina(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  { soloSiPagado = false, pagoPrevisto = null, puerto }: OpcionesAlSoltar = {},
): { soltada: boolean; impresion: Promise<void> } {
  const pedido = transaccion(db, () => {
    if (!quitarRetencion(db, pedidoId, soloSiPagado, pagoPrevisto)) return null;
    apuntarAlCobrar(db, pedidoId);
    // A kitchen that got its ticket by hand while the sale waited has yet to hear what changed since.
    apuntarCambios(db, pedidoId);
    return getPedidoCompleto(db, pedidoId);
  });
  if (!pedido) return { soltada: false, impresion: Promise.resolve() };
  io.emit('pedido:actualizado', pedido);
  const impresion = new Promise<void>((terminada) => {
    enElActo('impresion-cocinas', () => imprimirSoltado(db, io, pedido, puerto).finally(terminada));
  });
  return { soltada: true, impresion };
}

function quitarRetencion(
  db: Base,
  pedidoId: number,
  soloSiPagado: boolean,
  pagoPrevisto: MetodoPago | null,
): boolean {
  const { changes } = db.sql.run`UPDATE pedidos SET cocina_retenida = 0,
      pago_previsto = coalesce(${pagoPrevisto}, pago_previsto), updated_at = datetime('now')
    WHERE id = ${pedidoId} AND cocina_retenida = 1 AND (${soloSiPagado ? 0 : 1} OR estado_pago = 'pagado')`;
  if (!changes) return false;
  const enPapel = db.sql
    .get`SELECT 1 FROM impresiones_cocina WHERE pedido_id = ${pedidoId} AND estado = 'enviado'`;
  if (!enPapel) {
    // The first tickets carry the order as it is now: nothing was added to them, nor taken off them.
    db.sql.run`UPDATE items_pedido SET pendiente_cocina = 0 WHERE pedido_id = ${pedidoId}`;
    db.sql.run`UPDATE items_anulados SET impreso = 1 WHERE pedido_id = ${pedidoId}`;
  }
  return true;
}

async function imprimirSoltado(
  db: Base,
  io: ServidorIo,
  { id, origen }: PedidoCompleto,
  puerto?: number | null,
): Promise<void> {
  await imprimirAlCobrar(db, io, id, puerto);
  if (origen !== 'tpv') return;
  await imprimirPendientes(db, io, id);
  await imprimirAnulaciones(db, io, id);
}

/** For the payment paths: the payment stands whatever happens here. */
export async function soltarCocinaSiPagado(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  puerto?: number | null,
): Promise<void> {
  try {
    await soltarCocina(db, io, pedidoId, { soloSiPagado: true, puerto }).impresion;
  } catch (error) {
    console.error('[impresion-cocinas] no se pudo soltar la comanda retenida:', error);
  }
}
