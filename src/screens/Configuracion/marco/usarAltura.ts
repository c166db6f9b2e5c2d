import { type UIEvent, useEffect, useRef, useState } from 'react';
import { guardarMemoria, leerMemoria } from '../../../utils/memoria.ts';

const CLAVE = 'ajustes_altura';
/** Time for the sections to take their height. */
const ESPERA_MS = 400;

interface Altura {
  pestana: string;
  altura: number;
}

/** Props for the scrolling body, which comes back to where it was left when the screen opens on the same tab. */
export function usarAltura(pestana: string, cargado: boolean) {
  const ref = useRef<HTMLDivElement>(null);
  const [pendiente, ponerPendiente] = useState(() => leerMemoria<Altura | null>(CLAVE, null));

  useEffect(() => {
    if (!pendiente || !cargado) return;
    if (pendiente.pestana !== pestana) return ponerPendiente(null);
    const reloj = setTimeout(() => {
      // Whoever has scrolled meanwhile is where he wants to be.
      if (ref.current?.scrollTop === 0) ref.current.scrollTop = pendiente.altura;
      ponerPendiente(null);
    }, ESPERA_MS);
    return () => clearTimeout(reloj);
  }, [pendiente, cargado, pestana]);

  function onScroll({ currentTarget }: UIEvent<HTMLDivElement>) {
    if (!pendiente) guardarMemoria(CLAVE, { pestana, altura: currentTarget.scrollTop } satisfies Altura);
  }

  return { ref, onScroll };
}
