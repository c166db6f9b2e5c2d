// The moments of an order's life at which it prints by itself. None of them fails: whoever starts one does
// not wait for it.
import type { Server as ServidorIo } from 'socket.io';
import type { MomentoImpresion } from '../../../comun/tipos/impresion.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { intentarImprimirCocinas } from '../cocinas/impresionCocinas.ts';
import { getPedidoCompleto } from '../pedidos/pedidoCompleto.ts';
import { datosTicketCliente, intentarImprimir } from './impresionService.ts';
import { cocinasEn, esDeApp, getPolitica, type PoliticaImpresion, tocaTicket } from './politicaImpresion.ts';

type Puerto = number | null | undefined;

/** Bits of `impresion_diferida`: what an order has already printed after its entry. */
const YA_AL_PREPARAR = 1;
const YA_AL_REPARTO = 2;

interface Papeles {
  ticket: boolean;
  /** `todas`: every kitchen that the policy does not switch off. */
  cocinas: number[] | 'todas';
}

export const imprimirAlEntrar = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  enMomento(db, pedidoId, 'el pedido nuevo', (pedido, politica) =>
    imprimirSegunPolitica(
      db,
      io,
      pedido,
      port,
      esDeApp(pedido.origen) ? { ticket: false, cocinas: 'todas' } : papelesDe(pedido, politica, 'entrar'),
    ),
  );

export const imprimirAlPreparar = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  enMomento(db, pedidoId, 'el pedido al prepararlo', async (pedido, politica) => {
    if (pedido.estado !== 'en_preparacion' || esDeApp(pedido.origen) || pedido.cocina_retenida) return;
    const papeles = papelesDe(pedido, politica, 'preparar');
    if (!papeles.ticket && !papeles.cocinas.length) return;
    if (marcarDiferido(db, pedidoId, YA_AL_PREPARAR)) {
      await imprimirSegunPolitica(db, io, pedido, port, papeles);
    }
  });

/** Kitchens only: the customer ticket of this moment is the driver's departure ticket. */
export const imprimirAlReparto = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  enMomento(db, pedidoId, 'el pedido al sacarlo a reparto', async (pedido, politica) => {
    if (pedido.tipo !== 'delivery' || esDeApp(pedido.origen) || pedido.cocina_retenida) return;
    const cocinas = cocinasEn(politica, 'reparto');
    if (cocinas.length && marcarDiferido(db, pedidoId, YA_AL_REPARTO)) {
      await imprimirSegunPolitica(db, io, pedido, port, { ticket: false, cocinas });
    }
  });

/** A counter order that waited for its payment prints everything now. Only one caller can release it. */
export const imprimirAlCobrar = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  enMomento(db, pedidoId, 'el pedido al cobrarlo', async (pedido, politica) => {
    if (esDeApp(pedido.origen)) return;
    await imprimirSegunPolitica(db, io, pedido, port, { ticket: politica.ticket, cocinas: 'todas' });
  });

/** The ticket with the invoice, after a payment; true when it was sent to the printer. */
export async function imprimirTicketDeCobro(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  port: Puerto,
): Promise<boolean> {
  try {
    const pedido = getPedidoCompleto(db, pedidoId);
    if (pedido?.estado_pago !== 'pagado' || !getPolitica(db, pedido.tipo).ticket) return false;
    if (!datosTicketCliente(db, pedido).factura) return false;
    await intentarImprimir(db, io, pedidoId, port);
    return true;
  } catch (error) {
    console.error('[impresion] no se pudo imprimir el ticket con la factura al cobrar:', error);
    return false;
  }
}

async function enMomento(
  db: Base,
  pedidoId: number,
  que: string,
  imprimir: (pedido: PedidoCompleto, politica: PoliticaImpresion) => Promise<void>,
): Promise<void> {
  try {
    const pedido = getPedidoCompleto(db, pedidoId);
    if (pedido) await imprimir(pedido, getPolitica(db, pedido.tipo));
  } catch (error) {
    console.error(`[impresion] no se pudo imprimir ${que}:`, error);
  }
}

const papelesDe = (
  pedido: PedidoCompleto,
  politica: PoliticaImpresion,
  momento: MomentoImpresion,
): Papeles => ({
  ticket: tocaTicket(politica, momento, pedido.estado_pago === 'pagado'),
  cocinas: cocinasEn(politica, momento),
});

/** True only for the one caller that changes the row: it prints. */
const marcarDiferido = (db: Base, pedidoId: number, bit: number): boolean =>
  db.sql.run`UPDATE pedidos SET impresion_diferida = impresion_diferida | ${bit}
    WHERE id = ${pedidoId} AND impresion_diferida & ${bit} = 0`.changes > 0;

/** Ticket and kitchens print at the same time; a failure of one leaves the others alone. */
async function imprimirSegunPolitica(
  db: Base,
  io: ServidorIo,
  { id, items }: PedidoCompleto,
  port: Puerto,
  { ticket, cocinas }: Papeles,
): Promise<void> {
  const trabajos: [area: string, trabajo: Promise<void>][] = [];
  if (ticket && items.length) trabajos.push(['impresion', intentarImprimir(db, io, id, port)]);
  if (cocinas === 'todas') {
    trabajos.push(['impresion-cocinas', intentarImprimirCocinas(db, io, id)]);
  } else if (cocinas.length) {
    trabajos.push(['impresion-cocinas', intentarImprimirCocinas(db, io, id, { cocinas })]);
  }
  await Promise.all(
    trabajos.map(([area, trabajo]) => trabajo.catch((error) => console.error(`[${area}]`, error))),
  );
}
