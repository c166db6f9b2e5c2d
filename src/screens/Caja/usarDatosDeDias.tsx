import type { ReactNode } from 'react';
import type { NombreDeEvento } from '../../../comun/eventos.ts';
import { BotonRefrescar } from '../../components/BotonRefrescar.tsx';
import { esLargo, type RangoDeDias } from '../../utils/rangoDeDias.ts';
import type { ClienteApi } from '../../utils/servidor/clienteApi.ts';
import { type Datos, usarDatos } from '../../utils/servidor/usarDatos.ts';

/**
 * What some days of the tills hold, for `filtro` and what else it is asked with. Many days come again only when the
 * user says so, with `refrescar`: each sale would have them all read.
 */
export function usarDatosDeDias<T>(
  cargar: (api: ClienteApi) => Promise<T>,
  filtro: RangoDeDias & Record<string, string | number>,
  eventos: readonly NombreDeEvento[],
): Datos<T> & { refrescar: ReactNode } {
  const largo = esLargo(filtro);
  const datos = usarDatos(cargar, { claves: Object.values(filtro), eventos, pausa: largo });
  return { ...datos, refrescar: largo && <BotonRefrescar onClick={datos.recargar} /> };
}
