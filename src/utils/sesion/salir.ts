import { clienteApiDeFondo } from '../servidor/clienteApi.ts';
import { almacenSesion } from './almacenSesion.ts';

/** The server's session ends too if it can be told; this window's ends in any case. */
export const salir = (): Promise<void> =>
  clienteApiDeFondo
    .logoutUsuario()
    .catch(() => {})
    .then(almacenSesion.cerrarSesionLocal);
