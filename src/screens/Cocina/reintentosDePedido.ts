// What failed behind an order's back, to be tried again from its card or its dialog.
import { MessageSquareWarning, Printer, ReceiptText } from 'lucide-react';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { type AccionDePedido, conCambios, ofrecidas } from './accionesDePedido.ts';

/**
 * Either sign is enough: a print job that ended in error, or the order's own flag. An order
 * without a print job relies on the flag alone.
 */
export const faltaComanda = ({ impresion, comanda_sin_imprimir }: PedidoListado): boolean =>
  impresion?.estado === 'error' || comanda_sin_imprimir;

/** The outcome of trying again comes as a live event. */
export function reintentosDe(pedido: PedidoListado): AccionDePedido[] {
  const { id, impresion, notificacion, factura } = pedido;
  // Holds the printer's message when the last job failed with one, and is falsy otherwise. A known
  // cause takes precedence in the label: «hay cambios sin imprimir» appears only without it.
  const causa = impresion?.estado === 'error' && impresion.ultimo_error;
  // Each entry is `false` unless its own step failed, and `ofrecidas` leaves those out, so an
  // order with nothing to retry gives an empty list.
  return ofrecidas(
    faltaComanda(pedido) && {
      rotulo:
        !causa && conCambios(pedido)
          ? 'Hay cambios sin imprimir en cocina — imprimir'
          : 'La comanda no se ha impreso — imprimir',
      icono: Printer,
      tono: 'quita',
      ayuda: `${causa ? `No se imprimió: ${causa}` : 'La comanda no se ha impreso'}. Toca para imprimirla`,
      ocupado: 'Imprimiendo…',
      llamada: ['POST', `/api/pedidos/${id}/reimprimir`],
      hacer: () => clienteApi.reimprimirPedido(id, { soloPendientes: true }),
    },
    notificacion?.estado === 'error' && {
      rotulo: 'Aviso no enviado — reintentar',
      etiqueta: 'Reintentar aviso al cliente',
      icono: MessageSquareWarning,
      tono: 'quita',
      ayuda: notificacion.ultimo_error ?? undefined,
      llamada: ['POST', `/api/pedidos/${id}/reenviar-notificacion`],
      hacer: () => clienteApi.reenviarNotificacion(id),
    },
    factura?.estado === 'error' && {
      rotulo: 'No se facturó — reintentar',
      etiqueta: 'No se pudo facturar — reintentar',
      icono: ReceiptText,
      tono: 'quita',
      ayuda: factura.ultimo_error ?? undefined,
      llamada: ['POST', `/api/pedidos/${id}/refacturar`],
      hacer: () => refacturar(id),
      ...(factura.en_duda === 1 && {
        rotulo: 'Factura sin confirmar — revisar',
        etiqueta: 'Factura sin confirmar — revisar',
        // Spread last, so it replaces the label and the handler above: an invoice in doubt passes
        // through the question first, while icon, tone and `llamada` stay the same.
        hacer: () => reenviarFacturaEnDuda(id),
      }),
    },
  );
}

/** In the dialog «Listo» tells the kitchens what has changed: only what failed before needs a button there. */
export const reintentosEnDialogo = (pedido: PedidoListado): AccionDePedido[] =>
  reintentosDe({ ...pedido, comanda_sin_imprimir: pedido.comanda_sin_imprimir && !conCambios(pedido) });

/**
 * Sending again blindly could issue the invoice twice, so a person has to confirm that the
 * provider does not have it. Answering «No enviar» ends quietly, with no call and no error.
 */
async function reenviarFacturaEnDuda(id: number): Promise<void> {
  const noEsta = await preguntar({
    titulo: '¿Falta esta factura en el proveedor?',
    texto:
      'No llegó su respuesta y puede que la haya emitido. Búscala en el proveedor de facturación: si ya está y la envías otra vez, quedará duplicada.',
    seguir: 'No está: enviarla',
    volver: 'No enviar',
  });
  if (noEsta) await refacturar(id, { revisada: true });
}

/** The answer says only that it was tried; the order says how it went. */
async function refacturar(id: number, datos?: { revisada: true }): Promise<void> {
  // The order has to be read after this call, not alongside it, or it could still show the earlier
  // outcome. An invoice in error is then thrown, so that the button's caller sees a failure
  // although the request itself was answered.
  await clienteApi.refacturar(id, datos);
  const { factura } = await clienteApi.getPedido(id);
  if (factura?.estado === 'error') throw new Error(factura.ultimo_error ?? 'No se pudo facturar');
}
