import type { Usuario } from './usuario.ts';

export type IdPantalla =
  | 'nuevo-pedido'
  | 'pedidos'
  | 'mesas'
  | 'historial'
  | 'caja'
  | 'fichajes'
  | 'facturas'
  | 'informes'
  | 'analitica'
  | 'clientes'
  | 'productos'
  | 'actualizaciones'
  | 'ajustes';

/** The answer of a login. */
export interface SesionDeUsuario {
  token: string;
  usuario: Usuario;
  /** The screens of the role; absent when every screen is allowed. */
  pantallas?: IdPantalla[] | null;
}
