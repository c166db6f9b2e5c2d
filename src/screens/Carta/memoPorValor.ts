import { type FunctionComponent, memo, useMemo } from 'react';

/** As `memo`, but that one prop counts by its content: a reload brings new records for rows that did not change. */
export const memoPorValor = <P extends object>(registro: keyof P, Componente: FunctionComponent<P>) =>
  memo(Componente, (antes, ahora) =>
    (Object.keys(ahora) as (keyof P)[]).every(
      (prop) =>
        antes[prop] === ahora[prop] ||
        (prop === registro && JSON.stringify(antes[prop]) === JSON.stringify(ahora[prop])),
    ),
  );

/** The very same value for as long as its content is the same, however often it is read again. */
export function usarPorValor<V>(valor: V): V {
  const contenido = useMemo(() => JSON.stringify(valor), [valor]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the content stands for the value.
  return useMemo(() => valor, [contenido]);
}
