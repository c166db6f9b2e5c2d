// What the history's cells say of an order.
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import { conPuntos } from '../../../comun/textos.ts';
import {
  type EstadoPedido,
  ETIQUETAS_ORIGEN,
  ETIQUETAS_TIPO_PEDIDO,
  type FilaDeHistorial,
} from '../../../comun/tipos/pedido.ts';

/**
 * Two states read "Pendiente", so a label cannot be turned back into its state.
 */
export const ETIQUETAS_ESTADO_PEDIDO: Readonly<Record<EstadoPedido, string>> = {
  pendiente: 'Pendiente',
  aceptado: 'Pendiente',
  en_preparacion: 'En preparación',
  listo: 'Listo',
  en_reparto: 'En reparto',
  entregado: 'Entregado',
  cancelado: 'Cancelado',
};

/**
 * Empty parts go before the joining, so a missing one leaves no stray separator.
 */
const unir = (partes: (string | null | undefined | false)[], junta: string): string =>
  partes.filter(Boolean).join(junta);

export const tipoDePedido = ({ tipo, mesa_numero }: FilaDeHistorial): string =>
  unir([ETIQUETAS_TIPO_PEDIDO[tipo], tipo === 'mesa' && mesa_numero], ' ');

/**
 * Each note carries its own leading dot because the text follows the order type in the cell. A
 * birthday for Ana ordered on the web with code A7 gives " · Cumpleaños Ana · Web A7"; with no
 * notes the result is empty. The pending refund depends on the web data alone, not on the origin.
 */
export const notasDeTipo = ({ evento, evento_nombre, origen, web }: FilaDeHistorial): string =>
  [
    evento === 'cumpleanos' && unir(['Cumpleaños', evento_nombre], ' '),
    (origen === 'kiosko' || origen === 'camarero') && ETIQUETAS_ORIGEN[origen],
    origen === 'web' && unir(['Web', web?.codigo], ' '),
    web?.devolucion_pendiente && 'Devolución pendiente',
  ]
    .map((nota) => (nota ? ` · ${nota}` : ''))
    .join('');

/**
 * An order may have no customer, and then both parts go as undefined.
 */
export const clienteDePedido = ({ cliente }: FilaDeHistorial): string =>
  conPuntos(cliente?.nombre, cliente?.telefono);

/** "2× Café, 1× Tostada (tomate)". What was ordered by phone stands in the note alone. */
export const resumenProductosPedido = ({ items }: FilaDeHistorial): string =>
  unir(
    items.map(({ producto_nombre, cantidad, notas }) =>
      producto_nombre === PRODUCTO_TELEFONO
        ? notas
        : `${cantidad}× ${producto_nombre}${notas ? ` (${notas})` : ''}`,
    ),
    ', ',
  );
