export interface EstadoOficina {
  activa: boolean;
  /** Records waiting to be sent. */
  pendientes: number;
  ultimo_sync: string | null;
  error: string | null;
}
