import type { ReactNode } from 'react';
import { canalActual } from '../../utils/servidor/baseApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarSesion } from '../../utils/sesion/almacenSesion.ts';
import { PantallaEntrada } from './PantallaEntrada.tsx';
import { SolicitudPendiente } from './SolicitudPendiente.tsx';

/** Shows its children, or the login screen while users exist and nobody is logged in; and the prompt that a call waits for. */
export function PuertaSesion({ children }: { children: ReactNode }) {
  return (
    <>
      {canalActual() === 'kiosco' ? children : <ConEntrada>{children}</ConEntrada>}
      <SolicitudPendiente />
    </>
  );
}

function ConEntrada({ children }: { children: ReactNode }) {
  const { token } = usarSesion().sesion;
  const { datos } = usarDatos((api) => api.getUsuariosLista(), { ambitos: ['usuarios'], claves: [token] });
  return datos?.requiere && !token ? <PantallaEntrada usuarios={datos.usuarios} /> : children;
}
