// The desktop program of every PC: decides its role, runs the server on the principal, opens the sale window.
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as otroTurno } from 'node:timers/promises';
import { impedimentoDePuerto } from '../comun/direccionDeRed.ts';
import type { CambioSinAplicar } from '../comun/tipos/puente.ts';
import { motivoDeFallo } from '../server/db/sqlite.ts';
import type { ServidorEnMarcha } from '../server/index.ts';
import type { OpcionesServidor } from '../server/montaje/servidor.ts';
import { parteDe } from '../server/partes.ts';
import { huellaCortaEquipo } from '../server/services/red/huellas.ts';
import { instalarBloqueoVentana } from '../server/services/tunel/protocolo/bloqueoUrls.ts';
import { motivoDeArchivo } from '../server/utils/disco.ts';
import { ipsPropias } from '../server/utils/network.ts';
import { programaInstalado } from './actualizaciones/programaInstalado.ts';
import { type Ajustes, abrirAjustes } from './ajustes.ts';
import type { Cascaron, Ventana } from './cascaron/tipos.ts';
import { crearCierre } from './cierre.ts';
import { crearEquipo, type Equipo } from './equipo.ts';
import type { PantallaCliente } from './pantallaCliente.ts';
import { type Contexto, PARTES, type Partes } from './partes.ts';
import { atenderPosConfig } from './puente/posConfig.ts';
import { atenderPosImpresion } from './puente/posImpresion.ts';
import type { Relevo } from './relevo/relevoEscritorio.ts';

interface OpcionesDePrograma {
  /** Folder of the built screens. */
  pantallas: string;
  /** Address of the sale window's page. */
  urlPantallas: string;
  /** A new installation lets the person choose its role. */
  pedirAsistente: boolean;
  partes?: Partial<Partes>;
  /** Tests replace the outside of the principal's server. */
  servidor?: Partial<OpcionesServidor>;
}

/** A browser that ends sooner than this does not work here: it is not opened again. */
const VIDA_MINIMA_MS = 5000;

