// What this PC remembers of its uploads. A restore keeps every one of these settings as it was here.
import type { CopiaEnLaNube, UltimaCopiaNube } from '../../../comun/tipos/copiaNube.ts';
import type { Base } from '../../db/sqlite.ts';
import { esRegistro, leerJson } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';

interface Registros {
  ultimo: UltimaCopiaNube;
  pendiente: { origen: string; desde: string };
  ultima_subida: { huella: string; sha256: string; en: string };
  nube: CopiaEnLaNube;
}

export const leer = <R extends keyof Registros>(db: Base, registro: R): Registros[R] | null =>
  leerJson(getConfig(db, `copia_nube_${registro}`));

export const anotar = <R extends keyof Registros>(db: Base, registro: R, valor: Registros[R]): void =>
  setConfig(db, `copia_nube_${registro}`, JSON.stringify(valor));

export function anotarExito(db: Base, en: string): void {
  setConfig(db, 'copia_nube_ultimo_ok', en);
  setConfig(db, 'copia_nube_pendiente', '');
}

export const anotarTrasCierre = (db: Base, activo: boolean): void =>
  setConfig(db, 'copia_nube_tras_cierre', activo ? 'si' : 'no');

export const loRecordado = (db: Base) => ({
  ultimo: leer(db, 'ultimo'),
  ultimoOk: getConfig(db, 'copia_nube_ultimo_ok') || null,
  nube: leer(db, 'nube'),
  pendiente: !!getConfig(db, 'copia_nube_pendiente'),
  trasCierre: getConfig(db, 'copia_nube_tras_cierre') !== 'no',
});

/** A token that this machine cannot decrypt counts as none. */
export const hayMaster = (db: Base): boolean => !!getConfig(db, 'slave_id') && !!getConfig(db, 'slave_token');

/** A copy as the central server has described it, with nothing in it that a screen could not show. */
export function copiaDescrita(descrita: unknown): CopiaEnLaNube | null {
  if (!esRegistro(descrita)) return null;
  const texto = (valor: unknown) => (typeof valor === 'string' ? valor : null);
  return {
    received_at: texto(descrita.received_at),
    taken_at: texto(descrita.taken_at),
    origin: texto(descrita.origin),
    bytes: typeof descrita.bytes === 'number' ? descrita.bytes : null,
    sha256: texto(descrita.sha256),
    integrity: texto(descrita.integrity),
  };
}
