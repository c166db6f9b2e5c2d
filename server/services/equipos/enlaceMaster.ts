// The link to the central server, as the rest of the program asks about it.
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { nowUtc } from '../../utils/fechas.ts';
import { borrarConfig, estadoSecreto, getConfig, setConfig } from '../config/configService.ts';
import type { Tunel } from '../tunel/iniciarTunel.ts';

const CREDENCIALES = ['tunel_master_host', 'slave_id', 'slave_token'];

/** This PC is enrolled. A base moved to another PC cannot read its token there, so it does not count as such. */
export const masterConfigurado = (db: Base): boolean =>
  CREDENCIALES.every((clave) => !!getConfig(db, clave)?.trim());

/** This PC no longer speaks for any restaurant. */
export function olvidarEnlace(db: Base): void {
  for (const clave of [...CREDENCIALES, RECHAZADO]) setConfig(db, clave, '');
}

/** The central server's last word on this PC was a refusal. A restart may find no internet to ask it again. */
const RECHAZADO = 'tunel_rechazado';
export const fueRechazado = (db: Base): boolean => getConfig(db, RECHAZADO) === 'si';
export const anotarRechazo = (db: Base, rechazado: boolean): void =>
  setConfig(db, RECHAZADO, rechazado ? 'si' : '');

export const RELEVO_EN_CURSO = 'relevo_en_curso';

/**
 * This PC is taking over as the principal, and its base is still empty or old. Until the cloud copy takes its
 * place, it must not pass for the restaurant's.
 */
export const relevoEnCurso = (db: Base): boolean => estadoSecreto(db, RELEVO_EN_CURSO) !== 'sin_valor';

/** The program runs inside the desktop shell, which then names its version. */
export const esInstalacionReal = (versionDelCascaron: string | undefined): boolean =>
  process.env.TAVOL_DESARROLLO !== '1' && !!versionDelCascaron;

/** What has happened since this base was opened; a restart forgets it. */
const enEstaEjecucion = new WeakMap<Base, 'abierto_sin_conexion' | 'contestado'>();

export const marcarAbiertoSinConexion = (db: Base): void =>
  void enEstaEjecucion.set(db, 'abierto_sin_conexion');

/** The program opened without the link, and the central server has not answered since. */
export const abiertoSinConexion = (db: Base): boolean => enEstaEjecucion.get(db) === 'abierto_sin_conexion';

/** This principal goes on working while the link is down. */
const trabajaSinConexion = (db: Base): boolean => enEstaEjecucion.has(db);

export function registrarConexionCorrecta(db: Base): void {
  enEstaEjecucion.set(db, 'contestado');
  setConfig(db, 'master_ultimo_ok', nowUtc());
  if (fueRechazado(db)) anotarRechazo(db, false);
}

/** In milliseconds since the epoch; until the central server has answered once, the enrolment counts. */
export function ultimaConexionCorrecta(db: Base): number | null {
  const ultimoOk = (getConfig(db, 'master_ultimo_ok') ?? '').replace(' ', 'T').replace(/z?$/i, 'Z');
  return [ultimoOk, getConfig(db, 'tunel_alta_en') ?? ''].map(Date.parse).find(Number.isFinite) ?? null;
}

/** The link has come with a copy: the central server is still to say whether it accepts it on this PC. */
export function olvidarConexiones(db: Base): void {
  for (const clave of ['master_ultimo_ok', 'tunel_alta_en', RECHAZADO]) borrarConfig(db, clave);
}

/**
 * Whether this PC is the restaurant's principal, while its start has not been decided: the central server is still to
 * say so, or has refused it, which is mostly because another PC has taken its place.
 */
export type DudaDePrincipal = 'comprobando' | 'rechazado';
const enDuda = new WeakMap<Base, DudaDePrincipal>();

export function fijarDudaDePrincipal(db: Base, duda: DudaDePrincipal | null): void {
  if (duda) enDuda.set(db, duda);
  else enDuda.delete(db);
}

export const dudaDePrincipal = (db: Base): DudaDePrincipal | undefined => enDuda.get(db);

export const PRINCIPAL_RECHAZADO = 'PRINCIPAL_RECHAZADO';
export const TEXTO_PRINCIPAL_RECHAZADO =
  'Este PC principal ya no es el del local: con él no se puede pedir ni cobrar.';

/** Before a new order or payment. Money that a bank has already taken is recorded all the same. */
export function exigirPrincipal(db: Base): void {
  if (dudaDePrincipal(db) === 'rechazado') throw fallo(TEXTO_PRINCIPAL_RECHAZADO, 409, PRINCIPAL_RECHAZADO);
}

interface EstadoDeAltas {
  /** Terminals can pair here now. */
  alta: boolean;
  motivo: 'sin_activar' | 'rechazado' | 'sin_conexion' | null;
}

const VALIDEZ_MS = 10 * 60 * 1000;

export function estadoDeAltas(
  db: Base,
  tunel: Pick<Tunel, 'supervisor' | 'sincronizador'> | undefined,
): EstadoDeAltas {
  const no = (motivo: EstadoDeAltas['motivo']): EstadoDeAltas => ({ alta: false, motivo });
  if (!masterConfigurado(db)) return no('sin_activar');
  const rechazado =
    fueRechazado(db) ||
    tunel?.sincronizador.resumen().credencialesRechazadas ||
    tunel?.supervisor.obtenerEstado().causa === 'clave_rechazada';
  if (rechazado) return no('rechazado');
  const valida = trabajaSinConexion(db) || Date.now() - (ultimaConexionCorrecta(db) ?? 0) < VALIDEZ_MS;
  return valida && !relevoEnCurso(db) ? { alta: true, motivo: null } : no('sin_conexion');
}
