import { useEffect } from 'react';
import { usarUltima } from '../usarUltima.ts';
import { conectarSocket } from './conectarSocket.ts';

/** Calls the latest function on every real-time event of that name while the screen is shown. */
export function usarEvento<D = unknown>(
  evento: string,
  alLlegar: (datos: D, acusar?: (respuesta: unknown) => void) => void,
): void {
  const ultima = usarUltima(alLlegar);
  useEffect(() => {
    const socket = conectarSocket();
    const oir = (datos: D, acusar?: (respuesta: unknown) => void) => ultima.current(datos, acusar);
    socket.on(evento, oir);
    return () => {
      socket.off(evento, oir);
    };
  }, [evento, ultima]);
}
