// Turns this PC into a terminal of another principal, and back.
import type { DatosAltaTerminal, RespuestaAltaTerminal } from '../comun/tipos/puente.ts';
import type { ServidorEnMarcha } from '../server/index.ts';
import { parteDe } from '../server/partes.ts';
import { olvidarEnlace } from '../server/services/equipos/enlaceMaster.ts';
import type { AltaEnPrincipal } from '../server/services/red/emparejar.ts';
import { huellaDeMaquina } from '../server/services/red/huellas.ts';
import { mensajeDe } from '../server/utils/fallo.ts';
import { intentar } from '../server/utils/segundoPlano.ts';
import type { Contexto, Partes } from './partes.ts';

const LARGO_NOMBRE = 60;

/** What this PC knew of its former principal would lead it back to that restaurant. */
const SIN_RELEVO = {
  relevo_permiso: undefined,
  relevo_pendiente: undefined,
  relevo_slave_id_principal: undefined,
};

export function crearTerminal(
  { ajustes, equipo, equipoPropio, cascaron }: Contexto,
  partes: Partes,
  servidor: () => ServidorEnMarcha | null,
) {
  /** The copy is a safety net: without it the pairing goes on, and the base itself stays where it is. */
  async function prepararSalida(): Promise<void> {
    const abierto = servidor();
    if (!abierto) return;
    try {
      await partes.copiarAntesDeSalir(abierto.db, cascaron.carpetaDatos);
    } catch (error) {
      console.error(
        '[terminal] no se pudo hacer la copia local antes de pasar a terminal (la base original no se borra):',
        (error as Error).message,
      );
    }
  }

  async function convertirEnTerminal(alta: AltaEnPrincipal, nombrePrincipal: string): Promise<void> {
    equipo.guardarTokenTerminal(alta.token, alta.secreto);
    ajustes.guardar({
      ...SIN_RELEVO,
      modo: 'cliente',
      ip_servidor: alta.host,
      puerto: alta.puerto,
      principal_nombre: (nombrePrincipal || alta.local).trim().slice(0, LARGO_NOMBRE),
    });
    const abierto = servidor();
    if (!abierto) return;
    intentar('[terminal] no se pudo olvidar la conexión con el master:', () => olvidarEnlace(abierto.db));
    await parteDe(abierto.app, 'anuncioPrincipal')?.detener();
  }

  return {
    /** Never fails: the page shows the reason. The token stays in the main process. */
    async alta(datos: DatosAltaTerminal): Promise<RespuestaAltaTerminal> {
      const { ip, puerto, codigo, nombre, nombrePrincipal = '' } = datos;
      await prepararSalida();
      try {
        const yo = { propio: equipoPropio(), equipo: huellaDeMaquina(cascaron.carpetaDatos) };
        const alta = await partes.altaTerminalEnPrincipal({ ip, puerto, codigo, nombre, ...yo });
        if (!alta.ok) return { local: '', ...alta };
        await convertirEnTerminal(alta, nombrePrincipal);
        return { ok: true, terminal: alta.terminal, local: alta.local };
      } catch (error) {
        return { ok: false, codigo: 'ERROR', error: mensajeDe(error), local: '' };
      }
    },

    olvidar(): true {
      equipo.guardarTokenTerminal('');
      ajustes.guardar({
        ...SIN_RELEVO,
        modo: undefined,
        ip_servidor: undefined,
        principal_nombre: undefined,
      });
      return true;
    },
  };
}
