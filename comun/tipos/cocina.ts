// The two kitchens, what each family does on their tickets, and what screens hear about them.
import type { EstadoEnvio } from './pedido.ts';

export type IdCocina = 1 | 2;

export interface Cocina {
  id: IdCocina;
  nombre: string;
  /** Windows printer name; empty: this kitchen never prints. */
  impresora: string;
  /** Device that holds the printer: `principal`, or `t<id>` for a paired terminal. */
  equipo: string;
}

/** What the lines of a family do on the ticket of a kitchen that does not prepare them. */
export const ROLES_SIGUE = [
  'nada',
  'sigue',
  'detalle',
  'detalle_si_solo',
  'detalle_llevar',
  'detalle_sin_otras',
] as const;
export type RolSigue = (typeof ROLES_SIGUE)[number];

/** By kitchen. */
export type RolesDeFamilia = Partial<Record<IdCocina, RolSigue>>;

export interface FamiliaCocina {
  id: number;
  nombre: string;
  cocina: IdCocina | null;
  /** Null: automatic. */
  en_sigue: 0 | 1 | null;
  en_sigue_efectivo: boolean;
  sigue: RolesDeFamilia;
}

/** What POST /api/cocinas/familias/reglas-pizzeria answers. */
export interface ReglasPizzeria {
  cocinaPizzas: IdCocina;
  familias: FamiliaCocina[];
}

/** How the ticket of one kitchen went. */
export interface EstadoComanda {
  cocina: IdCocina;
  nombre: string;
  estado: EstadoEnvio | 'sin_impresora';
  error: string | null;
}

/** What the bar's copy of an addition is called where a kitchen has its name. */
export const BARRA = 'Barra';

export interface ErrorDeImpresion {
  /** The kitchen's name, or `BARRA`. */
  destino: string;
  impresora: string;
  error: string;
}

/** Orders of which a kitchen has waited too long for some paper: since `hasta`, or before. */
export interface SinPapel {
  hasta: string;
  pedidos: { id: number; numero_dia: number | null }[];
}

/** Event `impresion:anadido_error`: what the first try has not brought to its kitchen. */
export interface AnadidoNoImpreso {
  pedido_id: number;
  numero_dia: number | null;
  errores: ErrorDeImpresion[];
  /** The device that asked, the only one that shows it; null: every device does. */
  equipo: string | null;
}

/** What PUT /api/cocinas/familias/:id takes; null takes the kitchen, or a role, away. */
export interface CambioDeFamilia {
  cocina?: IdCocina | null;
  sigue?: Partial<Record<IdCocina, RolSigue | null>>;
}
