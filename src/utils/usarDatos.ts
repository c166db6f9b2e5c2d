import { useCallback, useEffect, useRef, useState } from 'react';
import { type ClienteApi, clienteApi, clienteApiDeFondo } from './clienteApi.ts';
import { mensajeDeError } from './errores.ts';
import { usarAvisoDeCambios } from './usarAvisoDeCambios.ts';
import { usarUltima } from './usarUltima.ts';

interface Estado<T> {
  datos: T | undefined;
  error: string;
  cargando: boolean;
}

export interface Datos<T> extends Estado<T> {
  /** Asks again, for a user who wants to see it now. */
  recargar(): Promise<void>;
  /** Replaces the data with what an action has answered. */
  poner(cambio: (datos: T | undefined) => T | undefined): void;
}

/**
 * What a screen shows of the server, kept current. The first load may ask the user for a PIN; the reloads behind
 * his back never do, and an old answer never replaces a newer one.
 */
export function usarDatos<T>(
  cargar: (api: ClienteApi) => Promise<T>,
  opciones: {
    ambitos?: readonly string[];
    eventos?: readonly string[];
    /** Loads again when one of these changes. */
    claves?: readonly (string | number | boolean | null | undefined)[];
  } = {},
): Datos<T> {
  const [estado, ponerEstado] = useState<Estado<T>>({ datos: undefined, error: '', cargando: true });
  const generacion = useRef(0);
  const ultima = usarUltima(cargar);

  const pedir = useCallback(
    async (api: ClienteApi) => {
      const mia = ++generacion.current;
      try {
        const datos = await ultima.current(api);
        if (mia === generacion.current) ponerEstado({ datos, error: '', cargando: false });
      } catch (fallo) {
        if (mia !== generacion.current) return;
        ponerEstado((antes) => ({ ...antes, error: mensajeDeError(fallo), cargando: false }));
      }
    },
    [ultima],
  );

  const clave = JSON.stringify(opciones.claves ?? []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys are what a new load depends on.
  useEffect(() => {
    void pedir(clienteApi);
    return () => {
      generacion.current++;
    };
  }, [pedir, clave]);
  usarAvisoDeCambios(opciones.ambitos ?? [], () => void pedir(clienteApiDeFondo), opciones.eventos);

  return {
    ...estado,
    recargar: () => pedir(clienteApi),
    poner(cambio) {
      generacion.current++; // an answer still on its way is older than this
      ponerEstado((antes) => ({ ...antes, datos: cambio(antes.datos), cargando: false }));
    },
  };
}
