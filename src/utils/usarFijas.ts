import { useState } from 'react';
import { usarUltima } from './usarUltima.ts';

type Acciones = Record<string, (...datos: never[]) => unknown>;

/** The same functions for the life of the component, each calling its latest version: what is given them is not drawn again. */
export function usarFijas<A extends Acciones>(acciones: A): A {
  const ultimas = usarUltima(acciones);
  const [fijas] = useState(
    () =>
      Object.fromEntries(
        Object.keys(acciones).map((nombre) => [
          nombre,
          (...datos: never[]) => ultimas.current[nombre]?.(...datos),
        ]),
      ) as A,
  );
  return fijas;
}
