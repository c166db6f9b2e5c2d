/*
 * Draws the updates page and splits it by kind of machine. On a terminal the state comes from two
 * places: manual, read through the bridge, and principal, which is passed along for comparison and
 * may still be undefined. Elsewhere the principal's state alone fills the page, and its block
 * waits until that state has arrived. One accion is shared by the check, the terminal's install
 * and the version change, so their failures end up in the same error banner.
 */
import { RefreshCw } from 'lucide-react';
import {
  usarActualizador,
  usarInstalacionPedida,
} from '../../components/actualizaciones/usarActualizador.ts';
import { Banda } from '../../components/Banda.tsx';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Boton } from '../../components/Boton.tsx';
import piezas from '../../estilos/piezas.module.css';
import { puente } from '../../utils/puente.ts';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import estilos from './Actualizaciones.module.css';
import { cambioDeVersion } from './cambioDeVersion.ts';
import { EstadoDelPrincipal } from './EstadoDelPrincipal.tsx';
import { ComprobarEnTerminal, EstadoDelTerminal, usarComprobacionManual } from './EstadoDelTerminal.tsx';
import { Historial } from './Historial.tsx';
import { OtrasVersiones } from './OtrasVersiones.tsx';

export function ActualizacionesScreen() {
  const esTerminal = esModoTerminal();
  const actualizador = usarActualizador();
  const pedida = usarInstalacionPedida(actualizador);
  // The bridge is handed over only on a terminal. Elsewhere undefined keeps manual null, and that
  // also hides the terminal's check button.
  const manual = usarComprobacionManual(esTerminal ? puente.posActualizacion : undefined);
  const impedido = usarImpedimento('POST', '/api/actualizaciones/comprobar');
  const accion = usarAccion();
  const principal = actualizador.datos;

  // The server may answer normally and still carry an error. The state is reloaded before that
  // error is thrown, so the page shows the outcome of a failed check too. If the request itself
  // rejects, the reload is skipped.
  const comprobar = () =>
    accion.ejecutar(async () => {
      const { error } = await clienteApi.comprobarActualizaciones();
      await actualizador.recargar();
      if (error) throw new Error(error);
    });

  return (
    <section className={piezas.columnaPantalla}>
      <header className={estilos.cabeza}>
        <h1>Actualizaciones</h1>
        {manual && <ComprobarEnTerminal manual={manual} />}
        {!esTerminal && (
          <Boton
            tono="lleno"
            icono={RefreshCw}
            ocupado="Comprobando…"
            impedido={impedido}
            onClick={comprobar}
          >
            Comprobar actualizaciones
          </Boton>
        )}
      </header>
      {actualizador.error && <Banda tipo="mal">{actualizador.error}</Banda>}
      {pedida.error && <Banda tipo="mal">{pedida.error}</Banda>}
      <BandaDeError {...accion} />
      <div className={estilos.bloques}>
        {esTerminal ? (
          <EstadoDelTerminal principal={principal} manual={manual} accion={accion} />
        ) : (
          principal && <EstadoDelPrincipal estado={principal} pedida={pedida} impedido={impedido} />
        )}
        {cambioDeVersion && <OtrasVersiones cambio={cambioDeVersion} ponerError={accion.ponerError} />}
        <Historial />
      </div>
    </section>
  );
}
