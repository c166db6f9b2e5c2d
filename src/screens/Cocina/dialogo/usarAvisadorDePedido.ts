/*
 * Loads the pagers for table orders and guards an action, such as charging, behind a question when
 * the order still needs one. `conAvisador` either runs the action at once or parks it in
 * `pregunta`, from where the dialog can carry on with it or close the question.
 */
import { useEffect, useState } from 'react';
import type { Avisadores } from '../../../../comun/tipos/avisador.ts';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { usarOpcionApp } from '../../../utils/ajustes/opcionesApp.ts';
import { avisadorObligatorio } from '../../../utils/pedido/avisadores.ts';
import { clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { estaTerminado } from '../accionesDePedido.ts';

/** The pagers of the house, and the question that stands before charging a table order that has none. */
export function usarAvisadorDePedido(pedido: PedidoListado) {
  const { id, tipo, avisador } = pedido;
  const mostrar = usarOpcionApp('app_mostrar_avisador');
  const [avisadores, ponerAvisadores] = useState<Avisadores>({ cantidad: 0, en_uso: [] });
  // The action is wrapped in an object because React would take a bare function given to the
  // setter as an updater and call it.
  const [pregunta, ponerPregunta] = useState<{ seguir(): unknown } | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another pager changes which ones are taken.
  useEffect(() => {
    if (tipo === 'mesa') clienteApiDeFondo.getAvisadores().then(ponerAvisadores, () => {});
  }, [tipo, avisador]);

  async function conAvisador(seguir: () => unknown): Promise<void> {
    if (mostrar && tipo === 'mesa' && !avisador && pedido.evento !== 'cumpleanos' && !estaTerminado(pedido)) {
      // Asks again, since pagers may have been taken meanwhile; if that fails, the last list
      // loaded decides.
      const frescos = await clienteApiDeFondo.getAvisadores().catch(() => avisadores);
      ponerAvisadores(frescos);
      if (avisadorObligatorio(true, frescos, null, id)) return ponerPregunta({ seguir });
    }
    await seguir();
  }

  return {
    avisadores,
    conCampo: tipo === 'mesa' && (avisador !== null || (mostrar && avisadores.cantidad > 0)),
    conAvisador,
    pregunta,
    cerrarPregunta: () => ponerPregunta(null),
  };
}
