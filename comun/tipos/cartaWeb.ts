// The link with the online-menu service, as the settings show it.

export type FaseCartaWeb =
  'apagada' | 'sin_configurar' | 'conectada' | 'sin_conexion' | 'token_invalido' | 'error';

export interface EstadoCartaWeb {
  estado: FaseCartaWeb;
  /** Why it is in that state, or which order of the last poll could not come in. */
  mensaje: string | null;
  ultimoLatido: string | null;
  /** The shop as its customers see it, in the service's own words. */
  local: { abierto?: boolean; motivo?: string | null; mensaje?: string | null } | null;
  /** Counted since the program started. */
  pedidosImportados: number;
  carta: {
    ultimaSubida: string | null;
    error: string | null;
    productos: number;
    categorias: number;
    advertencias: string[];
    pendiente: boolean;
  };
}

export interface SubidaDeCarta {
  ok: true;
  /** False when the service already had this very menu. */
  subida: boolean;
  productos: number;
  categorias: number;
  advertencias: string[];
  fotos: { subidas: number; borradas: number; omitidas: number; errores: number };
}

/** A paid order that was rejected, cancelled or deleted: somebody has to give the money back by hand. */
export interface DevolucionPendiente {
  id: number;
  /** The service's id, which another shop may have used too. */
  externo_id: number;
  codigo: string | null;
  pedido_id: number | null;
  total: number | null;
  motivo_rechazo: string | null;
  updated_at: string;
}

export interface ResumenCartaWeb {
  config: { activa: boolean; url: string; tokenGuardado: boolean };
  estado: EstadoCartaWeb | null;
  devolucionesPendientes: DevolucionPendiente[];
}

export type PruebaCartaWeb = { ok: true; local: string | null } | { ok: false; error: string };

export const MINUTOS_WEB = { min: 5, max: 240 };
export const MAX_MOTIVO_WEB = 200;
