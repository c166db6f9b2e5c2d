export interface Repartidor {
  id: number;
  nombre: string;
  telefono: string | null;
  /** 0 once deactivated. */
  activo: number;
  estado_turno: 'disponible' | 'en_reparto' | 'fuera_turno';
  turno_inicio: string | null;
  fondo_turno: number;
  created_at: string;
  updated_at: string;
}

/** What GET /api/repartidores answers. */
export interface ListaDeRepartidores {
  repartidores: Repartidor[];
  /** Minutes out after which the screens flag a driver. */
  aviso_minutos: number;
  /** The float offered to a driver who goes on shift. */
  fondo_diario: number;
}
