// A screen that holds something unsaved is asked before another one takes its place.
import { useEffect } from 'react';
import { usarUltima } from './usarUltima.ts';

type Permiso = () => boolean | Promise<boolean>;

let permiso: Permiso | null = null;

/** `permitir` answers whether the screen that is shown may be left now. */
export function usarSalida(permitir: Permiso): void {
  const ultimo = usarUltima(permitir);
  useEffect(() => {
    const suyo = () => ultimo.current();
    permiso = suyo;
    return () => {
      if (permiso === suyo) permiso = null;
    };
  }, [ultimo]);
}

export const sePuedeSalir: Permiso = () => permiso?.() ?? true;
