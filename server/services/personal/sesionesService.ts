// Who is at which screen: PIN log-in, sessions, the owner's elevation and the locks after repeated failures.
import { randomBytes } from 'node:crypto';
import type { Usuario } from '../../../comun/tipos/usuario.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { quedanDe } from '../../utils/reloj.ts';
import { anotarSiCabe } from '../../utils/segundoPlano.ts';
import { hashToken } from '../equipos/terminalesService.ts';
import { validarPin, verificarSecreto } from './secretos.ts';
import { BLOQUEO_MS, type FilaUsuario, obtener, publico } from './usuariosService.ts';

const MAX_FALLOS = 5;
const ELEVACION_MS = 600_000;
const INACTIVIDAD_MAX_MS = 43_200_000;
const REFRESCO_USO_MS = 60_000;
const MAX_DISPOSITIVO = 60;

export interface Sesion {
  id: number;
  usuario: Usuario;
  /** Epoch milliseconds; 0 while the owner's confirmation of the password is not in force. */
  elevada_hasta: number;
}

interface Secreto {
  nombreSecreto: string;
  columnaHash: 'pin_hash' | 'password_hash';
  columnaFallos: 'fallos' | 'fallos_password';
  columnaBloqueo: 'bloqueado_hasta' | 'bloqueado_password_hasta';
}

const PIN: Secreto = {
  nombreSecreto: 'PIN',
  columnaHash: 'pin_hash',
  columnaFallos: 'fallos',
  columnaBloqueo: 'bloqueado_hasta',
};

const PASSWORD: Secreto = {
  nombreSecreto: 'Contraseña',
  columnaHash: 'password_hash',
  columnaFallos: 'fallos_password',
  columnaBloqueo: 'bloqueado_password_hasta',
};

interface PeticionDeSesion {
  usuarioId: number;
  pin: unknown;
  /** For information only. */
  dispositivo?: string | null | undefined;
}

export async function iniciarSesion(
  db: Base,
  { usuarioId, pin, dispositivo }: PeticionDeSesion,
  ahora = Date.now(),
): Promise<{ token: string; usuario: Usuario }> {
  const usuario = await identificar(db, usuarioId, pin, ahora);
  const token = randomBytes(24).toString('base64url');
  db.sql.run`DELETE FROM sesiones_usuario WHERE ultimo_uso < ${ahora - INACTIVIDAD_MAX_MS}`;
  db.sql.run`INSERT INTO sesiones_usuario (token_hash, usuario_id, dispositivo, creada_en, ultimo_uso)
    VALUES (${hashToken(token)}, ${usuario.id}, ${dispositivo?.slice(0, MAX_DISPOSITIVO) || null}, ${ahora}, ${ahora})`;
  return { token, usuario: publico(usuario) };
}

/** The active user whose PIN this is. Log-in and clock-in share the count of failures. */
export function identificar(db: Base, id: number, pin: unknown, ahora: number): Promise<FilaUsuario> {
  return comprobarConBloqueo(
    db,
    () => obtenerActivo(db, id),
    PIN,
    validarPin(pin) ? String(pin) : null,
    ahora,
  );
}

export function resolverSesion(db: Base, token: unknown, ahora = Date.now()): Sesion | null {
  if (typeof token !== 'string' || !token) return null;
  const fila = db.sql.get<Usuario & { sesion: number; ultimo_uso: number; elevada_hasta: number }>`
    SELECT s.id AS sesion, s.ultimo_uso, s.elevada_hasta, u.id, u.nombre, u.rol
    FROM sesiones_usuario s JOIN usuarios u ON u.id = s.usuario_id
    WHERE s.token_hash = ${hashToken(token)} AND u.activo = 1`;
  if (!fila) return null;
  const sinUso = ahora - fila.ultimo_uso;
  if (sinUso > INACTIVIDAD_MAX_MS) {
    anotarSiCabe(() => db.sql.run`DELETE FROM sesiones_usuario WHERE id = ${fila.sesion}`);
    return null;
  }
  // Also one that was used while the clock was ahead, which would otherwise last until that day.
  if (Math.abs(sinUso) > REFRESCO_USO_MS)
    anotarSiCabe(
      () => db.sql.run`UPDATE sesiones_usuario SET ultimo_uso = ${ahora} WHERE id = ${fila.sesion}`,
    );
  const elevada = quedanDe(ELEVACION_MS, fila.elevada_hasta, ahora) > 0;
  return { id: fila.sesion, usuario: publico(fila), elevada_hasta: elevada ? fila.elevada_hasta : 0 };
}

