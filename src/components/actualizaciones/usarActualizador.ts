/*
 * Follows the updater's state and carries out a request to install. The state is fetched once and
 * then replaced by server events; while a requested download is not ready it is also polled. When
 * it becomes ready, an effect sends the order to install.
 */
import { useEffect, useRef, useState } from 'react';
import type { EstadoActualizador } from '../../../comun/tipos/actualizaciones.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { clienteApi, clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { type Datos, usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { usarSondeo } from '../../utils/usarSondeo.ts';

export const NO_SE_INSTALA = 'No se pudo iniciar la instalación — vuelve a comprobar actualizaciones.';
const SONDEO_MS = 2000;

/** The state of the principal's updater, kept current. */
export function usarActualizador(): Datos<EstadoActualizador> {
  const actualizador = usarDatos(() => clienteApiDeFondo.getEstadoActualizacion());
  usarEvento('actualizacion:evento', ({ estado }) => actualizador.poner(() => estado));
  return actualizador;
}

export type InstalacionPedida = ReturnType<typeof usarInstalacionPedida>;

/** Once asked, installs as soon as the download is ready. */
export function usarInstalacionPedida({ datos: estado, recargar }: Datos<EstadoActualizador>) {
  const [{ quiere, error }, poner] = useState({ quiere: false, error: '' });
  // A ref, because it must hold at once and cause no redraw. It stays set after a success, so
  // later runs of the effect do not send the order twice; a failure clears it and allows another
  // try.
  const enviada = useRef(false);
  const lista = Boolean(estado?.listaParaInstalar);
  const fallo = estado?.ultimoError;

  usarSondeo(recargar, quiere && !lista ? SONDEO_MS : null);
  useEffect(() => {
    if (!quiere || enviada.current) return;
    if (fallo) poner({ quiere: false, error: fallo });
    if (!lista) return;
    enviada.current = true;
    clienteApi
      .instalarActualizacion()
      .then(({ ok }) => {
        // An answer without `ok` takes the same way out as a failed request.
        if (!ok) throw new Error(NO_SE_INSTALA);
      })
      .catch((motivo) => {
        enviada.current = false;
        poner({ quiere: false, error: mensajeDeError(motivo) });
      });
  }, [quiere, lista, fallo]);

  return { quiere, error, pedir: () => poner({ quiere: true, error: '' }) };
}
