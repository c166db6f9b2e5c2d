// Payments made on a link. The central server repeats each one until it is acknowledged; it counts once.
import type { FilaPedido } from '../../../comun/tipos/pedido.ts';
import { numeroDe, sinValor } from '../../utils/entradas.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import { estadoCuenta } from '../caja/cuentaPedido.ts';
import { registrarCobro } from '../caja/registrarCobro.ts';
import { exigirPedido } from '../pedidos/cambios/cambiarPedido.ts';
import type { Acks } from '../tunel/serviciosDelEnlace.ts';
import { marcarEnlaceBorrado, PEDIDO_BORRADO } from './enlaceBorrado.ts';
import { comoLoCobro, crearEnlacesDePago, type DependenciasDeEnlaces } from './enlacesDePago.ts';
import { centimos, comoTexto, propinaDe } from './importesDelMaster.ts';
import { type DependenciasDePagos, saldarPedido } from './pedidoSaldado.ts';

/**
 * Only the columns used here; the query brings the whole row.
 */
interface FilaEnlace {
  id: number;
  pedido_id: number;
  /**
   * A row leaves «enlace» once, for one of the other two, and that is what makes a repeated
   * payment harmless.
   */
  estado: 'enlace' | 'pagado' | 'discrepante';
  /**
   * Holds the note of a voided link until a payment arrives on it; then the reason for the
   * discrepancy replaces it.
   */
  detalle: string | null;
}

export type PagosMaster = ReturnType<typeof crearPagosMaster>;

export function crearPagosMaster(dependencias: DependenciasDePagos & DependenciasDeEnlaces) {
  const { db, io, log, avisarDeDinero } = dependencias;

  /** Only a payment whose saving failed goes unacknowledged, so that it comes again. */
  function registrarPagos(lista: readonly unknown[]): { acks: Acks } {
    const acks: unknown[] = [];
    for (const pago of lista) {
      // An entry without an id is skipped with no acknowledgement, as there is nothing to name it
      // by.
      if (!esRegistro(pago) || sinValor(pago.pago_id)) continue;
      const pagoId = comoTexto(pago.pago_id);
      // One try for each payment, so that a failure does not hold back the rest of the list.
      try {
        registrarUno(pagoId, pago);
        // The id goes back as it came, not as text: a numeric 15 is acknowledged as 15. Payments
        // that are unknown, repeated or not paid get here too, because registrarUno returns from
        // them without an error.
        acks.push(pago.pago_id);
      } catch (error) {
        log.error(`pago ${pagoId}: ${mensajeDe(error)}`);
      }
    }
    return { acks };
  }

  /** The order is that of the link which this PC asked for, never the one that the payment names. */
  function registrarUno(pagoId: string, pago: Registro): void {
    const enlace = db.sql
      .get<FilaEnlace>`SELECT * FROM pagos_master WHERE master_pago_id = ${pagoId} ORDER BY id`;
    // A message with no estado at all counts as paid; one with any value but «pagado» does not.
    const pagado = !('estado' in pago) || pago.estado === 'pagado';
    const importe = centimos(numeroDe(pago.importe));
    if (!enlace) {
      const borrado = pagado && marcarEnlaceBorrado(db, pagoId);
      if (borrado) avisar(borrado.pedido_id, borrado.numero_dia, importe, PEDIDO_BORRADO);
      else log.warn(`el master informa de un pago desconocido (${pagoId}): no se registra`);
      return;
    }
    // Already booked or marked as discrepant, or not paid: returning quietly lets it be
    // acknowledged, which ends the repeats.
    if (enlace.estado !== 'enlace' || !pagado) return;
    const pedido = exigirPedido(db, enlace.pedido_id);
    const motivo = discrepancia(enlace, pedido, importe);
    if (motivo) marcarDiscrepante(enlace, pedido, importe, motivo);
    else registrar(enlace, pedido, { pagoId, importe, propina: propinaDe(pago, log, `pago ${pagoId}`) });
  }

  /** Why the staff has to give this money back; null when it fits the order. */
  function discrepancia({ detalle }: FilaEnlace, pedido: FilaPedido, importe: number): string | null {
    const { pendiente } = estadoCuenta(db, pedido);
    const como = comoLoCobro(detalle);
    // Tested before the cancellation, so a cancelled order with nothing pending gets one of these
    // two texts.
    if (!pendiente) {
      return como
        ? `El cliente pagó con el QR cuando el repartidor ya había cobrado el pedido ${como}: hay que devolverlo al cliente`
        : 'El pedido ya estaba cobrado cuando llegó el pago con QR: hay que devolverlo al cliente';
    }
    if (pedido.estado === 'cancelado') return 'El pedido está cancelado: hay que devolverlo al cliente';
    // The match is exact in cents: with 1250 pending, 1200 and 1300 are both discrepant and no
    // part of them is booked.
    return importe === pendiente
      ? null
      : `El importe pagado (${importe}) no coincide con lo pendiente (${pendiente})`;
  }

  function marcarDiscrepante(
    enlace: FilaEnlace,
    { id, numero_dia }: FilaPedido,
    importe: number,
    motivo: string,
  ): void {
    // Saved before the staff is told: if this fails, nobody is warned and the payment comes again.
    // Once saved, a repeat stops at the row's state and warns no more.
    db.sql
      .run`UPDATE pagos_master SET estado = 'discrepante', detalle = ${motivo}, updated_at = datetime('now')
      WHERE id = ${enlace.id}`;
    avisar(id, numero_dia, importe, motivo);
  }

  function avisar(pedido_id: number, numero_dia: number | null, importe: number, motivo: string): void {
    log.warn(`pago del pedido ${pedido_id}: ${motivo}`);
    avisarDeDinero((a) => a.emit('pago:discrepante', { pedido_id, numero_dia, importe, motivo }));
  }

  function registrar(
    enlace: FilaEnlace,
    pedido: FilaPedido,
    { pagoId, importe, propina }: { pagoId: string; importe: number; propina: number | null },
  ): void {
    const { id: pedido_id, numero_dia, repartidor_id } = pedido;
    saldarPedido(dependencias, {
      ...{ pedido, propina, metodo_pago: 'tarjeta', etiqueta: 'pago con QR' },
      // saldarPedido runs this inside its transaction, so the charge and the state «pagado» are
      // committed together. If either fails, both are undone and the error climbs to
      // registrarPagos, which leaves the payment unacknowledged. Apart, a cut between them could
      // book the same payment twice.
      guardar() {
        const parte = { importe, metodo: 'tarjeta', comensal: 'Pago con QR' };
        registrarCobro(db, pedido_id, { ...parte, fuente: 'qr_master', masterPagoId: pagoId });
        // A payment without a valid tip brings null, and coalesce then keeps what the row had.
        db.sql.run`UPDATE pagos_master SET estado = 'pagado', propina = coalesce(${propina}, propina),
          updated_at = datetime('now') WHERE id = ${enlace.id}`;
      },
      // Runs after the commit; saldarPedido only logs a failure here, so the payment stays booked
      // and is acknowledged.
      anunciar() {
        io.emit('pago:confirmado', { pedido_id, pago_id: null });
        io.emit('pago:recibido', { pedido_id, numero_dia, importe, repartidor_id });
      },
    });
  }

  return { ...crearEnlacesDePago(dependencias), registrarPagos };
}
