// Which row of the base each family, product and link of a file stands for.
import { type CartaDeCanal, COLUMNAS_CARTA } from '../../../comun/cartas.ts';
import { esProductoDeSistema } from '../../../comun/filasDeSistema.ts';
import { clave } from '../../../comun/nombres.ts';
import { idSinPrefijo } from '../catalogo/idsEstables.ts';
import type { FamiliaDeArchivo, FilaDeArchivo } from './cartaFormato.ts';
import type { FamiliaLeida, ProductoLeido } from './estadoCarta.ts';
import type { Vinculo } from './formato/grupos.ts';

export interface Parejas {
  familias: Map<FilaDeArchivo, FamiliaLeida>;
  productos: Map<FilaDeArchivo, ProductoLeido>;
}

/** Among twins, the one that is in that menu already goes first, then a live one. System rows never match. */
export function emparejarArchivo(
  delArchivo: FamiliaDeArchivo[],
  guardadas: FamiliaLeida[],
  carta: CartaDeCanal | null,
  idsVigentes: boolean,
): Parejas {
  const familias = emparejar(
    delArchivo,
    guardadas.filter((familia) => !familia.deSistema),
    idsVigentes ? 'f' : null,
    ({ fila }) => (fila.eliminado ? -1 : carta ? fila[COLUMNAS_CARTA[carta].fam] : 0),
  );
  const productos = delArchivo.flatMap((familia) => [
    ...emparejar(
      familia.productos.filter(({ nombre }) => !esProductoDeSistema(nombre)),
      familias.get(familia)?.productos.filter((producto) => !producto.deSistema) ?? [],
      idsVigentes ? 'p' : null,
      ({ fila }) => (fila.eliminado ? -1 : carta ? fila[COLUMNAS_CARTA[carta].prod] : 0),
    ),
  ]);
  return { familias, productos: new Map(productos) };
}

/**
 * A row is matched once. Ids go first, when they count (`prefijo`); the rest goes by name among the rows left,
 * where the best `rango` wins among twins, and then the first.
 */
function emparejar<F extends { id: number; clave: string }>(
  delArchivo: readonly FilaDeArchivo[],
  filas: readonly F[],
  prefijo: string | null,
  rango: (fila: F) => number,
): Map<FilaDeArchivo, F> {
  const parejas = new Map<FilaDeArchivo, F>();
  const libres = new Map(filas.map((fila) => [fila.id, fila]));
  for (const archivo of delArchivo) {
    const fila = prefijo && libres.get(idSinPrefijo(archivo.idArchivo, prefijo) ?? 0);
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

interface Nombrado {
  nombre: string;
  clave: string;
}

export interface Enlazable {
  familia: Nombrado;
  producto: Nombrado;
}

/**
 * Gives the link as its product is really named: the one in the family of the product that holds the option,
 * else the one that the option names `hoy`, else the first. Undefined when there is none; null when it is that
 * very product, which cannot be its own option.
 */
export function buscadorDeVinculos(candidatos: Enlazable[]) {
  const porNombre = Map.groupBy(candidatos, ({ producto }) => producto.clave);
  return (vinculo: Vinculo, dueno: Enlazable, hoy: Vinculo | null): Vinculo | null | undefined => {
    const [nombre, familiaPedida] = [clave(vinculo.nombre), clave(vinculo.categoria)];
    const posibles = (porNombre.get(nombre) ?? []).filter(
      ({ familia }) => !familiaPedida || familia.clave === familiaPedida,
    );
    if (!posibles.length) return undefined;
    const esVecino = ({ familia }: Enlazable) => familia.clave === dueno.familia.clave;
    const otros = posibles.filter((posible) => nombre !== dueno.producto.clave || !esVecino(posible));
    const elegido =
      otros.find(esVecino) ?? otros.find(({ familia }) => familia.nombre === hoy?.categoria) ?? otros[0];
    return elegido ? { nombre: elegido.producto.nombre, categoria: elegido.familia.nombre } : null;
  };
}
