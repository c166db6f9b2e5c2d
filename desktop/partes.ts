// What other areas lend the desktop program. Each entry below answers for a PC that does not have that part;
// to plug one in, put the area's own function in its place.
import type {
  BusquedaPrincipales,
  ComprobacionCodigo,
  DatosAltaTerminal,
  EstadoActualizacionManual,
  ImpresoraWindows,
  RespuestaVersiones,
  ResumenSalida,
} from '../comun/tipos/puente.ts';
import type { Base } from '../server/db/sqlite.ts';
import type { ServidorEnMarcha } from '../server/index.ts';
import { parteDe } from '../server/partes.ts';
import { aplicarResetPendiente, marcarReset, type ResultadoReset } from '../server/services/copias/reset.ts';
import type { Ajustes } from './ajustes.ts';
import type { Cascaron, Ventana } from './cascaron/tipos.ts';
import type { Equipo } from './equipo.ts';
import { atenderObjeto } from './puente/atender.ts';

/** What identifies this PC on the local network, so that it never pairs with itself. */
export interface EquipoPropio {
  eq: string;
  ips: string[];
}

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

export interface Relevo {
  registrarPuente(): void;
  alAbrirBase(db: Base): void;
  alIniciado(servidor: ServidorEnMarcha | null): Promise<void>;
  iniciarTerminal(): void;
}

export interface PantallaCliente {
  iniciar(opciones: { leerTokenTerminal(): string }): void;
  cerrar(): void;
}

export interface AltaEnPrincipal {
  token: string;
  terminal: { id: number; nombre: string };
  host: string;
  puerto: number;
  local?: string;
}

export interface Partes {
  aplicarResetPendiente(datos: string, documentos: string): ResultadoReset;
  marcarReset(datos: string, extra: { terminal: true }): void;
  copiaAlCerrar(servidor: ServidorEnMarcha): Promise<unknown>;
  rutaCopia(servidor: ServidorEnMarcha): string | undefined;
  copiarAntesDeSalir(db: Base, datos: string): Promise<string>;

  buscarPrincipalesEnRed(opciones: {
    propio: EquipoPropio;
    conocidas: string[];
  }): Promise<BusquedaPrincipales>;
  comprobarCodigoEnPrincipal(
    datos: Pick<DatosAltaTerminal, 'ip' | 'puerto' | 'codigo'> & { propio: EquipoPropio },
  ): Promise<ComprobacionCodigo>;
  altaTerminalEnPrincipal(
    datos: Omit<DatosAltaTerminal, 'nombrePrincipal'> & { propio: EquipoPropio },
  ): Promise<AltaEnPrincipal>;
  resumenSalida(db: Base): ResumenSalida | null;
  huellaCortaEquipo(db: Base): string;

  impresoras(): Promise<Impresoras>;
  crearRelevoEscritorio(contexto: Contexto): Relevo;
  crearActualizacionTerminalEscritorio(contexto: Contexto): { iniciar(): Promise<void> };
  crearVersionTerminalEscritorio(contexto: Contexto): void;
  crearGestorPantallaCliente?(
    contexto: Contexto & { urlBase(): string; ventanaTpv(): Ventana | null },
  ): PantallaCliente;
}

const sinTerminales = (): never => {
  throw new Error('El alta de terminales no está disponible en este equipo.');
};

export const PARTES: Partes = {
  aplicarResetPendiente,
  marcarReset,
  copiaAlCerrar: async ({ app }) => parteDe(app, 'copias')?.copiaAlCerrar(),
  rutaCopia: ({ app }) => parteDe(app, 'copias')?.rutaCopia(),
  async copiarAntesDeSalir() {
    throw new Error('las copias no están disponibles en este equipo');
  },

  buscarPrincipalesEnRed: async () => ({ principales: [], ignorados: 0 }),
  comprobarCodigoEnPrincipal: async () => sinTerminales(),
  altaTerminalEnPrincipal: async () => sinTerminales(),
  resumenSalida: () => null,
  huellaCortaEquipo: () => '',

  // Loaded at the first job: a principal's screens never ask for one.
  impresoras: () => import('../server/services/impresion/impresoraDirecta.ts'),

  crearRelevoEscritorio: ({ cascaron }) => ({
    registrarPuente: () =>
      atenderObjeto(cascaron, 'posRelevo', {
        estado: () => ({ fase: 'normal' }),
        tomar: () => ({
          ok: false,
          codigo: 'NO_DISPONIBLE',
          error: 'El relevo no está disponible en este equipo.',
        }),
      }),
    alAbrirBase() {},
    async alIniciado() {},
    iniciarTerminal() {},
  }),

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
