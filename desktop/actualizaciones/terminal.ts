// A terminal has no server: its screens reach its own updates through the bridge.
import { TOPE_PUERTA_TERMINAL_MS } from '../../comun/tipos/actualizaciones.ts';
import type { EstadoActualizacionManual, RespuestaVersiones } from '../../comun/tipos/puente.ts';
import { type Actualizador, crearActualizador } from '../../server/services/actualizaciones/actualizador.ts';
import { crearPuerta } from '../../server/services/actualizaciones/puerta.ts';
import { crearVersiones } from '../../server/services/actualizaciones/versiones.ts';
import { type Fallo, fallo } from '../../server/utils/fallo.ts';
import { relojDelSistema } from '../../server/utils/reloj.ts';
import type { Cascaron } from '../cascaron/tipos.ts';
import type { Contexto } from '../partes.ts';
import { atenderObjeto } from '../puente/atender.ts';
import { credencialesDelPrincipal } from './credenciales.ts';
import { programaInstalado } from './programaInstalado.ts';

const SIN_TERMINAL = 'Solo se puede actualizar desde el programa instalado en un terminal dado de alta.';

/**
 * Builds one updater and shares it between the startup gate, the check by hand and the list of
 * versions, each with its own channel to the screens. The handlers are attached at once, but the
 * startup check waits until the caller runs iniciar.
 */
export function crearActualizacionTerminalEscritorio(contexto: Contexto, reloj = relojDelSistema) {
  const { cascaron, ajustes, equipo } = contexto;
  // A function and not a value, so a change of role or token counts from the next call.
  const esTerminal = () => equipo.estadoDelModo().modo === 'cliente' && Boolean(equipo.leerTokenTerminal());
  const actualizador = crearActualizador({
    versionActual: cascaron.version,
    programa: programaInstalado(cascaron),
    // Asks the principal when the updater needs the credentials, not when this part is built.
    credenciales: () => credencialesDelPrincipal(contexto, reloj),
    fijadas: {
      leer: () => [ajustes.leer().version_fijada, ajustes.leer().version_fijada_antes],
      // An empty pin becomes undefined, which deletes its key. Both go in one call, so the pin and
      // the previous one change together or not at all.
      guardar: (version, anterior) =>
        ajustes.guardar({
          version_fijada: version || undefined,
          version_fijada_antes: anterior || undefined,
        }),
    },
    reloj,
  });
  const puerta = crearPuerta({
    actualizador,
    aplica: esTerminal,
    emitir: (estado) => cascaron.difundir('posActualizacion.alCambiar', estado),
    reloj,
    // The window counts the same time, and opens by itself when it is over.
    topeMs: TOPE_PUERTA_TERMINAL_MS,
  });

  // Kept apart from the updater's state because comprobar can put an error here that the updater
  // knows nothing about. The next change in the updater replaces it.
  let manual = actualizador.estado();
  const ponerManual = (estado: EstadoActualizacionManual) => {
    manual = estado;
    cascaron.difundir('posActualizacion.alCambiarManual', manual);
  };
  actualizador.alCambiar(ponerManual);

  atenderObjeto(cascaron, 'posActualizacion', {
    estado: puerta.estado,
    estadoManual: () => manual,
    comprobar() {
      // Being an installed terminal comes first; only then is the updater asked for its own
      // obstacle, such as a pinned version.
      const error = cascaron.empaquetada && esTerminal() ? actualizador.impedimento() : SIN_TERMINAL;
      if (error) ponerManual({ ...manual, fase: 'error', error });
      else void actualizador.comprobar();
      // The check is not awaited: this is the state at this moment, and later ones arrive through
      // alCambiarManual.
      return manual;
    },
    instalar: actualizador.instalar,
  });
  atenderVersiones(cascaron, actualizador, esTerminal);

  return { iniciar: puerta.iniciarComprobacionDeArranque };
}

function atenderVersiones(cascaron: Cascaron, actualizador: Actualizador, esTerminal: () => boolean): void {
  const versiones = crearVersiones({
    actualizador,
    emitir: (estado) => cascaron.difundir('posVersiones.alCambiar', estado),
  });

  // Turns a throw into an answer, so the page receives the message and a status, 500 if the error
  // has none.
  async function responder<T>(trabajo: () => Promise<T>): Promise<RespuestaVersiones<T>> {
    try {
      // A principal changes version through its server, which makes a copy first.
      if (!esTerminal()) throw fallo(SIN_TERMINAL, 409);
      // The result is spread next to ok: installing 1.0.0 answers { ok: true, version: '1.0.0' }.
      return { ok: true, ...(await trabajo()) };
    } catch (error) {
      const { message, status = 500 } = error as Fallo;
      return { ok: false, error: message, status };
    }
  }

  atenderObjeto(cascaron, 'posVersiones', {
    listar: () => responder(versiones.listar),
    instalar: (_ventana, version) => responder(() => versiones.instalar(version)),
    desfijar: () =>
      responder(() => {
        // Inside responder, so a throw here also becomes an answer. The list is made afterwards
        // and shows the pin gone.
        versiones.desfijar();
        return versiones.listar();
      }),
    estado: versiones.estado,
  });
}
