/*
 * Switch that opens the program when the Windows session starts. It asks the desktop bridge for
 * the current setting once, when mounted, and draws nothing until an answer arrives. Each change
 * goes back through the bridge, and the switch then shows the state that it returns, not the one
 * that was asked for.
 */
import { useEffect, useState } from 'react';
import type { Autoarranque } from '../../../../comun/tipos/puente.ts';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { puente } from '../../../utils/puente.ts';
import { Apartado } from '../piezas/Bloque.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';

const AYUDA =
  'Abre Tavol automáticamente al iniciar sesión en Windows, para que la conexión con el master se restablezca sola tras un reinicio. Si quieres que arranque sin que nadie inicie sesión, configura además el inicio de sesión automático de Windows (ver README).';

/** Outside the desktop program there is nothing to show. */
export function ArranqueConWindows() {
  const [estado, ponerEstado] = useState<Autoarranque>();
  const cambio = usarGuardado();
  useEffect(() => {
    // Without `posConfig` the whole chain is skipped, and a failed read is ignored; in both cases
    // `estado` stays undefined and the section remains hidden.
    puente.posConfig?.getAutoarranque().then(ponerEstado, () => {});
  }, []);
  if (!estado) return null;

  return (
    <Apartado
      titulo="Arranque con Windows"
      ayuda={estado.disponible ? AYUDA : 'Solo está disponible en la aplicación instalada.'}
    >
      {estado.disponible && (
        <Interruptor
          activo={estado.activo}
          disabled={cambio.ocupado}
          alCambiar={(activo) =>
            cambio.guardar(async () => ponerEstado(await puente.posConfig?.setAutoarranque(activo)))
          }
        >
          Abrir Tavol al iniciar sesión en Windows
        </Interruptor>
      )}
      <Mensajes de={cambio} />
    </Apartado>
  );
}
