// Turns this PC into a terminal of another principal, and back.
import type { DatosAltaTerminal, RespuestaAltaTerminal } from '../comun/tipos/puente.ts';
import type { ServidorEnMarcha } from '../server/index.ts';
import { parteDe } from '../server/partes.ts';
import type { AltaEnPrincipal, Contexto, Partes } from './partes.ts';

const LARGO_NOMBRE = 60;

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
    equipo.guardarTokenTerminal(alta.token);
    ajustes.guardar({
      modo: 'cliente',
      ip_servidor: alta.host,
      puerto: alta.puerto,
      principal_nombre: (nombrePrincipal || alta.local || '').trim().slice(0, LARGO_NOMBRE),
    });
    const anuncio = parteDe(servidor()?.app, 'anuncioPrincipal');
    // The restart ends the announcement anyway.
    await anuncio?.detener().catch(() => {});
  }

  return {
    /** Never fails: the page shows the reason. The token stays in the main process. */
    async alta(datos: DatosAltaTerminal): Promise<RespuestaAltaTerminal> {
      const { ip, puerto, codigo, nombre, nombrePrincipal = '' } = datos;
      await prepararSalida();
      try {
        const propio = equipoPropio();
        const alta = await partes.altaTerminalEnPrincipal({ ip, puerto, codigo, nombre, propio });
        await convertirEnTerminal(alta, nombrePrincipal);
        return { ok: true, terminal: alta.terminal, local: alta.local ?? '' };
      } catch (error) {
        const { codigo: causa = 'ERROR', message, local = '' } = error as FalloDeAlta;
        return { ok: false, codigo: causa, error: message, local };
      }
    },

    olvidar(): true {
      equipo.guardarTokenTerminal('');
      ajustes.guardar({ modo: undefined, ip_servidor: undefined, principal_nombre: undefined });
      return true;
    },
  };
}

interface FalloDeAlta extends Error {
  codigo?: string;
  local?: string;
}
