import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Always holds the value of the last render, for listeners that outlive it. */
export function usarUltima<T>(valor: T): RefObject<T> {
  const ultima = useRef(valor);
  useLayoutEffect(() => {
    ultima.current = valor;
  });
  return ultima;
}
