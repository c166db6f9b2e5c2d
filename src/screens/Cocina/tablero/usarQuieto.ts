import { useEffect, useReducer, useRef } from 'react';
import { usarUltima } from '../../../utils/usarUltima.ts';

/** The click of a tap is aimed a moment after the finger has left. */
const TRAS_SOLTAR_MS = 80;

/** The value as it was when a finger came down, until it is lifted. `alTocar` goes on the zone's `onPointerDown`. */
export function usarQuieto<T>(valor: T): [T, alTocar: () => void] {
  const ultimo = usarUltima(valor);
  const retenido = useRef<{ valor: T } | null>(null);
  const espera = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [, redibujar] = useReducer((veces: number) => veces + 1, 0);

  useEffect(() => {
    function soltar() {
      if (!retenido.current) return;
      // Quick touches elsewhere do not put it off.
      espera.current ??= setTimeout(() => {
        retenido.current = null;
        espera.current = undefined;
        redibujar();
      }, TRAS_SOLTAR_MS);
    }
    const escucha = new AbortController();
    const { signal } = escucha;
    for (const fin of ['pointerup', 'pointercancel'])
      window.addEventListener(fin, soltar, { capture: true, signal });
    window.addEventListener('blur', soltar, { signal });
    return () => {
      escucha.abort();
      clearTimeout(espera.current);
    };
  }, []);

  function alTocar() {
    clearTimeout(espera.current);
    espera.current = undefined;
    retenido.current ??= { valor: ultimo.current };
  }

  return [retenido.current ? retenido.current.valor : valor, alTocar];
}
