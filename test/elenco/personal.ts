// People with a user: the owner who switches the users on, and the staff that the owner takes on.
import type { Rol } from '../../comun/tipos/usuario.ts';
import type { Persona, Restaurante } from './restaurante.ts';

export const PIN = '4207';
export const PASSWORD = 'secreta';

/** From here on everybody needs a session. The owner comes logged in, with the password confirmed. */
export async function activarUsuarios(local: Pick<Restaurante, 'persona'>, nombre = 'Eva'): Promise<Persona> {
  const dueno = local.persona(nombre);
  const alta = await dueno.lograr('POST', '/api/usuarios/primer-dueno', {
    nombre,
    pin: PIN,
    password: PASSWORD,
  });
  dueno.cabeceras['X-Usuario-Token'] = alta.token;
  await dueno.lograr('POST', '/api/usuarios/elevar', { password: PASSWORD });
  return dueno;
}

/** A new user of that role, already logged in. */
export async function contratar(
  local: Restaurante,
  dueno: Persona,
  nombre: string,
  rol: Rol,
): Promise<Persona> {
  const { id } = await dueno.lograr('POST', '/api/usuarios', { nombre, rol, pin: PIN, password: PASSWORD });
  const persona = local.persona(nombre);
  const { token } = await persona.lograr('POST', '/api/usuarios/login', { usuario_id: id, pin: PIN });
  persona.cabeceras['X-Usuario-Token'] = token;
  return persona;
}
