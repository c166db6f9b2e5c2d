// What people print with a button. It never depends on the print policy, and each press prints.
import type { EstadoComanda } from '../../../comun/tipos/cocina.ts';
import type { TicketDePedido } from '../../../comun/tipos/impresion.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { imprimirAnulaciones, imprimirLoQueFalta, imprimirPendientes } from '../cocinas/anadidosCocina.ts';
import { apuntarCambios } from '../cocinas/cambiosACocina.ts';
import { estadoComandasCocina, intentarImprimirCocinas } from '../cocinas/impresionCocinas.ts';
import { datosTicketCliente } from './datosTicketCliente.ts';
import { getImpresion, intentarImprimir } from './impresionService.ts';
import { construirTicketEscPos, construirTicketTexto } from './plantillaTicket.ts';

interface QueReimprimir {
  soloPrincipal?: boolean;
  soloCocinas?: boolean;
  /** Only what has not come out yet. */
  soloPendientes?: boolean;
}

/** Tells how it went in each kitchen that the order concerns. No printer waits for another. */
export async function reimprimir(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  port: number,
  { soloPrincipal = false, soloCocinas = false, soloPendientes = false }: QueReimprimir,
): Promise<EstadoComanda[]> {
  const conTicket = !soloCocinas && (!soloPendientes || getImpresion(db, pedidoId)?.estado === 'error');
  await Promise.all([
    conTicket && intentarImprimir(db, io, pedidoId, port, { manual: true, soloPendiente: soloPendientes }),
    !soloPrincipal &&
      (soloPendientes
        ? imprimirLoQueFalta(db, io, pedidoId)
        : intentarImprimirCocinas(db, io, pedidoId, { forzar: true })),
  ]);
  return estadoComandasCocina(db, pedidoId);
}

/** Tells the kitchens what was added and voided since their tickets went out; voids also renew the ticket. */
export async function imprimirCambios(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  port: number,
): Promise<{ lineas: number; anuladas: number }> {
  apuntarCambios(db, pedidoId);
  const [{ lineas: anadidas }, { lineas: anuladas }] = await Promise.all([
    imprimirPendientes(db, io, pedidoId),
    imprimirAnulaciones(db, io, pedidoId),
  ]);
  if (anuladas) await intentarImprimir(db, io, pedidoId, port, { manual: true, siHayImpresora: true });
  return { lineas: anadidas + anuladas, anuladas };
}

/** A waiter's closed order: what the kitchens lack, then the ticket with everything. */
export async function imprimirAlCerrar(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  port: number,
): Promise<void> {
  await imprimirPendientes(db, io, pedidoId);
  await intentarImprimir(db, io, pedidoId, port, { manual: true, siHayImpresora: true });
}

/** For a device that prints the ticket on a printer of its own: exactly what ours would get. */
export function ticketParaFuera(db: Base, pedido: PedidoCompleto, port: number): TicketDePedido {
  const datos = datosTicketCliente(db, pedido, port);
  return {
    texto: construirTicketTexto(pedido, datos),
    qr_url: datos.qrUrl,
    escpos_base64: construirTicketEscPos(pedido, datos).toString('base64'),
  };
}
