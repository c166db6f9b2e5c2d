/*
 * Covers the update of a terminal: a hook that follows its updater through the bridge, the button
 * that starts a check, and the block that shows versions and progress. The hook joins the latest
 * state with the bridge's two actions into one object, which the page passes to both components.
 * The button starts the check, and the later phases come back through the hook's subscription.
 * Comparing versions with the principal is separate and needs both numbers.
 */
import { RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { EstadoActualizador } from '../../../comun/tipos/actualizaciones.ts';
import type { EstadoActualizacionManual, PosActualizacion } from '../../../comun/tipos/puente.ts';
import { NO_SE_INSTALA } from '../../components/actualizaciones/usarActualizador.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Progreso } from '../../components/Progreso.tsx';
import { puente } from '../../utils/puente.ts';
import type { Accion } from '../../utils/usarAccion.ts';
import estilos from './Actualizaciones.module.css';

/**
 * The updater's state and the actions that change it travel together, so the components below need
 * no access to the bridge's updater.
 */
type Manual = EstadoActualizacionManual & Pick<PosActualizacion, 'comprobar' | 'instalar'>;

/** This terminal's own updater; null on a principal, and until the bridge answers. */
export function usarComprobacionManual(pos: PosActualizacion | undefined): Manual | null {
  // Null means that nothing has been heard yet, which lets the first reading tell whether a change
  // got there before it.
  const [estado, ponerEstado] = useState<EstadoActualizacionManual | null>(null);
  useEffect(() => {
    // The first reading and the subscription start together, and either may arrive first. If a
    // change to 'descargando' is heard before an older reading resolves, oido is already set and
    // the reading is dropped, so the state does not go backwards.
    void pos?.estadoManual().then((leido) => ponerEstado((oido) => oido ?? leido));
    // What the subscription returns is handed to React as the cleanup, run when pos changes or the
    // component goes away. Without a bridge it is undefined, which React accepts.
    return pos?.alCambiarManual(ponerEstado);
  }, [pos]);
  return pos && estado ? { ...estado, comprobar: pos.comprobar, instalar: pos.instalar } : null;
}

/**
 * Checking and downloading both show the button as busy, since one follows the other. At 'lista'
 * it is disabled: what remains is to install, and Comprobacion offers that.
 */
export function ComprobarEnTerminal({ manual: { fase, comprobar } }: { manual: Manual }) {
  return (
    <Boton
      tono="lleno"
      icono={RefreshCw}
      trabajando={fase === 'comprobando' || fase === 'descargando'}
      ocupado={fase === 'descargando' ? 'Descargando…' : 'Comprobando…'}
      disabled={fase === 'lista'}
      onClick={() => comprobar()}
    >
      Comprobar actualizaciones
    </Boton>
  );
}

interface Props {
  principal: EstadoActualizador | undefined;
  manual: Manual | null;
  accion: Accion;
}

/** It does not wait for the principal: a terminal can update while that one is off. */
export function EstadoDelTerminal({ principal, manual, accion }: Props) {
  const [propia, ponerPropia] = useState<string>();
  // The version is read once, on mount. The void matters: an effect may return only a cleanup
  // function or undefined, and here the expression would otherwise yield a promise.
  useEffect(() => void puente.posConfig?.appInfo().then(({ version }) => ponerPropia(version)), []);
  // Undefined while the principal's state has not arrived. Both comparisons below then stay
  // silent, and a dash stands in for the number.
  const delPrincipal = principal?.versionActual;
  return (
    <section className={estilos.bloque}>
      <div className={estilos.versiones}>
        <p>
          Versión instalada en este equipo <b>{propia ?? '—'}</b>
        </p>
        <p>
          Versión del PC principal <b>{delPrincipal ?? '—'}</b>
        </p>
      </div>
      {manual && <Comprobacion manual={manual} accion={accion} />}
      {propia && propia === delPrincipal && <p>Este equipo tiene la misma versión que el PC principal.</p>}
      {propia && delPrincipal && propia !== delPrincipal && (
        <Banda tipo="ojo">
          Este equipo tiene la {propia} y el PC principal la {delPrincipal}. Para igualarlos, pulsa «Comprobar
          actualizaciones» en el que tenga la más antigua.
        </Banda>
      )}
      <p className={estilos.nota}>
        Este equipo es un terminal: comprueba y descarga la última versión cada vez que se abre Tavol, y
        también cuando pulsas «Comprobar actualizaciones». Más abajo puedes volver a una versión anterior en
        ESTE equipo (se conservan su conexión con el PC principal y sus ajustes); mientras tanto esa versión
        queda fija y no se actualiza sola.
      </p>
      {principal?.disponibleEnEsteEquipo === false && (
        <p className={estilos.nota}>
          El PC principal se está ejecutando desde la carpeta del proyecto, no con el programa instalado: ahí
          no se puede actualizar ni cambiar de versión.
        </p>
      )}
    </section>
  );
}

/**
 * Each phase is drawn on its own. Install failures do not appear here but go to accion, so they
 * show in the page's banner while this block stays at 'lista'.
 */
function Comprobacion({ manual, accion }: { manual: Manual; accion: Accion }) {
  const { fase, versionNueva, progreso, error } = manual;
  const [instalando, ponerInstalando] = useState(false);
  const instalar = () =>
    accion.ejecutar(async () => {
      // A falsy answer means that the install did not start. Throwing leaves instalando false, so
      // the button can be pressed again; after a truthy one it stays busy, as nothing here sets it
      // back.
      if (!(await manual.instalar())) throw new Error(NO_SE_INSTALA);
      ponerInstalando(true);
    });

  if (fase === 'al_dia') return <p>Este equipo tiene la última versión publicada.</p>;
  if (fase === 'error') return <Banda tipo="mal">{error}</Banda>;
  if (fase === 'descargando') {
    return (
      <>
        <p>
          Descargando la versión {versionNueva}… {progreso}%
        </p>
        <Progreso valor={progreso} />
      </>
    );
  }
  // Any phase not handled above, apart from 'lista', gives false, and React draws nothing for it.
  return (
    fase === 'lista' && (
      <div className={estilos.linea}>
        <p>
          La versión <b>{versionNueva}</b> ya está descargada y lista para instalar en este equipo.
        </p>
        <Boton delicado trabajando={instalando} ocupado="Instalando…" onClick={instalar}>
          Reiniciar e instalar ahora
        </Boton>
      </div>
    )
  );
}
