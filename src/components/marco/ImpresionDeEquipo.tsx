import { mensajeDeError } from '../../utils/errores.ts';
import { puente } from '../../utils/puente.ts';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';

const LARGO_ERROR = 300;

/** Lends a terminal's printers to the principal: prints what it sends and tells how it went. */
export function ImpresionDeEquipo() {
  usarEvento('impresion:trabajo', async (trabajo, acusar) => {
    const impresion = puente.posImpresion;
    if (!esModoTerminal() || !impresion) return;
    try {
      const resultado = await impresion.ejecutar(trabajo);
      acusar?.({ ok: true, ...resultado });
    } catch (error) {
      acusar?.({ ok: false, error: mensajeDeError(error).slice(0, LARGO_ERROR) });
    }
  });
  return null;
}
