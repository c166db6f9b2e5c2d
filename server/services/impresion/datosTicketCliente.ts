// What the settings and the order's invoice add to a customer ticket.
import type { DesgloseIva, FilaFactura } from '../../../comun/tipos/factura.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from '../config/configService.ts';
import { direccionLocal, ivaLocal, nombreLocal } from '../config/datosLocal.ts';
import { obtenerUrlPago } from '../config/urlPublica.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import { leerAjustes } from '../facturacion/ajustes.ts';
import { vigenteDePedido } from '../facturacion/registroFacturas.ts';
import type { DatosTicketImpreso } from './plantillaTicket.ts';
import { getPolitica } from './politicaImpresion.ts';

type DatosTicketCliente = DatosTicketImpreso & { qrUrl: string | null; factura: string };

export function datosTicketCliente(
  db: Base,
  pedido: PedidoCompleto,
  port?: number | null,
): DatosTicketCliente {
  const propia = facturaPropia(db, pedido);
  const emisor = leerAjustes(db);
  return {
    nombreLocal: nombreLocal(db),
    emisor: emisor.nombre === nombreLocal(db) ? '' : emisor.nombre,
    ivaPorcentaje: ivaLocal(db),
    qrUrl: enlaceDePago(db, pedido, port),
    nif: emisor.nif,
    direccionLocal: direccionLocal(db),
    factura: propia ? propia.numero_texto : numeroFacturaAjena(db, pedido),
    facturaEtiqueta: propia?.tipo === 'simplificada' ? 'Factura simplificada' : 'Factura',
    ...(propia?.desglose_json ? { desglose: JSON.parse(propia.desglose_json) as DesgloseIva[] } : {}),
  };
}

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

const quitarQrDeComandas = (db: Base): boolean => getConfig(db, 'app_quitar_qr_comandas') === 'si';

/** The restaurant's own invoice, while it says the same as the order: a bill may have been changed since. */
function facturaPropia(db: Base, { id, total }: PedidoCompleto): FilaFactura | null {
  const vigente = vigenteDePedido(db, id);
  return vigente?.total === total ? vigente : null;
}

/** The tax agency's record or the outside provider's invoice; empty before the order has one. */
function numeroFacturaAjena(db: Base, { id, factura }: PedidoCompleto): string {
  const registro = db.sql.get<{ num_serie_factura: string | null }>`
    SELECT num_serie_factura FROM verifactu_registros WHERE pedido_id = ${id} ORDER BY id DESC LIMIT 1`;
  if (registro?.num_serie_factura) return registro.num_serie_factura;
  return factura && !factura.propia && factura.estado === 'enviado' ? (factura.referencia_externa ?? '') : '';
}
