import type { Rol } from './usuario.ts';

export type TipoFichaje = 'entrada' | 'salida' | 'pausa_inicio' | 'pausa_fin';
export type EstadoDeTrabajo = 'fuera' | 'trabajando' | 'pausa';

export const ETIQUETAS_FICHAJE: Readonly<Record<TipoFichaje, string>> = {
  entrada: 'Entrada',
  salida: 'Salida',
  pausa_inicio: 'Pausa',
  pausa_fin: 'Fin de pausa',
};

/** A clock-in of either kind: `u<id>` clocked in with a user's PIN, `c<id>` with a waiter's code. */
export interface Fichaje {
  id: string;
  seq: number;
  empleado_id: string;
  empleado_nombre: string;
  tipo: TipoFichaje;
  /** UTC to the second, with a trailing Z. */
  fecha_hora: string;
  terminal?: string;
  origen?: string;
}

export interface EstadoFichaje {
  estado: EstadoDeTrabajo;
  desde: string | null;
  acciones: TipoFichaje[];
}

export interface UsuarioQueFicha extends EstadoFichaje {
  usuario_id: number;
  nombre: string;
  rol: Rol;
}

export type TipoFichajeCamarero = 'entrada' | 'salida';

export interface FichajeCamarero {
  id: string;
  seq: number;
  camarero_id: number;
  camarero_nombre: string;
  tipo: TipoFichajeCamarero;
  fecha_hora: string;
  equipo: string | null;
  metodo: string;
}

export interface EstadoCamarero {
  estado: 'dentro' | 'fuera';
  desde: string | null;
  siguiente: TipoFichajeCamarero;
}

export interface CodigoDeCamarero {
  camarero_id: number;
  nombre: string;
  tiene_codigo: boolean;
}

export type CamareroQueFicha = CodigoDeCamarero & EstadoCamarero;

export interface HorasDeCamarero {
  camarero_id: number;
  nombre: string;
  turnos: number;
  minutos: number;
  /** A shift is still open. */
  en_curso: boolean;
  /** Entries whose exit was forgotten: they add no minutes. */
  sin_salida: number;
}

export interface ResumenDeHoras {
  camareros: HorasDeCamarero[];
  minutos_total: number;
}

/** What GET /api/fichajes/camareros answers. */
export interface RegistroDeFichajes {
  fichajes: (FichajeCamarero & { equipo_nombre: string | null })[];
  resumen: ResumenDeHoras;
}

/** Of the waiters' log, where no other limit is asked for. */
export const FICHAJES_POR_CONSULTA = 1000;

export const LARGO_MAXIMO_CODIGO = 8;

export const codigoPersonalValido = (valor: unknown): boolean => /^\d{4,8}$/.test(String(valor ?? ''));
