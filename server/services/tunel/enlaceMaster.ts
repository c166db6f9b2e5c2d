// The link to the central server, as the rest of the program asks about it.
import type { Base } from '../../db/sqlite.ts';
import { fechaDeUtc } from '../../utils/fechas.ts';
import { getConfig } from '../config/configService.ts';

/** This PC is enrolled. A base moved to another PC cannot read its token there, so it does not count as such. */
export const masterConfigurado = (db: Base): boolean =>
  ['tunel_master_host', 'slave_id', 'slave_token'].every((clave) => !!getConfig(db, clave)?.trim());

/** What is read here of the object that keeps the link. */
export interface EnlaceMaster {
  supervisor?: { obtenerEstado(): { causa?: string | null } };
  sincronizador?: { resumen(): { credencialesRechazadas?: unknown } };
}

export interface EstadoDeAltas {
  /** Terminals can pair here now. */
  alta: boolean;
  motivo: 'sin_activar' | 'rechazado' | 'sin_conexion' | null;
}

const VALIDEZ_MS = 10 * 60 * 1000;

export function estadoDeAltas(db: Base, enlace: EnlaceMaster | undefined): EstadoDeAltas {
  const no = (motivo: EstadoDeAltas['motivo']): EstadoDeAltas => ({ alta: false, motivo });
  if (!masterConfigurado(db)) return no('sin_activar');
  const rechazado =
    enlace?.sincronizador?.resumen().credencialesRechazadas ||
    enlace?.supervisor?.obtenerEstado().causa === 'clave_rechazada';
  if (rechazado) return no('rechazado');
  const ultimoOk = getConfig(db, 'master_ultimo_ok');
  const reciente = !!ultimoOk && Date.now() - fechaDeUtc(ultimoOk).getTime() < VALIDEZ_MS;
  return reciente ? { alta: true, motivo: null } : no('sin_conexion');
}
