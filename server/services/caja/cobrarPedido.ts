// A payment with everything that hangs on it.
import type { ParteCobrada, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { enElActo } from '../../utils/segundoPlano.ts';
import { soltarCocinaSiPagado } from '../cocinas/soltarCocina.ts';
import { exigirPrincipal } from '../equipos/enlaceMaster.ts';
import { imprimirTicketDeCobro } from '../impresion/momentosImpresion.ts';
import { entregarSiYaCobrado } from '../pedidos/cambios/estadosPedido.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { intentarFacturar } from '../verifactu/facturaService.ts';
import { deshacerCobro, deshacerTodosLosCobros } from './deshacerCobros.ts';
import { type DatosDeCobro, registrarCobro } from './registrarCobro.ts';

/** One part; an order that it settles may be finished too. */
export function cobrarParte(db: Base, pedidoId: number, datos: DatosDeCobro): ParteCobrada {
  // The card terminal has taken its money by the time that the till is told.
  if (datos.metodo !== 'tarjeta') exigirPrincipal(db);
  return transaccion(db, () => {
    const { cobro, liquidada, pendiente } = registrarCobro(db, pedidoId, datos);
    if (liquidada) entregarSiYaCobrado(db, pedidoId);
    return { pedido: getPedidoCompleto(db, pedidoId) as PedidoCompleto, cobro, liquidada, pendiente };
  });
}

/** Takes back one part, or all of them, and gives the order as it is then. */
export function deshacerCobros(db: Base, pedidoId: number, cobroId?: number): PedidoCompleto {
  return transaccion(db, () => {
    if (cobroId === undefined) deshacerTodosLosCobros(db, pedidoId);
    else deshacerCobro(db, pedidoId, cobroId);
    return getPedidoCompleto(db, pedidoId) as PedidoCompleto;
  });
}

/**
 * For an order that is paid, right after the answer: its invoice, then what was held until the payment, then
 * the ticket of the payment. The first two are done before any other request is served, so that every paper
 * carries the invoice's number.
 */
export function trasCobrar(
  db: Base,
  io: ServidorIo,
  port: number | null,
  { id, metodo_pago }: Pick<PedidoCompleto, 'id' | 'metodo_pago'>,
  { conTicket = false }: { conTicket?: boolean } = {},
): void {
  // A counter order that waited for its payment prints its own ticket as it is released.
  const conElSuyo = db.sql.get`SELECT 1 FROM pedidos
    WHERE id = ${id} AND cocina_retenida = 1 AND origen = 'tpv'`;
  enElActo('factura', async () => {
    await intentarFacturar(db, io, id, metodo_pago ?? 'efectivo');
    if (conTicket && !conElSuyo) await imprimirTicketDeCobro(db, io, id, port);
  });
  enElActo('impresion-cocinas', () => soltarCocinaSiPagado(db, io, id, port));
}

/**
 * For the start: the power may have gone between a payment and its invoice. Only the latest can be left so; a
 * driver's payment and a web order are dated when they were paid, so the last of each kind is looked at too.
 */
export function terminarUltimosCobros(db: Base, io: ServidorIo, port: number): void {
  const pedidos = db.sql.all<Pick<PedidoCompleto, 'id' | 'metodo_pago'>>`SELECT id, metodo_pago FROM pedidos p
    WHERE +estado_pago = 'pagado' AND estado <> 'cancelado'
      AND id IN (SELECT id FROM pedidos WHERE estado_pago = 'pagado'
          AND coalesce(pagado_at, updated_at) >= (SELECT datetime(max(coalesce(pagado_at, updated_at)), '-10 seconds')
            FROM pedidos WHERE estado_pago = 'pagado')
        UNION ALL SELECT * FROM (SELECT pedido_id FROM cobros_efectivo_master ORDER BY rowid DESC LIMIT 1)
        UNION ALL SELECT * FROM (SELECT pedido_id FROM cobros_datafono_master ORDER BY rowid DESC LIMIT 1)
        UNION ALL SELECT * FROM (SELECT pedido_id FROM pedidos_web ORDER BY id DESC LIMIT 1))
      AND (EXISTS (SELECT 1 FROM fact_reabiertas WHERE pedido_id = p.id)
        OR NOT EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = p.id
          UNION ALL SELECT 1 FROM facturas WHERE pedido_id = p.id
          UNION ALL SELECT 1 FROM fact_sin_factura WHERE pedido_id = p.id))
    ORDER BY coalesce(pagado_at, updated_at), id`;
  for (const pedido of pedidos) trasCobrar(db, io, port, pedido);
}
