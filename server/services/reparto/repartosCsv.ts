// The delivered orders as a spreadsheet.
import { type CeldaCsv, textoCsv } from '../../../comun/csv.ts';
import { eurosSinSimbolo } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { PedidoDeReparto } from '../../../comun/tipos/pedido.ts';
import { fechaDeUtc, fechaLocalDeUtc, horaLocalDeUtc } from '../../utils/fechas.ts';

/**
 * Headings and cells are matched by position alone: a column added, dropped or moved here needs
 * the same change in `filaDe`.
 */
const CABECERAS = [
  ...['Pedido', 'Fecha', 'Hora', 'Repartidor', 'Cliente', 'Teléfono', 'Dirección'],
  ...['Total (€)', 'Cobro', 'Salida', 'Vuelta', 'Minutos fuera'],
];

/**
 * Rows keep the order of `pedidos`; an empty list still gives the heading row.
 */
export const repartosACsv = (pedidos: readonly PedidoDeReparto[]): string =>
  textoCsv([CABECERAS, ...pedidos.map(filaDe)]);

/**
 * Date and time come from `updated_at`, not from the departure. Minutes are rounded and never
 * negative: out at 20:10:00 and back at 20:34:40 gives 25.
 */
function filaDe(pedido: PedidoDeReparto): CeldaCsv[] {
  // Either may be missing; its cell then takes that empty value unformatted, and so do the
  // minutes.
  const { hora_salida: salida, hora_vuelta: vuelta } = pedido;
  return [
    numeroDePedido(pedido),
    fechaLocalDeUtc(pedido.updated_at),
    horaLocalDeUtc(pedido.updated_at),
    pedido.repartidor_nombre,
    pedido.cliente?.nombre,
    pedido.cliente?.telefono,
    pedido.direccion,
    eurosSinSimbolo(pedido.total),
    pedido.estado_pago !== 'pagado' ? 'Pendiente' : pedido.metodo_pago === 'tarjeta' ? 'Tarjeta' : 'Efectivo',
    salida && horaLocalDeUtc(salida),
    vuelta && horaLocalDeUtc(vuelta),
    salida && vuelta && Math.max(0, Math.round((+fechaDeUtc(vuelta) - +fechaDeUtc(salida)) / 60_000)),
  ];
}
