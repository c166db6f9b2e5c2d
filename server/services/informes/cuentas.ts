// The sums, shares and orders that reports and analytics are made of. Nothing here rounds.

type ConCifra<Clave extends string> = Readonly<Record<Clave, number | null>>;

/** A missing value counts as 0. */
export function suma<Clave extends string>(filas: readonly ConCifra<Clave>[], clave: Clave): number {
  let total = 0;
  for (const fila of filas) total += fila[clave] ?? 0;
  return total;
}

export const totalesDe = <Clave extends string>(
  filas: readonly ConCifra<NoInfer<Clave>>[],
  claves: readonly Clave[],
) => Object.fromEntries(claves.map((clave) => [clave, suma(filas, clave)])) as Record<Clave, number>;

/** 0 when there is nothing to divide by. */
export const entre = (total: number, partes: number): number => (partes ? total / partes : 0);

export const pct = (parte: number, todo: number): number => entre(parte, todo) * 100;

/** Equal rows keep the order that they came in, as in the next one. */
export const deMayorAMenor = <Clave extends string, Fila extends Record<Clave, number>>(
  filas: readonly Fila[],
  clave: Clave,
): Fila[] => filas.toSorted((a, b) => b[clave] - a[clave]);

export const deMenorAMayor = <Clave extends string, Fila extends Record<Clave, number>>(
  filas: readonly Fila[],
  clave: Clave,
): Fila[] => filas.toSorted((a, b) => a[clave] - b[clave]);

type Grupo<Elemento> = [Elemento, ...Elemento[]];

/** One row for each key, in the order in which the keys first appear. */
export const agrupar = <Elemento, Clave, Fila>(
  elementos: readonly Elemento[],
  claveDe: (elemento: Elemento) => Clave,
  filaDe: (grupo: Grupo<Elemento>, clave: Clave) => Fila,
): Fila[] =>
  Array.from(Map.groupBy(elementos, claveDe), ([clave, grupo]) => filaDe(grupo as Grupo<Elemento>, clave));
