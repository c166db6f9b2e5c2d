import { almacenPedido } from '../../utils/pedido/almacenPedido.ts';
import { pedidoTieneLineas } from '../../utils/pedido/pedidoEnCurso.ts';
import { olvidarPines } from './pinesDeInvitacion.ts';

/** An order goes on with the next user; a table without one, and the PINs that were typed, end with theirs. */
export function dejarParaElSiguiente(): void {
  olvidarPines();
  const pedido = almacenPedido.leer();
  if (!pedidoTieneLineas(pedido) && !pedido.intento) almacenPedido.vaciar();
}
