import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

const TANDA = 300;

/** The first rows of a list that may have tens of thousands, which would freeze the window. Paper gets them all. */
export function usarTandas<F>(filas: readonly F[], primeraTanda = TANDA) {
  const [tope, ponerTope] = useState(primeraTanda);
  const [imprimiendo, ponerImprimiendo] = useState(false);
  useEffect(() => {
    const alImprimir = ({ type }: Event) => flushSync(() => ponerImprimiendo(type === 'beforeprint'));
    const fin = new AbortController();
    window.addEventListener('beforeprint', alImprimir, { signal: fin.signal });
    window.addEventListener('afterprint', alImprimir, { signal: fin.signal });
    return () => fin.abort();
  }, []);
  const visibles = imprimiendo ? filas : filas.slice(0, tope);
  return { visibles, faltan: filas.length - visibles.length, verMas: () => ponerTope(tope * 2) };
}
