// The order in which the carousel asks a product's steps, as the menu editor changes and saves it.
// A sequence holds the index of a step group or the key of a fixed step.
import type { PasoFijo, TitulosPasos } from '../../../comun/tipos/producto.ts';
import { CLAVES, ordenarPasos } from '../../../comun/titulosPasos.ts';

export type Secuencia = readonly (number | PasoFijo)[];
type Orden = NonNullable<TitulosPasos['orden']>;

export const ordenPasos = (grupos: number, orden?: TitulosPasos['orden']): Secuencia =>
  ordenarPasos(orden, grupos);

export const secuenciaAOrden = (secuencia: Secuencia): Orden =>
  secuencia.map((paso) => (typeof paso === 'number' ? '#' : paso));

const esPorDefecto = (orden: Orden): boolean => {
  const grupos = orden.filter((marca) => marca === '#').length;
  return orden.slice(grupos).join() === CLAVES.join();
};

export const ordenPorDefecto = (grupos: number, orden?: TitulosPasos['orden']): boolean =>
  esPorDefecto(secuenciaAOrden(ordenPasos(grupos, orden)));

export const ordenSinGrupo = (secuencia: Secuencia, grupo: number): Orden =>
  secuenciaAOrden(secuencia.filter((paso) => paso !== grupo));

/** A group more, right after that one. */
export const ordenConGrupoNuevo = (secuencia: Secuencia, grupo: number): Orden =>
  secuencia.flatMap((paso) => (paso === grupo ? ['#', '#'] : secuenciaAOrden([paso])) as Orden);

/** Two steps trade places; `grupos` are the old places of the groups in their new order. Null at the edges. */
export function moverPaso(
  secuencia: Secuencia,
  posicion: number,
  desplazamiento: number,
): { secuencia: Secuencia; grupos: number[] } | null {
  const movida = intercambiar(secuencia, posicion, desplazamiento);
  if (movida === secuencia) return null;
  const grupos = movida.filter((paso) => typeof paso === 'number');
  return {
    secuencia: movida.map((paso) => (typeof paso === 'number' ? grupos.indexOf(paso) : paso)),
    grupos,
  };
}

const dentroDeLista = (lista: readonly unknown[], posicion: number, desplazamiento: number): boolean =>
  posicion + desplazamiento >= 0 && posicion + desplazamiento < lista.length;

/** The very same list when either place is outside it. */
export function intercambiar<T>(lista: readonly T[], posicion: number, desplazamiento: number): readonly T[] {
  if (!dentroDeLista(lista, posicion, 0) || !dentroDeLista(lista, posicion, desplazamiento)) return lista;
  const nueva = [...lista];
  const [movido] = nueva.splice(posicion, 1, lista[posicion + desplazamiento] as T);
  nueva[posicion + desplazamiento] = movido as T;
  return nueva;
}

/** What is saved: groups without options leave no mark, and the default order is saved as none. */
export function ordenAGuardar<G>(
  grupos: readonly G[],
  orden: TitulosPasos['orden'],
  conOpciones: (grupo: G) => boolean,
): Orden | undefined {
  const marcas = secuenciaAOrden(
    ordenPasos(grupos.length, orden).filter(
      (paso) => typeof paso !== 'number' || conOpciones(grupos[paso] as G),
    ),
  );
  return esPorDefecto(marcas) ? undefined : marcas;
}
