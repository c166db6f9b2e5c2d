import { useState } from 'react';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import piezas from '../../../estilos/piezas.module.css';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';

interface PropsDeMover {
  pedido: PedidoListado;
  onCambiado(pedido: PedidoListado): void;
  onClose(): void;
}

/** A table or take-away order that is to be brought to the customer's door after all. */
export function ModalMoverADelivery({ pedido, onCambiado, onClose }: PropsDeMover) {
  const [nombre, ponerNombre] = useState(pedido.cliente?.nombre ?? '');
  const [direccion, ponerDireccion] = useState(pedido.direccion ?? '');
  const [telefono, ponerTelefono] = useState(pedido.cliente?.telefono ?? '');
  const [pagaCon, ponerPagaCon] = useState('');
  const { ocupado, error, ejecutar } = usarAccion();

  async function mover() {
    const datos = {
      nombre: nombre.trim(),
      direccion: direccion.trim(),
      telefono: telefono.trim(),
      paga_con: pagaCon.trim(),
    };
    if (!datos.nombre) throw new Error('Indica el nombre del cliente');
    if (!datos.direccion) throw new Error('Indica la dirección de entrega');
    onCambiado(await clienteApi.moverADelivery(pedido.id, datos));
    onClose();
  }

  return (
    <ModalFormulario
      titulo="Mover a delivery"
      enviar={ocupado ? 'Moviendo…' : 'Confirmar'}
      listo
      ocupado={ocupado}
      alEnviar={() => ejecutar(mover)}
      alCerrar={onClose}
    >
      {error && <Banda tipo="mal">{error}</Banda>}
      <div className={piezas.dos}>
        <Campo rotulo="Nombre del cliente">
          <Entrada
            data-foco
            value={nombre}
            placeholder="Nombre y apellidos"
            onChange={(evento) => ponerNombre(evento.target.value)}
          />
        </Campo>
        <Campo rotulo="Dirección de entrega">
          <Entrada
            value={direccion}
            placeholder="Calle, número, piso…"
            onChange={(evento) => ponerDireccion(evento.target.value)}
          />
        </Campo>
        <Campo rotulo="Teléfono (opcional)">
          <Entrada
            type="tel"
            value={telefono}
            placeholder="600 000 000"
            onChange={(evento) => ponerTelefono(evento.target.value)}
          />
        </Campo>
        <Campo rotulo="El cliente paga con (€, opcional)">
          <EntradaNumero value={pagaCon} placeholder="p.ej. 50" onChange={ponerPagaCon} />
        </Campo>
      </div>
    </ModalFormulario>
  );
}
