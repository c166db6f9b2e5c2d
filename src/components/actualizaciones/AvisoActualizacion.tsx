/*
 * Shows a dialog when the updater reports a new version, and lets the user install it or put it
 * off. One hook supplies the updater's state and another carries the request through, so the
 * dialog only chooses what to show from both. The version put off sits in a store outside the
 * components, where closing the dialog writes it.
 */
import { Download } from 'lucide-react';
import { crearAlmacen, usarAlmacen } from '../../utils/almacen.ts';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { Progreso } from '../Progreso.tsx';
import estilos from './AvisoActualizacion.module.css';
import { usarActualizador, usarInstalacionPedida } from './usarActualizador.ts';

/** The version that was put off. It outlives a change of user, and not a reload. */
const pospuesta = crearAlmacen<string | null>(null);

/** Offers the principal's new version on whatever screen is shown. */
export function AvisoActualizacion() {
  const noLoVe = usarImpedimento('GET', '/api/actualizaciones/estado');
  // `Aviso` is a component of its own so that its hooks, and the requests they make, do not run at
  // all for those who may not see it.
  return !esModoTerminal() && !noLoVe && <Aviso />;
}

function Aviso() {
  const actualizador = usarActualizador();
  const { quiere, error, pedir } = usarInstalacionPedida(actualizador);
  const impedido = usarImpedimento('POST', '/api/actualizaciones/instalar');
  const dejada = usarAlmacen(pospuesta, (version) => version);
  const estado = actualizador.datos;
  const version = estado?.versionDisponible;
  // The failure of what was asked for here stays on show.
  if (!version || !(estado.disponible || error) || (version === dejada && !quiere)) return null;

  // Serves both the close control and «Más tarde», so closing the dialog also puts the version
  // off.
  const posponer = () => pospuesta.poner(() => version);
  const lista = estado.listaParaInstalar;
  return (
    <Modal
      titulo="Nueva actualización disponible"
      conCerrar
      delicado
      ocupado={quiere}
      alCerrar={posponer}
      pie={
        <>
          <Boton tecla disabled={quiere} onClick={posponer}>
            Más tarde
          </Boton>
          <Boton
            tecla
            tono="lleno"
            icono={Download}
            className={alFinal}
            disabled={quiere || !estado.disponible}
            impedido={impedido}
            onClick={pedir}
          >
            Descargar actualización e instalar
          </Boton>
        </>
      }
    >
      <div className={estilos.cuerpo}>
        <p>
          Hay una nueva versión (<b>{version}</b>).{' '}
          {lista && 'Ya está descargada: al instalar, Tavol se reinicia.'}
          {estado.descargando && 'Se está descargando; al terminar, Tavol se reinicia para instalarla.'}
        </p>
        {quiere && lista && <Banda tipo="nota">Instalando… Tavol se reiniciará en unos segundos.</Banda>}
        {quiere && !lista && (
          <>
            <p>Descargando… {estado.progreso}%</p>
            <Progreso valor={estado.progreso} />
          </>
        )}
        {error && <Banda tipo="mal">{error}</Banda>}
      </div>
    </Modal>
  );
}
