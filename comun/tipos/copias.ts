// Copies of the restaurant's data on this PC, and their restore.

/** Rows of the main tables. `usuarios` and `terminales` are counted only when a SQLite file is inspected. */
export interface ResumenDeCopia {
  pedidos: number;
  productos: number;
  categorias: number;
  clientes: number;
  facturas: number;
  cobros_pedido: number;
  usuarios?: number;
  terminales?: number;
}

export interface CopiaInspeccionada {
  ruta: string;
  /** Any SQLite file is read as a cloud copy. */
  origen?: 'nube';
  tamano: number;
  creada: string | null;
  version: string | null;
  equipo?: string | null;
  resumen: ResumenDeCopia;
  fotos: number;
  noIncluido?: string[];
}

export interface RegistroDeCopia {
  id: number;
  estado: 'ok' | 'error';
  ruta: string | null;
  tamano_bytes: number | null;
  /** Null for a daily copy that went well. */
  detalle: string | null;
  created_at: string;
}

export interface EstadoCopiasDiarias {
  carpeta: string;
  retenerDias: number;
  ultimoBackup: RegistroDeCopia | null;
}

/** The daily copy has been failing for a day. */
export interface AvisoDeCopias {
  carpeta: string;
  /** The usual folder, which gets one a day meanwhile; null when it is the one that fails. */
  reserva: { carpeta: string; seGuarda: boolean } | null;
}

export interface EstadoCopiaCompleta {
  carpeta: string;
  ruta: string;
  alCerrar: boolean;
  existe: boolean;
  anterior: boolean;
  info: CopiaInspeccionada | { error: string } | null;
  restauracionPendiente: boolean;
}

/** A copy that fails is an answer, not a failed request. */
export interface CopiaFallida {
  ok: false;
  error: string;
}

export type ResultadoCopiaDiaria = { ok: true; ruta: string; tamano: number } | CopiaFallida;

export type ResultadoCopiaCompleta =
  | { ok: true; ruta: string; tamano: number; resumen: ResumenDeCopia; creada: string }
  | { ok: true; omitida: true; motivo: string }
  | CopiaFallida;

export interface RestauracionPreparada {
  ok: true;
  tipo?: 'nube';
  creada: string | null;
  resumen: ResumenDeCopia;
  /** Files of a cloud copy that are not restored. */
  avisos?: string[];
  noIncluido?: string[];
  requiereReinicio: true;
}
