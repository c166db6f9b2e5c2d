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
