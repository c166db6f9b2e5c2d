import { CheckCheck } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import {
  type BorradoDePedidos,
  type FinalizacionDePedidos,
  PALABRA_DE_CONFIRMACION,
  type PedidoListado,
} from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { aDevolverDeLaWeb, COCINA_CON_COMANDA, estaEnCocina, textoDeDevolucionWeb } from '../textosPedido.ts';
import estilos from './borrados.module.css';
import type { PeticionDeBorrado } from './peticionDeBorrado.ts';

/**
 * ids may hold more orders than pedidos, which has only those on the board. Counts of what is
 * deleted must come from ids.
 */
interface PropsDeBorrar extends PeticionDeBorrado {
  /** Those that could be moved to «Finalizado» instead. */
  pagados: readonly PedidoListado[];
  /** Asks, where a kitchen may still be at work on them, whether they can be finished. */
  todoListo(pagados: readonly PedidoListado[]): Promise<boolean>;
  onClose(): void;
  /**
   * Gets the server's answer once the deletion has gone through; a call that fails never reaches
   * it.
   */
  onHecho(borrado: BorradoDePedidos): void;
  onFinalizados(finalizacion: FinalizacionDePedidos): void;
}

export function ModalBorrarPedidos({ ids, donde, cobrado, pedidos, pagados, ...props }: PropsDeBorrar) {
  const { todoListo, onClose, onHecho, onFinalizados } = props;
  // Compared trimmed and in upper case, so the constant itself has to be in upper case for the
  // form ever to be ready. What is sent is the constant, not the typed text.
  const [palabra, ponerPalabra] = useState('');
  // Counts only orders on the board: with 12 ids, 9 of them on the board and 2 of those in the
  // kitchen, the warning speaks of 2.
  const enCocina = pedidos.filter(estaEnCocina).length;
  const deLaWeb = aDevolverDeLaWeb(pedidos);
  // These tell of the deletion alone, since finalizar is handed to its button without passing
  // through ejecutar.
  const { ocupado, error, ejecutar } = usarAccion();
  // Picks the singular texts. With a single id the kitchen warning needs no count, so the fixed
  // sentence serves.
  const uno = ids.length === 1;

  async function finalizar() {
    // A no ends it here, before anything is sent, and the dialog stays as it was.
    if (!(await todoListo(pagados))) return;
    // Sends the ids of the paid orders, not those of the request: with 5 on show and 2 paid, those
    // 2 are finished and nothing is deleted.
    onFinalizados(await clienteApi.finalizarPagados(pagados.map(({ id }) => id)));
  }

  return (
    <ModalFormulario
      titulo="Borrar pedidos"
      enviar={ocupado ? 'Borrando…' : uno ? 'Borrar el pedido' : 'Borrar los pedidos'}
      boton={{ tono: 'quita' }}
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
      {pagados.length > 0 && (
        <Boton
          tecla
          tono="lleno"
          delicado
          icono={CheckCheck}
          ocupado="Pasando…"
          disabled={ocupado}
          onClick={finalizar}
        >
          {pagados.length === 1
            ? 'No borrar: pasar el pagado'
            : `No borrar: pasar los ${pagados.length} pagados`}{' '}
          a «Finalizado»
        </Boton>
      )}
      <ul className={estilos.consecuencias}>
        {cobrado > 0 && (
          <li>
            <b>
              {uno ? 'Tiene' : 'Tienen'} {formatoEuros(cobrado)} cobrados, que dejarán de contar en las
              ventas.
            </b>
          </li>
        )}
        {deLaWeb > 0 && (
          <li>
            <b>{textoDeDevolucionWeb(deLaWeb)}</b>
          </li>
        )}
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
          // With money at stake the question is read first: the on-screen keyboard would cover it.
          data-foco={cobrado === 0 || undefined}
          value={palabra}
          spellCheck={false}
          placeholder={PALABRA_DE_CONFIRMACION}
          onChange={(evento) => ponerPalabra(evento.target.value)}
        />
      </Campo>
    </ModalFormulario>
  );
}
