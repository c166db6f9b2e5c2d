// The link to the central server, as the rest of the program asks about it.
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from '../config/configService.ts';

/** This PC is enrolled with the central server. */
export const masterConfigurado = (db: Base): boolean =>
  ['tunel_master_host', 'slave_id', 'slave_token'].every((clave) => getConfig(db, clave)?.trim());
