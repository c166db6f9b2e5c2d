// What orders ask of the deliveries, which hand in their own function from areas.ts; until then it is skipped.
import type { Base } from '../../db/sqlite.ts';

interface Enganches {
  /**
   * Frees the driver when no order of theirs is left on the road. It runs inside the change's transaction:
   * tell the screens in the background.
   */
  sincronizarRepartidor(db: Base, repartidorId: number): unknown;
}

export const enganches: Partial<Enganches> = {};
