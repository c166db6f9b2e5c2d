// What the frame hands to the files of this folder, each of which builds, shares and starts one area.

import type { Express } from 'express';
import type { Compartidos } from '../compartidos.ts';
import type { Base } from '../db/sqlite.ts';
import type { ProgramaInstalado } from '../services/actualizaciones/actualizador.ts';
import type { Cifrado } from '../services/config/configService.ts';
import type { Anunciador } from '../services/red/mdns.ts';
import type { CosturasDelEnlace } from '../services/tunel/iniciarTunel.ts';
import type { CosturasDeSalida } from '../services/verifactu/salida.ts';
import type { Abridor } from '../utils/abridor.ts';
import type { Reloj } from '../utils/reloj.ts';
import type { CosturasDeCopias } from './copias.ts';

export interface OpcionesServidor {
  port?: number | string;
  dbPath: string;
  /** The desktop shell's per-user encryption; without it no secret can be stored or read. */
  cifrado?: Cifrado;
  /** Runs right after the base is opened, when this PC takes over as principal. */
  alAbrirBase?: (db: Base) => void;
  /** Leaves the SSH key pair unmade, which spares a test that does not need it a child process. */
  sinClavesSsh?: boolean;
  /** Folder of the built screens, served at `/` to this PC only. */
  pantallas?: string;
  /** The version of the desktop shell; absent when the server runs without one. */
  versionDelCascaron?: string;
  /** Replaces the outside of the central link: its tunnel, its clock, its listener's port. */
  enlace?: CosturasDelEnlace;
  /** Replaces the announcement on the local network. */
  mdns?: Anunciador;
  /** Replaces the way to the tax agency and to the invoicing provider. */
  salidaFiscal?: CosturasDeSalida;
  /** The desktop shell's way to open a file; without it the system's own opener is started. */
  abrirArchivo?: Abridor;
  /** The desktop shell's way to let what opens next come before the till's window. */
  cederPrimerPlano?: () => void;
  /** The user's documents folder, where the copies and the saved invoices go. */
  documentos?: string;
  copias?: CosturasDeCopias;
  relojDeCartaWeb?: Reloj;
  /** Only the installed program updates itself. */
  actualizaciones?: { programa?: ProgramaInstalado; reloj?: Reloj };
  /** Called when the port cannot be listened on. */
  alFallar?: (error: NodeJS.ErrnoException) => void;
}

export interface Servidor extends Compartidos {
  app: Express;
  opciones: OpcionesServidor;
}

/** What a starter returns is called when the server closes, and is not waited for. */
export type Iniciador = (servidor: Servidor) => (() => void) | undefined;

export interface Restauracion {
  /** A copy took the place of the base at this very start. */
  aplicada: boolean;
  error?: string;
}

/** A failure is logged after the hook's text, and the start goes on. */
type Gancho<A extends unknown[]> = readonly [siFalla: string, hacer: (...datos: A) => unknown];

export interface Ganchos {
  /** Puts a prepared copy in place before the base is opened. */
  antesDeAbrir(opciones: OpcionesServidor): Restauracion;
  /** Run after the factory values and before the handover's hook. */
  trasAbrir: readonly Gancho<[db: Base, restauracion: Restauracion]>[];
  conCarpetaDeDatos: readonly Gancho<[servidor: Servidor]>[];
  /** For areas that mount pages of their own after the routers. */
  trasLasRutas: readonly Gancho<[servidor: Servidor]>[];
}
