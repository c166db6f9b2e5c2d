// Going back, or forward, to a published version that then stays pinned.
import type { EstadoCambioVersion, ListaDeVersiones } from '../../../comun/tipos/puente.ts';
import { fallo, mensajeDe } from '../../utils/fallo.ts';
import { fueraDePeticion } from '../../utils/segundoPlano.ts';
import { type Actualizador, CAMBIO_EN_CURSO } from './actualizador.ts';
import { compararVersiones, esVersion, type Publicada } from './publicadas.ts';

/**
 * Only the listing is shortened; the release itself keeps its full notes.
 */
const LARGO_NOTAS = 200;

/**
 * Holds the state of one change at a time and emits it at each step. Whether a change may start is
 * decided by `actualizador`, not by the phase kept here, so a finished or failed change does not
 * block the next.
 */
export function crearVersiones({
  actualizador,
  copiar,
  emitir,
}: {
  actualizador: Actualizador;
  /** Saves the data first; when it fails nothing is installed. */
  copiar?(): Promise<void>;
  emitir(estado: EstadoCambioVersion): void;
}) {
  const { versionActual } = actualizador;
  let estado: EstadoCambioVersion = { fase: 'inactivo', version: null, progreso: 0, error: null };

  /** Answers as soon as the change has begun. */
  async function instalar(version: unknown): Promise<{ version: string }> {
    if (!esVersion(version)) throw fallo('Versión no válida.', 400);
    if (!actualizador.instalado)
      throw fallo('Solo se puede cambiar de versión desde el programa instalado.', 409);
    // Checked once before the list is read, so that a request that cannot go ahead is refused
    // without waiting for the network.
    exigirLibre();
    const publicada = (await publicadas()).find((otra) => otra.version === version);
    if (!publicada) throw fallo(`La versión ${version} no está disponible para instalar.`, 404);
    // Another change may have begun while the list was read.
    exigirLibre();
    // Not awaited: the caller gets its answer now and follows the rest through `emitir`. An error
    // of the change cannot reach that caller any more, which is why `cambiar` turns it into a
    // phase.
    void fueraDePeticion(() => cambiar(publicada));
    return { version };
  }

  async function cambiar(publicada: Publicada): Promise<void> {
    // All four fields are set, so nothing of an earlier failed change shows through.
    poner({ fase: 'descargando', version: publicada.version, progreso: 0, error: null });
    try {
      await actualizador.cambiarA(publicada, {
        alAvanzar: (progreso) => poner({ progreso }),
        async antesDeInstalar() {
          poner({ fase: 'instalando', progreso: 100 });
          // Awaited inside the hook, so a failed copy rejects there and can stop the change before
          // the installer runs.
          await copiar?.();
        },
      });
    } catch (error) {
      // `version` and `progreso` stay as they were: a download that breaks at 40 ends in phase
      // `error`, still showing 40 and the version that was wanted.
      poner({ fase: 'error', error: mensajeDe(error) });
    }
  }

  async function listar(): Promise<ListaDeVersiones> {
    const versiones = (await publicadas()).map(({ version, fecha, notas, tamano }) => ({
      version,
      fecha,
      notas: notas.slice(0, LARGO_NOTAS),
      tamano,
      actual: version === versionActual,
      anterior: compararVersiones(version, versionActual) < 0,
    }));
    const versionFijada = actualizador.versionFijada();
    return { versionActual, versionFijada, disponibleEnEsteEquipo: actualizador.instalado, versiones };
  }

  const publicadas = () =>
    actualizador.publicadas().catch((error) => {
      // A failure to get the list is reported as 502, since it comes from the server behind this
      // one and not from the request.
      throw fallo(mensajeDe(error), 502);
    });

  function exigirLibre(): void {
    if (actualizador.reservado()) throw fallo(CAMBIO_EN_CURSO, 409);
  }

  function poner(cambios: Partial<EstadoCambioVersion>): void {
    // A new object replaces the old one each time, so a state already emitted does not change
    // later.
    estado = { ...estado, ...cambios };
    emitir(estado);
  }

  // `desfijar` is handed over detached from `actualizador`, so it must not rely on `this`.
  // `estado` is a function because the variable is reassigned; a plain value would stay at the
  // first state.
  return { listar, instalar, desfijar: actualizador.desfijar, estado: () => estado };
}
