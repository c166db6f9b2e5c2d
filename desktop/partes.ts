// What other areas lend the desktop program. Each entry below answers for a PC that does not have that part;
// to plug one in, put the area's own function in its place.
import type {
  EstadoActualizacionManual,
  ImpresoraWindows,
  RespuestaVersiones,
} from '../comun/tipos/puente.ts';
import type { ServidorEnMarcha } from '../server/index.ts';
import { parteDe } from '../server/partes.ts';
import { aplicarResetPendiente, marcarReset, type ResultadoReset } from '../server/services/copias/reset.ts';
import { buscarPrincipalesEnRed } from '../server/services/red/busqueda.ts';
import { altaTerminalEnPrincipal } from '../server/services/red/emparejar.ts';
import { copiarAntesDeSalir } from '../server/services/red/salidaDePrincipal.ts';
import type { EquipoPropio } from '../server/utils/network.ts';
import type { Ajustes } from './ajustes.ts';
import type { Cascaron } from './cascaron/tipos.ts';
import type { Equipo } from './equipo.ts';
import { crearGestorPantallaCliente } from './pantallaCliente.ts';
import { atenderObjeto } from './puente/atender.ts';
import { crearRelevoEscritorio, type Relevo } from './relevo/relevoEscritorio.ts';

/** What every part that lives in the desktop program is built with. */
export interface Contexto {
  cascaron: Cascaron;
  ajustes: Ajustes;
  equipo: Equipo;
  equipoPropio(): EquipoPropio;
  reiniciar(): Promise<void>;
}

export interface Impresoras {
  listarImpresoras(): Promise<ImpresoraWindows[]>;
  comprobarImpresoraConectada(nombre: string): Promise<void>;
  imprimirBuffer(nombre: string, datos: Buffer): Promise<void>;
}

export interface Partes {
  aplicarResetPendiente(datos: string, documentos: string): ResultadoReset;
  marcarReset(datos: string, extra: { terminal: true }): void;
  copiaAlCerrar(servidor: ServidorEnMarcha): Promise<unknown>;
  rutaCopia(servidor: ServidorEnMarcha): string | undefined;

  copiarAntesDeSalir: typeof copiarAntesDeSalir;
  buscarPrincipalesEnRed: typeof buscarPrincipalesEnRed;
  altaTerminalEnPrincipal: typeof altaTerminalEnPrincipal;

  impresoras(): Promise<Impresoras>;
  crearRelevoEscritorio(contexto: Contexto): Relevo;
  crearActualizacionTerminalEscritorio(contexto: Contexto): { iniciar(): Promise<void> };
  crearVersionTerminalEscritorio(contexto: Contexto): void;
  crearGestorPantallaCliente: typeof crearGestorPantallaCliente;
}

export const PARTES: Partes = {
  aplicarResetPendiente,
  marcarReset,
  copiaAlCerrar: async ({ app }) => parteDe(app, 'copias')?.copiaAlCerrar(),
  rutaCopia: ({ app }) => parteDe(app, 'copias')?.rutaCopia(),

  copiarAntesDeSalir,
  buscarPrincipalesEnRed,
  altaTerminalEnPrincipal,

  // Loaded at the first job: a principal's screens never ask for one.
  impresoras: () => import('../server/services/impresion/impresoraDirecta.ts'),

  crearRelevoEscritorio,
  crearGestorPantallaCliente,

  crearActualizacionTerminalEscritorio({ cascaron }) {
    const versionActual = cascaron.version;
    const nada = { versionActual, versionNueva: null, progreso: 0, error: null };
    let manual: EstadoActualizacionManual = { fase: 'inactivo', ...nada };
    atenderObjeto(cascaron, 'posActualizacion', {
      estado: () => ({ fase: 'no_aplica', bloquea: false, mensaje: '', ...nada }),
      estadoManual: () => manual,
      comprobar() {
        const error = 'Solo se puede actualizar desde el programa instalado en un terminal dado de alta.';
        manual = { fase: 'error', ...nada, error };
        cascaron.difundir('posActualizacion.alCambiarManual', manual);
        return manual;
      },
      instalar: () => false,
    });
    return { async iniciar() {} };
  },

  crearVersionTerminalEscritorio({ cascaron }) {
    const lista = () => ({
      ok: true as const,
      versionActual: cascaron.version,
      versionFijada: null,
      disponibleEnEsteEquipo: false,
      versiones: [],
    });
    const noInstalado: RespuestaVersiones<{ version: string }> = {
      ok: false,
      error: 'Solo se puede cambiar de versión desde el programa instalado.',
      status: 409,
    };
    atenderObjeto(cascaron, 'posVersiones', {
      listar: lista,
      instalar: () => noInstalado,
      desfijar: lista,
      estado: () => ({ fase: 'inactivo', version: null, progreso: 0, error: null }),
    });
  },
};
