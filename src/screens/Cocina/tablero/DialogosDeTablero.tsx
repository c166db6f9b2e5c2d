/*
 * Draws the dialogs that open above the board, from two separate sources of state. The open order
 * and the order that still lacks a driver come from the live store in `vivo`, while the web
 * answer, the deletion of many orders and the list of deleted ones depend on the `dialogo` prop.
 * Changed orders go back into the store through `fundir`, and closing goes to whichever side holds
 * the state. As the sources are independent, the driver choice can stand over an open order.
 */
import { pluralizar } from '../../../../comun/textos.ts';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { esperaEnKiosko } from '../../../utils/pedido/mesas.ts';
import type { RespuestaWeb } from '../accionesDePedido.ts';
import { ModalBorrarPedidos } from '../borrados/ModalBorrarPedidos.tsx';
import { ModalPedidosBorrados } from '../borrados/ModalPedidosBorrados.tsx';
import type { PeticionDeBorrado } from '../borrados/peticionDeBorrado.ts';
import { ModalPedido } from '../dialogo/ModalPedido.tsx';
import { ModalRespuestaWeb } from '../dialogo/ModalRespuestaWeb.tsx';
import { ElegirRepartidor } from './ElegirRepartidor.tsx';
import { estaTodoListo, pasosDe, porFinalizar } from './pasosDePedido.ts';
import type { Pestana } from './pestanas.ts';
import type { TableroVivo } from './usarTablero.ts';

/**
 * `tipo` picks the dialog, and for `borrar` and `web` the other fields are spread into the modal
 * as props, so their names must match the props there.
 */
export type Dialogo =
  | { tipo: 'borrados' }
  | ({ tipo: 'borrar' } & PeticionDeBorrado)
  | { tipo: 'web'; pedido: PedidoListado; modo: RespuestaWeb };

interface PropsDeDialogos {
  vivo: TableroVivo;
  pestana: Pestana;
  dialogo: Dialogo | null;
  /**
   * Closes only what `dialogo` opened; the order dialog and the driver choice close through the
   * store.
   */
  onCerrar(): void;
  /** Many orders have been deleted or brought back; `texto` tells of it, where their dialog does not. */
  onBarrido(texto: string): void;
}

/** What opens over the board. */
export function DialogosDeTablero({ vivo, pestana, dialogo, onCerrar, onBarrido }: PropsDeDialogos) {
  const { tablero, acciones, sinRepartidor } = vivo;
  const { abierto, repartidores } = vivo.datos;
  // An order can change while its dialog is open and no longer match the tab. `pasos` is then null
  // and the dialog gets an empty list of steps.
  const pasos =
    abierto && pestana.coincide(abierto) && !esperaEnKiosko(abierto)
      ? pasosDe(abierto, pestana, acciones.mover)
      : null;
  return (
    <>
      {abierto && (
        <ModalPedido
          key={abierto.id}
          pedido={abierto}
          repartidores={repartidores}
          pasos={pasos ? [...pasos.atras, ...pasos.adelante] : []}
          todoListo={() => estaTodoListo([abierto], pestana.cocina)}
          onAsignar={acciones.asignar}
          onCambiado={tablero.fundir}
          onClose={(borrado) => {
            // Deleting takes both calls: `quitar` only drops the card, and the store keeps the
            // open order until `cerrar` clears it.
            if (borrado) tablero.quitar(abierto.id);
            tablero.cerrar();
          }}
        />
      )}
      {sinRepartidor && (
        <ElegirRepartidor
          pedido={sinRepartidor}
          repartidores={repartidores}
          onElegir={(id) => {
            // Kept as a function so that it can be run directly or handed to `ejecutar`; either
            // result is returned to the button that was pressed.
            const sacar = () => acciones.sacarAReparto(sinRepartidor, id);
            // Under an open order the board's band is out of sight: there the button tells of a failure with a notice.
            return abierto ? sacar() : acciones.ejecutar(sacar);
          }}
          onClose={acciones.dejarSinRepartidor}
        />
      )}
      {dialogo?.tipo === 'web' && (
        <ModalRespuestaWeb {...dialogo} onCambiado={tablero.fundir} onClose={onCerrar} />
      )}
      {dialogo?.tipo === 'borrar' && (
        <ModalBorrarPedidos
          {...dialogo}
          pagados={porFinalizar(dialogo.pedidos, pestana)}
          todoListo={(pagados) => estaTodoListo(pagados, pestana.cocina)}
          onClose={onCerrar}
          onFinalizados={({ finalizados }) => {
            onCerrar();
            onBarrido(
              `${pluralizar(finalizados, 'pedido pagado ha pasado', 'pedidos pagados han pasado')} a «Finalizado».`,
            );
          }}
          onHecho={({ borrados }) => {
            onCerrar();
            onBarrido(
              `Se han borrado ${pluralizar(borrados, 'pedido', 'pedidos')}: se pueden recuperar en «Borrados».`,
            );
          }}
        />
      )}
      {dialogo?.tipo === 'borrados' && (
        <ModalPedidosBorrados
          onClose={onCerrar}
          onRecuperado={(pedido) => {
            // The recovered order shows at once from the answer; the load after it runs in the
            // background and is not waited for.
            tablero.fundir(pedido);
            void acciones.cargarDeFondo();
          }}
          onRecuperados={() => onBarrido('')}
        />
      )}
    </>
  );
}
