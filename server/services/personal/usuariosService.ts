// The people who log in. While no owner is among them the point of sale asks nobody who they are.
import { randomUUID } from 'node:crypto';
import { colapsar } from '../../../comun/nombres.ts';
import { compararNombres } from '../../../comun/orden.ts';
import {
  type ListaDeUsuarios,
  ROLES,
  type Rol,
  type Usuario,
  type UsuarioDetallado,
} from '../../../comun/tipos/usuario.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { quedanDe } from '../../utils/reloj.ts';
import { hashSecreto, validarPin } from './secretos.ts';
import { borrarSesionesDe } from './sesionesAbiertas.ts';

export const ROLES_CON_PIN_EN_MASTER: readonly Rol[] = ['dueno', 'encargado', 'repartidor'];
const MIN_PASSWORD = 6;

const MAX_NOMBRE = 40;

/** How long a PIN or a password stays locked after repeated failures. */
export const BLOQUEO_MS = 60_000;

export interface FilaUsuario extends Usuario {
  uuid: string;
  pin_hash: string;
  password_hash: string | null;
  activo: number;
  repartidor_id: number | null;
  fallos: number;
  bloqueado_hasta: number;
  fallos_password: number;
  bloqueado_password_hasta: number;
  created_at: string;
  updated_at: string;
}

/** As they arrive from outside: every value is checked here. */
interface DatosDeUsuario {
  nombre?: unknown;
  rol?: unknown;
  pin?: unknown;
  password?: unknown;
  activo?: unknown;
  repartidor_id?: unknown;
}

/** Receives, once, each new PIN that the central server is to know; it is never stored in clear. */
export interface AlCambiarPin {
  onPin?: ((usuario: FilaUsuario, pin: string) => void) | undefined;
}

export function crearUsuario(
  db: Base,
  datos: DatosDeUsuario,
  { onPin }: AlCambiarPin = {},
): UsuarioDetallado {
  const { pin, password, activo = true } = datos;
  const rol = exigirRol(datos.rol);
  exigirPin(pin);
  const nombre = normalizarNombre(datos.nombre);
  const passwordHash = rol === 'dueno' ? hashSecreto(exigirPassword(password)) : null;
  const usuario = transaccion(db, () => {
    exigirNombreLibre(db, nombre);
    const repartidor = rol === 'repartidor' ? idDeRepartidor(db, datos.repartidor_id) : null;
    const { lastInsertRowid } = db.sql.run`
      INSERT INTO usuarios (uuid, nombre, rol, pin_hash, password_hash, activo, repartidor_id)
      VALUES (${randomUUID()}, ${nombre}, ${rol}, ${hashSecreto(String(pin))}, ${passwordHash},
        ${activo ? 1 : 0}, ${repartidor})`;
    if (activo) exigirAlgunDueno(db);
    return detallar(obtener(db, lastInsertRowid));
  });
  avisarPin(db, usuario, pin, onPin);
  return usuario;
}

/** Every save, even of the name alone, lifts the user's locks. */
export function actualizarUsuario(
  db: Base,
  id: number,
  cambios: DatosDeUsuario,
  { onPin }: AlCambiarPin = {},
): UsuarioDetallado {
  const usuario = transaccion(db, () => {
    const antes = obtener(db, id);
    const activo = cambios.activo === undefined ? antes.activo === 1 : Boolean(cambios.activo);
    const rol = cambios.rol === undefined ? antes.rol : exigirRol(cambios.rol);
    if (antes.rol === 'dueno' && antes.activo && !(rol === 'dueno' && activo)) exigirOtroDueno(db, id);
    const nombre = cambios.nombre === undefined ? antes.nombre : normalizarNombre(cambios.nombre);
    exigirNombreLibre(db, nombre, id);
    if (!sinValor(cambios.pin)) exigirPin(cambios.pin);
    const pinHash = !sinValor(cambios.pin) ? hashSecreto(String(cambios.pin)) : antes.pin_hash;
    const passwordHash = rol === 'dueno' ? nuevoPasswordHash(antes, cambios.password) : null;
    const { repartidor_id = antes.repartidor_id } = cambios;
    const repartidor = rol === 'repartidor' ? idDeRepartidor(db, repartidor_id) : null;
    db.sql.run`UPDATE usuarios
      SET nombre = ${nombre}, rol = ${rol}, pin_hash = ${pinHash}, password_hash = ${passwordHash},
        activo = ${activo ? 1 : 0}, repartidor_id = ${repartidor},
        fallos = 0, bloqueado_hasta = 0, fallos_password = 0, bloqueado_password_hasta = 0,
        updated_at = datetime('now')
      WHERE id = ${id}`;
    if (activo && !antes.activo) exigirAlgunDueno(db);
    if (!activo || !sinValor(cambios.pin) || !sinValor(cambios.password) || rol !== antes.rol)
      borrarSesionesDe(db, id);
    return detallar(obtener(db, id));
  });
  if (!sinValor(cambios.pin)) avisarPin(db, usuario, cambios.pin, onPin);
  return usuario;
}

