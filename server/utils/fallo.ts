import type { MensajeDeArchivo } from '../../comun/tipos/cartaArchivo.ts';

/** What a business failure carries besides its message; the error step turns it into the answer. */
interface DatosDeFallo {
  codigo?: string;
  segundos?: number;
  intentos_restantes?: number;
  pin?: string;
  /** What is wrong with a file, place by place. */
  errores?: MensajeDeArchivo[];
  advertencias?: MensajeDeArchivo[];
}

export type Fallo = Error & DatosDeFallo & { status: number };

/** Builds a business failure to throw: `throw fallo('Terminal no encontrado', 404)`. */
export function fallo(mensaje: string, status: number, codigo?: string, datos: DatosDeFallo = {}): Fallo {
  return Object.assign(new Error(mensaje), { status, ...(codigo ? { codigo } : {}), ...datos });
}

export const mensajeDe = (error: unknown): string => (error instanceof Error ? error.message : String(error));
