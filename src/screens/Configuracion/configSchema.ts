import { GRUPOS_DE_ENLACE } from './esquema/gruposDeEnlace.ts';
import { GRUPOS_DEL_LOCAL } from './esquema/gruposDelLocal.ts';
import { GRUPOS_DE_SERVICIOS } from './esquema/gruposDeServicios.ts';
import type { GrupoDeAjustes } from './esquema/tipos.ts';

/** Every plain key that is edited as a field, in the order in which the changed ones are written. */
export const CONFIG_GRUPOS: readonly GrupoDeAjustes[] = [
  ...GRUPOS_DEL_LOCAL,
  ...GRUPOS_DE_ENLACE,
  ...GRUPOS_DE_SERVICIOS,
];

export const grupoDeAjustes = (id: string): GrupoDeAjustes | undefined =>
  CONFIG_GRUPOS.find((grupo) => grupo.id === id);
