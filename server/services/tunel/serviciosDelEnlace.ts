// What rides on the link, as far as the link calls it. Each area shares its part under the name that it has
// here; the link looks it up at every call and skips it while it is absent. Nothing that the central server
// sends has been checked when it gets here.
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Registro } from '../../utils/json.ts';
import type { setConfig } from '../config/configService.ts';
import type { CanalMaster } from './protocolo/masterCliente.ts';

type Quiza<T> = T | Promise<T>;

/** The ids of what is finished with, exactly as they came: 77 and "77" are two. The rest comes again. */
export type Acks = readonly unknown[];

/** A rejection is final: the central server stops repeating the payment. A passing failure throws. */
export type VeredictoDeCobro = { ok: true } | { ok: false; status?: number; code?: string; message?: string };

interface CobrosDeRepartidor {
  registrarLista(lista: unknown[]): Quiza<{ acks: Acks }>;
  alNotificar(cuerpo: unknown): Quiza<VeredictoDeCobro>;
}

export type OtrasCartas = Record<Exclude<CanalMaster, 'local'>, Registro | null>;

export interface ServiciosDelEnlace {
  pagos: { registrarPagos(lista: unknown[]): Quiza<{ acks: Acks }> };
  cobrosEfectivo: CobrosDeRepartidor;
  cobrosDatafono: CobrosDeRepartidor;

  facturasOficina: {
    alRecibirDelHeartbeat(lista: unknown[]): Quiza<Acks>;
    consultarPendientes(): unknown;
    alLatido(): unknown;
  };
  supervisorPines: { recibir(lista: unknown[]): Quiza<Acks> };
  usuariosSync: { intentarEnviar(): unknown };
  oficina: { enviar(): unknown };

  repartoMaster: {
    /** Null means that nobody is blocked. */
    recibirBloqueados(reparto: Registro | null): unknown;
    procesar(): unknown;
  };

  cartaMaster: {
    revisarCartas(anuncio: { carta: Registro | null; cartas: Registro | null }): unknown;
    /** Of the local menu; 0 when there is none. */
    versionProcesada(): number;
    versionesProcesadas(): Partial<Record<CanalMaster, number>>;
    cartaAplicada(anunciada: Registro): object | null;
    cartasAplicadas(anunciadas: OtrasCartas): object;
    enviarActual(): unknown;
  };

  /** It is called only when the answer has the voice card, null included. */
  voz: { guardarVoz(voz: unknown): unknown };

  /** It is called after every answer, with null when that has no handover permits. */
  permisosDeRelevo: { guardarDelHeartbeat(bloque: unknown): unknown };

  gestion: {
    /** Runs inside the remote configuration's transaction; null withdraws the key. */
    aplicarClaveMaster(clave: string | null, guardar: typeof setConfig): void;
    /** Serves `/api/gestion` on the listener, and checks its own key. */
    manejarGestion(req: IncomingMessage, res: ServerResponse): unknown;
  };
}

export type BuscarServicio = <N extends keyof ServiciosDelEnlace>(
  nombre: N,
) => ServiciosDelEnlace[N] | undefined;
