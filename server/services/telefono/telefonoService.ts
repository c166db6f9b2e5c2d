// The filter of the phone line: calls are turned away while it is paused by hand or too many orders wait.
import type { EstadoTelefono, SaturacionReanudada } from '../../../comun/tipos/telefono.ts';
import type { Base } from '../../db/sqlite.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { contarPendientes } from './cargaDeCocina.ts';

const CLAVE_UMBRAL = 'telefono_umbral';
const CLAVE_REABRIR = 'telefono_reabrir';
const CLAVE_PAUSA = 'telefono_pausa';
const CLAVE_SATURADO = 'telefono_saturado';
const UMBRAL_POR_DEFECTO = 8;
const REABRIR_POR_DEFECTO = 5;
const UMBRAL_MAXIMO = 999;

/** The saturation is remembered: it begins at the threshold and ends only at the lower reopen level. */
export function evaluar(db: Base): EstadoTelefono {
  const { umbral, reabrir } = ajustes(db);
  const pendientes = contarPendientes(db);
  const pausa = getConfig(db, CLAVE_PAUSA) === 'si';
  const estaba = estabaSaturado(db);
  const saturado = umbral > 0 && (estaba ? pendientes > reabrir : pendientes >= umbral);
  if (saturado !== estaba) setConfig(db, CLAVE_SATURADO, saturado ? 'si' : 'no');
  const enMarcha = saturado ? 'saturado' : 'abierto';
  return { estado: pausa ? 'pausado' : enMarcha, pausa, saturado, pendientes, umbral, reabrir };
}

export const setPausa = (db: Base, activa: boolean): void => setConfig(db, CLAVE_PAUSA, activa ? 'si' : 'no');

/** Forgets the saturation, so that a raised threshold holds at once. The pause stays as it is. */
export function reanudarSaturacion(db: Base): SaturacionReanudada {
  const estaba = estabaSaturado(db);
  setConfig(db, CLAVE_SATURADO, 'no');
  const estado = evaluar(db);
  return { ...estado, estabaSaturado: estaba, reanudado: estado.estado === 'abierto' };
}

const estabaSaturado = (db: Base): boolean => getConfig(db, CLAVE_SATURADO) === 'si';

function ajustes(db: Base): { umbral: number; reabrir: number } {
  const umbral = leerLimite(db, CLAVE_UMBRAL, UMBRAL_POR_DEFECTO);
  const reabrir = leerLimite(db, CLAVE_REABRIR, REABRIR_POR_DEFECTO);
  return { umbral, reabrir: umbral > 0 ? Math.min(reabrir, umbral - 1) : reabrir };
}

function leerLimite(db: Base, clave: string, porDefecto: number): number {
  const limite = Number.parseInt(getConfig(db, clave) ?? '', 10);
  return Number.isNaN(limite) ? porDefecto : Math.min(Math.max(limite, 0), UMBRAL_MAXIMO);
}
