/*
 * Turns roles, work states, kinds of PIN and refused PINs into the Spanish text the user reads.
 * Lookups by a free string fall back instead of failing: an unknown role shows as its own code, an
 * unknown kind of PIN as the supervisor's. A refusal is judged by the error's `codigo`, and its
 * `detalle` fills in the numbers.
 */
import type { EstadoDeTrabajo } from '../../../comun/tipos/fichaje.ts';
import { ErrorApi, mensajeDeError } from '../errores.ts';

const ETIQUETAS_ROL: Readonly<Record<string, string>> = {
  dueno: 'Dueño',
  encargado: 'Encargado',
  caja: 'Caja',
  cocina: 'Cocina',
  repartidor: 'Repartidor',
};

export const etiquetaRol = (rol: string): string => ETIQUETAS_ROL[rol] ?? rol;

export const ETIQUETAS_ESTADO: Readonly<Record<EstadoDeTrabajo, string>> = {
  fuera: 'Fuera',
  trabajando: 'Trabajando',
  pausa: 'En pausa',
};

const PIN_SUPERVISOR = {
  titulo: 'PIN de supervisor',
  ayuda: 'Esta acción necesita el PIN de supervisor.',
};

const TEXTOS_PIN: Readonly<Record<string, { titulo: string; ayuda: string }>> = {
  supervisor: PIN_SUPERVISOR,
  invitaciones: {
    titulo: 'PIN de invitaciones',
    ayuda: 'Para invitar hace falta el PIN de invitaciones.',
  },
  facturas: {
    titulo: 'PIN de facturas',
    ayuda: 'Para modificar las facturas hace falta el PIN de facturas.',
  },
};

export const textosPin = (tipo: string) => TEXTOS_PIN[tipo] ?? PIN_SUPERVISOR;

/** What a refused personal PIN or code tells its user, and for how many seconds the keypad stays locked. */
export function explicarFalloDePin(error: unknown): { mensaje: string; bloqueo: number } {
  // Any other error has no code here, so it falls through to `mensajeDeError` with no lock.
  const { codigo, detalle } = error instanceof ErrorApi ? error : { codigo: undefined, detalle: undefined };
  if (codigo === 'BLOQUEADO_TEMPORAL') {
    // With `||`, 0 seconds counts as missing too: both lock for 60.
    return { mensaje: 'Demasiados intentos. Espera un momento.', bloqueo: detalle?.segundos || 60 };
  }
  if (codigo === 'SECRETO_INCORRECTO' || codigo === 'CODIGO_INCORRECTO') {
    const que = codigo === 'CODIGO_INCORRECTO' ? 'Código' : 'PIN';
    // Only undefined drops the brackets; 0 is still told, as «PIN incorrecto (te quedan 0)».
    const quedan = detalle?.intentos_restantes;
    return {
      mensaje: `${que} incorrecto${quedan === undefined ? '' : ` (te quedan ${quedan})`}`,
      bloqueo: 0,
    };
  }
  return { mensaje: mensajeDeError(error), bloqueo: 0 };
}
