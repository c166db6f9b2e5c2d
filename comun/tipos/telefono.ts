/** Whether the voice agents take calls. */
export interface EstadoTelefono {
  /** The pause wins over the saturation. */
  estado: 'abierto' | 'saturado' | 'pausado';
  pausa: boolean;
  /** It goes on being worked out while the line is paused. */
  saturado: boolean;
  /** Today's pick-up and delivery orders that nobody has started. */
  pendientes: number;
  /** The line saturates at this many; 0 never does. */
  umbral: number;
  /** A saturated line opens again at this many. */
  reabrir: number;
  /** Only while the central server has been out of reach for a while. */
  sin_conexion?: true;
}

export interface SaturacionReanudada extends EstadoTelefono {
  estabaSaturado: boolean;
  /** The line takes calls now. */
  reanudado: boolean;
}

export type MotivoDeRechazo = 'pausa' | 'saturado';

export interface LlamadaRechazada {
  id: number;
  numero: string | null;
  motivo: MotivoDeRechazo;
  pendientes: number | null;
  created_at: string;
}

export interface AgenteDeVoz {
  id?: string;
  nombre?: string;
  version?: number | null;
}

/** Where a call goes when the own voice engine fails. */
export interface PlanB {
  tipo?: string;
  agente_id?: string;
  telefono?: string;
}

export interface NumeroDeVoz {
  numero?: string;
  nombre?: string;
  agente?: AgenteDeVoz | null;
  voz_interna?: boolean;
  max_llamadas?: number;
  exceso?: string;
  telefono_restaurante?: string;
  plan_b?: PlanB | null;
  emergencia_telefono?: string;
}

/** How the central server answers the restaurant's phone. It is stored unchecked: any member may be missing. */
export interface FichaDeVoz {
  /** Null when each number has its own. */
  agente?: AgenteDeVoz | null;
  voz_interna?: boolean;
  conexion?: { token_configurado?: boolean; configuracion_aplicada?: boolean; motor_con_conexion?: boolean };
  numeros?: NumeroDeVoz[];
}
