// A staged base says of itself that it is a copy, until its first start as the restaurant's base has dealt with it.
import type { Base } from '../../db/sqlite.ts';
import { leerJson } from '../../utils/json.ts';
import { borrarConfig, getConfig, setConfig } from '../config/configService.ts';
import { hayTabla } from './baseSuelta.ts';

const CLAVE = 'copia_restaurada';

interface CopiaRestaurada {
  /** It comes from a full copy, made on this PC or on the one that this one replaces. */
  completa: boolean;
  /** An ISO instant. */
  creada: string;
}

export function marcarRestaurada(db: Base, copia: CopiaRestaurada): void {
  if (hayTabla(db, 'configuracion')) setConfig(db, CLAVE, JSON.stringify(copia));
}

export const leerMarca = (db: Base): CopiaRestaurada | null =>
  leerJson<CopiaRestaurada>(getConfig(db, CLAVE));

export const quitarMarca = (db: Base): void => borrarConfig(db, CLAVE);
