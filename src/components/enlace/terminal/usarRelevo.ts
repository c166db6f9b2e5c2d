/*
 * Turns the takeover phase reported by the desktop bridge into the view to show. Pushed changes
 * and a regular reading write the same state, and a local flag hides the offer for a while.
 * Without posRelevo on the bridge the state stays undefined, and so does the view.
 */
import { useEffect, useState } from 'react';
import type { EstadoRelevo } from '../../../../comun/tipos/puente.ts';
import { puente } from '../../../utils/puente.ts';
import { usarSondeo } from '../../../utils/usarSondeo.ts';

const LECTURA_MS = 5000;
const APLAZAMIENTO_MS = 300_000;

export interface Relevo {
  estado: EstadoRelevo | undefined;
  vista: 'aviso' | 'oferta' | 'aplazada' | 'tomando' | undefined;
  aplazar(): void;
}

/** The watcher of the desktop program tells each change of phase; its figures are read again now and then. */
export function usarRelevo(): Relevo {
  const [estado, ponerEstado] = useState<EstadoRelevo>();
  const [aplazada, ponerAplazada] = useState(false);
  useEffect(() => puente.posRelevo?.alCambiar(ponerEstado), []);
  usarSondeo(async () => ponerEstado(await puente.posRelevo?.estado()), LECTURA_MS);
  // Postponing lasts 300,000 ms, five minutes, and then the offer returns if the phase still
  // allows it. Calling aplazar again meanwhile does not extend it, since the flag is already true.
  useEffect(() => {
    if (!aplazada) return;
    const reloj = setTimeout(() => ponerAplazada(false), APLAZAMIENTO_MS);
    return () => clearTimeout(reloj);
  }, [aplazada]);

  // The flag matters only in 'puede_relevar'; a warning or a takeover under way shows even while
  // postponed.
  const vistas = {
    normal: undefined,
    sin_principal: 'aviso',
    puede_relevar: aplazada ? 'aplazada' : 'oferta',
    tomando: 'tomando',
  } as const;
  return { estado, vista: estado && vistas[estado.fase], aplazar: () => ponerAplazada(true) };
}
