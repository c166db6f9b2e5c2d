/*
 * Offers one button for each driver who passes `repartidorDisponible` and hands the chosen id to
 * the caller, which does the assigning and decides when to close. If the filter leaves nobody, a
 * hint on how to put drivers on shift takes the place of the buttons.
 */
import { Bike } from 'lucide-react';
import { conPuntos } from '../../../../comun/textos.ts';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import type { Repartidor } from '../../../../comun/tipos/reparto.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Modal } from '../../../components/Modal.tsx';
import { repartidorDisponible } from '../../../utils/pedido/repartidores.ts';
import { numeroConCeros } from '../textosPedido.ts';
import estilos from './ElegirRepartidor.module.css';

interface PropsDeElegir {
  pedido: PedidoListado;
  repartidores: readonly Repartidor[];
  /**
   * The result is passed on from the click handler, so a promise returned here reaches the button.
   */
  onElegir(id: number): unknown;
  onClose(): void;
}

/** Asks who takes out an order that has no driver yet. */
export function ElegirRepartidor({ pedido, repartidores, onElegir, onClose }: PropsDeElegir) {
  // Filtered again on each render, so the choice follows the `repartidores` prop while the dialog
  // is open. A driver listed as `en_reparto` gets a badge but can still be chosen.
  const enTurno = repartidores.filter(repartidorDisponible);
  return (
    <Modal titulo="¿Quién lo reparte?" conCancelar alCerrar={onClose}>
      <div className={estilos.lista}>
        <p>{conPuntos(`Pedido ${pedido.numero_dia ? numeroConCeros(pedido) : ''}`, pedido.direccion)}</p>
        {enTurno.map(({ id, nombre, estado_turno }) => (
          <Boton key={id} tecla icono={Bike} onClick={() => onElegir(id)}>
            {nombre}
            {estado_turno === 'en_reparto' && <Insignia tono="enReparto">ya en reparto</Insignia>}
          </Boton>
        ))}
        {enTurno.length === 0 && (
          <p>No hay repartidores en turno. Ponlos en turno en la pestaña Repartidores.</p>
        )}
      </div>
    </Modal>
  );
}
