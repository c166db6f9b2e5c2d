import { useCallback, useEffect, useRef, useState } from 'react';
import { mensajeDeError } from '../errores.ts';
import { usarUltima } from '../usarUltima.ts';
import { type ClienteApi, clienteApi, clienteApiDeFondo } from './clienteApi.ts';
import { usarAvisoDeCambios } from './usarAvisoDeCambios.ts';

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
  /** Requests are numbered; answers up to the number of the data on show are out of date. */
  const pedidas = useRef(0);
  const vigente = useRef(0);
  const ultima = usarUltima(cargar);

  const pedir = useCallback(
    async (api: ClienteApi) => {
      const mia = ++pedidas.current;
      try {
        const datos = await ultima.current(api);
        if (mia <= vigente.current) return;
        vigente.current = mia;
        ponerEstado({ datos, error: '', cargando: false });
      } catch (fallo) {
        if (mia !== pedidas.current) return;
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
      vigente.current = pedidas.current;
    };
  }, [pedir, clave]);
  usarAvisoDeCambios(opciones.ambitos ?? [], () => void pedir(clienteApiDeFondo), opciones.eventos);

  return {
    ...estado,
    recargar: () => pedir(clienteApi),
    poner(cambio) {
      // An answer still on its way is older than this, but it may tell of more: it is asked for again.
      const enCamino = pedidas.current > vigente.current;
      vigente.current = pedidas.current;
      ponerEstado((antes) => ({ ...antes, datos: cambio(antes.datos), cargando: false }));
      if (enCamino) void pedir(clienteApiDeFondo);
    },
  };
}
