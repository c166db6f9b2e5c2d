import { type FunctionComponent, memo } from 'react';

/** As `memo`, but that one prop counts by its content: a reload brings new records for rows that did not change. */
export const memoPorValor = <P extends object>(registro: keyof P, Componente: FunctionComponent<P>) =>
  memo(Componente, (antes, ahora) =>
    (Object.keys(ahora) as (keyof P)[]).every(
      (prop) =>
        antes[prop] === ahora[prop] ||
        (prop === registro && JSON.stringify(antes[prop]) === JSON.stringify(ahora[prop])),
    ),
  );
