// The sale that a display shows. It is built field by field, so that nothing of a customer can ride along.
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { LineaDeVenta, VentaPantalla } from '../../../comun/tipos/pantallaCliente.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { registroDe } from '../../utils/json.ts';
import { desgloseDelTicket, nombreYDetalles, textoDescuento } from '../impresion/datosDeTicket.ts';
import { datosTicketCliente } from '../impresion/datosTicketCliente.ts';
import { importesDescuento, precioDeCarta } from '../pedidos/precio/consumoPersonal.ts';
import { enteroEntre, textoHasta } from './valores.ts';

/**
 * Pick-up shares one label with take-away. The keys are typed unknown so that a raw value can be
 * looked up just as it comes. A type without an entry here, such as 'mesa' or a missing one, is
 * shown as 'local'.
 */
const TIPOS = new Map<unknown, VentaPantalla['tipo']>([
  ['llevar', 'llevar'],
  ['recogida', 'llevar'],
  ['domicilio', 'domicilio'],
  ['delivery', 'domicilio'],
]);

/**
 * Discounts of zero or less are dropped before the cut to 20, so they take no place from the
 * others. An empty table or number becomes null, while a discount without a name still gets a word
 * to show.
 */
export function limpiarVenta(datos: unknown): VentaPantalla {
  const venta = registroDe(datos);
  return {
    tipo: TIPOS.get(venta.tipo) ?? 'local',
    mesa: textoHasta(venta.mesa, 10) || null,
    numero: textoHasta(venta.numero, 12) || null,
    lineas: lista(venta.lineas).slice(0, 200).map(limpiarLinea),
    descuentos: lista(venta.descuentos)
      .map(registroDe)
      .map(({ concepto, importe }) => ({
        concepto: textoHasta(concepto, 60) || 'Descuento',
        importe: centimos(importe),
      }))
      .filter(({ importe }) => importe > 0)
      .slice(0, 20),
    subtotal: centimos(venta.subtotal),
    iva: centimos(venta.iva),
    total: centimos(venta.total),
  };
}

/** Lines, discount and VAT as on the order's ticket. */
export function ventaDePedido(db: Base, pedido: PedidoCompleto): VentaPantalla {
  const grupos = desgloseDelTicket(pedido, datosTicketCliente(db, pedido));
  // The one discount is passed on even when it is 0, since limpiarVenta drops it. A unit price of
  // 950 with a quantity of 2 gives an importe of 1900.
  return limpiarVenta({
    tipo: pedido.tipo,
    mesa: pedido.mesa_numero,
    numero: numeroDePedido(pedido),
    lineas: pedido.items.map((linea) => ({
      ...nombreYDetalles(linea),
      cantidad: linea.cantidad,
      precio: precioDeCarta(linea),
      importe: precioDeCarta(linea) * linea.cantidad,
    })),
    descuentos: [{ concepto: textoDescuento(pedido), importe: importesDescuento(pedido.items).descuento }],
    subtotal: grupos.reduce((suma, { base }) => suma + base, 0),
    iva: grupos.reduce((suma, { cuota }) => suma + cuota, 0),
    total: pedido.total,
  });
}

/**
 * A quantity is rounded and kept within 1 and 999: 0 becomes 1 and 1500 becomes 999. The importe
 * is taken as given and not worked out again from the cut quantity.
 */
function limpiarLinea(datos: unknown): LineaDeVenta {
  const linea = registroDe(datos);
  return {
    nombre: textoHasta(linea.nombre, 80) || 'Producto',
    cantidad: enteroEntre(linea.cantidad, 1, 999) ?? 1,
    precio: centimos(linea.precio),
    importe: centimos(linea.importe),
    detalles: lista(linea.detalles)
      .map((detalle) => textoHasta(detalle, 80))
      .filter(Boolean)
      .slice(0, 8),
  };
}

const lista = (valor: unknown): unknown[] => (Array.isArray(valor) ? valor : []);

/**
 * Amounts may be negative, hence the low bound; 12.6 becomes 13, and what is no number counts as
 * 0.
 */
const centimos = (valor: unknown): number => enteroEntre(valor, Number.MIN_SAFE_INTEGER) ?? 0;
