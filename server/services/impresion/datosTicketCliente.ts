// What the settings and the order's invoice add to a customer ticket.
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { obtenerUrlPago } from '../../utils/network.ts';
import { getConfig } from '../config/configService.ts';
import { masterConfigurado } from '../tunel/enlaceMaster.ts';
import type { DatosTicketImpreso } from './plantillaTicket.ts';
import { getPolitica } from './politicaImpresion.ts';

type DatosTicketCliente = DatosTicketImpreso & { qrUrl: string | null; factura: string };

export function datosTicketCliente(
  db: Base,
  pedido: PedidoCompleto,
  port?: number | null,
): DatosTicketCliente {
  const iva = Number.parseFloat(getConfig(db, 'iva_porcentaje') ?? '');
  const simplificada = pedido.factura?.propia && pedido.factura.tipo === 'simplificada';
  return {
    nombreLocal: getConfig(db, 'local_nombre'),
    ivaPorcentaje: Number.isFinite(iva) ? iva : 10,
    qrUrl: enlaceDePago(db, pedido, port),
    nif: nifDelLocal(db),
    direccionLocal: (getConfig(db, 'local_direccion') ?? '').trim(),
    factura: numeroFacturaDePedido(db, pedido),
    facturaEtiqueta: simplificada ? 'Factura simplificada' : 'Factura',
  };
}

export const nifDelLocal = (db: Base): string =>
  ['fact_emisor_nif', 'local_nif', 'verifactu_nif_emisor']
    .map((clave) => (getConfig(db, clave) ?? '').trim())
    .find(Boolean) ?? '';

function enlaceDePago(db: Base, pedido: PedidoCompleto, port: number | null | undefined): string | null {
  if (pedido.estado_pago === 'pagado' || !port) return null;
  // A delivery of an enrolled PC carries the central server's link instead, on its departure ticket.
  if (pedido.tipo === 'delivery' && masterConfigurado(db)) return null;
  return ticketSinQr(db, pedido) ? null : obtenerUrlPago(db, port, pedido.id);
}

export function ticketSinQr(db: Base, pedido: Pick<PedidoCompleto, 'tipo'>): boolean {
  const { qr } = getPolitica(db, pedido.tipo);
  return qr === 'heredar' ? quitarQrDeComandas(db) : qr === 'no';
}

export const quitarQrDeComandas = (db: Base): boolean => getConfig(db, 'app_quitar_qr_comandas') === 'si';

/** Empty before the order has an invoice: the system's own, the tax agency's record or the outside provider's. */
export function numeroFacturaDePedido(db: Base, { id, factura }: PedidoCompleto): string {
  if (factura?.propia && factura.referencia_externa) return factura.referencia_externa;
  const registro = db.sql.get<{ num_serie_factura: string | null }>`
    SELECT num_serie_factura FROM verifactu_registros WHERE pedido_id = ${id} ORDER BY id DESC LIMIT 1`;
  if (registro?.num_serie_factura) return registro.num_serie_factura;
  return factura && !factura.propia && factura.estado === 'enviado' ? (factura.referencia_externa ?? '') : '';
}
