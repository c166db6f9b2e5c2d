// The moments of an order's life at which it prints by itself. The change that brings an order to one writes
// down what is due, in its own transaction; the printing follows the answer. So the retries bring the paper
// even when this PC stops in between. No printing here fails: whoever starts it does not wait for it.

import type { IdCocina } from '../../../comun/tipos/cocina.ts';
import type { MomentoImpresion } from '../../../comun/tipos/impresion.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../comun/tipos/reparto.ts';
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { COCINAS } from '../cocinas/cocinasService.ts';
import { anunciarErrores, apuntarComandas, intentarImprimirCocinas } from '../cocinas/impresionCocinas.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { equipoActual } from '../personal/usuarioContexto.ts';
import { datosTicketCliente } from './datosTicketCliente.ts';
import { apuntarTicket, getImpresion, intentarImprimir } from './impresionService.ts';
import { cocinasEn, esDeApp, getPolitica, type PoliticaImpresion, tocaTicket } from './politicaImpresion.ts';

type Puerto = number | null | undefined;

/** Bits of `impresion_diferida`: the moments after its entry that an order has already been through. */
const YA_AL_PREPARAR = 1;
const YA_AL_REPARTO = 2;

interface Papeles {
  ticket: boolean;
  /** Without a list: every kitchen that the policy does not switch off. */
  cocinas?: readonly number[];
}

/** The customer ticket's own row says from the start whether it is due. */
export const apuntarAlEntrar = (db: Base, pedidoId: number): void =>
  apuntar(db, pedidoId, ({ origen }, politica) => ({
    ticket: false,
    ...(esDeApp(origen) ? {} : { cocinas: cocinasEn(politica, 'entrar') }),
  }));

export const imprimirAlEntrar = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  imprimirApuntado(db, io, pedidoId, port, 'el pedido nuevo');

export const apuntarAlPreparar = (db: Base, pedidoId: number): void =>
  apuntar(db, pedidoId, (pedido, politica) =>
    pedido.estado === 'en_preparacion' && !esDeApp(pedido.origen) && !pedido.cocina_retenida
      ? unaVez(db, pedidoId, YA_AL_PREPARAR, papelesDe(pedido, politica, 'preparar'))
      : null,
  );

export const imprimirAlPreparar = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  imprimirApuntado(db, io, pedidoId, port, 'el pedido al prepararlo');

/** Kitchens only: the customer ticket of this moment is the driver's departure ticket. */
export const apuntarAlReparto = (db: Base, pedidoId: number): void =>
  apuntar(db, pedidoId, (pedido, politica) =>
    pedido.tipo === 'delivery' && !esDeApp(pedido.origen) && !pedido.cocina_retenida
      ? unaVez(db, pedidoId, YA_AL_REPARTO, { ticket: false, cocinas: cocinasEn(politica, 'reparto') })
      : null,
  );

export const imprimirAlReparto = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  imprimirApuntado(db, io, pedidoId, port, 'el pedido al sacarlo a reparto');

/** The kitchen's ticket is due at a moment to come, and will bring everything that the order has by then. */
export function comandaPorLlegar(
  db: Base,
  { tipo, origen, evento, estado, impresion_diferida: ya }: PedidoCompleto,
  id: IdCocina,
): boolean {
  if (evento || esDeApp(origen)) return false;
  const cuando = getPolitica(db, tipo).cocinasCuando[id];
  return (
    (cuando === 'preparar' && (estado === 'pendiente' || estado === 'aceptado') && !(ya & YA_AL_PREPARAR)) ||
    (cuando === 'reparto' && ESTADOS_PRE_SALIDA.includes(estado) && !(ya & YA_AL_REPARTO))
  );
}

/** A table order that goes on as a delivery may have been past the moments at which deliveries print. */
export const apuntarAlMover = (db: Base, pedidoId: number): void =>
  apuntar(db, pedidoId, (pedido, { cocinasCuando }) => ({
    ticket: false,
    cocinas: COCINAS.filter(
      (id) => !['manual', 'no'].includes(cocinasCuando[id]) && !comandaPorLlegar(db, pedido, id),
    ),
  }));

export const imprimirAlMover = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  imprimirApuntado(db, io, pedidoId, port, 'el pedido al pasarlo a domicilio');

/** An order that waited is released, as a rule by its payment, and prints everything whatever its moments. */
export const apuntarAlCobrar = (db: Base, pedidoId: number): void =>
  apuntar(db, pedidoId, ({ origen }, { ticket }) => ({ ticket: ticket && !esDeApp(origen) }));

/** Only for whoever released it, and at once: a ticket being printed by hand just now does not stand for its own. */
export const imprimirAlCobrar = (db: Base, io: ServidorIo, pedidoId: number, port: Puerto): Promise<void> =>
  imprimirApuntado(db, io, pedidoId, port, 'el pedido al cobrarlo', { soloPendiente: false });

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

function apuntar(
  db: Base,
  pedidoId: number,
  queToca: (pedido: PedidoCompleto, politica: PoliticaImpresion) => Papeles | null,
): void {
  const pedido = getPedidoCompleto(db, pedidoId);
  const papeles = pedido && queToca(pedido, getPolitica(db, pedido.tipo));
  if (!papeles) return;
  if (papeles.ticket && pedido.items.length) apuntarTicket(db, pedidoId);
  apuntarComandas(db, pedido, papeles.cocinas ? { cocinas: papeles.cocinas } : {});
}

const papelesDe = (
  pedido: PedidoCompleto,
  politica: PoliticaImpresion,
  momento: MomentoImpresion,
): Required<Papeles> => ({
  ticket: tocaTicket(politica, momento, pedido.estado_pago === 'pagado'),
  cocinas: cocinasEn(politica, momento),
});

/** A moment at which nothing is due is not used up. */
function unaVez(db: Base, pedidoId: number, bit: number, papeles: Required<Papeles>): Papeles | null {
  if (!papeles.ticket && !papeles.cocinas.length) return null;
  const { changes } = db.sql.run`UPDATE pedidos SET impresion_diferida = impresion_diferida | ${bit}
    WHERE id = ${pedidoId} AND impresion_diferida & ${bit} = 0`;
  return changes ? papeles : null;
}

/** Ticket and kitchens at the same time. What has failed before is left to the retries. */
async function imprimirApuntado(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  port: Puerto,
  que: string,
  { soloPendiente = true } = {},
): Promise<void> {
  try {
    const cocinas = db.sql.all<{ cocina: number }>`SELECT cocina FROM impresiones_cocina
      WHERE pedido_id = ${pedidoId} AND estado = 'pendiente'`.map(({ cocina }) => cocina);
    const [errores] = await Promise.all([
      cocinas.length ? intentarImprimirCocinas(db, io, pedidoId, { cocinas }) : [],
      getImpresion(db, pedidoId)?.estado === 'pendiente' &&
        intentarImprimir(db, io, pedidoId, port, { soloPendiente }),
    ]);
    const pedido = errores.length && equipoActual() && getPedidoCompleto(db, pedidoId);
    if (pedido) anunciarErrores(io, pedido, errores);
  } catch (error) {
    console.error(`[impresion] no se pudo imprimir ${que}:`, error);
  }
}
