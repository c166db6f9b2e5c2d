import { randomBytes } from 'node:crypto';
import type { Base } from '../../db/sqlite.ts';
import { getConfig, setConfig } from '../config/configService.ts';

const CLAVE = 'gestion_tavol_id';

/** This installation's fixed id, made the first time that it is asked for. */
export function tavolId(db: Base): string {
  const guardado = getConfig(db, CLAVE);
  if (guardado) return guardado;
  const nuevo = `tavol-${randomBytes(6).toString('hex')}`;
  setConfig(db, CLAVE, nuevo);
  return nuevo;
}
