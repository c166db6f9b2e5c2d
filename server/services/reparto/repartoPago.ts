// What follows a departure: the central server is told, and the driver gets a ticket with a way to be paid.
// The departure is already answered, and nothing here can undo it.
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { getConfig } from '../config/configService.ts';
import { obtenerUrlPago, urlPublica } from '../config/urlPublica.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import { datosTicketCliente, ticketSinQr } from '../impresion/datosTicketCliente.ts';
import { comprobarImpresoraConectada, imprimirBuffer } from '../impresion/impresoraDirecta.ts';
import { construirTicketEscPos } from '../impresion/plantillaTicket.ts';
import { getPolitica, tocaTicket } from '../impresion/politicaImpresion.ts';
import type { PagosMaster } from '../pagos/pagosMaster.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import type { SincronizadorMaster } from '../tunel/protocolo/esclavo.ts';

const AVISO_REDSYS = 'Pago a confirmar en el local';
const SIN_QR = { avisoPago: 'Cobro en efectivo o datáfono' };

interface Dependencias {
  db: Base;
  io: ServidorIo;
  pagos: Pick<PagosMaster, 'solicitarEnlace'>;
  sincronizador: Pick<SincronizadorMaster, 'registrarEvento'>;
  port: number;
}

export type RepartoPago = ReturnType<typeof crearRepartoPago>;

export function crearRepartoPago({ db, io, pagos, sincronizador, port }: Dependencias) {
  /** One order after another, so that the tickets come out in the order of the route. */
  async function alSalir(pedidosIds: readonly number[]): Promise<void> {
    for (const id of new Set(pedidosIds)) {
      const pedido = intentar(`[reparto] pedido ${id}:`, () => getPedidoCompleto(db, id));
      if (pedido?.tipo !== 'delivery') continue;
      intentar('[reparto] no se pudo avisar al master de la salida:', () => avisarAlMaster(pedido));
      await imprimirTicket(pedido).catch((causa) => {
        const error = mensajeDe(causa);
        console.error(`[reparto] no se pudo imprimir el ticket del pedido ${id}:`, error);
        io.emit('reparto:ticket_error', { pedido_id: id, numero_dia: pedido.numero_dia, error });
      });
    }
  }

  function avisarAlMaster(pedido: PedidoCompleto): void {
    if (!masterConfigurado(db)) return;
    const detalles = {
      pedido: numeroDePedido(pedido),
      total_cents: pedido.total,
      pagado: pedido.estado_pago === 'pagado',
      repartidor: db.sql.get`SELECT id, nombre FROM repartidores WHERE id = ${pedido.repartidor_id}` ?? null,
      direccion: pedido.direccion || null,
      cliente: pedido.cliente?.nombre || null,
      telefono: pedido.cliente?.telefono || null,
    };
    sincronizador.registrarEvento('reparto_salida', { detalles });
  }

  /** An unpaid order always gets one, whatever the policy says about the customer ticket. */
  async function imprimirTicket(pedido: PedidoCompleto): Promise<void> {
    const politica = getPolitica(db, 'delivery');
    const pagado = pedido.estado_pago === 'pagado';
    const esSuMomento = tocaTicket(politica, 'reparto', pagado);
    if (pagado && !esSuMomento) return;
    const pago = pagado ? {} : await comoPagar(pedido);
    const impresora = politica.impresora || (getConfig(db, 'impresora_nombre') ?? '');
    await comprobarImpresoraConectada(impresora);
    const ticket = construirTicketEscPos(pedido, { ...datosTicketCliente(db, pedido), ...pago });
    for (let copias = esSuMomento ? politica.ticketCopias : 1; copias > 0; copias--) {
      await imprimirBuffer(impresora, ticket);
    }
  }

  /** The central server's link comes first: it is the only payment that the drivers get to see. */
  async function comoPagar(pedido: PedidoCompleto): Promise<{ qrUrl?: string; avisoPago?: string }> {
    if (ticketSinQr(db, pedido)) return SIN_QR;
    const enlace = masterConfigurado(db) && (await pagos.solicitarEnlace(pedido));
    if (enlace) return { qrUrl: enlace.url };
    return urlPublica(db) ? { qrUrl: obtenerUrlPago(db, port, pedido.id), avisoPago: AVISO_REDSYS } : SIN_QR;
  }

  return { alSalir };
}
