import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

export const TANDA = 300;

/** Rows that are not here yet, and what brings them. */
export interface MasFilas {
  faltan: number;
  verMas(): void;
}

/**
 * The first rows of a list that may have tens of thousands, which would freeze the window. Paper gets them all. With
 * `mas` the list comes from the server in such parts, and all that has come shows.
 */
export function usarTandas<F>(
  filas: readonly F[],
  { primeraTanda = TANDA, mas }: { primeraTanda?: number; mas?: MasFilas } = {},
): MasFilas & { visibles: readonly F[] } {
  const [tope, ponerTope] = useState(primeraTanda);
  const [imprimiendo, ponerImprimiendo] = useState(false);
  useEffect(() => {
    const alImprimir = ({ type }: Event) => flushSync(() => ponerImprimiendo(type === 'beforeprint'));
    const fin = new AbortController();
    window.addEventListener('beforeprint', alImprimir, { signal: fin.signal });
    window.addEventListener('afterprint', alImprimir, { signal: fin.signal });
    return () => fin.abort();
  }, []);
  if (mas) return { ...mas, visibles: filas };
  const visibles = imprimiendo ? filas : filas.slice(0, tope);
  return { visibles, faltan: filas.length - visibles.length, verMas: () => ponerTope(tope * 2) };
}
