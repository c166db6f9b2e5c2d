import { useEffect, useState } from 'react';
import { mensajeDeError } from '../../utils/errores.ts';

export type Avisos = ReturnType<typeof usarAvisos>;

/** The screen's two bands: the last failure, and the last thing done. */
export function usarAvisos() {
  const [error, ponerError] = useState('');
  const [hecho, ponerHecho] = useState('');

  /** Never throws: a failure goes to the band. Several may run at once, one for each card that is touched. */
  async function intentar(trabajo: () => Promise<unknown>): Promise<void> {
    ponerError('');
    try {
      await trabajo();
    } catch (fallo) {
      ponerError(mensajeDeError(fallo));
    }
  }

  return { error, ponerError, hecho, ponerHecho, intentar };
}

/** A load that fails says so in the same band as an action. */
export function usarFalloDeCarga({ ponerError }: Avisos, error: string): void {
  useEffect(() => {
    if (error) ponerError(error);
  }, [error, ponerError]);
}
