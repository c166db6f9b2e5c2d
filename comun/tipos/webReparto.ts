// The central server's delivery web: who may log into it, and how its feeds are doing.

export const ROLES_WEB = ['dueno', 'encargado', 'repartidor'] as const;
export type RolWeb = (typeof ROLES_WEB)[number];

export const PIN_WEB = /^\d{4,8}$/;

export interface AccesoWeb {
  /** The person's id at the central server. */
  uuid: string;
  nombre: string;
  rol: RolWeb;
  repartidor_id: number | null;
  repartidor_nombre: string | null;
  activo: boolean;
  created_at: string;
  updated_at: string;
}

export interface NuevoAccesoWeb {
  nombre: string;
  rol: RolWeb;
  pin: string;
  repartidor_id?: number;
}

export interface CambiosDeAccesoWeb {
  nombre?: string;
  pin?: string;
  activo?: boolean;
}

export interface BloqueadoWeb {
  id: string;
  nombre: string;
  fallos: number;
  bloqueado_hasta: string;
  /** Left, rounded up. */
  minutos: number;
}

export interface DesbloqueoWeb {
  ok: true;
  /** False when the person was not locked any more. */
  desbloqueado: boolean;
  usuario: { id: string; nombre: string };
  bloqueados: BloqueadoWeb[];
}

export interface EstadoEnvioReparto {
  activo: boolean;
  pendientes: number;
  mandados: number;
  ultimo: { pedido_id: number; enviado_at: string } | null;
}

export interface EstadoEnvioUsuarios {
  /** Enrolled and switched on. */
  activo: boolean;
  master: boolean;
  usuarios: number;
  pendientes: number;
  ultimo: { cuando: string; ok: boolean; enviados: number; error: string | null } | null;
}

/** One attempt at sending; it says why when it did not get to send. */
export interface PasadaDeEnvio {
  enviados?: number;
  error?: string | null;
  ocupado?: boolean;
  esperando?: boolean;
}

export interface PasadaDeReparto extends PasadaDeEnvio {
  omitidos?: number;
  rechazados?: number;
}

export interface AccesosWeb {
  accesos: AccesoWeb[];
  /** The active drivers. */
  repartidores: { id: number; nombre: string }[];
  web_url: string | null;
  local_nombre: string | null;
  /** This PC is enrolled. */
  master: boolean;
}

export interface ResumenWebReparto extends AccesosWeb {
  bloqueados: BloqueadoWeb[];
  usuarios: EstadoEnvioUsuarios | null;
  reparto: EstadoEnvioReparto | null;
}

export interface EnvioWebReparto extends ResumenWebReparto {
  envio: { usuarios: PasadaDeEnvio; pedidos: PasadaDeReparto & { anotados: number } };
}
