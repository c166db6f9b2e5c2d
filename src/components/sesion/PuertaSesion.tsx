import type { ComponentType, ReactNode } from 'react';
import type { Usuario } from '../../../comun/tipos/usuario.ts';
import { canalActual } from '../../utils/servidor/baseApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarSesion } from '../../utils/sesion/almacenSesion.ts';
import { PantallaEntrada } from './PantallaEntrada.tsx';
import { SolicitudPendiente } from './SolicitudPendiente.tsx';

interface PropsDePuerta {
  /** What a customers' window shows in place of the staff's program, which is behind a log-in. */
  Kiosco: ComponentType<{ usuarios: readonly Usuario[] }>;
  children: ReactNode;
}

/**
 * Shows its children, or the login screen while users exist and nobody is logged in; and the prompt that a call
 * waits for.
 */
export function PuertaSesion(props: PropsDePuerta) {
  return (
    <>
      <ConEntrada {...props} />
      <SolicitudPendiente />
    </>
  );
}

function ConEntrada({ Kiosco, children }: PropsDePuerta) {
  const { token } = usarSesion().sesion;
  const { datos } = usarDatos((api) => api.getUsuariosLista(), { ambitos: ['usuarios'], claves: [token] });
  if (canalActual() === 'kiosco') {
    // Until the principal has said that there are no users, a customer could be in front.
    return datos?.requiere === false ? children : <Kiosco usuarios={datos?.usuarios ?? []} />;
  }
  return datos?.requiere && !token ? <PantallaEntrada usuarios={datos.usuarios} /> : children;
}
