import { useEffect, useRef, useState } from 'react';
import type { AjustesDePantalla, CambiosDePantalla } from '../../../../comun/tipos/pantallaCliente.ts';
import type { CambiosPantallaCliente, EstadoPantallaCliente } from '../../../../comun/tipos/puente.ts';
import { puente } from '../../../utils/puente.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarUltima } from '../../../utils/usarUltima.ts';
import { anotarGuardado, usarGuardadoPropio } from '../piezas/guardadosPropios.ts';
import { usarGuardado } from '../piezas/usarGuardado.ts';

const PAUSA_MS = 500;

export type Edicion = ReturnType<typeof usarEdicion>;

/** The display's settings as the owner is changing them, and this PC's own window. */
export function usarEdicion(datos: AjustesDePantalla, ponerDatos: (nuevos: AjustesDePantalla) => void) {
  const guardado = usarGuardado();
  const [ventana, ponerVentana] = useState<EstadoPantallaCliente>();
  /** What has been typed or moved here; it stands over what is stored. */
  const [editado, ponerEditado] = useState<CambiosDePantalla>({});
  const [pendiente, ponerPendiente] = useState(false);
  const sinGuardar = useRef<CambiosDePantalla>({});
  const pausa = useRef<ReturnType<typeof setTimeout>>(undefined);

  useEffect(() => void puente.posConfig?.getPantallaCliente?.().then(ponerVentana, () => {}), []);
  const ultimoGuardar = usarUltima(guardar);
  // Whoever moves a slider and leaves at once has changed it all the same.
  useEffect(() => () => void (pausa.current && ultimoGuardar.current({})), [ultimoGuardar]);
  usarGuardadoPropio(() => void (pendiente && guardar({})));

  const hacer = (accion: () => Promise<AjustesDePantalla>, hecho?: string) =>
    guardado.guardar(async () => ponerDatos(await accion()), hecho);

  /** What was waiting for its pause goes along; while it cannot be saved it waits for the next time. */
  async function guardar(cambios: CambiosDePantalla, hecho?: string): Promise<void> {
    clearTimeout(pausa.current);
    pausa.current = undefined;
    const movidos = sinGuardar.current;
    sinGuardar.current = {};
    const todos = unir(movidos, cambios);
    if (await anotarGuardado(hacer(() => clienteApi.guardarPantallaClienteAjustes(todos), hecho)))
      puente.posConfig?.revisarPantallaCliente?.().then(ponerVentana, () => {});
    else sinGuardar.current = unir(movidos, sinGuardar.current);
    ponerPendiente(Object.keys(sinGuardar.current).length > 0);
  }

  function apuntar(cambios: CambiosDePantalla): void {
    sinGuardar.current = unir(sinGuardar.current, cambios);
    ponerPendiente(true);
  }

  const editar = (cambios: CambiosDePantalla) => ponerEditado((antes) => unir(antes, cambios));

  return {
    datos,
    ajustes: { ...datos.ajustes, ...editado, fondo: { ...datos.ajustes.fondo, ...editado.fondo } },
    guardado,
    /** Something moved here is not stored. */
    pendiente,
    hacer,
    guardar,
    editar,
    /** For sliders and colours: the previews follow at once, and the save waits for the hand to rest. */
    mover(cambios: CambiosDePantalla): void {
      editar(cambios);
      apuntar(cambios);
      clearTimeout(pausa.current);
      pausa.current = setTimeout(() => guardar({}), PAUSA_MS);
    },
    restablecer(cambios: CambiosDePantalla, hecho: string, enviados = cambios): Promise<void> {
      editar(cambios);
      apuntar(enviados);
      return guardar({}, hecho);
    },
    ventana,
    cambiarVentana: (cambios: CambiosPantallaCliente) =>
      puente.posConfig?.setPantallaCliente(cambios).then(ponerVentana, () => {}),
  };
}

const unir = (antes: CambiosDePantalla, cambios: CambiosDePantalla): CambiosDePantalla => ({
  ...antes,
  ...cambios,
  ...(cambios.fondo && { fondo: { ...antes.fondo, ...cambios.fondo } }),
});

export const nombreDeCaja = ({ cajas }: AjustesDePantalla, caja: string): string =>
  cajas.find(({ id }) => id === caja)?.nombre ?? 'Terminal dado de baja';
