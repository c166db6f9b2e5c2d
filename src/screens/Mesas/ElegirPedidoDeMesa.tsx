/*
 * Lists the orders of a table as buttons, with one more for a new order, and passes the choice on
 * to PlanoDeMesas. It holds no state and does not close itself: the parent takes it away in each
 * of the three callbacks.
 */
import { ReceiptText, SquarePlus } from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import { Boton } from '../../components/Boton.tsx';
import { Modal } from '../../components/Modal.tsx';
import { horaDeServidor } from '../../utils/fechas.ts';
import { quedaSinCobrar } from '../../utils/pedido/mesas.ts';
import estilos from './MesasScreen.module.css';

interface PropsDeElegir {
  mesa: string;
  /**
   * May become empty while the dialog is open, if the orders leave the table; then only the new
   * order is offered.
   */
  pedidos: readonly PedidoListado[];
  onElegir(pedido: PedidoListado): void;
  onNuevo(): void;
  onClose(): void;
}

/** Asks what a touch on a table means when it could be more than one thing. */
export function ElegirPedidoDeMesa({ mesa, pedidos, onElegir, onNuevo, onClose }: PropsDeElegir) {
  // A paid order says so in place of an amount; any other shows what it still owes, not its total.
  return (
    <Modal titulo={`Mesa ${mesa}: ¿qué pedido?`} conCancelar alCerrar={onClose}>
      <div className={estilos.eleccion}>
        {pedidos.map((pedido) => (
          <Boton key={pedido.id} tecla icono={ReceiptText} onClick={() => onElegir(pedido)}>
            {conPuntos(
              `#${numeroDePedido(pedido)}`,
              horaDeServidor(pedido.created_at),
              quedaSinCobrar(pedido) && 'Sin cobrar',
              pedido.estado_pago === 'pagado' ? 'Pagado' : formatoEuros(pedido.pendiente),
            )}
          </Boton>
        ))}
        <Boton tecla tono="lleno" icono={SquarePlus} onClick={onNuevo}>
          Pedido nuevo
        </Boton>
      </div>
    </Modal>
  );
}
