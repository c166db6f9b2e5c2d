// The customer ticket of an order: attempts at printing it, and the row that remembers how the last one went.

import { PRINCIPAL } from '../../../comun/tipos/equipo.ts';
import type { ImpresionActualizada } from '../../../comun/tipos/impresion.ts';
import type { ImpresionTicket, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { enFila } from '../../utils/enFila.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { getConfig } from '../config/configService.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { equipoActual } from '../personal/usuarioContexto.ts';
import { datosTicketCliente } from './datosTicketCliente.ts';
import { destinoDeTickets, imprimirEn, type SalidaDeTickets } from './destinoImpresion.ts';
import { construirTicketEscPos } from './plantillaTicket.ts';
import { getPolitica } from './politicaImpresion.ts';

interface OpcionesDeIntento {
  /** A person asks for the paper: one copy, with the voided lines. */
  manual?: boolean;
  /** Leaves a ticket alone that has come out in the meantime. */
  soloPendiente?: boolean;
  /** It only follows from something else: with tickets off and no printer chosen for them, nobody misses it. */
  siHayImpresora?: boolean;
}

/** Never fails because of a printer: the row keeps the failure, and the retries go on from it. */
export const intentarImprimir = (
  db: Base,
  io: ServidorIo | null | undefined,
  pedidoId: number,
  port?: number | null,
  opciones: OpcionesDeIntento = {},
): Promise<void> =>
  enFila(db, `ticket:${pedidoId}`, async () => {
    if (!(await intentar(db, io, pedidoId, port, opciones))) return;
    const actualizada: ImpresionActualizada = { pedido_id: pedidoId, ...getImpresion(db, pedidoId) };
    io?.emit('impresion:actualizada', actualizada);
  });

/** From here until its paper is out, the retries know of the ticket. */
export function apuntarTicket(db: Base, pedidoId: number): void {
  const { changes } = db.sql.run`UPDATE impresiones SET estado = 'pendiente' WHERE pedido_id = ${pedidoId}`;
  // An account that was opened without lines got no row.
  if (!changes) db.sql.run`INSERT INTO impresiones (pedido_id) VALUES (${pedidoId})`;
}

export const getImpresion = (db: Base, pedidoId: number): ImpresionTicket | undefined =>
  db.sql.get<ImpresionTicket>`SELECT * FROM impresiones WHERE pedido_id = ${pedidoId} ORDER BY id DESC`;

/** False when there was nothing to try. */
async function intentar(
  db: Base,
  io: ServidorIo | null | undefined,
  pedidoId: number,
  port: number | null | undefined,
  { manual = false, soloPendiente = false, siHayImpresora = false }: OpcionesDeIntento,
): Promise<boolean> {
  const pedido = getPedidoCompleto(db, pedidoId);
  const fila = getImpresion(db, pedidoId);
  if (!pedido || !seImprime(pedido, manual)) return false;
  if (soloPendiente && fila?.estado === 'enviado') return false;
  const politica = getPolitica(db, pedido.tipo);
  const salida = destinoDeTickets(db, io, equipoActual() ?? fila?.equipo ?? pedido.equipo ?? PRINCIPAL, {
    nombrePrincipal: politica.impresora || getConfig(db, 'impresora_nombre'),
  });
  if (siHayImpresora && !politica.ticket && !salida.nombre) return false;
  if (!manual) apuntarTicket(db, pedidoId);
  try {
    const ticket = construirTicketEscPos(pedido, {
      ...datosTicketCliente(db, pedido, port),
      conAnulados: manual,
    });
    await imprimirEn(salida.destino, salida.nombre, ticket, manual ? 1 : politica.ticketCopias);
    anotar(db, pedidoId, salida, null);
  } catch (error) {
    anotar(db, pedidoId, salida, (error as Error).message);
  }
  return true;
}

/** The kiosk prints its own tickets; a held order prints by itself when it is released. */
const seImprime = ({ origen, cocina_retenida: retenida }: PedidoCompleto, manual: boolean): boolean =>
  origen !== 'kiosko' && (!retenida || (manual && origen === 'tpv'));

function anotar(db: Base, pedidoId: number, salida: SalidaDeTickets, error: string | null): void {
  db.sql.run`UPDATE impresiones SET estado = ${error === null ? 'enviado' : 'error'},
      intentos = intentos + ${error === null ? 0 : 1}, ultimo_error = coalesce(${error}, ultimo_error),
      impresora_nombre = ${salida.nombre || null},
      equipo = ${salida.destino.remoto ? salida.equipo : null}, updated_at = datetime('now')
    WHERE pedido_id = ${pedidoId}`;
}
