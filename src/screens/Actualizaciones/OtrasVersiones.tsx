/*
 * Lets the user go back to another published version, or release a pinned one. The list is fetched
 * only when asked for, while the progress of a change is read and followed from mount, so a change
 * already under way shows at once. All the work goes through the cambio object, which hides
 * whether a server or a bridge carries it out. Failed calls reach the page through ponerError, and
 * failures during the change itself arrive as a phase of estado.
 */
import { useEffect, useState } from 'react';
import type {
  EstadoCambioVersion,
  ListaDeVersiones,
  VersionInstalable,
} from '../../../comun/tipos/puente.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { Progreso } from '../../components/Progreso.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { mensajeDeError } from '../../utils/errores.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import estilos from './Actualizaciones.module.css';
import type { CambioDeVersion } from './cambioDeVersion.ts';

interface Props {
  cambio: CambioDeVersion;
  /**
   * This is a dependency of the effect below, so it should keep its identity between renders; a
   * new function each time would read the state and subscribe again on every render.
   */
  ponerError(error: string): void;
}

export function OtrasVersiones({ cambio, ponerError }: Props) {
  const esTerminal = esModoTerminal();
  // Null until the first listing succeeds, and that is what keeps the search button in place of
  // the table. After a failed listing the button is still there to try again.
  const [lista, ponerLista] = useState<ListaDeVersiones | null>(null);
  const [estado, ponerEstado] = useState<EstadoCambioVersion | null>(null);
  const delServidor = usarImpedimento('POST', '/api/actualizaciones/versiones/instalar');
  // A terminal installs through its own bridge, so the obstacle computed for the server's route
  // does not apply. The hook above is still called on both kinds of machine, because hooks must
  // run in the same order on every render.
  const impedido = esTerminal ? undefined : delServidor;
  // Covers both phases in which a second install must not be started. In 'error' it is false
  // again, so another attempt is possible.
  const enCurso = estado?.fase === 'descargando' || estado?.fase === 'instalando';

  useEffect(() => {
    // A change heard before this reading resolves wins over it, since the reading may be older. A
    // failed reading is reported, but the subscription below goes on working.
    cambio.estado().then(
      (leido) => ponerEstado((oido) => oido ?? leido),
      (error) => ponerError(mensajeDeError(error)),
    );
    return cambio.alCambiar(ponerEstado);
  }, [cambio, ponerError]);

  // Takes a promise that is already running, clears the previous error and turns a rejection into
  // a message. The promise it returns therefore does not reject, and callers can await it without
  // a catch of their own.
  function hacer(trabajo: Promise<unknown>) {
    ponerError('');
    return trabajo.catch((error) => ponerError(mensajeDeError(error)));
  }

  // Nothing is installed unless the question is accepted. The backup is mentioned only on a
  // principal, and the text warns that the chosen version stays pinned.
  async function pedirCambioDeVersion(version: string) {
    const sigue = await preguntar({
      titulo: `¿Volver a la versión ${version}?`,
      texto: `${esTerminal ? '' : 'Antes se hace una copia de seguridad de tus datos. '}La aplicación se cerrará, se instalará la ${version} y se volverá a abrir sola. Esa versión se quedará fija: no se actualizará sola a la última hasta que lo indiques.`,
      seguir: `Instalar la ${version}`,
    });
    // The result of the install is not used: progress and the final phase come through alCambiar.
    if (sigue) await hacer(cambio.instalar(version));
  }

  // For the version in use this gives false, so its cell is empty. The other rows are blocked
  // while a change runs or when this machine cannot change version. The component builds it
  // because it needs the state above.
  const boton = ({ version, actual, anterior }: VersionInstalable) =>
    !actual && (
      <Boton
        className={estilos.junto}
        disabled={enCurso || !lista?.disponibleEnEsteEquipo}
        impedido={impedido}
        onClick={() => pedirCambioDeVersion(version)}
      >
        {anterior ? 'Volver a esta versión' : 'Instalar esta versión'}
      </Boton>
    );

  return (
    <section className={estilos.bloque}>
      <h2>Volver a una versión anterior</h2>
      <p className={estilos.nota}>{esTerminal ? AYUDA_DE_TERMINAL : AYUDA_DE_PRINCIPAL}</p>
      {estado && <Avance {...estado} />}
      {lista?.versionFijada && (
        <div className={estilos.linea}>
          <p>
            La versión <b>{lista.versionFijada}</b> está fijada: no se actualiza sola a la última.
          </p>
          <Boton impedido={impedido} onClick={() => hacer(cambio.desfijar().then(ponerLista))}>
            Volver a las actualizaciones automáticas
          </Boton>
        </div>
      )}
      {lista?.disponibleEnEsteEquipo === false && (
        <Banda tipo="nota">
          Solo se puede cambiar de versión en el programa instalado (este PC ejecuta Tavol desde la carpeta
          del proyecto).
        </Banda>
      )}
      {lista ? (
        <Tabla
          etiqueta="Versiones"
          columnas={[...COLUMNAS, { id: 'instalar', titulo: '', cifra: true, celda: boton }]}
          filas={lista.versiones}
          claveDeFila={({ version }) => version}
          vacia="No hay versiones publicadas."
        />
      ) : (
        <Boton ocupado="Buscando versiones…" onClick={() => hacer(cambio.listar().then(ponerLista))}>
          Ver versiones disponibles
        </Boton>
      )}
    </section>
  );
}

/**
 * Fed with the last known state. A phase other than these three draws nothing, so an idle state
 * can be passed safely.
 */
function Avance({ fase, version, progreso, error }: EstadoCambioVersion) {
  if (fase === 'error') return <Banda tipo="mal">No se pudo cambiar de versión: {error}</Banda>;
  if (fase === 'instalando')
    return (
      <Banda tipo="nota">Instalando la versión {version}. La aplicación se cerrará y se abrirá sola…</Banda>
    );
  return (
    fase === 'descargando' && (
      <>
        <p>
          Descargando la versión {version}… {progreso}%
        </p>
        <Progreso valor={progreso} />
      </>
    )
  );
}

const SI_FALLA = 'Si la última actualización falla, puedes reinstalar una versión anterior desde aquí';
/**
 * A sentence fragment without its article or full stop: one help text puts "y la" before it and
 * ends there, the other begins with "La" and adds "del PC principal". Changing either end breaks
 * both sentences.
 */
const QUEDA_FIJA =
  'versión elegida se queda fija (no se actualiza sola) hasta que vuelvas a las actualizaciones automáticas. Hace falta el token de GitHub de Ajustes';
const AYUDA_DE_PRINCIPAL = `${SI_FALLA}. Se hace antes una copia de seguridad de tus datos y la ${QUEDA_FIJA}.`;
const AYUDA_DE_TERMINAL = `${SI_FALLA} (en este equipo). La ${QUEDA_FIJA} del PC principal.`;

/**
 * Holds the columns that need no component state; the button column is appended at render.
 */
const COLUMNAS: Columna<VersionInstalable>[] = [
  {
    id: 'version',
    titulo: 'Versión',
    celda: ({ version, actual }) => (
      <span className={estilos.junto}>
        <b>{version}</b> {actual && <Insignia tono="bien">Instalada</Insignia>}
      </span>
    ),
  },
  {
    id: 'fecha',
    titulo: 'Fecha',
    celda: ({ fecha }) => (fecha ? new Date(fecha).toLocaleDateString('es-ES') : '—'),
  },
  { id: 'notas', titulo: 'Qué trae', celda: ({ notas }) => notas || '—' },
];
