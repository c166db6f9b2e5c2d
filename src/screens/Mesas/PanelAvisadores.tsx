/*
 * Shows which pagers are held and by which order, and lets a held one be freed. The number of
 * pagers comes from the parent, while the orders that hold them are read here, and order events
 * are named for that query because they can change who holds what. Freeing asks first, changes the
 * order on the server and then reloads the list.
 */
import type { ReactNode } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { AvisadorEnUso } from '../../../comun/tipos/avisador.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { clases } from '../../utils/clases.ts';
import { listaAvisadores } from '../../utils/pedido/avisadores.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import estilos from './MesasScreen.module.css';

/** Every pager with the order that holds it; one above the count still shows while it is held. */
export function PanelAvisadores({ cantidad, acciones }: { cantidad: number; acciones: ReactNode }) {
  const leidos = usarDatos((api) => api.getAvisadores(), {
    eventos: ['pedido:nuevo', 'pedido:actualizado', 'pedido:eliminado'],
  });
  const { error, ponerError, ejecutar } = usarAccion();
  const en_uso = leidos.datos?.en_uso ?? [];
  // With 10 pagers and the numbers 3 and 12 held this is 12, so that 12 gets a cell too. The count
  // of free ones looks at the first 10 cells only, and gives 9. With none held it is simply
  // cantidad.
  const ultimo = Math.max(cantidad, ...en_uso.map(({ avisador }) => avisador));
  const celdas = listaAvisadores({ cantidad: ultimo, en_uso });

  async function liberar(uso: AvisadorEnUso) {
    const seguro = await preguntar({
      titulo: `¿Liberar el avisador ${uso.avisador}?`,
      texto: `El pedido #${numeroDePedido(uso)} sigue, pero sin avisador.`,
      seguir: 'Liberar',
    });
    if (!seguro) return;
    // The reload waits for the change to succeed; started beside it, it could still read the pager
    // as held by this order.
    await ejecutar(async () => {
      await clienteApi.cambiarAvisadorPedido(uso.pedido_id, null);
      await leidos.recargar();
    });
  }

  // The error of an action takes precedence over that of the query. Closing the banner just clears
  // the first, but for the second it reads the pagers again.
  return (
    <>
      {(error || leidos.error) && (
        <Banda tipo="mal" alCerrar={error ? () => ponerError('') : leidos.recargar}>
          {error || leidos.error}
        </Banda>
      )}
      <div className={estilos.cabeza}>
        <p>
          <b>{en_uso.length}</b> cogidos ·{' '}
          <b>{celdas.slice(0, cantidad).filter(({ ocupado }) => !ocupado).length}</b> libres
        </p>
        {acciones}
      </div>
      <ul className={estilos.rejilla}>
        {celdas.map(({ numero, ocupado }) => (
          <li key={numero} className={clases(estilos.avisador, ocupado && estilos.cogido)}>
            <b>{numero}</b>
            {ocupado ? (
              <>
                Pedido #{numeroDePedido(ocupado)} · {formatoEuros(ocupado.total)}
                <Boton ocupado="Liberando…" onClick={() => liberar(ocupado)}>
                  Liberar
                </Boton>
              </>
            ) : (
              'Libre'
            )}
          </li>
        ))}
      </ul>
    </>
  );
}
