// How a table's rows are sorted by one of its columns.

export type ClaveDeOrden = string | number | null | undefined;

export interface Orden {
  columna: string;
  sentido: 'asc' | 'desc';
}

const TEXTOS = new Intl.Collator('es', { numeric: true, sensitivity: 'base' });

const vacia = (clave: ClaveDeOrden): boolean => clave === null || clave === undefined || clave === '';

/** In both directions equal rows keep the order they came in, and rows without a value go last. */
export function ordenarFilas<F>(
  filas: readonly F[],
  claveDe: (fila: F) => ClaveDeOrden,
  sentido: Orden['sentido'],
): F[] {
  const signo = sentido === 'asc' ? 1 : -1;
  return filas
    .map((fila) => ({ fila, clave: claveDe(fila) }))
    .sort(({ clave: a }, { clave: b }) => {
      if (vacia(a) || vacia(b)) return Number(vacia(a)) - Number(vacia(b));
      return (
        signo *
        (typeof a === 'number' && typeof b === 'number' ? a - b : TEXTOS.compare(String(a), String(b)))
      );
    })
    .map(({ fila }) => fila);
}

/** A tap on the sorted column turns it round; on another one, it starts in that column's first direction. */
export const alTocarColumna = (
  orden: Orden | null,
  columna: string,
  primero: Orden['sentido'] = 'asc',
): Orden =>
  orden?.columna === columna
    ? { columna, sentido: orden.sentido === 'asc' ? 'desc' : 'asc' }
    : { columna, sentido: primero };
