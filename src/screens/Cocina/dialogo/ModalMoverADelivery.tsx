/*
 * Turns an order into a delivery by asking for name, address, phone and what the customer will pay
 * with. The form starts from what the order already knows and keeps its own copy while it is being
 * filled in. On sending, the texts are trimmed and checked before the call; the changed order then
 * goes up to the opener and the form closes.
 */
import { useState } from 'react';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import piezas from '../../../estilos/piezas.module.css';
import { esIgual } from '../../../utils/cambios.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';

interface PropsDeMover {
  pedido: PedidoListado;
  onCambiado(pedido: PedidoListado): void;
  onClose(): void;
}

/** A table or take-away order that is to be brought to the customer's door after all. */
export function ModalMoverADelivery({ pedido, onCambiado, onClose }: PropsDeMover) {
  // Held in state so that it is worked out only once: a new `pedido` arriving meanwhile neither
  // overwrites the typing nor shifts what `editado` compares with.
  const [inicial] = useState(() => ({
    nombre: pedido.cliente?.nombre ?? '',
    direccion: pedido.direccion ?? '',
    telefono: pedido.cliente?.telefono ?? '',
    paga_con: '',
  }));
  const [escrito, ponerEscrito] = useState(inicial);
  // Takes the field first and its text afterwards, so `escribir('paga_con')` can itself serve as a
  // change handler. The other fields are copied over unchanged.
  const escribir = (campo: keyof typeof inicial) => (texto: string) =>
    ponerEscrito({ ...escrito, [campo]: texto });
  const { ocupado, error, ejecutar } = usarAccion();

  // Must run inside `ejecutar`, as it reports a missing name or address by throwing. The phone and
  // the payment may be empty and are sent that way.
  async function mover() {
    const datos = {
      nombre: escrito.nombre.trim(),
      direccion: escrito.direccion.trim(),
      telefono: escrito.telefono.trim(),
      paga_con: escrito.paga_con.trim(),
    };
    if (!datos.nombre) throw new Error('Indica el nombre del cliente');
    if (!datos.direccion) throw new Error('Indica la dirección de entrega');
    // If the call fails, neither this nor the close happens, and the form keeps what was typed.
    onCambiado(await clienteApi.moverADelivery(pedido.id, datos));
    onClose();
  }

  return (
    <ModalFormulario
      titulo="Mover a delivery"
      enviar={ocupado ? 'Moviendo…' : 'Confirmar'}
      listo
      ocupado={ocupado}
      editado={!esIgual(escrito, inicial)}
      alEnviar={() => ejecutar(mover)}
      alCerrar={onClose}
    >
      {error && <Banda tipo="mal">{error}</Banda>}
      <div className={piezas.dos}>
        <Campo rotulo="Nombre del cliente">
          <Entrada
            data-foco
            value={escrito.nombre}
            placeholder="Nombre y apellidos"
            onChange={({ target }) => escribir('nombre')(target.value)}
          />
        </Campo>
        <Campo rotulo="Dirección de entrega">
          <Entrada
            value={escrito.direccion}
            placeholder="Calle, número, piso…"
            onChange={({ target }) => escribir('direccion')(target.value)}
          />
        </Campo>
        <Campo rotulo="Teléfono (opcional)">
          <Entrada
            type="tel"
            value={escrito.telefono}
            placeholder="600 000 000"
            onChange={({ target }) => escribir('telefono')(target.value)}
          />
        </Campo>
        <Campo rotulo="El cliente paga con (€, opcional)">
          <EntradaNumero value={escrito.paga_con} placeholder="p.ej. 50" onChange={escribir('paga_con')} />
        </Campo>
      </div>
    </ModalFormulario>
  );
}
