// Who is at which screen: PIN log-in, sessions, the owner's elevation and the locks after repeated failures.
import { randomBytes } from 'node:crypto';
import type { Usuario } from '../../../comun/tipos/usuario.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { quedanDe } from '../../utils/reloj.ts';
import { anotarSiCabe } from '../../utils/segundoPlano.ts';
import { hashToken } from '../equipos/terminalesService.ts';
import { type Intentos, intentosSinAnotar } from './intentos.ts';
import { validarPin, verificarSecreto } from './secretos.ts';
import { borrarSesion, guardarSesion, leerSesion } from './sesionesAbiertas.ts';
import { BLOQUEO_MS, type FilaUsuario, obtener, publico } from './usuariosService.ts';

const MAX_FALLOS = 5;
const ELEVACION_MS = 600_000;
const INACTIVIDAD_MAX_MS = 43_200_000;
const REFRESCO_USO_MS = 60_000;
const MAX_DISPOSITIVO = 60;

export interface Sesion {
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
  anotarSiCabe(
    () => db.sql.run`DELETE FROM sesiones_usuario WHERE ultimo_uso < ${ahora - INACTIVIDAD_MAX_MS}`,
  );
  guardarSesion(db, {
    token_hash: hashToken(token),
    usuario_id: usuario.id,
    dispositivo: dispositivo?.slice(0, MAX_DISPOSITIVO) || null,
    creada_en: ahora,
    ultimo_uso: ahora,
    elevada_hasta: 0,
  });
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
  const sesion = typeof token === 'string' && token ? leerSesion(db, hashToken(token)) : null;
  const usuario =
    sesion &&
    db.sql.get<Usuario>`SELECT id, nombre, rol FROM usuarios WHERE id = ${sesion.usuario_id} AND activo = 1`;
  if (!usuario) return null;
  const sinUso = ahora - sesion.ultimo_uso;
  if (sinUso > INACTIVIDAD_MAX_MS) {
    borrarSesion(db, sesion.token_hash);
    return null;
  }
  // Also one that was used while the clock was ahead, which would otherwise last until that day.
  if (Math.abs(sinUso) > REFRESCO_USO_MS) guardarSesion(db, { ...sesion, ultimo_uso: ahora });
  const elevada = quedanDe(ELEVACION_MS, sesion.elevada_hasta, ahora) > 0;
  return { usuario: publico(usuario), elevada_hasta: elevada ? sesion.elevada_hasta : 0 };
}

export function cerrarSesion(db: Base, token: unknown): void {
  if (typeof token === 'string' && token) borrarSesion(db, hashToken(token));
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
  // Read again: it may have been closed meanwhile.
  const abierta = leerSesion(db, hashToken(String(token)));
  if (abierta) guardarSesion(db, { ...abierta, elevada_hasta });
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
  // A new secret starts anew.
  const claveDe = (usuario: FilaUsuario): string => `${usuario.id} ${usuario[columnaHash]}`;
  const intentosDe = (usuario: FilaUsuario): Intentos =>
    intentosSinAnotar.de(db).get(claveDe(usuario)) ?? {
      fallos: usuario[columnaFallos],
      bloqueo: usuario[columnaBloqueo],
    };
  const antes = leer();
  const intentosAntes = intentosDe(antes);
  exigirSinBloqueo(intentosAntes.bloqueo, ahora);
  const hash = antes[columnaHash];
  const coincide = dado !== null && (await verificarSecreto(dado, hash));
  const usuario = leer();
  const { fallos, bloqueo } = intentosDe(usuario);
  if (bloqueo && bloqueo !== intentosAntes.bloqueo) throw bloqueado(BLOQUEO_MS);
  const anotar = (intentos: Intentos) =>
    intentosSinAnotar.guardar(db, claveDe(usuario), intentos, () =>
      db
        .prepare(`UPDATE usuarios SET ${columnaFallos} = ?, ${columnaBloqueo} = ? WHERE id = ?`)
        .run(intentos.fallos, intentos.bloqueo, usuario.id),
    );
  if (coincide && usuario[columnaHash] === hash) {
    if (fallos) anotar({ fallos: 0, bloqueo });
    return usuario;
  }
  if (fallos + 1 >= MAX_FALLOS) {
    anotar({ fallos: 0, bloqueo: ahora + BLOQUEO_MS });
    console.warn(
      `[usuarios] ${nombreSecreto} incorrecto ${MAX_FALLOS} veces seguidas para "${usuario.nombre}": bloqueado 1 minuto`,
    );
    throw bloqueado(BLOQUEO_MS);
  }
  anotar({ fallos: fallos + 1, bloqueo });
  throw fallo(`${nombreSecreto} incorrecto`, 401, 'SECRETO_INCORRECTO', {
    intentos_restantes: MAX_FALLOS - fallos - 1,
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
