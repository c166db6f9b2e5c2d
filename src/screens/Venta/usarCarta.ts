import { useEffect, useMemo } from 'react';
import type { Canal } from '../../../comun/tipos/canales.ts';
import type { FamiliaCompleta } from '../../../comun/tipos/familia.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { usarAjustes } from '../../utils/ajustes/ajustes.ts';
import { canalActual } from '../../utils/servidor/baseApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';

interface DatosDeCarta {
  familias: FamiliaCompleta[];
  productos: ProductoCompleto[];
}

/** Each menu as it was last read: a screen that comes back shows it at once. */
const ultimas = new Map<Canal, DatosDeCarta>();

interface Carta {
  /** Only those with something to sell. */
  familias: FamiliaCompleta[];
  productos: readonly ProductoCompleto[];
  cargando: boolean;
  inventarioHabilitado: boolean;
  recargar(): Promise<void>;
}

/** The menu of a channel, kept current. The channel stays the same for the life of the component. */
export function usarCarta(
  ponerMal: (cambio: (antes: string) => string) => void,
  canal: Canal = canalActual(),
): Carta {
  const { datos, error, recargar } = usarDatos(
    async (api): Promise<DatosDeCarta> => {
      const [familias, productos] = await Promise.all([
        api.getCategorias({ canal }),
        api.getProductos(null, { canal }),
      ]);
      return { familias, productos };
    },
    {
      ambitos: ['catalogo'],
      eventos: ['carta:actualizada', 'productos:cambio', 'stock:cambio', 'gestion:agotados'],
    },
  );
  if (datos) ultimas.set(canal, datos);
  const ultima = ultimas.get(canal);
  const { familias = [], productos = [] } = ultima ?? {};

  useEffect(() => {
    if (!error) return;
    ponerMal(() => error);
    // It leaves by itself once the menu can be read again.
    return () => ponerMal((antes) => (antes === error ? '' : antes));
  }, [error, ponerMal]);

  return {
    familias: useMemo(() => {
      const conProductos = new Set(productos.map(({ categoria_id }) => categoria_id));
      return familias.filter(({ id }) => conProductos.has(id));
    }, [familias, productos]),
    productos,
    cargando: !ultima,
    inventarioHabilitado: usarAjustes().inventario_habilitado !== 'no',
    recargar,
  };
}
