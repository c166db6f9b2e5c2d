// The SSH tunnel to the central server, this PC's identity there, and its enrolment.

import type { EstadoImpresoraVigilada, EstadoListener, ResumenSincronizacion } from './enlace.ts';
import type { FichaDeVoz } from './telefono.ts';

export type FaseTunel = 'DESCONECTADO' | 'CONECTANDO' | 'CONECTADO' | 'DEGRADADO' | 'RECONECTANDO';

type NivelTunel = 'verde' | 'ambar' | 'rojo' | 'gris';

export type CausaTunel =
  | 'sin_configurar'
  | 'sin_clave'
  | 'sin_ssh'
  | 'sin_internet'
  | 'dns'
  | 'master_inaccesible'
  | 'host_key_no_coincide'
  | 'clave_rechazada'
  | 'clave_permisos'
  | 'fallo_reenvio'
  | 'webhook_no_permitido'
  | 'puerto_local_reservado'
  | 'puerto_local_ocupado'
  | 'api_master_caida'
  | 'tunel_zombi'
  | 'desconocida';

/** The supervisor's snapshot. Its instants are ISO texts with milliseconds. */
export interface EstadoTunel {
  estado: FaseTunel;
  nivel: NivelTunel;
  mensaje: string;
  causa: CausaTunel | 'detenido' | null;
  detalle: string;
  /** Failures in a row. */
  reintentos: number;
  ultimoContacto: string | null;
  siguienteIntentoEn: string | null;
  desde: string;
  pid: number | null;
}

export interface ResumenTunel {
  /** The central server's host; empty when there is none. */
  servidor: string;
  tunel: EstadoTunel;
  sincronizacion: ResumenSincronizacion;
  /** The connection settings that are missing or not valid. */
  faltan: string[];
  impresora: EstadoImpresoraVigilada;
  listener: EstadoListener;
  urlsBloqueadas: { dominios: string[]; ignoradas: unknown[] };
  /** This PC has an id and a token. */
  identificado: boolean;
  dadoDeAlta: boolean;
}

export interface VozRecibida {
  voz: FichaDeVoz | null;
  recibida_en: string | null;
}

export type EstadoClaves =
  { existe: false } | { existe: true; algoritmo: 'ed25519'; publica: string; huella: string; creada: string };

export interface FalloHostKey {
  ok: false;
  causa: 'sin_configurar' | 'config_invalida' | 'no_alcanzable' | 'host_key_no_coincide';
  detalle: string;
  huellaEsperada?: string;
  huellaRecibida?: string;
}

export type ResultadoHostKey = { ok: true; huella: string } | FalloHostKey;

export interface Identidad {
  host: string;
  slaveId: string;
}

/** What a package brings, without its token. */
export interface ResumenPaquete extends Identidad {
  sshPort: number;
  huella: string;
  puertoAsignado: number;
  masterApiPort: number;
}

export interface ResumenEnlace extends ResumenPaquete {
  sshUser: string;
  formato: 2;
  webhookPort?: number;
}

export type IdPasoAlta = 'enlace' | 'huella' | 'aplicado' | 'tunel' | 'heartbeat';

export interface PasoAlta {
  id: IdPasoAlta;
  titulo: string;
  estado: 'pendiente' | 'en_curso' | 'ok' | 'error';
  detalle: string;
}

export interface ErrorDeAlta {
  paso: IdPasoAlta;
  /** Absent only after an internal failure. */
  causa?: string;
  mensaje: string;
}

export interface OperacionAlta {
  activo: boolean;
  id: string;
  terminado: boolean;
  ok: boolean;
  revertido: boolean;
  error: ErrorDeAlta | null;
  resumen: Omit<ResumenEnlace, 'formato' | 'masterApiPort'> | null;
  pasos: PasoAlta[];
}

export type ProgresoAlta = { activo: false } | OperacionAlta;

export interface FinDeAlta {
  ok: boolean;
  aplicado: boolean;
  revertido: boolean;
  /** The settings stay, but the central server did not confirm them in time. It is no refusal. */
  sinConfirmar: boolean;
}

export type AltaAceptada =
  | { ok: true; resumen: ResumenPaquete; reemplazado: boolean }
  | { ok: true; formato: 2; resumen: ResumenEnlace; operacion: OperacionAlta };

/** What a refused enrolment answers beside its message. */
export interface AltaRechazada {
  codigo?: 'ENROLAMIENTO_EN_CURSO' | 'ENROLAMIENTO_DISTINTO' | 'ENROLAMIENTO_FALLIDO';
  paso?: IdPasoAlta;
  causa?: string;
  operacion?: OperacionAlta;
  actual?: Identidad;
  nuevo?: Identidad;
  huellaEsperada?: string;
  huellaRecibida?: string;
}
