import { useLayoutEffect } from 'react';
import { usarAlmacen } from '../../../utils/almacen.ts';
import type { Novedades } from './novedades.ts';
import type { Pestana } from './pestanas.ts';
import type { TableroVivo } from './usarTablero.ts';

/** What has changed in the orders of the tab; nothing on those whose work is told on paper. */
export function usarNovedades(
  { tablero, novedades }: TableroVivo,
  { cocina, sinImpresora }: Pestana,
): Novedades {
  const suya = sinImpresora ? cocina : undefined;
  useLayoutEffect(() => {
    const mirar = () => {
      const { cargado, pedidos } = tablero.datos.leer();
      if (cargado) novedades.mirar(pedidos);
    };
    novedades.abrir(suya);
    mirar();
    return tablero.datos.suscribir(mirar);
  }, [tablero, novedades, suya]);
  return usarAlmacen(novedades.datos);
}
