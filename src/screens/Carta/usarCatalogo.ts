// What the editor shows of the catalogue, kept current: one menu, and the products of one of its families.
import { useEffect, useState } from 'react';
import { CARTAS, type CartaDeCanal, esCarta } from '../../../comun/cartas.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { familiaEnCarta, productoEnCarta } from '../../utils/catalogo/cartasDeCanal.ts';
import { guardarTextoLocal, leerTextoLocal, recordarEstado } from '../../utils/memoria.ts';
import { type ClienteApi, clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarPorValor } from './memoPorValor.ts';
import { type Avisos, usarFalloDeCarga } from './usarAvisos.ts';

export const CAMBIOS_DEL_CATALOGO = {
  ambitos: ['catalogo'],
  eventos: ['carta:actualizada', 'productos:cambio', 'stock:cambio', 'gestion:agotados'],
} as const;

/** Sales move the stock all day, and change neither the counts nor the rates. */
const CAMBIOS_DE_LA_CARTA = { ambitos: ['catalogo'], eventos: ['carta:actualizada'] } as const;

const CLAVE_PESTANA = 'carta_pestana_canal';

export type Catalogo = ReturnType<typeof usarCatalogo>;

export function usarCatalogo(avisos: Avisos) {
  const [carta, ponerCarta] = useState<CartaDeCanal>(() => {
    const guardada = leerTextoLocal(CLAVE_PESTANA);
    return esCarta(guardada) ? guardada : 'local';
  });
  const [elegida, elegirFamilia] = recordarEstado<number | null>('carta_familia', null);
  const todas = usarDatos((api) => api.getCategorias(), CAMBIOS_DE_LA_CARTA);
  const familias = todas.datos?.filter((familia) => familiaEnCarta(carta, familia));
  const familia = familias?.find(({ id }) => id === elegida) ?? familias?.[0];
  // The first family stands in for a missing choice once: dragged further down, it is still the one on show.
  useEffect(() => {
    if (familia && familia.id !== elegida) elegirFamilia(familia.id);
  });
  const suyos = usarDatos(async (api) => (familia ? api.getProductos(familia.id) : []), {
    ...CAMBIOS_DEL_CATALOGO,
    claves: [familia?.id],
  });
  const cuentas = usarDatos(contarProductos, CAMBIOS_DE_LA_CARTA);
  const sinIva = usarDatos(
    async (api) => (await api.getIvaProductos()).contadores.sin_iva,
    CAMBIOS_DE_LA_CARTA,
  );
  const cocinas = usarPorValor(
    usarDatos((api) => api.getCocinas(), { eventos: ['cocinas:actualizadas'] }).datos ?? [],
  );
  usarFalloDeCarga(avisos, todas.error || suyos.error);

  /** The new order shows at once; only the rows on show are sent, and the others keep their places. */
  function reordenar<E extends { id: number }>(
    lista: ReturnType<typeof usarDatos<E[]>>,
    enviar: (orden: number[]) => Promise<unknown>,
  ) {
    return (ordenados: E[]) => {
      const ids = ordenados.map(({ id }) => id);
      lista.poner((antes = []) => [...ordenados, ...antes.filter(({ id }) => !ids.includes(id))]);
      return avisos.intentar(() => enviar(ids).finally(lista.recargar));
    };
  }

  return {
    carta,
    cambiarCarta(otra: CartaDeCanal) {
      ponerCarta(otra);
      guardarTextoLocal(CLAVE_PESTANA, otra);
    },
    /** Undefined until they are read, as the products are. */
    familias,
    familia,
    elegirFamilia,
    productos: suyos.alDia ? suyos.datos?.filter((producto) => productoEnCarta(carta, producto)) : undefined,
    cuentas: cuentas.error ? undefined : cuentas.datos,
    sinIva: sinIva.datos ?? 0,
    cocinas,
    reordenarFamilias: reordenar(todas, clienteApi.reorderCategorias),
    reordenarProductos: reordenar(suyos, clienteApi.reorderProductos),
    /** A sheet opened again before the list is read must not start from what it had before its save. */
    ponerProducto: (guardado: ProductoCompleto) =>
      suyos.poner((antes) => antes?.map((producto) => (producto.id === guardado.id ? guardado : producto))),
    recargarProductos: suyos.recargar,
    recargar: () => Promise.all([todas, suyos, cuentas, sinIva].map(({ recargar }) => recargar())),
  };
}

/** Products of each menu; counted here when the server will not count them. */
async function contarProductos(api: ClienteApi): Promise<Map<CartaDeCanal, number>> {
  try {
    const { cartas } = await api.getCartas();
    return new Map(CARTAS.map((carta) => [carta, cartas[carta].productos]));
  } catch {
    const [familias, productos] = await Promise.all([api.getCategorias(), api.getProductos()]);
    return new Map(
      CARTAS.map((carta) => {
        const ids = new Set(familias.filter((familia) => familiaEnCarta(carta, familia)).map(({ id }) => id));
        return [carta, productos.filter((p) => ids.has(p.categoria_id) && productoEnCarta(carta, p)).length];
      }),
    );
  }
}
