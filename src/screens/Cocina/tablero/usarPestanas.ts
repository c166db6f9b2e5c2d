/*
 * Joins the kitchens, the saved order and the switches into the list of tabs, and picks the one on
 * show. Kitchens come from the API and from live events; any change in these sources builds the
 * list again.
 */
import { useEffect, useMemo, useState } from 'react';
import { usarOpcionApp } from '../../../utils/ajustes/opcionesApp.ts';
import { guardarLocal, leerLocal, recordarEstado } from '../../../utils/memoria.ts';
import { clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { conectarSocket } from '../../../utils/servidor/conectarSocket.ts';
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import { COCINAS_POR_DEFECTO, ordenarPestanas, PESTANA_LOCAL, pestanasDe } from './pestanas.ts';

const CLAVE_ORDEN = 'pedidos_orden_pestanas';

function leerOrdenPestanas(): string[] {
  // What is stored may have any shape: anything but a list counts as no order, and entries that
  // are not text are dropped.
  const guardado = leerLocal<unknown>(CLAVE_ORDEN);
  return Array.isArray(guardado) ? guardado.filter((id) => typeof id === 'string') : [];
}

/** The tabs that are switched on, in the user's order, and the one on show. */
export function usarPestanas() {
  // It has to be this very constant: `pestanasDe` compares by identity to know that the kitchens
  // have not been read yet.
  const [cocinas, ponerCocinas] = useState(COCINAS_POR_DEFECTO);
  const [orden, ponerOrden] = useState(leerOrdenPestanas);
  const [recordada, elegir] = recordarEstado('pedidos_pestana', PESTANA_LOCAL.id);
  const web = usarOpcionApp('app_mostrar_solo_web');
  const kiosko = usarOpcionApp('app_mostrar_solo_kiosko');
  const cocina1 = usarOpcionApp('app_mostrar_pestana_cocina1');
  const cocina2 = usarOpcionApp('app_mostrar_pestana_cocina2');
  const repartos = !usarImpedimento('GET', '/api/repartos');

  useEffect(() => {
    // Read again on each connection, as changes may have been missed while it was cut. A failed
    // read keeps the kitchens already there.
    const leer = () => void clienteApiDeFondo.getCocinas().then(ponerCocinas, () => {});
    leer();
    const socket = conectarSocket().on('connect', leer);
    return () => {
      socket.off('connect', leer);
    };
  }, []);
  usarEvento('cocinas:actualizadas', (nuevas) => ponerCocinas(nuevas));

  const pestanas = useMemo(() => {
    const encendidas: Record<string, boolean> = { web, kiosko, cocina1, cocina2, repartos };
    // Only the tabs named above can be off; a `cocina3` would always show.
    return ordenarPestanas(pestanasDe(cocinas), orden).filter(({ id }) => encendidas[id] ?? true);
  }, [cocinas, orden, web, kiosko, cocina1, cocina2, repartos]);

  function guardarOrdenPestanas(nuevo: string[]) {
    ponerOrden(nuevo);
    guardarLocal(CLAVE_ORDEN, nuevo.length ? nuevo : undefined);
  }

  // A remembered tab that is switched off gives way to Local but is not forgotten, so it shows
  // again once it is back.
  return {
    pestanas,
    activa: pestanas.find(({ id }) => id === recordada) ?? PESTANA_LOCAL,
    elegir,
    /** The tabs that are switched off stay in the saved order, for when they come back. */
    reordenar: (ids: string[]) => guardarOrdenPestanas([...new Set([...ids, ...orden])]),
    restablecer: orden.length > 0 ? () => guardarOrdenPestanas([]) : undefined,
  };
}
