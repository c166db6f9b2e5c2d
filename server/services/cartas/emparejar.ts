// Which row of the base each family, product and link of a file stands for.
import { clave } from '../../../comun/nombres.ts';
import { numeroDe } from '../catalogo/idsEstables.ts';
import type { FilaDeArchivo } from './cartaFormato.ts';
import type { Vinculo } from './formato/grupos.ts';

/**
 * A row is matched once. Ids go first, when they count (`prefijo`); the rest goes by name among the rows left,
 * where the best `rango` wins among twins, and then the first.
 */
export function emparejar<F extends { id: number; clave: string }>(
  delArchivo: readonly FilaDeArchivo[],
  filas: readonly F[],
  prefijo: string | null,
  rango: (fila: F) => number,
): Map<FilaDeArchivo, F> {
  const parejas = new Map<FilaDeArchivo, F>();
  const libres = new Map(filas.map((fila) => [fila.id, fila]));
  for (const archivo of delArchivo) {
    const fila = prefijo && libres.get(numeroDe(archivo.idArchivo, prefijo) ?? 0);
    if (!fila) continue;
    parejas.set(archivo, fila);
    libres.delete(fila.id);
  }
  const porNombre = new Map<string, F>();
  for (const fila of libres.values()) {
    const gemela = porNombre.get(fila.clave);
    if (!gemela || rango(fila) > rango(gemela)) porNombre.set(fila.clave, fila);
  }
  for (const archivo of delArchivo) {
    const fila = porNombre.get(archivo.clave);
    if (fila && !parejas.has(archivo)) parejas.set(archivo, fila);
  }
  return parejas;
}

export interface Nombrado {
  nombre: string;
  clave: string;
}

export interface Enlazable {
  familia: Nombrado;
  producto: Nombrado;
}

/**
 * Gives the link as its product is really named: the one in the family of the product that holds the option,
 * else the first. Undefined when there is none; null when it is that very product, which cannot be its own option.
 */
export function buscadorDeVinculos(candidatos: Enlazable[]) {
  const porNombre = Map.groupBy(candidatos, ({ producto }) => producto.clave);
  return (vinculo: Vinculo, dueno: Enlazable): Vinculo | null | undefined => {
    const [nombre, familiaPedida] = [clave(vinculo.nombre), clave(vinculo.categoria)];
    const posibles = (porNombre.get(nombre) ?? []).filter(
      ({ familia }) => !familiaPedida || familia.clave === familiaPedida,
    );
    if (!posibles.length) return undefined;
    const esVecino = ({ familia }: Enlazable) => familia.clave === dueno.familia.clave;
    const elegido =
      nombre === dueno.producto.clave
        ? posibles.find((posible) => !esVecino(posible))
        : (posibles.find(esVecino) ?? posibles[0]);
    return elegido ? { nombre: elegido.producto.nombre, categoria: elegido.familia.nombre } : null;
  };
}
