// What the options of a product may be linked to: other products of the menu, and stock articles.
import { useMemo, useState } from 'react';
import type { CartaDeCanal } from '../../../../comun/cartas.ts';
import { compararNombres } from '../../../../comun/orden.ts';
import type { ProductoCompleto } from '../../../../comun/tipos/producto.ts';
import type { ArticuloStock, CambioDeArticulo } from '../../../../comun/tipos/stock.ts';
import { agruparArticulos, reemplazarArticulo } from '../../../utils/catalogo/articulos.ts';
import { CARTA_POR_ID } from '../../../utils/catalogo/cartasDeCanal.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import { type ClienteApi, clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarFijas } from '../../../utils/usarFijas.ts';
import { CAMBIOS_DEL_CATALOGO } from '../usarCatalogo.ts';

export type Enlazable = Pick<ProductoCompleto, 'id' | 'nombre' | 'ingredientes'>;
export type Enlaces = ReturnType<typeof usarEnlaces>;

/** The same record until a list changes, so that typing in one line does not draw the others again. */
export function usarEnlaces(
  producto: ProductoCompleto | undefined,
  carta: CartaDeCanal,
  sinGestion: boolean,
  ponerError: (error: string) => void,
) {
  const deLaCarta = usarDatos((api) => leerEnlazables(api, producto, carta), {
    eventos: ['productos:cambio', 'carta:actualizada'],
  }).datos;
  const articulos = usarDatos((api) => api.getArticulos(true), CAMBIOS_DEL_CATALOGO);
  /** Picked in the search of articles, which also finds products of other menus. */
  const [buscados, ponerBuscados] = useState<Enlazable[]>([]);
  const acciones = usarFijas({
    recordarProducto: ({ id, nombre }: ArticuloStock) =>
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
  return useMemo(() => {
    const porId = new Map([...buscados, ...(deLaCarta ?? [])].map((otro) => [otro.id, otro]));
    porId.delete(propio ?? 0);
    return {
      ...acciones,
      sinGestion,
      refPropia: `p${propio}`,
      productos: [...porId.values()].sort((a, b) => compararNombres(a.nombre, b.nombre)),
      articulos: articulos.datos ?? [],
      articulosPorTipo: agruparArticulos(articulos.datos ?? []),
    };
  }, [acciones, sinGestion, propio, buscados, deLaCarta, articulos.datos]);
}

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
  return faltan.size
    ? [...productos, ...(await api.getProductos()).filter(({ id }) => faltan.has(id))]
    : productos;
}
