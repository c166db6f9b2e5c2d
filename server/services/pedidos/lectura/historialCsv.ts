// The order history as a spreadsheet.
import { type CeldaCsv, filasCsv, textoCsv } from '../../../../comun/csv.ts';
import { eurosSinSimbolo } from '../../../../comun/dinero.ts';
import { PRODUCTO_TELEFONO } from '../../../../comun/filasDeSistema.ts';
import { ETIQUETAS_ORIGEN, type PedidoDeHistorial } from '../../../../comun/tipos/pedido.ts';
import { fechaLocalDeUtc, horaLocalDeUtc } from '../../../utils/fechas.ts';

const CABECERAS = [
  'ID',
  'Fecha',
  'Hora',
  'Tipo',
  'Cliente',
  'Teléfono',
  'Dirección',
  'Productos',
  'Total (€)',
  'Estado',
  'Pago',
  'Origen',
];

/** The text in pieces, one for each batch of orders. */
export function* historialACsv(tandas: Iterable<readonly PedidoDeHistorial[]>): Generator<string, void> {
  yield textoCsv([CABECERAS]);
  for (const pedidos of tandas) yield `\r\n${filasCsv(pedidos.map(filaDe))}`;
}

function filaDe(pedido: PedidoDeHistorial): CeldaCsv[] {
  return [
    pedido.id,
    fechaLocalDeUtc(pedido.created_at),
    horaLocalDeUtc(pedido.created_at),
    pedido.tipo,
    pedido.cliente?.nombre,
    pedido.cliente?.telefono,
    pedido.direccion,
    pedido.items.map(textoDeLinea).filter(Boolean).join(' | '),
    eurosSinSimbolo(pedido.total),
    pedido.estado,
    pedido.estado_pago,
    ETIQUETAS_ORIGEN[pedido.origen],
  ];
}

/** Orders that came as free text carry each dish in the note of an internal product, whose name says nothing. */
function textoDeLinea({ cantidad, producto_nombre, notas }: PedidoDeHistorial['items'][number]): string {
  if (producto_nombre === PRODUCTO_TELEFONO)
    return notas ? `${cantidad > 1 ? `${cantidad}x ` : ''}${notas}` : '';
  return `${cantidad}x ${producto_nombre}${notas ? ` (${notas})` : ''}`;
}
