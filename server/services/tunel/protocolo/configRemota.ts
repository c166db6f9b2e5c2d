// Applies the central server's configuration all or nothing, and keeps the books of what is applied.
import { createHash } from 'node:crypto';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { mensajeDe } from '../../../utils/fallo.ts';
import type { Registro } from '../../../utils/json.ts';
import { intentar } from '../../../utils/segundoPlano.ts';
import {
  borrarConfig,
  type EstadoSecreto,
  estadoSecreto,
  getConfig,
  setConfig,
} from '../../config/configService.ts';
import { leerAjustes } from '../ajustes.ts';
import type { ServiciosDelEnlace } from '../serviciosDelEnlace.ts';
import { type ConfigV1, planDeAplicacion, validarConfigV1 } from './configV1.ts';
import { hashConfig } from './protocolo.ts';

const K_VERSION = 'master_config_version';
const K_HASH = 'master_config_hash';
const K_ERROR = 'master_config_error';
const K_FALLIDA = 'master_config_fallida';
const K_LOCAL = 'master_config_slave_id';
const K_VOZ_INTENTADO = 'master_config_voz_intentado';

export interface EstadoConfig {
  version: number;
  /** What is reported and compared: 0 while an unreadable voice token has not been asked for again. */
  versionParaMaster: number;
  hash: string | null;
  error: string;
  versionFallida: number;
  voz: EstadoSecreto;
}

type ResultadoConfig =
  | { estado: 'aplicada'; version: number; hash: string; cambios: string[]; ignoradas: string[] }
  | { estado: 'sin_cambios'; version: number }
  | { estado: 'error'; version: number | null; mensaje: string };

interface Opciones {
  /** Serves every write, the books included. */
  setConfigFn?: typeof setConfig;
  /** Applies a version that is not newer too, as an enrolment's own configuration needs. */
  forzar?: boolean;
  /** Without it the management web's key is left out. */
  gestion?: Pick<ServiciosDelEnlace['gestion'], 'aplicarClaveMaster'>;
}

export function aplicarConfigRemota(
  db: Base,
  respuesta: Registro | null,
  { setConfigFn: guardar = setConfig, forzar = false, gestion }: Opciones = {},
): ResultadoConfig {
  const { version, hash: recibido, config = {} } = respuesta ?? {};
  if (typeof version !== 'number' || !Number.isInteger(version) || version < 0) {
    return { estado: 'error', version: null, mensaje: 'version: debe ser un entero mayor o igual que 0' };
  }
  const aplicada = estadoConfig(db);
  if (!forzar && version <= aplicada.versionParaMaster) {
    return { estado: 'sin_cambios', version: aplicada.version };
  }
  const registrarFallo = (mensaje: string): ResultadoConfig => {
    intentar('[tunel] no se pudo anotar el fallo de la configuración:', () => {
      guardar(db, K_ERROR, `v${version}: ${mensaje}`);
      guardar(db, K_FALLIDA, version);
    });
    return { estado: 'error', version, mensaje };
  };

  const hash = hashConfig(config);
  if (typeof recibido === 'string' && recibido !== hash) {
    return registrarFallo('el hash recibido no coincide con el de la configuración (integridad)');
  }
  const { errores, ignoradas } = validarConfigV1(config, leerAjustes(db).ajustes);
  if (errores.length) return registrarFallo(errores.join('; '));

  const plan = planDeAplicacion(config as ConfigV1).filter(({ gestionMaster }) => !gestionMaster || gestion);
  try {
    transaccion(db, () => {
      for (const { clave, valor, secret = false, gestionMaster } of plan) {
        if (gestionMaster) gestion?.aplicarClaveMaster(valor, guardar);
        else if (valor === null) borrarConfig(db, clave);
        else guardar(db, clave, valor, { secret });
      }
      guardar(db, K_VERSION, version);
      guardar(db, K_HASH, hash);
      guardar(db, K_ERROR, '');
      guardar(db, K_FALLIDA, '');
    });
  } catch (error) {
    return registrarFallo(`no se pudo guardar la configuración: ${mensajeDe(error)}`);
  }
  intentar('[tunel] no se pudo anotar el token de voz ilegible:', () => {
    if (estadoSecreto(db, 'voz_token') === 'ilegible') guardar(db, K_VOZ_INTENTADO, huellaDeVoz(db));
  });
  return { estado: 'aplicada', version, hash, cambios: plan.map(({ clave }) => clave), ignoradas };
}

export function estadoConfig(db: Base): EstadoConfig {
  const version = Number(getConfig(db, K_VERSION)) || 0;
  const voz = estadoSecreto(db, 'voz_token');
  const vozPendienteDeSanar = voz === 'ilegible' && getConfig(db, K_VOZ_INTENTADO) !== huellaDeVoz(db);
  return {
    version,
    versionParaMaster: vozPendienteDeSanar ? 0 : version,
    hash: getConfig(db, K_HASH) || null,
    error: getConfig(db, K_ERROR) ?? '',
    versionFallida: Number(getConfig(db, K_FALLIDA)) || 0,
    voz,
  };
}

/** Tells one unreadable token from another without reading it, so that each is asked for only once. */
function huellaDeVoz(db: Base): string {
  const fila = db.sql.get<{
    valor: string | null;
  }>`SELECT valor FROM configuracion WHERE clave = 'voz_token'`;
  return createHash('sha1')
    .update(fila?.valor ?? '')
    .digest('hex');
}

/** Each identity counts its own versions: those of a former enrolment would keep the new one's from applying. */
export function seguirConfigDe(db: Base, slaveId: string): void {
  const anterior = getConfig(db, K_LOCAL);
  if (!slaveId || anterior === slaveId) return;
  transaccion(db, () => {
    if (anterior) for (const clave of [K_VERSION, K_HASH, K_ERROR, K_FALLIDA]) borrarConfig(db, clave);
    setConfig(db, K_LOCAL, slaveId);
  });
}

/** The central server's configuration is then fetched and applied again, also after one that failed. */
export function olvidarConfigAplicada(db: Base): void {
  for (const clave of [K_VERSION, K_FALLIDA]) borrarConfig(db, clave);
}
