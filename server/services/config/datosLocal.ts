// What the restaurant says of itself on its papers and to its terminals. What was never set is empty.
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from './configService.ts';

export const nombreLocal = (db: Base): string => leerDato(db, 'local_nombre');

export const direccionLocal = (db: Base): string => leerDato(db, 'local_direccion');

/** The VAT rate of what has none of its own. */
export const ivaLocal = (db: Base): number => leerIva(db, 'iva_porcentaje');

/** The VAT rate that the first of the settings in use begins with, else the general one. */
export function leerIva(db: Base, ...claves: string[]): number {
  const iva = Number.parseFloat(leerDato(db, ...claves));
  return Number.isFinite(iva) ? iva : 10;
}

/** The first of these settings that says something. */
export const leerDato = (db: Base, ...claves: string[]): string =>
  claves.map((clave) => (getConfig(db, clave) ?? '').trim()).find(Boolean) ?? '';
