// Everybody who may log into the central server's delivery web: the app's users, then the web's own accesses.
import { colapsar } from '../../../comun/nombres.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { sha256De } from '../../utils/huella.ts';
import { leerJson } from '../../utils/json.ts';
import { recortar } from '../../utils/recortar.ts';
import { getConfig } from '../config/configService.ts';
import { ROLES_CON_PIN_EN_MASTER } from '../personal/usuariosService.ts';

const MAX_USUARIOS = 200;

interface Persona {
  id: string;
  nombre: string;
  rol: string;
  activo: number;
  pin_hash: string | null;
  repartidor_id: number | null;
  deLaWeb: number;
}

export type Foto = ReturnType<typeof construirFoto>;

export function construirFoto(db: Base, avisar: (mensaje: string) => void) {
  const enviados = leerJson(getConfig(db, 'usuarios_sync_enviados'));
  const conocidos = new Set(Array.isArray(enviados) ? enviados : []);
  // The central server cannot create somebody without a hash, and has no use for a leaver that it never saw.
  const personas = leerPersonas(db).filter(
    ({ id, activo, pin_hash }) => (activo && pin_hash) || conocidos.has(id),
  );

  const porNombre = new Map<string, Persona>();
  for (const persona of personas.toSorted((a, b) => b.activo - a.activo)) {
    const { nombre, deLaWeb } = persona;
    if (porNombre.getOrInsert(colapsar(nombre).toLowerCase(), persona) === persona) continue;
    const cual = deLaWeb
      ? 'de la web de repartidores está repetido'
      : 'está repetido (sin distinguir mayúsculas)';
    avisar(`usuarios: el nombre «${nombre}» ${cual}: solo se manda el primero`);
  }
  const conNombre = new Set(porNombre.values());

  const elegidas = personas.filter((persona) => conNombre.has(persona)).slice(0, MAX_USUARIOS);
  const usuarios = elegidas.map(({ id, nombre, rol, activo, pin_hash }) => ({
    id,
    nombre: recortar(nombre, 80),
    rol,
    activo: activo === 1,
    ...(pin_hash && { pin_hash }),
  }));
  return {
    usuarios,
    /** It changes with whose orders each one is to see, too: those follow an accepted list. */
    huella: sha256De(JSON.stringify([usuarios, elegidas.map(({ repartidor_id }) => repartidor_id)])),
    /** Nobody here and nobody there. An empty list is news when the central server has somebody to delete. */
    vacia: !usuarios.length && !conocidos.size,
  };
}

const leerPersonas = (db: Base): Persona[] =>
  db.sql.all<Persona>`
    SELECT u.uuid AS id, nombre, rol, activo, pin_bcrypt AS pin_hash, repartidor_id, 0 AS deLaWeb, u.id AS orden
    FROM usuarios u LEFT JOIN usuarios_pin_master USING (uuid)
    WHERE rol IN (SELECT value FROM json_each(${lista(ROLES_CON_PIN_EN_MASTER)}))
    UNION ALL SELECT uuid, nombre, rol, activo, pin_bcrypt, repartidor_id, 1, rowid FROM acceso_web_reparto
    ORDER BY deLaWeb, activo DESC, orden`;
