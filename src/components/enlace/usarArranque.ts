import { useState } from 'react';
import type { EstadoArranqueMaster } from '../../../comun/tipos/enlace.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { usarSondeo } from '../../utils/usarSondeo.ts';

const SONDEO_MS = 700;
const PLAZO_SERVIDOR_LOCAL_MS = 30_000;

export type Arranque = ReturnType<typeof usarArranque>;

/** Follows the principal's wait for the central server. The poll keeps the count of seconds going. */
export function usarArranque() {
  const [master, ponerMaster] = useState<EstadoArranqueMaster | null>(null);
  const [desde] = useState(Date.now);
  const [inalcanzable, ponerInalcanzable] = useState(false);
  const { ocupado, error, ejecutar } = usarAccion();

  usarEvento('arranque:master', ponerMaster);
  usarSondeo(async () => {
    try {
      ponerMaster(await clienteApi.getArranqueMaster());
    } catch {
      ponerInalcanzable(Date.now() - desde > PLAZO_SERVIDOR_LOCAL_MS);
    }
  }, SONDEO_MS);

  const pedir = (accion: () => Promise<EstadoArranqueMaster>) => () =>
    ejecutar(async () => ponerMaster(await accion()));

  return {
    master,
    inalcanzable,
    ocupado,
    error,
    reintentar: pedir(clienteApi.reintentarArranqueMaster),
    abrirSinConexion: pedir(clienteApi.abrirSinConexion),
  };
}
