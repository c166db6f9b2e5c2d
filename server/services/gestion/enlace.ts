// Who may open the management web's API: the switch, the owner's key and the key that the central server grants.
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { MAX_CLAVE, MIN_CLAVE } from '../../../comun/tipos/gestion.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { sha256De } from '../../utils/huella.ts';
import { borrarConfig, getConfig, revelarValor, setConfig } from '../config/configService.ts';
import { saltarTrasRestaurar } from '../config/secuencias.ts';

export const K = {
  activa: 'gestion_activa',
  clave: 'gestion_clave',
  claveHash: 'gestion_clave_hash',
  claveMaster: 'gestion_clave_master',
  claveMasterHash: 'gestion_clave_master_hash',
  encendidaPorMaster: 'gestion_encendida_por_master',
  apagadaPorUsuario: 'gestion_apagada_por_usuario',
  epoca: 'gestion_epoca',
  ultimaConsulta: 'gestion_ultima_consulta',
  ultimaRuta: 'gestion_ultima_ruta',
  costesVersion: 'gestion_costes_version',
  costesRecibidos: 'gestion_costes_recibidos',
  costesProductos: 'gestion_costes_productos',
  costesOpciones: 'gestion_costes_opciones',
  agotados: 'gestion_agotados',
  cartaHash: 'gestion_carta_hash',
  cartaVersion: 'gestion_carta_version',
  stockNivelesEn: 'gestion_stock_niveles_en',
  stockNivelesN: 'gestion_stock_niveles_n',
  stockEntradasEn: 'gestion_stock_entradas_en',
  stockEntradasN: 'gestion_stock_entradas_n',
} as const;

const esSi = (db: Base, clave: string): boolean => getConfig(db, clave) === 'si';

export const estaActiva = (db: Base): boolean => esSi(db, K.activa);

export const estaHabilitada = (db: Base): boolean => estaActiva(db) && hayClave(db);

/** Both comparisons always run, so the time taken does not tell which key was tried. */
export function claveCoincide(db: Base, recibida: string | undefined): boolean {
  if (!recibida) return false;
  const suya = Buffer.from(sha256De(recibida));
  return [asegurarHashClave(db), hashGuardado(db, K.claveMasterHash)]
    .map((hash) => hash !== null && timingSafeEqual(suya, Buffer.from(hash)))
    .includes(true);
}

export const tieneClave = (db: Base): boolean => asegurarHashClave(db) !== null;

export const hayConcesion = (db: Base): boolean => hashGuardado(db, K.claveMasterHash) !== null;

const hayClave = (db: Base): boolean => hayConcesion(db) || tieneClave(db);

/** The hash travels in copies of the base, where the encrypted key cannot be read. */
function hashGuardado(db: Base, clave: string): string | null {
  const hash = getConfig(db, clave) ?? '';
  return /^[0-9a-f]{64}$/.test(hash) ? hash : null;
}

/** The hash of the owner's key, which an older base may lack. */
function asegurarHashClave(db: Base): string | null {
  const guardado = hashGuardado(db, K.claveHash);
  if (guardado) return guardado;
  const { valor } = revelarValor(db, K.clave);
  if (valor.length < MIN_CLAVE) return null;
  setConfig(db, K.claveHash, sha256De(valor));
  return sha256De(valor);
}

/** Any change by the owner makes the switch the owner's: withdrawing the grant no longer turns it off. */
export function cambiarEnlace(db: Base, { activo, clave }: { activo?: unknown; clave?: unknown }): void {
  if (activo !== undefined && typeof activo !== 'boolean') throw fallo('activo debe ser true o false', 400);
  if (activo === undefined && clave === undefined) return;
  transaccion(db, () => {
    if (clave !== undefined) guardarClave(db, String(clave ?? ''));
    if (activo && !hayClave(db))
      throw fallo(`Pon primero una clave de enlace (mínimo ${MIN_CLAVE} caracteres) o pulsa «Generar».`, 400);
    borrarConfig(db, K.encendidaPorMaster);
    if (activo === undefined) return;
    fijarActiva(db, activo);
    if (activo) borrarConfig(db, K.apagadaPorUsuario);
    else setConfig(db, K.apagadaPorUsuario, 'si');
  });
}

export const generarClave = (): string => randomBytes(24).toString('base64url');

function validarClave(clave: string): string | null {
  if (clave.length < MIN_CLAVE) return `La clave de enlace necesita al menos ${MIN_CLAVE} caracteres.`;
  if (clave.length > MAX_CLAVE) return `La clave de enlace puede tener como mucho ${MAX_CLAVE} caracteres.`;
  return /[\s\p{White_Space}]/u.test(clave) ? 'La clave de enlace no puede llevar espacios.' : null;
}

function guardarClave(db: Base, clave: string): void {
  const motivo = validarClave(clave);
  if (motivo) throw fallo(motivo, 400);
  setConfig(db, K.clave, clave, { secret: true });
  setConfig(db, K.claveHash, sha256De(clave));
}

export function revelarClave(db: Base): string {
  const { valor, error } = revelarValor(db, K.clave);
  if (error) throw fallo(error, 409);
  return valor;
}

/** Nothing piles up while the link is off; the changes that were numbered stay. */
function fijarActiva(db: Base, activa: boolean): void {
  setConfig(db, K.activa, activa ? 'si' : 'no');
  if (!activa) db.sql.run`DELETE FROM gestion_marcas`;
}

/** It runs inside the remote configuration's transaction. Null withdraws the grant. */
export function aplicarClaveMaster(db: Base, clave: string | null, poner = setConfig): void {
  const anterior = hashGuardado(db, K.claveMasterHash);
  if (clave === null) {
    if (anterior) retirarConcesion(db);
    return;
  }
  poner(db, K.claveMaster, clave, { secret: true });
  poner(db, K.claveMasterHash, sha256De(clave));
  // The same grant comes with every later configuration, and must not undo the owner's choice.
  if (sha256De(clave) === anterior) return;
  borrarConfig(db, K.apagadaPorUsuario);
  encenderPorMaster(db, poner);
}

function retirarConcesion(db: Base): void {
  if (!tieneClave(db) || esSi(db, K.encendidaPorMaster)) fijarActiva(db, false);
  for (const clave of [K.claveMaster, K.claveMasterHash, K.encendidaPorMaster]) borrarConfig(db, clave);
}

function encenderPorMaster(db: Base, poner = setConfig): void {
  if (estaActiva(db)) return;
  fijarActiva(db, true);
  poner(db, K.encendidaPorMaster, 'si');
}

/** A restored copy brings its own switch; a grant that this PC holds keeps the link open. */
export function prepararEnlaceAlArrancar(db: Base, restauracion?: { aplicada: boolean }): string {
  return transaccion(db, () => {
    if (restauracion?.aplicada) {
      renovarEpoca(db);
      saltarTrasRestaurar(db);
      if (hayConcesion(db) && !esSi(db, K.apagadaPorUsuario)) encenderPorMaster(db);
    }
    asegurarHashClave(db);
    return epoca(db);
  });
}

/** When it changes, the management web reads everything again. */
export const epoca = (db: Base): string => (getConfig(db, K.epoca) || renovarEpoca(db)).slice(0, 60);

function renovarEpoca(db: Base): string {
  const nueva = `ep-${Date.now().toString(36)}-${randomBytes(5).toString('hex')}`;
  setConfig(db, K.epoca, nueva);
  return nueva;
}
