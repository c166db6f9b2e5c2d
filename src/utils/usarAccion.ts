import { useRef, useState } from 'react';
import { mensajeDeError } from './errores.ts';

export interface Accion {
  ocupado: boolean;
  /** What to show of the last failure; empty when there is none, or when the user stopped the action himself. */
  error: string;
  ponerError(texto: string): void;
  /** Runs the work and never throws: gives its value, or undefined after a failure. Deaf while it runs. */
  ejecutar<T>(trabajo: () => Promise<T>): Promise<T | undefined>;
}

/** Runs the work and shows its failure where its owner shows failures; true when it went well. */
export type Ejecutar = (trabajo: () => unknown) => Promise<boolean>;

export function usarAccion(): Accion {
  const [ocupado, ponerOcupado] = useState(false);
  const [error, ponerError] = useState('');
  const enMarcha = useRef(false);

  async function ejecutar<T>(trabajo: () => Promise<T>): Promise<T | undefined> {
    if (enMarcha.current) return undefined;
    enMarcha.current = true;
    ponerOcupado(true);
    ponerError('');
    try {
      return await trabajo();
    } catch (fallo) {
      ponerError(mensajeDeError(fallo));
      return undefined;
    } finally {
      enMarcha.current = false;
      ponerOcupado(false);
    }
  }

  return { ocupado, error, ponerError, ejecutar };
}
