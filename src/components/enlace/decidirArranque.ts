// What the start-up card shows, and when it lets the program open.
import type { EstadoArranqueMaster } from '../../../comun/tipos/enlace.ts';
import type { EstadoActualizacionTerminal } from '../../../comun/tipos/puente.ts';

export type EstadoDePaso = 'en_curso' | 'hecho' | 'error' | 'omitido' | 'pendiente';

/**
 * While abrir is false, pausa is 0 and carries no meaning. paso1 is the connection with the
 * master, paso2 the update.
 */
export interface Veredicto {
  abrir: boolean;
  /** Milliseconds to read the card before it goes. */
  pausa: number;
  paso1: EstadoDePaso;
  paso2: EstadoDePaso;
}

const PAUSA_FIN_ARRANQUE_MS = 1200;
const PAUSA_AL_DIA_MS = 600;
const PAUSA_OMITIDA_MS = 2500;

/**
 * The order of the tests matters. abierta_sin_conexion opens at once with both steps omitted.
 * sin_conexion is an error only when not activating; during an activation it falls to the next
 * test and shows as en_curso.
 */
export function decidirArranque(
  master: EstadoArranqueMaster | null,
  actualizacion: EstadoActualizacionTerminal | null,
): Veredicto {
  const cerrada = { abrir: false, pausa: 0 };
  if (master?.fase === 'abierta_sin_conexion')
    return { abrir: true, pausa: 0, paso1: 'omitido', paso2: 'omitido' };
  if (master?.fase === 'sin_conexion' && !master.activando)
    return { ...cerrada, paso1: 'error', paso2: 'pendiente' };
  if (!master || !tocaActualizar(master)) return { ...cerrada, paso1: 'en_curso', paso2: 'pendiente' };

  const paso1 = master.fase === 'ok' ? 'hecho' : 'omitido';
  switch (actualizacion?.fase) {
    case 'no_aplica':
      return { abrir: true, pausa: 0, paso1, paso2: 'omitido' };
    case 'omitida': {
      // Needs both an error and a new version. Then the card stays 2500 ms and marks the step as
      // failed, yet the program opens; without either one it is a plain omission of 1200 ms.
      const haFallado = actualizacion.error && actualizacion.versionNueva;
      const pausa = haFallado ? PAUSA_OMITIDA_MS : PAUSA_FIN_ARRANQUE_MS;
      return { abrir: true, pausa, paso1, paso2: haFallado ? 'error' : 'omitido' };
    }
    case 'al_dia':
      return { abrir: true, pausa: PAUSA_FIN_ARRANQUE_MS, paso1, paso2: 'hecho' };
    // Unlike omitida, this phase keeps the program closed.
    case 'error':
      return { ...cerrada, paso1, paso2: 'error' };
    // Takes in a null state and the phases still in progress, so the program stays closed until a
    // final phase arrives.
    default:
      return { ...cerrada, paso1, paso2: 'en_curso' };
  }
}

/** The first step has handed over to the second. */
export const tocaActualizar = ({ fase }: EstadoArranqueMaster): boolean =>
  fase === 'ok' || fase === 'no_aplica';

/**
 * Activation outranks the state of the steps, so its title stays even while the connection is
 * failing.
 */
export function tituloDeArranque(master: EstadoArranqueMaster | null, { paso1 }: Veredicto): string {
  if (master?.activando) return 'Activando Tavol';
  if (paso1 === 'error') return 'Sin conexión con el servidor';
  return paso1 === 'en_curso' ? 'Abriendo Tavol' : 'Actualizando Tavol';
}

/** How long a terminal waits before it opens; null while its update holds it. */
export function pausaDeTerminal(estado: EstadoActualizacionTerminal | null): number | null {
  // A state that has not arrived yet also holds the terminal, just as a blocking update does.
  if (!estado || estado.bloquea) return null;
  if (estado.fase === 'omitida') return PAUSA_OMITIDA_MS;
  return estado.fase === 'al_dia' ? PAUSA_AL_DIA_MS : 0;
}

export const estaActualizando = (estado: EstadoActualizacionTerminal | null): boolean =>
  estado?.fase === 'descargando' || estado?.fase === 'instalando';
