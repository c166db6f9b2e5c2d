import { lazy, Suspense, useState } from 'react';
import { guardarAjuste, usarAjustes } from '../../utils/ajustes/ajustes.ts';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { usarSesion } from '../../utils/sesion/almacenSesion.ts';

const CLAVE = 'asistente_pendiente';

const Asistente = lazy(async () => ({ default: (await import('./primerosPasos/Asistente.tsx')).Asistente }));

/** The first steps of a new principal, until they are finished or skipped; only who may change settings sees them. */
export function PrimerosPasos() {
  const ajustes = usarAjustes();
  const { usuario } = usarSesion().sesion;
  const [terminado, ponerTerminado] = useState(false);
  if (terminado || ajustes[CLAVE] !== 'si' || esModoTerminal() || (usuario && usuario.rol !== 'dueno'))
    return null;

  async function terminar() {
    // A failure must not keep the till closed: the steps come back at the next start.
    await guardarAjuste(CLAVE, 'no').catch(() => {});
    ponerTerminado(true);
  }

  return (
    <Suspense>
      <Asistente alTerminar={terminar} />
    </Suspense>
  );
}
