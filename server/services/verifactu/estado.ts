import type { Base } from '../../db/sqlite.ts';
import { getConfig } from '../config/configService.ts';

/** While it is off nothing is sent to the tax agency and no document carries its code. */
export const verifactuActivo = (db: Base): boolean =>
  (getConfig(db, 'verifactu_activo') ?? '').trim().toLowerCase() === 'si';

/** The owner invoices straight with the tax agency, whether or not the sending is switched on. */
export const conDirecto = (db: Base): boolean => getConfig(db, 'verifactu_proveedor') === 'aeat_direct';
