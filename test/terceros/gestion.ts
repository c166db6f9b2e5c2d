// The management web, played: it calls with its key, and keeps its own copy of the feed.
import type { Restaurante } from '../elenco/restaurante.ts';

export const CLAVE = 'clave-de-enlace-0123456789';

export const conClave = (clave: string) => ({ Authorization: `Bearer ${clave}` });

export const permitirGestion = (local: Restaurante) =>
  local.persona('Eva').lograr('PUT', '/api/gestion-ajustes', { clave: CLAVE, activo: true });

/** `local` is asked at each call, so the web outlives a restart. */
export function crearWeb(local: () => Restaurante) {
  const quien = () => local().persona('Gestión', conClave(CLAVE));
  const leer = (ruta: string) => quien().lograr('GET', `/api/gestion/${ruta}`);
  return {
    leer,
    pedir: (metodo: string, ruta: string, cuerpo?: unknown, cabeceras = {}) =>
      quien().pedir(metodo, `/api/gestion/${ruta}`, cuerpo, cabeceras),
    mandar: (ruta: string, cuerpo: unknown) => quien().lograr('PUT', `/api/gestion/${ruta}`, cuerpo),
    items: async (tipo: string, desde = 0) =>
      (await leer(`sync?tipo=${tipo}&desde=${desde}&limite=500`)).items,
  };
}
