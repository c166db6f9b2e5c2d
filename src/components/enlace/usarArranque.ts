/*
 * Gathers what the start-up screen needs: the state of the master link, the state of the update
 * and whether the local server answers. Events bring changes at once, while a poll every 700 ms
 * reads the same states. The two actions write their answer straight into the master state, so the
 * screen does not wait for the next poll.
 */
import { useState } from 'react';
import type { EstadoPuerta } from '../../../comun/tipos/actualizaciones.ts';
import type { EstadoArranqueMaster } from '../../../comun/tipos/enlace.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { usarSondeo } from '../../utils/usarSondeo.ts';
import { tocaActualizar } from './decidirArranque.ts';

const SONDEO_MS = 700;
const PLAZO_SERVIDOR_LOCAL_MS = 30_000;

export type Arranque = ReturnType<typeof usarArranque>;

/** Follows the principal's two steps. The poll keeps the count of seconds going. */
export function usarArranque() {
  const [master, ponerMaster] = useState<EstadoArranqueMaster | null>(null);
  const [actualizacion, ponerActualizacion] = useState<EstadoPuerta | null>(null);
  // Date.now is passed uncalled, so React calls it once and the moment of mounting stays fixed.
  const [desde] = useState(Date.now);
  const [inalcanzable, ponerInalcanzable] = useState(false);
  const { ocupado, error, ejecutar } = usarAccion();

  usarEvento('arranque:master', ponerMaster);
  usarEvento('actualizacion:arranque', ponerActualizacion);
  usarSondeo(async () => {
    try {
      const primero = await clienteApi.getArranqueMaster();
      // Both at once, so that a start with nothing to wait for does not flash the second step.
      if (tocaActualizar(primero)) ponerActualizacion(await clienteApi.getEstadoArranque());
      // Set only after the update state has arrived; if that second request fails, the master
      // state is not changed either.
      ponerMaster(primero);
    } catch {
      // Failures are expected while the server starts: one at 12 seconds gives false, one at 31
      // seconds gives true.
      ponerInalcanzable(Date.now() - desde > PLAZO_SERVIDOR_LOCAL_MS);
    }
  }, SONDEO_MS);

  // Returns a handler, not a promise, so that the request starts on the click and runs inside
  // ejecutar.
  const pedir = (accion: () => Promise<EstadoArranqueMaster>) => () =>
    ejecutar(async () => ponerMaster(await accion()));

  return {
    master,
    actualizacion,
    inalcanzable,
    ocupado,
    error,
    reintentar: pedir(clienteApi.reintentarArranqueMaster),
    abrirSinConexion: pedir(clienteApi.abrirSinConexion),
  };
}
