import { useEffect, useState } from 'react';
import { usarAlmacen } from '../almacen.ts';
import { usarUltima } from '../usarUltima.ts';
import { type ClienteApi, clienteApi, clienteApiDeFondo } from './clienteApi.ts';
import { crearConsultaEnFila } from './consultaEnFila.ts';

/**
 * For long reads, where `usarDatos` would pile requests up: it loads when shown and when the keys change, and else
 * only when it is told to.
 */
export function usarConsulta<T>(pedir: (api: ClienteApi) => Promise<T>, claves?: object) {
  const ultima = usarUltima(pedir);
  const [{ estado, cargar, ponerError, olvidarEspera }] = useState(() =>
    crearConsultaEnFila((carga) => ultima.current(carga === 'pedida' ? clienteApi : clienteApiDeFondo)),
  );
  const clave = JSON.stringify(claves);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys are what a new load depends on.
  useEffect(() => {
    cargar('pedida');
    return olvidarEspera;
  }, [clave]);
  return { ...usarAlmacen(estado), cargar, ponerError };
}
