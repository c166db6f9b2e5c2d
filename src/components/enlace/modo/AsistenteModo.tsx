/*
 * Shows two answers, principal or terminal, and carries out the first one itself. Choosing the
 * principal stores the choice through posConfig and then restarts the program. Choosing the
 * terminal stores nothing: it swaps the two buttons for PasosDeTerminal, which does the pairing
 * and its own restart, and whose way back returns to the question.
 */
import { Monitor, Server } from 'lucide-react';
import { useState } from 'react';
import type { PosConfig } from '../../../../comun/tipos/puente.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Banda } from '../../Banda.tsx';
import { Marca } from '../../marco/Marca.tsx';
import estilos from './AsistenteModo.module.css';
import { PasosDeTerminal } from './PasosDeTerminal.tsx';

/** Asks a new installation what this PC is. Either answer ends with a restart of the program. */
export function AsistenteModo({ posConfig }: { posConfig: PosConfig }) {
  // Only selects the view. Going back unmounts PasosDeTerminal, so an address typed there is lost.
  const [terminal, ponerTerminal] = useState(false);
  const { ocupado, error, ejecutar } = usarAccion();
  const serPrincipal = () =>
    ejecutar(async () => {
      // Awaited before the restart, so the program does not restart with the choice half stored.
      // If it throws, the restart is skipped and the error shows under the buttons.
      await posConfig.elegirPrincipal();
      await posConfig.restartApp();
    });

  return (
    <main className={estilos.pantalla}>
      <div className={estilos.tarjeta}>
        <Marca />
        {terminal ? (
          <PasosDeTerminal posConfig={posConfig} alVolver={() => ponerTerminal(false)} />
        ) : (
          <>
            <h1>¿Qué es este equipo?</h1>
            <p>Solo debe haber un PC principal por local. Los demás son terminales que trabajan sobre él.</p>
            <div className={estilos.dos}>
              <button type="button" className={estilos.opcion} disabled={ocupado} onClick={serPrincipal}>
                <Server aria-hidden />
                <b>PC principal</b>{' '}
                <span>Lleva los pedidos, la caja y las impresoras. Es el de siempre.</span>
              </button>
              <button
                type="button"
                className={estilos.opcion}
                disabled={ocupado}
                onClick={() => ponerTerminal(true)}
              >
                <Monitor aria-hidden />
                <b>Terminal</b> <span>Otro PC del local (barra, terraza…). Usa el principal por la red.</span>
              </button>
            </div>
            {error && <Banda tipo="mal">{error}</Banda>}
          </>
        )}
      </div>
    </main>
  );
}
