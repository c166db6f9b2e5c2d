/*
 * Warns that money is still outstanding before a till is closed, listing unpaid orders and
 * couriers who hold cash. It makes no call of its own: both lists arrive as props, and the choice
 * goes back through onVolver or onCerrar. While the closing runs, cerrando marks the dialog and
 * its closing button as busy.
 */
import { TriangleAlert } from 'lucide-react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import { conPuntos, pluralizar } from '../../../../comun/textos.ts';
import type { PedidoSinPagar } from '../../../../comun/tipos/caja.ts';
import { DESTINOS_DE_PEDIDO } from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import piezas from '../../../estilos/piezas.module.css';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { sumar } from '../textosCaja.ts';
import type { PendientesDeCierre } from './cerrar.ts';
import estilos from './cierre.module.css';

interface PropsDePendientes extends PendientesDeCierre {
  /**
   * True while the close-out is under way; it also disables the button that goes back, so the user
   * cannot leave by it halfway through.
   */
  cerrando: boolean;
  /**
   * Also what the dialog calls when it is dismissed, so dismissing it means going back and never
   * means closing the till.
   */
  onVolver(): void;
  /**
   * The unknown return type admits a handler that returns a promise as well as one that returns
   * nothing.
   */
  onCerrar(): unknown;
}

/**
 * Each section is drawn only when its list has rows, since either kind of debt can occur without
 * the other. A lookup that failed in cargarPendientesCierre also arrives as an empty list, so a
 * section that is absent does not prove that nothing is owed.
 */
export function ModalPagosPendientes({
  pendientes,
  repartidores,
  cerrando,
  onVolver,
  onCerrar,
}: PropsDePendientes) {
  // The total of the orders comes with them and is shown as received, while that of the couriers
  // is added up below from a_entregar.
  const { pedidos, total } = pendientes;
  return (
    <Modal
      rol="alertdialog"
      ancho="mayor"
      delicado
      titulo={
        <span className={piezas.fila}>
          <TriangleAlert aria-hidden />
          Hay pagos pendientes
        </span>
      }
      ocupado={cerrando}
      alCerrar={onVolver}
      pie={
        <>
          <Boton tecla tono="lleno" data-foco disabled={cerrando} onClick={onVolver}>
            Volver sin cerrar
          </Boton>
          <Boton
            tecla
            tono="quita"
            className={alFinal}
            ocupado="Cerrando…"
            trabajando={cerrando}
            onClick={onCerrar}
          >
            Cerrar la caja igualmente
          </Boton>
        </>
      }
    >
      <div className={estilos.deudas}>
        <Banda tipo="ojo">Si cierras ahora, la caja se cierra sin ese dinero.</Banda>
        {pedidos.length > 0 && (
          <section>
            <h2>
              <span>{pluralizar(pedidos.length, 'pedido', 'pedidos')} sin cobrar</span>
              {formatoEuros(total)}
            </h2>
            {pedidos.map((pedido) => (
              <p key={pedido.id}>
                <span>
                  <b>#{numeroDePedido(pedido)}</b> {senasDe(pedido)}
                </span>
                <small className={piezas.nota}>{fechaHoraServidor(pedido.created_at)}</small>
                <b>{formatoEuros(pedido.pendiente)}</b>
              </p>
            ))}
          </section>
        )}
        {repartidores.length > 0 && (
          <section>
            <h2>
              <span>Repartidores con efectivo por entregar</span>
              {formatoEuros(sumar(repartidores, ({ a_entregar }) => a_entregar))}
            </h2>
            {repartidores.map(({ id, nombre, a_entregar }) => (
              <p key={id}>
                <span>{nombre}</span>
                <b>{formatoEuros(a_entregar)}</b>
              </p>
            ))}
          </section>
        )}
      </div>
    </Modal>
  );
}

/**
 * The && guards keep a bare "mesa" or "lo lleva" from appearing when there is no table or courier:
 * with table 4 and no courier, the parts are the destination, "mesa 4" and the customer's name.
 * Being a const below the component is fine, because it is called on render, after the module has
 * loaded.
 */
const senasDe = ({ tipo, mesa_numero, cliente_nombre, repartidor_nombre }: PedidoSinPagar): string =>
  conPuntos(
    DESTINOS_DE_PEDIDO[tipo],
    mesa_numero && `mesa ${mesa_numero}`,
    cliente_nombre,
    repartidor_nombre && `lo lleva ${repartidor_nombre}`,
  );
