// The delivery drivers.

import type { Repartidor } from '../../../comun/tipos/reparto.ts';
import type { Base } from '../../db/sqlite.ts';

/** What the event `repartidor:actualizado` carries; null for an unknown driver. */
export const getRepartidorDetallado = (db: Base, id: number): Repartidor | null =>
  db.sql.get<Repartidor>`SELECT * FROM repartidores WHERE id = ${id}` ?? null;
