import { useState } from 'react';
import { type BorradoDePedidos, PALABRA_DE_CONFIRMACION } from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { COCINA_CON_COMANDA } from '../textosPedido.ts';
import estilos from './borrados.module.css';

export interface PeticionDeBorrado {
  /** The orders that were on show when the button was tapped: later ones are not touched. */
  ids: number[];
  /** Where they are on show: "la columna «Finalizado» de Local". */
  donde: string;
  /** How many of them a kitchen has on paper and is still at work on. */
  enCocina: number;
}

interface PropsDeBorrar extends PeticionDeBorrado {
  onClose(): void;
  onHecho(borrado: BorradoDePedidos): void;
}

export function ModalBorrarPedidos({ ids, donde, enCocina, onClose, onHecho }: PropsDeBorrar) {
  const [palabra, ponerPalabra] = useState('');
  const { ocupado, error, ejecutar } = usarAccion();
  const uno = ids.length === 1;
  return (
    <ModalFormulario
      titulo="Borrar pedidos"
      enviar={ocupado ? 'Borrando…' : uno ? 'Borrar el pedido' : 'Borrar los pedidos'}
      listo={ids.length > 0 && palabra.trim().toUpperCase() === PALABRA_DE_CONFIRMACION}
      ocupado={ocupado}
      alEnviar={() =>
        ejecutar(async () => onHecho(await clienteApi.borrarTodosLosPedidos(PALABRA_DE_CONFIRMACION, ids)))
      }
      alCerrar={onClose}
    >
      {error && <Banda tipo="mal">{error}</Banda>}
      <b>
        {uno ? 'Se borrará el pedido que se ve' : `Se borrarán los ${ids.length} pedidos que se ven`} ahora en{' '}
        {donde}.
      </b>
      <ul className={estilos.consecuencias}>
        {enCocina > 0 && (
          <li>
            <b>{uno ? COCINA_CON_COMANDA : `La cocina ya tiene la comanda de ${enCocina}: avísala.`}</b>
          </li>
        )}
        <li>Los demás pedidos no se tocan.</li>
        <li>Desaparecerán del tablero, del Historial, de Caja y de los Informes.</li>
        <li>Se pueden recuperar en «Borrados».</li>
      </ul>
      <p className={estilos.nota}>
        Justo antes se guarda una copia de la base de datos junto a ella, por si fuera un error.
      </p>
      <Campo rotulo={`Para confirmar, escribe ${PALABRA_DE_CONFIRMACION}`}>
        <Entrada
          data-foco
          value={palabra}
          spellCheck={false}
          placeholder={PALABRA_DE_CONFIRMACION}
          onChange={(evento) => ponerPalabra(evento.target.value)}
        />
      </Campo>
    </ModalFormulario>
  );
}
