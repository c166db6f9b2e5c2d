// The delivery drivers.
import type { Base } from '../../db/sqlite.ts';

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

/** What the event `repartidor:actualizado` carries; null for an unknown driver. */
export const getRepartidorDetallado = (db: Base, id: number): Repartidor | null =>
  db.sql.get<Repartidor>`SELECT * FROM repartidores WHERE id = ${id}` ?? null;
