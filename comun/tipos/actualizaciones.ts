import type { EstadoActualizacionTerminal } from './puente.ts';

/** A terminal opens after this long, whatever its update is doing. */
export const TOPE_PUERTA_TERMINAL_MS = 96_000;

/** The update that a PC looks for before it opens. */
export interface EstadoPuerta extends EstadoActualizacionTerminal {
  puedeContinuar: boolean;
}

/** The principal's updater. */
export interface EstadoActualizador {
  versionActual: string;
  comprobando: boolean;
  disponible: boolean;
  versionDisponible: string | null;
  descargando: boolean;
  /** 0 to 100. */
  progreso: number;
  listaParaInstalar: boolean;
  ultimoError: string | null;
  ultimaComprobacion: string | null;
  /** False for a copy of the sources. */
  disponibleEnEsteEquipo: boolean;
}

export interface ResultadoComprobacion {
  ok: boolean;
  error: string | null;
  estado: EstadoActualizador;
}

export type EventoActualizacion = 'comprobando' | 'disponible' | 'no_disponible' | 'descargada' | 'error';

export interface RegistroActualizacion {
  id: number;
  evento: EventoActualizacion;
  version: string | null;
  detalle: string | null;
  created_at: string;
}

/** A new row of the history, or the progress of a download, which makes none. */
export interface AvisoDeActualizacion extends Pick<RegistroActualizacion, 'version' | 'detalle'> {
  evento: EventoActualizacion | 'progreso';
  estado: EstadoActualizador;
}

/** Where the versions come from, as the principal tells its terminals. */
export interface CredencialesDeActualizacion {
  url: string | null;
  token: string | null;
}
