import { useEffect } from 'react';
import type { NombreDeEvento } from '../../../comun/eventos.ts';
import { usarUltima } from '../usarUltima.ts';
import { conectarSocket } from './conectarSocket.ts';

/**
 * Runs once after each burst of these events, when `calmaMs` have passed without one. Unlike `usarAvisoDeCambios`,
 * nothing else sets it off. The list must be a constant.
 */
export function usarRafaga(eventos: readonly NombreDeEvento[], calmaMs: number, alAcabar: () => void): void {
  const ultima = usarUltima(alAcabar);
  useEffect(() => {
    const socket = conectarSocket();
    let reloj: ReturnType<typeof setTimeout> | undefined;
    const aplazar = () => {
      clearTimeout(reloj);
      reloj = setTimeout(() => ultima.current(), calmaMs);
    };
    for (const evento of eventos) socket.on<string>(evento, aplazar);
    return () => {
      clearTimeout(reloj);
      for (const evento of eventos) socket.off<string>(evento, aplazar);
    };
  }, [eventos, calmaMs, ultima]);
}
