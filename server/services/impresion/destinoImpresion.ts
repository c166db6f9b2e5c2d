// A printer hangs from the principal PC or from a terminal; a destination prints on either in the same way.

import { PRINCIPAL } from '../../../comun/tipos/equipo.ts';
import type { ImpresoraWindows, TrabajoImpresion } from '../../../comun/tipos/puente.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { getConfig } from '../config/configService.ts';
import { equiposConectados } from '../equipos/equiposConectados.ts';
import { ajustesDe, esTerminal, nombreDeEquipo } from '../equipos/equiposService.ts';
import {
  comprobarImpresoraConectada,
  imprimirBuffer,
  listarImpresoras,
  ticketDePrueba,
} from './impresoraDirecta.ts';
import { getPolitica } from './politicaImpresion.ts';

/**
 * Failed attempts after which only a person tries again. What a kitchen was sent on this business day is tried until
 * it comes out, but for copies asked for by hand and papers that may have come out already.
 */
export const MAX_INTENTOS = 5;

/** How long a terminal may take over a job. */
const TIEMPO_ESPERA_MS = 12_000;

export interface Destino {
  equipo: string;
  remoto: boolean;
  /** Fails unless that PC knows the printer and sees it connected. */
  comprobar(impresora: string): Promise<void>;
  imprimir(impresora: string, datos: Buffer): Promise<void>;
  listar(): Promise<ImpresoraWindows[]>;
}

export interface SalidaDeTickets {
  destino: Destino;
  /** Printer on that PC; empty when none was chosen. */
  nombre: string;
  equipo: string;
}

type Equipo = string | null | undefined;
type Canal = ServidorIo | null | undefined;

/** Where the main tickets of a device come out: on its own printer when it has one, else on the principal. */
export function destinoDeTickets(
  db: Base,
  io: Canal,
  equipo: Equipo,
  { nombrePrincipal }: { nombrePrincipal?: string | null } = {},
): SalidaDeTickets {
  if (equipo && esTerminal(equipo)) {
    const { imprimeTickets, impresora } = ajustesDe(db, equipo);
    if (imprimeTickets && impresora) {
      return { destino: crearDestino(db, io, equipo), nombre: impresora, equipo };
    }
  }
  return {
    destino: crearDestino(db, io, PRINCIPAL),
    // An empty name stays empty: only an absent one falls back.
    nombre: nombrePrincipal ?? impresoraPrincipalDeTickets(db),
    equipo: PRINCIPAL,
  };
}

export const impresoraPrincipalDeTickets = (db: Base): string =>
  getPolitica(db, 'mesa').impresora || (getConfig(db, 'impresora_nombre') ?? '').trim();

export function crearDestino(db: Base, io: Canal, equipo: Equipo): Destino {
  if (!equipo || !esTerminal(equipo)) {
    return {
      equipo: PRINCIPAL,
      remoto: false,
      comprobar: comprobarImpresoraConectada,
      imprimir: imprimirBuffer,
      listar: listarImpresoras,
    };
  }
  const enviar = (trabajo: TrabajoImpresion) => enviarATerminal(db, io, equipo, trabajo);
  return {
    equipo,
    remoto: true,
    async comprobar(impresora) {
      await enviar({ tipo: 'comprobar', impresora });
    },
    async imprimir(impresora, datos) {
      await enviar({ tipo: 'imprimir', impresora, datos: datos.toString('base64') });
    },
    listar: async () => (await enviar({ tipo: 'listar' })).impresoras ?? [],
  };
}

interface AcuseDeTerminal {
  ok: true;
  impresoras?: ImpresoraWindows[];
}

export async function enviarATerminal(
  db: Base,
  io: Canal,
  equipo: string,
  trabajo: TrabajoImpresion,
  { timeoutMs = TIEMPO_ESPERA_MS } = {},
): Promise<AcuseDeTerminal> {
  const nombre = nombreDeEquipo(db, equipo);
  const conexion = io && equiposConectados(io).get(equipo);
  if (!conexion) {
    throw fallo(`El equipo «${nombre}» no está conectado: no se ha podido imprimir allí`, 503);
  }
  let acuse: AcuseDeTerminal | { ok?: unknown; error?: string } | null | undefined;
  try {
    acuse = await conexion.timeout(timeoutMs).emitWithAck('impresion:trabajo', trabajo);
  } catch {
    throw fallo(`El equipo «${nombre}» no ha respondido a tiempo`, 504);
  }
  if (acuse?.ok === true) return acuse as AcuseDeTerminal;
  const motivo = acuse && 'error' in acuse && acuse.error;
  throw fallo(motivo || `El equipo «${nombre}» no pudo imprimir`, 502);
}

/** A printer that is missing or off fails before any copy. */
export async function imprimirEn(
  { comprobar, imprimir }: Destino,
  impresora: string,
  datos: Buffer,
  copias = 1,
): Promise<void> {
  await comprobar(impresora);
  for (let copia = 0; copia < copias; copia++) {
    try {
      await imprimir(impresora, datos);
    } catch (error) {
      throw copia || quedoSinRespuesta(error) ? Object.assign(error as Error, { pudo_salir: true }) : error;
    }
  }
}

/** The terminal did not answer in time, or Windows was given up on. */
const quedoSinRespuesta = (error: unknown): boolean => {
  const { status, cause } = error as { status?: number; cause?: { killed?: boolean } };
  return status === 504 || cause?.killed === true;
};

/** The job had left when it failed: there may be a paper, and each new try may bring another. */
export const pudoSalir = (error: unknown): boolean => (error as { pudo_salir?: boolean }).pudo_salir === true;

export const probarEn = (destino: Destino, impresora: string): Promise<void> =>
  imprimirEn(destino, impresora, ticketDePrueba());
