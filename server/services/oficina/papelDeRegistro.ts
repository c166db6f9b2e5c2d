// A tax-agency record as the till prints it. It stands with the office's PDF because the ticket says what that says.
import type { Base } from '../../db/sqlite.ts';
import type { Lector } from '../../lector/lector.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerAjustes } from '../facturacion/ajustes.ts';
import type { FacturaEnTicket } from '../facturacion/documentos/rotulos.ts';
import { formaDePago } from '../facturacion/facturacionService.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { exigirRegistro } from '../verifactu/registros.ts';
import { datosDePdfDeLaAgencia, pdfDeRegistro } from './pdfDeRegistro.ts';
import { comoPropio } from './registros/factura.ts';

/**
 * Reshapes the data gathered for the record's PDF into what a ticket takes, so both papers draw on
 * the same numbers. The order adds only its number of the day and the form of payment. Amounts
 * pass through unconverted, and a missing order or record ends in a 404 before anything is built.
 */
export function papelDeRegistro(db: Base, lector: Pick<Lector, 'cuerpo'>, id: number) {
  const { pedido_id, created_at } = exigirRegistro(db, id);
  const pedido = getPedidoCompleto(db, pedido_id);
  const datos = datosDePdfDeLaAgencia(db, id);
  if (!pedido || !datos) throw fallo('No existe el pedido', 404);
  const { destinatario } = datos;
  // Discounts are 0 because each line already comes at what was charged. The unit price is a
  // rounded division: 3 units for 1000 give 333, so price times quantity can miss the line's
  // total.
  const factura: FacturaEnTicket = {
    tipo: datos.factura.tipo,
    estado: 'emitida',
    numero_texto: datos.factura.numeroSerie,
    fecha: datos.factura.fecha,
    emitida_at: created_at,
    pedido_id,
    pedido_numero: pedido.numero_dia,
    rectifica_numero: datos.factura.sustituye ?? null,
    cliente_nif: destinatario?.nif ?? null,
    cliente_nombre: destinatario?.razonSocial ?? null,
    cliente_direccion: destinatario?.direccion ?? null,
    lineas: datos.lineas.map(({ descripcion, cantidad, precio_unitario_cents, total_cents }) => ({
      descripcion,
      cantidad,
      precio_unitario: precio_unitario_cents,
      descuento: 0,
      total: total_cents,
    })),
    desglose: datos.desglose.map(comoPropio),
    total: datos.totalCents,
    forma_pago: formaDePago(db, pedido),
  };
  return {
    factura,
    emisor: { ...leerAjustes(db), ...datos.emisor },
    // Nothing is drawn until this is called. The `v` picks the tax-agency path, which stores its
    // first drawing and reuses it.
    pdf: async () => (await pdfDeRegistro(db, lector, `v${id}`)) as Buffer,
  };
}