/** Switches the users on: from now on everybody needs a session. */
export function crearPrimerDueno(
  db: Base,
  datos: DatosDeUsuario,
  gancho: AlCambiarPin = {},
): UsuarioDetallado {
  if (hayUsuarios(db)) throw fallo('Ya hay usuarios creados', 409);
  const { nombre, pin, password } = datos;
  return crearUsuario(db, { nombre, pin, password, rol: 'dueno' }, gancho);
}

/** Users without an owner, which older versions allowed, would lock everybody out of the settings for good. */
export const hayUsuarios = (db: Base): boolean =>
  db.sql.get`SELECT 1 FROM usuarios WHERE rol = 'dueno' AND activo = 1` !== undefined;

export function listaPublica(db: Base): ListaDeUsuarios {
  if (!hayUsuarios(db)) return { requiere: false, usuarios: [] };
  const usuarios = db.sql.all<Usuario>`SELECT id, nombre, rol FROM usuarios WHERE activo = 1`.sort((a, b) =>
    compararNombres(a.nombre, b.nombre),
  );
  return { requiere: true, usuarios };
}

export const listarAdmin = (db: Base): UsuarioDetallado[] =>
  db.sql.all<FilaUsuario>`SELECT * FROM usuarios`
    .sort((a, b) => b.activo - a.activo || compararNombres(a.nombre, b.nombre))
    .map(detallar);

export function obtener(db: Base, id: number): FilaUsuario {
  const usuario = db.sql.get<FilaUsuario>`SELECT * FROM usuarios WHERE id = ${id}`;
  if (!usuario) throw fallo('Usuario no encontrado', 404);
  return usuario;
}

export const publico = ({ id, nombre, rol }: Usuario): Usuario => ({ id, nombre, rol });

const detallar = (usuario: FilaUsuario): UsuarioDetallado => ({
  id: usuario.id,
  uuid: usuario.uuid,
  nombre: usuario.nombre,
  rol: usuario.rol,
  activo: usuario.activo === 1,
  repartidor_id: usuario.repartidor_id,
  tiene_password: Boolean(usuario.password_hash),
  bloqueado_hasta: quedanDe(BLOQUEO_MS, usuario.bloqueado_hasta, Date.now()) ? usuario.bloqueado_hasta : null,
});

function idDeRepartidor(db: Base, valor: unknown): number | null {
  if (sinValor(valor)) return null;
  const repartidor = db.sql.get<{ id: number }>`SELECT id FROM repartidores WHERE id = ${Number(valor)}`;
  if (!repartidor) throw fallo('repartidor no encontrado', 404);
  return repartidor.id;
}

function exigirRol(valor: unknown): Rol {
  const rol = ROLES.find((r) => r === valor);
  if (!rol) throw fallo('Rol no válido', 400);
  return rol;
}

function exigirPin(pin: unknown): void {
  if (!validarPin(pin)) throw fallo('El PIN debe tener 4 números', 400);
}

function normalizarNombre(valor: unknown): string {
  const nombre = colapsar(valor);
  if (!nombre) throw fallo('Escribe el nombre del usuario', 400);
  if (nombre.length > MAX_NOMBRE) throw fallo('El nombre es demasiado largo (máximo 40 letras)', 400);
  return nombre;
}

/** The column's collation ignores the case of unaccented letters. */
function exigirNombreLibre(db: Base, nombre: string, propio = 0): void {
  if (db.sql.get`SELECT 1 FROM usuarios WHERE nombre = ${nombre} AND id <> ${propio}`)
    throw fallo('Ya hay un usuario con ese nombre', 409);
}

function exigirPassword(password: unknown): string {
  if (typeof password !== 'string' || password.length < MIN_PASSWORD)
    throw fallo(`La contraseña del dueño debe tener al menos ${MIN_PASSWORD} caracteres`, 400);
  return password;
}

function nuevoPasswordHash(antes: FilaUsuario, password: unknown): string {
  if (!sinValor(password)) return hashSecreto(exigirPassword(password));
  if (!antes.password_hash) throw fallo('El dueño necesita una contraseña', 400);
  return antes.password_hash;
}

function exigirOtroDueno(db: Base, id: number): void {
  if (!db.sql.get`SELECT 1 FROM usuarios WHERE rol = 'dueno' AND activo = 1 AND id <> ${id}`)
    throw fallo('Tiene que haber al menos un dueño activo', 409);
}

function exigirAlgunDueno(db: Base): void {
  if (!hayUsuarios(db)) throw fallo('El primer usuario tiene que ser un dueño', 409);
}

/** Also of whoever has had such a role: he may get it back, and must not log in with the PIN of then. */
function avisarPin(db: Base, { id, rol }: Usuario, pin: unknown, onPin: AlCambiarPin['onPin']): void {
  const usuario = obtener(db, id);
  const conHash = db.sql.get`SELECT 1 FROM usuarios_pin_master WHERE uuid = ${usuario.uuid}`;
  if (conHash || ROLES_CON_PIN_EN_MASTER.includes(rol)) onPin?.(usuario, String(pin));
}
