// What the options of a product may be linked to: other products of the menu, and stock articles.
import { createContext, useMemo, useState } from 'react';
import type { CartaDeCanal } from '../../../../comun/cartas.ts';
import { compararNombres } from '../../../../comun/orden.ts';
import type { ProductoCompleto } from '../../../../comun/tipos/producto.ts';
import type { ArticuloStock, CambioDeArticulo } from '../../../../comun/tipos/stock.ts';
import {
  agruparArticulos,
  type NombreDeArticulo,
  reemplazarArticulo,
} from '../../../utils/catalogo/articulos.ts';
import { CARTA_POR_ID } from '../../../utils/catalogo/cartasDeCanal.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import { type ClienteApi, clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarFijas } from '../../../utils/usarFijas.ts';
import { usarPorValor } from '../memoPorValor.ts';
import { CAMBIOS_DEL_CATALOGO } from '../usarCatalogo.ts';

type Enlazable = Pick<ProductoCompleto, 'id' | 'nombre' | 'ingredientes'>;
export type Enlaces = ReturnType<typeof usarEnlaces>['enlaces'];

/** How each article stands now, by its reference. Sales change it all day, and only the stock controls read it. */
export const ExistenciasDeArticulos = createContext<ReadonlyMap<string, ArticuloStock>>(new Map());

/** `enlaces` is the same record until a name or a list changes: neither typing nor a sale draws every line again. */
export function usarEnlaces(
  producto: ProductoCompleto | undefined,
  carta: CartaDeCanal,
  sinGestion: boolean,
  ponerError: (error: string) => void,
) {
  const deLaCarta = usarPorValor(
    usarDatos((api) => leerEnlazables(api, producto, carta), {
      eventos: ['productos:cambio', 'carta:actualizada'],
    }).datos,
  );
  const articulos = usarDatos((api) => api.getArticulos(true), CAMBIOS_DEL_CATALOGO);
  const leidos = articulos.datos;
  const existencias = useMemo(() => new Map(leidos?.map((articulo) => [articulo.ref, articulo])), [leidos]);
  const nombres = usarPorValor(useMemo(() => leidos?.map(soloElNombre) ?? [], [leidos]));
  /** Picked in the search of articles, which also finds products of other menus. */
  const [buscados, ponerBuscados] = useState<Enlazable[]>([]);
  const acciones = usarFijas({
    recordarProducto: ({ id, nombre }: NombreDeArticulo) =>
      ponerBuscados([...buscados, { id, nombre, ingredientes: [] }]),
    /** It acts at once, whether the product is saved later or not. */
    async cambiarArticulo(ref: string, cambio: CambioDeArticulo) {
      try {
        const nuevo = await clienteApi.actualizarArticulo(ref, cambio);
        articulos.poner((antes) => reemplazarArticulo(antes, nuevo));
        ponerError('');
      } catch (fallo) {
        ponerError(mensajeDeError(fallo));
      }
    },
  });

  const propio = producto?.id;
  const enlaces = useMemo(() => {
    const porId = new Map([...buscados, ...(deLaCarta ?? [])].map((otro) => [otro.id, otro]));
    porId.delete(propio ?? 0);
    return {
      ...acciones,
      sinGestion,
      refPropia: `p${propio}`,
      productos: [...porId.values()].sort((a, b) => compararNombres(a.nombre, b.nombre)),
      articulos: nombres,
      articulosPorTipo: agruparArticulos(nombres),
    };
  }, [acciones, sinGestion, propio, buscados, deLaCarta, nombres]);
  return { enlaces, existencias };
}

const soloElNombre = ({ ref, id, tipo, categoria, nombre, simple }: NombreDeArticulo): NombreDeArticulo => ({
  ref,
  id,
  tipo,
  categoria,
  nombre,
  simple,
});

/** An option that is saved may be a product of another menu. */
async function leerEnlazables(
  api: ClienteApi,
  producto: ProductoCompleto | undefined,
  carta: CartaDeCanal,
): Promise<Enlazable[]> {
  const productos = await api.getProductos(null, { canal: CARTA_POR_ID[carta].canal });
  const faltan = new Set(
    producto?.grupos.flatMap(({ opciones }) => opciones.flatMap((o) => o.producto_id ?? [])),
  );
  for (const { id } of productos) faltan.delete(id);
  const deOtras = faltan.size ? (await api.getProductos()).filter(({ id }) => faltan.has(id)) : [];
  return [...productos, ...deOtras].map(({ id, nombre, ingredientes }) => ({ id, nombre, ingredientes }));
}
