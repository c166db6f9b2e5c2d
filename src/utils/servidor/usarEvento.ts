import { useEffect } from 'react';
import type { Eventos, NombreDeEvento } from '../../../comun/eventos.ts';
import { usarUltima } from '../usarUltima.ts';
import { conectarSocket } from './conectarSocket.ts';

/** Calls the latest function on every real-time event of that name while the screen is shown. */
export function usarEvento<N extends NombreDeEvento>(
  evento: N,
  alLlegar: (datos: Eventos[N], acusar?: (respuesta: unknown) => void) => void,
): void {
  const ultima = usarUltima(alLlegar);
  useEffect(() => {
    const socket = conectarSocket();
    const oir = (datos: Eventos[N], acusar?: (respuesta: unknown) => void) => ultima.current(datos, acusar);
    socket.on<string>(evento, oir);
    return () => {
      socket.off<string>(evento, oir);
    };
  }, [evento, ultima]);
}
