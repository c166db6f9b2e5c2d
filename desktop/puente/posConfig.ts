// The main-process side of `posConfig`.
import { createServer } from 'node:net';
import { impedimentoDePuerto } from '../../comun/direccionDeRed.ts';
import type { AjustesEquipo, BusquedaPrincipales, CambiosAjustesEquipo } from '../../comun/tipos/puente.ts';
import type { ServidorEnMarcha } from '../../server/index.ts';
import { comprobarCodigoEnPrincipal } from '../../server/services/red/emparejar.ts';
import { resumenSalida } from '../../server/services/red/salidaDePrincipal.ts';
import type { Cierre } from '../cierre.ts';
import type { Contexto, Partes } from '../partes.ts';
import { crearTerminal } from '../terminal.ts';
import { atenderObjeto } from './atender.ts';

/**
 * Answers the `posConfig` requests that pages send: device settings, the search for principals,
 * enrolment, restarts, autostart and the choice of a backup file. The handlers are registered in
 * one call and read settings, mode and token when they run, so a page gets what the last save
 * left. `servidor` is a function because there may be no local server at the time of a request;
 * the code that uses it takes null as that case.
 */
export function atenderPosConfig(
  contexto: Contexto,
  partes: Partes,
  cierre: Cierre,
  servidor: () => ServidorEnMarcha | null,
): void {
  const { cascaron, ajustes, equipo, equipoPropio } = contexto;
  const terminal = crearTerminal(contexto, partes, servidor);

  function getDeviceSettings(): AjustesEquipo {
    const { modo, pendiente } = equipo.estadoDelModo();
    const { ip_servidor = '', principal_nombre = '', canal } = ajustes.leer();
    return {
      modo,
      pendiente,
      puerto: equipo.puerto(),
      ip_servidor,
      principal_nombre,
      canal: canal === 'kiosco' ? 'kiosco' : 'barra',
      terminal_dado_de_alta: equipo.leerTokenTerminal() !== '',
      tiene_base: equipo.tieneBase(),
    };
  }

  async function setDeviceSettings(cambios: CambiosAjustesEquipo): Promise<true> {
    // A change that leaves out `modo` is judged by the mode in force, so sending only a new port
    // to a principal still has that port tested.
    const { modo = equipo.estadoDelModo().modo, puerto, ip_servidor, canal } = cambios;
    const impedimento = puerto ? impedimentoDePuerto(puerto) : null;
    if (impedimento) throw new Error(impedimento);
    // The server's own port is in use by itself.
    const otro = Number(puerto) !== equipo.puerto() || !servidor();
    // With the server up on 4000, saving 4000 again skips the bind test, which would fail against
    // this very program; 4001 is tested. In `cliente` mode the port is not tested at all.
    if (puerto && modo === 'servidor' && otro && !(await estaLibre(Number(puerto))))
      throw new Error(`El puerto ${puerto} lo está usando otro programa: elige otro.`);
    // Empty or missing `modo`, `puerto` and `canal` are left out of the write, but a missing
    // `ip_servidor` is written as an empty string: a caller that wants to keep the address has to
    // send it along.
    ajustes.guardar({
      ...(cambios.modo && { modo }),
      ...(puerto && { puerto: Number(puerto) }),
      ip_servidor: ip_servidor ?? '',
      ...(canal && { canal: canal === 'kiosco' ? 'kiosco' : 'barra' }),
    });
    return true;
  }

  async function buscarPrincipales(): Promise<BusquedaPrincipales> {
    const { ip_servidor, principal_anterior } = ajustes.leer();
    // An empty array flattens to nothing, so an unset or empty address drops out and with neither
    // set the list is empty.
    const conocidas = [ip_servidor, principal_anterior].flatMap((ip) => ip || []);
    try {
      // The `await` matters: without it a rejected search would leave the function past this
      // `catch`.
      return await partes.buscarPrincipalesEnRed({ propio: equipoPropio(), conocidas });
    } catch {
      // To the page, a failed search looks the same as one that found nothing.
      return { principales: [], ignorados: 0 };
    }
  }

  const autoarranque = () => ({
    disponible: cascaron.autoarranque.disponible,
    activo: cascaron.autoarranque.leer(),
  });

  atenderObjeto(cascaron, 'posConfig', {
    appInfo: () => ({ version: cascaron.version, empaquetada: cascaron.empaquetada }),
    getDeviceSettings,
    setDeviceSettings: (_, cambios) => setDeviceSettings(cambios),
    restartApp: () => cierre.reiniciarApp(),
    resetReiniciar: () => cierre.reiniciarPorReset(),
    resetTerminal() {
      if (equipo.estadoDelModo().modo !== 'cliente') throw new Error('Este equipo no es un terminal');
      partes.marcarReset(cascaron.carpetaDatos, { terminal: true });
      return cierre.reiniciarPorReset();
    },
    elegirPrincipal() {
      ajustes.guardar({ modo: 'servidor' });
      return true;
    },
    buscarPrincipal: async () => (await buscarPrincipales()).principales,
    buscarPrincipales,
    comprobarCodigoTerminal: (_, datos) => comprobarCodigoEnPrincipal({ ...datos, propio: equipoPropio() }),
    altaTerminal: (_, datos) => terminal.alta(datos),
    resumenSalida() {
      const abierto = servidor();
      // Null when no server is running here, since the summary needs its open database.
      return abierto && resumenSalida(abierto.db);
    },
    olvidarTerminal: () => terminal.olvidar(),
    elegirArchivoCopia: (ventana) =>
      ventana.elegirArchivo({
        titulo: 'Elegir copia de seguridad de Tavol',
        tipo: 'Copia de seguridad de Tavol',
        extensiones: ['tavol', 'sqlite', 'sqlite3', 'db', 'bak'],
        inicio: rutaDeLaCopia(),
      }),
    async reenfocarVentana(ventana) {
      try {
        await ventana.enfocar();
        return true;
      } catch {
        return false;
      }
    },
    getAutoarranque: autoarranque,
    setAutoarranque(_, activo) {
      cascaron.autoarranque.poner(activo);
      // The state is read back after the change, so the page gets what the system reports, not
      // what it asked for.
      return autoarranque();
    },
  });

  // Failing to work out the path costs the dialog only its starting folder; it must not keep the
  // dialog from opening.
  function rutaDeLaCopia(): string | undefined {
    const abierto = servidor();
    try {
      return abierto ? partes.rutaCopia(abierto) : undefined;
    } catch {
      return undefined;
    }
  }
}

/**
 * Binds a throwaway server to the port. Any listen error counts as not free, and true comes only
 * once the server has closed, so the port is released before the caller goes on.
 */
const estaLibre = (puerto: number): Promise<boolean> =>
  new Promise((resolver) => {
    const prueba = createServer()
      .once('error', () => resolver(false))
      .listen(puerto, () => prueba.close(() => resolver(true)));
  });
