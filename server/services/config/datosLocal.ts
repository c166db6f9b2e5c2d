// What the restaurant says of itself on its papers and to its terminals. What was never set is empty.
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from './configService.ts';

export const nombreLocal = (db: Base): string => leer(db, 'local_nombre');

export const direccionLocal = (db: Base): string => leer(db, 'local_direccion');

const leer = (db: Base, clave: string): string => (getConfig(db, clave) ?? '').trim();
