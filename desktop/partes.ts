// What other areas lend the desktop program. Its tests replace single entries.
import type { ImpresoraWindows } from '../comun/tipos/puente.ts';
import type { ServidorEnMarcha } from '../server/index.ts';
import { parteDe } from '../server/partes.ts';
import { aplicarResetPendiente, marcarReset, type ResultadoReset } from '../server/services/copias/reset.ts';
import { buscarPrincipalesEnRed } from '../server/services/red/busqueda.ts';
import { altaTerminalEnPrincipal } from '../server/services/red/emparejar.ts';
import { copiarAntesDeSalir } from '../server/services/red/salidaDePrincipal.ts';
import type { EquipoPropio } from '../server/utils/network.ts';
import { crearActualizacionTerminalEscritorio } from './actualizaciones/terminal.ts';
import type { Ajustes } from './ajustes.ts';
import type { Cascaron } from './cascaron/tipos.ts';
import type { Equipo } from './equipo.ts';
import { crearGestorPantallaCliente } from './pantallaCliente.ts';
import { crearRelevoEscritorio, type Relevo } from './relevo/relevoEscritorio.ts';

/** What every part that lives in the desktop program is built with. */
export interface Contexto {
  cascaron: Cascaron;
  ajustes: Ajustes;
  equipo: Equipo;
  /**
   * A function because the context is built before any server starts: the fingerprint is read from
   * the running server's base at each call, and is '' while there is none or when reading it
   * fails.
   */
  equipoPropio(): EquipoPropio;
  /**
   * Resolves even when the restart fails: the program logs the rejection and swallows it, so a
   * caller cannot take resolving as proof.
   */
  reiniciar(): Promise<void>;
}

interface Impresoras {
  listarImpresoras(): Promise<ImpresoraWindows[]>;
  /**
   * Its promise carries no value, so a printer that is not connected can only be told by
   * rejecting.
   */
  comprobarImpresoraConectada(nombre: string): Promise<void>;
  imprimirBuffer(nombre: string, datos: Buffer): Promise<void>;
}

export interface Partes {
  /**
   * Runs before the data folder is made and the settings are opened. A failure comes back in
   * `error`, and the start goes on.
   */
  aplicarResetPendiente(datos: string, documentos: string): ResultadoReset;
  marcarReset(datos: string, extra: { terminal: true }): void;
  copiaAlCerrar(servidor: ServidorEnMarcha): Promise<unknown>;
  rutaCopia(servidor: ServidorEnMarcha): string | undefined;

  copiarAntesDeSalir: typeof copiarAntesDeSalir;
  buscarPrincipalesEnRed: typeof buscarPrincipalesEnRed;
  altaTerminalEnPrincipal: typeof altaTerminalEnPrincipal;

  impresoras(): Promise<Impresoras>;
  /**
   * Called before the server exists; the handover receives it later through `alIniciado`, or null
   * where none runs.
   */
  crearRelevoEscritorio(contexto: Contexto): Relevo;
  crearActualizacionTerminalEscritorio(contexto: Contexto): { iniciar(): Promise<void> };
  crearGestorPantallaCliente: typeof crearGestorPantallaCliente;
}

/**
 * `crearPrograma` spreads its own entries over these, so a replacement swaps one whole function
 * and leaves the rest.
 */
export const PARTES: Partes = {
  aplicarResetPendiente,
  marcarReset,
  // Being async, it turns a synchronous throw into a rejection; without the 'copias' part it
  // resolves to undefined.
  copiaAlCerrar: async ({ app }) => parteDe(app, 'copias')?.copiaAlCerrar(),
  rutaCopia: ({ app }) => parteDe(app, 'copias')?.rutaCopia(),

  copiarAntesDeSalir,
  buscarPrincipalesEnRed,
  altaTerminalEnPrincipal,

  // Loaded at the first job: a principal's screens never ask for one.
  impresoras: () => import('../server/services/impresion/impresoraDirecta.ts'),

  crearRelevoEscritorio,
  crearGestorPantallaCliente,
  crearActualizacionTerminalEscritorio,
};