export function cerrarSesion(db: Base, token: unknown): void {
  if (typeof token === 'string' && token)
    db.sql.run`DELETE FROM sesiones_usuario WHERE token_hash = ${hashToken(token)}`;
}

/** The owner's password opens what is only his, for this session and ten minutes. */
export async function elevar(
  db: Base,
  token: unknown,
  password: unknown,
  ahora = Date.now(),
): Promise<{ elevada_hasta: number }> {
  const sesion = resolverSesion(db, token, ahora);
  if (!sesion) throw fallo('Sesión no válida', 401, 'SESION_REQUERIDA');
  if (sesion.usuario.rol !== 'dueno') throw fallo('Solo el dueño puede hacer esto', 403, 'PERMISO_DENEGADO');
  const dado = typeof password === 'string' ? password : null;
  await comprobarConBloqueo(db, () => obtener(db, sesion.usuario.id), PASSWORD, dado, ahora);
  const elevada_hasta = ahora + ELEVACION_MS;
  db.sql.run`UPDATE sesiones_usuario SET elevada_hasta = ${elevada_hasta} WHERE id = ${sesion.id}`;
  return { elevada_hasta };
}

function obtenerActivo(db: Base, id: number): FilaUsuario {
  const usuario = obtener(db, id);
  if (!usuario.activo) throw fallo('Usuario no encontrado', 404);
  return usuario;
}

/**
 * The derivation leaves the event loop, so the user is read again after it: failures of other requests
 * count, and a secret changed meanwhile no longer opens anything. `dado` null: not even well formed.
 */
async function comprobarConBloqueo(
  db: Base,
  leer: () => FilaUsuario,
  { nombreSecreto, columnaHash, columnaFallos, columnaBloqueo }: Secreto,
  dado: string | null,
  ahora: number,
): Promise<FilaUsuario> {
  const antes = leer();
  exigirSinBloqueo(antes[columnaBloqueo], ahora);
  const hash = antes[columnaHash];
  const coincide = dado !== null && (await verificarSecreto(dado, hash));
  const usuario = leer();
  const bloqueo = usuario[columnaBloqueo];
  if (bloqueo && bloqueo !== antes[columnaBloqueo]) throw bloqueado(BLOQUEO_MS);
  const anotar = (fallos: number, hasta: number) =>
    db
      .prepare(`UPDATE usuarios SET ${columnaFallos} = ?, ${columnaBloqueo} = ? WHERE id = ?`)
      .run(fallos, hasta, usuario.id);
  if (coincide && usuario[columnaHash] === hash) {
    if (usuario[columnaFallos]) anotarSiCabe(() => anotar(0, bloqueo));
    return usuario;
  }
  const fallos = usuario[columnaFallos] + 1;
  if (fallos >= MAX_FALLOS) {
    anotar(0, ahora + BLOQUEO_MS);
    console.warn(
      `[usuarios] ${nombreSecreto} incorrecto ${MAX_FALLOS} veces seguidas para "${usuario.nombre}": bloqueado 1 minuto`,
    );
    throw bloqueado(BLOQUEO_MS);
  }
  anotar(fallos, bloqueo);
  throw fallo(`${nombreSecreto} incorrecto`, 401, 'SECRETO_INCORRECTO', {
    intentos_restantes: MAX_FALLOS - fallos,
  });
}

/** Also the waiters' clock: its locks last and answer the same. */
export function exigirSinBloqueo(hasta: number, ahora: number): void {
  const quedan = quedanDe(BLOQUEO_MS, hasta, ahora);
  if (quedan) throw bloqueado(quedan);
}

export function bloqueado(ms: number): Error {
  const segundos = Math.max(1, Math.ceil(ms / 1000));
  return fallo(`Demasiados intentos. Espera ${segundos} segundos.`, 429, 'BLOQUEADO_TEMPORAL', { segundos });
}
