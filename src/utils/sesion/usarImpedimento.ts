// What the user who is logged in may not do, by the same table that the server judges with.
import { evaluar } from '../../../comun/permisos.ts';
import type { Rol } from '../../../comun/tipos/usuario.ts';
import { usarAlmacen } from '../almacen.ts';
import { almacenSesion } from './almacenSesion.ts';

type Metodo = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/**
 * Why the server would refuse this call to the user's role, for the `impedido` of a button; undefined when it
 * would not. The path is a real one, without its query: `/api/pedidos/${id}/cobros`.
 */
export function usarImpedimento(metodo: Metodo, ruta: string): string | undefined {
  const rol = usarAlmacen(almacenSesion.sesion, ({ usuario }) => usuario?.rol);
  const puede = (quien: Rol) => evaluar({ rol: quien, metodo, ruta }).veredicto !== 'denegado';
  if (!rol || puede(rol)) return undefined;
  if (puede('caja')) return 'Tu usuario no tiene permiso';
  return puede('encargado') ? 'Solo encargado o dueño' : 'Solo el dueño';
}
