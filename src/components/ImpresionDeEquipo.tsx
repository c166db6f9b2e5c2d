import { useEffect } from 'react';
import type { TrabajoImpresion } from '../../comun/tipos/puente.ts';
import { esModoTerminal } from '../utils/baseApi.ts';
import { conectarSocket } from '../utils/conectarSocket.ts';
import { puente } from '../utils/puente.ts';

const LARGO_ERROR = 300;

/** The printer's words, without what the bridge puts before them. */
export const textoDeFalloDeImpresion = (error: unknown): string =>
  (error instanceof Error ? error.message : String(error))
    .replace(/^Error invoking remote method '[^']*': (Error: )?/, '')
    .slice(0, LARGO_ERROR);

/** Lends a terminal's printers to the principal: prints what it sends and tells how it went. */
export function ImpresionDeEquipo() {
  useEffect(() => {
    const impresion = puente.posImpresion;
    if (!esModoTerminal() || !impresion?.ejecutar) return;
    const imprimir = async (trabajo: TrabajoImpresion, acusar?: (respuesta: object) => void) => {
      try {
        const resultado = await impresion.ejecutar(trabajo);
        acusar?.({ ok: true, ...resultado });
      } catch (error) {
        acusar?.({ ok: false, error: textoDeFalloDeImpresion(error) });
      }
    };
    const socket = conectarSocket();
    socket.on('impresion:trabajo', imprimir);
    return () => {
      socket.off('impresion:trabajo', imprimir);
    };
  }, []);
  return null;
}
