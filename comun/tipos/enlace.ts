// What the screens are told about the conversation with the central server.

/** The outcome of the last heartbeat that was not refused. `en` has whole seconds. */
export type UltimoHeartbeat =
  { ok: true; en: string; status: 'ok' | 'degradado' | 'error' } | { ok: false; en: string; error: string };

export interface ResumenSincronizacion {
  ultimoHeartbeat: UltimoHeartbeat | null;
  credencialesRechazadas: { codigo: string; mensaje: string; en: string } | null;
  config: {
    version: number;
    hash: string | null;
    error: string;
    /** The version that the central server announced last. */
    versionMaster: number;
    voz: 'guardado' | 'sin_valor' | 'ilegible';
  };
  eventosPendientes: number;
}

export interface EstadoListener {
  escuchando: boolean;
  puerto: number | null;
  error: string | null;
}

export interface EstadoImpresoraVigilada {
  comprobado: boolean;
  ok: boolean;
  error: string | null;
  habilitado: boolean;
  nombre: string;
  /** Milliseconds since the epoch. */
  en: number | null;
}

export type FaseArranqueMaster =
  'inactivo' | 'comprobando' | 'ok' | 'sin_conexion' | 'abierta_sin_conexion' | 'no_aplica';

/** The first step of the principal's start: the wait for the central server. */
export interface EstadoArranqueMaster {
  fase: FaseArranqueMaster;
  modo: 'activado';
  bloquea: boolean;
  mensaje: string;
  motivo: string;
  puedeAbrirSinConexion: boolean;
  /** The central server refuses this PC's credentials. */
  rechazado: boolean;
  claveRechazada: boolean;
  /** The central server refuses this PC, which goes on selling: the refusal may be a mistake. */
  abiertoPeseAlRechazo: boolean;
  /** An enrolment is under way. */
  activando: boolean;
  segundos: number;
  maxSegundos: number;
  esperaMs: number;
}

export interface LatidoDelPanel {
  local_id: string | null;
  printer_ok: boolean;
  tunnel_active: boolean;
  tunnel_url: string | null;
  last_order_at: string | null;
  error: string | null;
}

export interface ResultadoPanel {
  ok: boolean;
  estado: 'sin_url' | 'sin_conexion' | 'http_error' | 'enviado';
  status?: number;
  payload?: LatidoDelPanel;
  respuesta?: unknown;
  mensaje: string;
}
