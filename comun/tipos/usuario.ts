export const ROLES = ['dueno', 'encargado', 'caja', 'cocina', 'repartidor'] as const;

export type Rol = (typeof ROLES)[number];

/** A user as every screen may see it. */
export interface Usuario {
  id: number;
  nombre: string;
  rol: Rol;
}

/** A user as the owner's administration sees it. */
export interface UsuarioDetallado extends Usuario {
  uuid: string;
  activo: boolean;
  repartidor_id: number | null;
  tiene_password: boolean;
  /** End of the PIN lock in epoch milliseconds, while it lies in the future. */
  bloqueado_hasta: number | null;
}

export interface ListaDeUsuarios {
  requiere: boolean;
  usuarios: Usuario[];
}

/** What creates or changes a user; in a change, what is absent stays as it is. */
export interface DatosDeUsuario {
  nombre: string;
  rol: Rol;
  activo: boolean;
  pin?: string;
  password?: string;
}
