/*
 * Shows what the principal's updater reports: the running version, a download in progress, a
 * version ready to install, or the last error. It keeps no state of its own. Both install buttons
 * call the same pedir, and quiere tells them that the request has already been made, whether
 * during the download or after it.
 */
import type { EstadoActualizador } from '../../../comun/tipos/actualizaciones.ts';
import type { InstalacionPedida } from '../../components/actualizaciones/usarActualizador.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Progreso } from '../../components/Progreso.tsx';
import estilos from './Actualizaciones.module.css';

interface Props {
  estado: EstadoActualizador;
  pedida: InstalacionPedida;
  impedido: string | undefined;
}

/**
 * The blocks are independent conditions rather than one switch, so several can show together, such
 * as a ready version beside the error of a later check. Asking during a download disables that
 * button and changes its text; once the version is ready, the same quiere makes the other button
 * show as busy.
 */
export function EstadoDelPrincipal({ estado, pedida: { quiere, pedir }, impedido }: Props) {
  // disponibleEnEsteEquipo says whether this machine runs the installed program, not whether an
  // update exists; hence the local name instalado.
  const { disponibleEnEsteEquipo: instalado, versionDisponible: version, progreso, ultimoError } = estado;
  return (
    <section className={estilos.bloque}>
      <div className={estilos.versiones}>
        <p>
          {instalado ? 'Versión instalada' : 'Versión del programa'} <b>{estado.versionActual}</b>
        </p>
      </div>
      {!instalado && (
        <Banda tipo="nota">
          Este PC está ejecutando Tavol desde la carpeta del proyecto, no el programa instalado: aquí no se
          puede actualizar solo ni volver a una versión anterior. Eso solo funciona en el programa instalado.
        </Banda>
      )}
      {estado.listaParaInstalar && (
        <div className={estilos.linea}>
          <p>
            La versión <b>{version}</b> ya está descargada y lista para instalar.
          </p>
          <Boton delicado trabajando={quiere} ocupado="Instalando…" impedido={impedido} onClick={pedir}>
            Reiniciar e instalar ahora
          </Boton>
        </div>
      )}
      {estado.descargando && (
        <>
          <div className={estilos.linea}>
            <p>
              Descargando la versión {version}… {progreso}%
            </p>
            <Boton disabled={quiere} impedido={impedido} onClick={pedir}>
              {quiere ? 'Instalará al terminar…' : 'Descargar actualización e instalar'}
            </Boton>
          </div>
          <Progreso valor={progreso} />
        </>
      )}
      {estaAlDia(estado) && <p>Tienes la última versión instalada.</p>}
      {ultimoError && <Banda tipo="mal">{ultimoError}</Banda>}
    </section>
  );
}

/** Only a check that has ended well can tell. */
const estaAlDia = ({
  ultimaComprobacion,
  comprobando,
  disponible,
  ultimoError,
}: EstadoActualizador): boolean => Boolean(ultimaComprobacion) && !comprobando && !disponible && !ultimoError;