export function crearPrograma(cascaron: Cascaron, opciones: OpcionesDePrograma) {
  const partes: Partes = { ...PARTES, ...opciones.partes };
  let servidor: ServidorEnMarcha | null = null;
  let ventanaTpv: Ventana | null = null;
  let pantallaCliente: PantallaCliente | null = null;
  let sinAplicar: CambioSinAplicar | null = null;
  let sinPuerto: string | null = null;
  const cierre = crearCierre({ cascaron, partes, servidor: () => servidor });

  async function arrancar(): Promise<void> {
    if (!(await cascaron.serUnico())) {
      console.log('Tavol ya está abierto en este equipo.');
      return cascaron.salir();
    }
    try {
      await iniciar(cargar());
    } catch (error) {
      await rendirse(error as Error);
    }
  }

  async function rendirse(error: NodeJS.ErrnoException): Promise<void> {
    cierre.cerrarLimpio();
    await cascaron.avisar(`Tavol no puede arrancar: ${motivoDe(error)}`);
    cascaron.salir(1);
  }

  /** What comes before any window or server: a pending reset, the settings and the bridge's answers. */
  function cargar() {
    aplicarReset();
    mkdirSync(cascaron.carpetaDatos, { recursive: true });
    const ajustes = abrirAjustes(join(cascaron.carpetaDatos, 'device-settings.json'));
    const equipo = crearEquipo({ ...cascaron, ajustes, pedirAsistente: opciones.pedirAsistente });
    const contexto: Contexto = {
      cascaron,
      ajustes,
      equipo,
      equipoPropio: () => ({ eq: huellaPropia(), ips: ipsPropias() }),
      reiniciar: () =>
        cierre.reiniciarApp().catch((e) => console.error('[relevo] no se pudo reiniciar:', e.message)),
    };
    cascaron.fijarSincrono('terminalToken', () => tokenEnUso(equipo));
    cascaron.fijarSincrono('sinAplicar', () => sinAplicar);
    cascaron.fijarSincrono('sinPuerto', () => sinPuerto);
    atenderPosConfig(contexto, partes, cierre, () => servidor);
    atenderPosImpresion(cascaron, partes);
    const relevo = partes.crearRelevoEscritorio(contexto);
    relevo.registrarPuente();
    const actualizacion = partes.crearActualizacionTerminalEscritorio(contexto);
    return { contexto, ajustes, equipo, relevo, actualizacion };
  }

  async function iniciar({ contexto, ajustes, equipo, relevo, actualizacion }: ReturnType<typeof cargar>) {
    const { modo, pendiente } = equipo.estadoDelModo();
    if (modo === 'servidor' && !pendiente) await bootstrapServer(equipo, relevo);
    cierre.alCerrar(relevo.detener);
    relevo.alIniciado(servidor);
    relevo.iniciarTerminal();
    void actualizacion.iniciar();
    const tunel = parteDe(servidor?.app, 'tunel');
    if (tunel) instalarBloqueoVentana(cascaron.filtrarPeticiones, tunel.bloqueo, tunel.log);

    const apiBaseUrl = equipo.resolveApiBaseUrl();
    const abrir = () => createWindow(apiBaseUrl, equipo, ajustes);
    await abrir();
    if (!pendiente && !sinPuerto) {
      const pantalla = { ...contexto, urlBase: () => apiBaseUrl, ventanaTpv: () => ventanaTpv };
      pantallaCliente = partes.crearGestorPantallaCliente(pantalla);
      pantallaCliente.iniciar({ leerTokenTerminal: () => tokenEnUso(equipo) });
    }
    cascaron.alActivar(() => {
      if (!cierre.volverAlAcabar()) void (ventanaTpv?.enfocar() ?? abrir());
    });
  }

  async function bootstrapServer(equipo: Equipo, relevo: Relevo): Promise<void> {
    const puerto = equipo.puerto();
    sinPuerto = impedimentoDePuerto(puerto);
    if (sinPuerto) return;
    // Terminals never load the server's code.
    const { startServer } = await import('../server/index.ts');
    let fallo: NodeJS.ErrnoException | undefined;
    const dbPath = join(cascaron.carpetaDatos, 'pos.db');
    const documentos = cascaron.carpetaDocumentos;
    const opcionesDelServidor: OpcionesServidor = {
      ...{ port: puerto, dbPath, documentos },
      cifrado: cascaron.cifrado,
      versionDelCascaron: cascaron.version,
      pantallas: opciones.pantallas,
      actualizaciones: { programa: programaInstalado(cascaron) },
      abrirArchivo: cascaron.abrirFuera,
      cederPrimerPlano: cascaron.cederPrimerPlano,
      alAbrirBase: relevo.alAbrirBase,
      alFallar: (error) => {
        fallo = error;
      },
      ...opciones.servidor,
    };
    try {
      servidor = startServer(opcionesDelServidor);
    } catch (error) {
      const { comoRecuperarLaBase } = await import('../server/services/copias/baseDanada.ts');
      const consejo = comoRecuperarLaBase(error, dbPath, documentos);
      throw consejo ? new Error(consejo, { cause: error }) : error;
    }
    const { error } = servidor.restauracion;
    if (error) sinAplicar = { cambio: 'restauracion', error };
    // A port is taken or refused at once; the refusal is told one turn later.
    await otroTurno();
    if (!fallo) return;
    // The window still opens, without a server behind it, and offers another port.
    servidor.close();
    servidor = null;
    sinPuerto =
      fallo.code === 'EADDRINUSE'
        ? `El puerto ${puerto} lo está usando otro programa.`
        : `No se puede usar el puerto ${puerto} (${fallo.message}).`;
  }

  /** The sale window. It comes back when its browser falls; when a person closes it, the program ends. */
  async function createWindow(apiBaseUrl: string, equipo: Equipo, ajustes: Ajustes): Promise<void> {
    const { modo, pendiente } = equipo.estadoDelModo();
    const desde = Date.now();
    try {
      const ventana = await cascaron.abrirVentana({
        url: opciones.urlPantallas,
        argumentos: [
          `--api-base-url=${apiBaseUrl}`,
          `--canal=${ajustes.leer().canal ?? 'barra'}`,
          `--modo=${pendiente ? '' : modo}`,
          `--modo-pendiente=${pendiente ? 1 : 0}`,
        ],
        conFoco: true,
      });
      ventanaTpv = ventana;
      ventana.alCerrar((causa) => {
        if (ventanaTpv === ventana) ventanaTpv = null;
        if (causa !== 'caida') {
          pantallaCliente?.cerrar();
          cascaron.pedirSalir();
        } else if (Date.now() - desde > VIDA_MINIMA_MS) void createWindow(apiBaseUrl, equipo, ajustes);
        else void sinVentana('el navegador se cierra solo', apiBaseUrl);
      });
    } catch (error) {
      await sinVentana((error as Error).message, apiBaseUrl);
    }
  }

  /** The principal goes on serving: its screens open in any browser of this PC. */
  function sinVentana(motivo: string, apiBaseUrl: string): Promise<void> {
    if (!servidor) return rendirse(new Error(`${motivo}.`));
    return cascaron.avisar(
      `Tavol está en marcha, pero ${motivo}. Ábrelo con un navegador aquí: ${apiBaseUrl}/`,
    );
  }

  function aplicarReset(): void {
    const { aplicado, guardado, error } = partes.aplicarResetPendiente(
      cascaron.carpetaDatos,
      cascaron.carpetaDocumentos,
    );
    if (aplicado)
      console.log(`[reset] Tavol vuelve a fábrica. Lo anterior queda en: ${guardado ?? '(no había datos)'}`);
    if (!error) return;
    console.error('[reset] no se pudo aplicar el reset de fábrica (no se ha borrado la base):', error);
    sinAplicar = { cambio: 'reset', error };
  }

  function huellaPropia(): string {
    try {
      return servidor ? huellaCortaEquipo(servidor.db) : '';
    } catch {
      return '';
    }
  }

  return {
    arrancar,
    /** An interrupt or terminate signal: the base is closed and nothing else is waited for. */
    terminar(): void {
      cierre.cerrarLimpio();
      cascaron.salir();
    },
  };
}

/** A principal may keep the token of its days as a terminal, which its own server would refuse. */
const tokenEnUso = (equipo: Equipo): string =>
  equipo.estadoDelModo().modo === 'cliente' ? equipo.leerTokenTerminal() : '';

function motivoDe(error: Error): string {
  const deLaBase = motivoDeFallo(error);
  if (deLaBase) return `la base de datos ${deLaBase}.`;
  const deArchivo = motivoDeArchivo(error);
  return deArchivo ? `${deArchivo}.` : error.message;
}
