// A family of the menu as it travels between server and screens. Money is whole cents; flags are 0 or 1.
import type { Canal } from './canales.ts';
import type { ExtraDeFamilia, TablaExtras } from './extras.ts';

/** The family's own row. */
export interface Familia {
  id: number;
  nombre: string;
  orden: number;
  activo: number;
  eliminado: number;
  canal_barra: number;
  canal_kiosco: number;
  canal_web: number;
  canal_telefono: number;
  canal_domicilio: number;
  cocina: number | null;
  en_sigue: number | null;
  sigue_json: string | null;
  extra_precio: number | null;
  extra_precio_grande: number | null;
  created_at: string;
  updated_at: string;
}

/** What the family routes answer. */
export interface FamiliaCompleta extends Familia {
  extras: ExtraDeFamilia[];
  extras_ingredientes: TablaExtras;
}

export interface FamiliaEliminada {
  /** Products removed, or marked because orders name them. */
  eliminados: number;
  /** Products that only left the menu. */
  quitados: number;
  /** Null while the family stays in other menus. */
  categoria: 'borrada' | 'marcada' | null;
  copia: string | null;
}

/** What a save of a family may carry; a new one takes no channel flags. */
export type CuerpoDeFamilia = Partial<
  Pick<FamiliaCompleta, 'nombre' | 'extras' | 'extras_ingredientes' | `canal_${Canal}`>
>;
