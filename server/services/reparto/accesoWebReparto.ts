// Who may log into the central server's delivery web without being a user of this program.
import { randomBytes } from 'node:crypto';
import {
  type AccesosWeb,
  type AccesoWeb,
  PIN_WEB,
  ROLES_WEB,
  type RolWeb,
} from '../../../comun/tipos/webReparto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { hashBcrypt } from '../../utils/bcrypt.ts';
import { numeroDe, sinValor, textoRecortado } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import type { Registro } from '../../utils/json.ts';
import { leerDato, nombreLocal } from '../config/datosLocal.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';

const MAX_NOMBRE = 80;
const SUBDOMINIO = 'reparto';

type Persona = Pick<AccesoWeb, 'nombre' | 'rol' | 'repartidor_id'>;

export function resumenDeAccesos(db: Base): AccesosWeb {
  const host = leerDato(db, 'tunel_master_host').replace(/^www\./i, '');
  return {
    accesos: listar(db),
    repartidores: db.sql
      .all`SELECT id, nombre FROM repartidores WHERE activo = 1 ORDER BY nombre COLLATE NOCASE`,
    web_url: host ? `https://${SUBDOMINIO}.${host}` : null,
    local_nombre: nombreLocal(db) || null,
    master: masterConfigurado(db),
  };
}

export async function crear(db: Base, datos: Registro): Promise<AccesoWeb> {
  const nombre = leerNombre(datos.nombre);
  const rol = ROLES_WEB.find((conocido) => conocido === datos.rol);
  if (!rol) throw fallo('El rol debe ser repartidor, encargado o dueño', 400);
  const pin = leerPin(datos.pin);
  if (!pin) throw fallo('Pon un PIN (4 a 8 cifras)', 400);
  const repartidor_id = leerRepartidor(rol, datos.repartidor_id);
  const pinBcrypt = await hashBcrypt(pin);
  // Other requests were served during the hashing: who is there is looked at only now.
  return transaccion(db, () => {
    exigirLibre(db, { nombre, rol, repartidor_id });
    // A driver's id is the one under which his orders reach the delivery web.
    const uuid = repartidor_id ? `r${repartidor_id}` : `w-${randomBytes(8).toString('hex')}`;
    db.sql.run`INSERT INTO acceso_web_reparto (uuid, nombre, rol, repartidor_id, pin_bcrypt)
      VALUES (${uuid}, ${nombre}, ${rol}, ${repartidor_id}, ${pinBcrypt})`;
    return obtener(db, uuid);
  });
}

/** The role and the driver never change. */
export async function actualizar(db: Base, uuid: string, datos: Registro): Promise<AccesoWeb> {
  obtener(db, uuid);
  const nuevoNombre = datos.nombre === undefined || datos.nombre === null ? null : leerNombre(datos.nombre);
  const pin = leerPin(datos.pin);
  const pinBcrypt = pin && (await hashBcrypt(pin));
  return transaccion(db, () => {
    const acceso = obtener(db, uuid);
    const nombre = nuevoNombre ?? acceso.nombre;
    const activo = 'activo' in datos ? datos.activo : acceso.activo;
    exigirLibre(db, { ...acceso, nombre }, uuid);
    db.sql
      .run`UPDATE acceso_web_reparto SET nombre = ${nombre}, pin_bcrypt = coalesce(${pinBcrypt}, pin_bcrypt),
      activo = ${activo ? 1 : 0}, updated_at = datetime('now') WHERE uuid = ${uuid}`;
    return obtener(db, uuid);
  });
}

export function eliminar(db: Base, uuid: string): void {
  obtener(db, uuid);
  db.sql.run`DELETE FROM acceso_web_reparto WHERE uuid = ${uuid}`;
}

/** Never with the hash. */
const listar = (db: Base): AccesoWeb[] =>
  db.sql.all<
    Omit<AccesoWeb, 'activo'> & { activo: number }
  >`SELECT a.uuid, a.nombre, a.rol, a.repartidor_id, a.activo,
      a.created_at, a.updated_at, r.nombre AS repartidor_nombre
    FROM acceso_web_reparto a LEFT JOIN repartidores r ON r.id = a.repartidor_id
    ORDER BY a.activo DESC, a.rol, a.nombre`.map((fila) => ({ ...fila, activo: fila.activo === 1 }));

function obtener(db: Base, uuid: string): AccesoWeb {
  const acceso = listar(db).find((uno) => uno.uuid === uuid);
  if (!acceso) throw fallo('Ese acceso no existe', 404);
  return acceso;
}

function leerNombre(valor: unknown): string {
  const nombre = textoRecortado(valor, 'El nombre')?.replace(/\s+/g, ' ');
  if (!nombre || nombre.length > MAX_NOMBRE)
    throw fallo(`Pon un nombre (hasta ${MAX_NOMBRE} caracteres)`, 400);
  return nombre;
}

function leerPin(valor: unknown): string | null {
  if (sinValor(valor)) return null;
  const pin = typeof valor === 'object' ? '' : String(valor);
  if (!PIN_WEB.test(pin)) throw fallo('El PIN debe tener entre 4 y 8 cifras', 400);
  return pin;
}

function leerRepartidor(rol: RolWeb, valor: unknown): number | null {
  if (rol !== 'repartidor') return null;
  if (sinValor(valor))
    throw fallo('Elige a qué repartidor corresponde: sus pedidos se enseñan por ese repartidor', 400);
  return numeroDe(valor);
}

/** A driver has one access, and on the delivery web a name is one person. `propio` is the access being changed. */
function exigirLibre(db: Base, { nombre, rol, repartidor_id }: Persona, propio?: string): void {
  const otros = listar(db).filter(({ uuid }) => uuid !== propio);
  if (rol === 'repartidor') {
    if (!db.sql.get`SELECT 1 FROM repartidores WHERE id = ${repartidor_id} AND activo = 1`) {
      throw fallo('El repartidor elegido no existe o está de baja', 404);
    }
    const suyo = otros.find((otro) => otro.repartidor_id === repartidor_id);
    if (suyo) throw fallo(`Ese repartidor ya tiene acceso (${suyo.nombre})`, 409);
  }
  const seLlamaIgual = (otro: { nombre: string }) => otro.nombre.toLowerCase() === nombre.toLowerCase();
  if (otros.some(seLlamaIgual))
    throw fallo(`Ya hay alguien con el nombre «${nombre}» en la web de repartidores`, 409);
  const usuarios = db.sql.all<{ nombre: string }>`SELECT nombre FROM usuarios
    WHERE activo = 1 AND rol IN (SELECT value FROM json_each(${lista(ROLES_WEB)}))`;
  if (usuarios.some(seLlamaIgual)) {
    throw fallo(
      `«${nombre}» ya es un usuario de la app con acceso a la web; usa otro nombre o cambia su PIN allí`,
      409,
    );
  }
}
