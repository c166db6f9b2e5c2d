import { useCallback, useEffect, useRef, useState } from 'react';
import type { Ambito, NombreDeEvento } from '../../../comun/eventos.ts';
import { mensajeDeError } from '../errores.ts';
import { usarUltima } from '../usarUltima.ts';
import { type ClienteApi, clienteApi, clienteApiDeFondo } from './clienteApi.ts';
import { usarAvisoDeCambios } from './usarAvisoDeCambios.ts';

interface Estado<T> {
  datos: T | undefined;
  error: string;
  cargando: boolean;
  /** The keys that the data were loaded for. */
  de?: string;
}

export interface Datos<T> extends Omit<Estado<T>, 'de'> {
  /** False from a change of keys until their answer: what is on show meanwhile belongs to the former ones. */
  alDia: boolean;
  /** Asks again, for a user who wants to see it now. */
  recargar(): Promise<void>;
  /** Replaces the data with what an action has answered. */
  poner(cambio: (datos: T | undefined) => T | undefined): void;
}

/**
 * What a screen shows of the server, kept current. The first load may ask the user for a PIN; the reloads behind
 * his back never do, and an old answer never replaces a newer one, nor does one to former keys.
 */
export function usarDatos<T>(
  cargar: (api: ClienteApi) => Promise<T>,
  opciones: {
    ambitos?: readonly Ambito[];
    eventos?: readonly NombreDeEvento[];
    /** Loads again when one of these changes. */
    claves?: readonly (string | number | boolean | null | undefined)[];
    /** Also reloads this often. */
    cadaMs?: number;
    /** While it is true, nothing reloads by itself. */
    pausa?: boolean;
  } = {},
): Datos<T> {
  const [{ de, ...estado }, ponerEstado] = useState<Estado<T>>({
    datos: undefined,
    error: '',
    cargando: true,
  });
  /** Requests are numbered; answers up to the number of the data on show are out of date. */
  const pedidas = useRef(0);
  const vigente = useRef(0);
  /** The highest request that has ended, well or badly. */
  const acabada = useRef(0);
  /** The last request, when `poner` has made its answer out of date. */
  const adelantada = useRef(0);
  const clave = JSON.stringify(opciones.claves ?? []);
  const ultima = usarUltima({ cargar, clave });

  const pedir = useCallback(
    async (api: ClienteApi): Promise<void> => {
      const mia = ++pedidas.current;
      const { cargar, clave } = ultima.current;
      try {
        const datos = await cargar(api);
        if (mia <= vigente.current) return;
        vigente.current = mia;
        ponerEstado({ datos, error: '', cargando: false, de: clave });
      } catch (fallo) {
        if (mia !== pedidas.current) return;
        ponerEstado((antes) => ({ ...antes, error: mensajeDeError(fallo), cargando: false }));
      } finally {
        acabada.current = Math.max(acabada.current, mia);
        if (mia === adelantada.current && mia === pedidas.current) void pedir(clienteApiDeFondo);
      }
    },
    [ultima],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys are what a new load depends on.
  useEffect(() => {
    void pedir(clienteApi);
    return () => {
      vigente.current = pedidas.current;
      adelantada.current = 0;
    };
  }, [pedir, clave]);
  const refrescar = usarUltima(() => opciones.pausa || void pedir(clienteApiDeFondo));
  usarAvisoDeCambios(opciones.ambitos ?? [], () => refrescar.current(), opciones.eventos);
  const { cadaMs } = opciones;
  useEffect(() => {
    if (!cadaMs) return;
    const reloj = setInterval(() => refrescar.current(), cadaMs);
    return () => clearInterval(reloj);
  }, [cadaMs, refrescar]);

  return {
    ...estado,
    alDia: de === clave,
    recargar: () => pedir(clienteApi),
    poner(cambio) {
      // An answer still on its way is older than this, but it may tell of more: it is asked for again when it
      // comes, once for a whole burst of changes. One that failed is asked for again now.
      const ultimaPedida = pedidas.current;
      const fallida = acabada.current === ultimaPedida && vigente.current < ultimaPedida;
      adelantada.current = ultimaPedida;
      vigente.current = ultimaPedida;
      if (fallida) void pedir(clienteApiDeFondo);
      ponerEstado((antes) => ({ ...antes, datos: cambio(antes.datos), cargando: false }));
    },
  };
}
