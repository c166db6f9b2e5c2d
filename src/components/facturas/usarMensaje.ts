/*
 * Holds one message at a time about an action: intentar clears the old one, waits for the work and
 * puts a success or a failure in its place.
 */
import { useState } from 'react';
import { mensajeDeError } from '../../utils/errores.ts';

export interface Mensaje {
  tipo: 'bien' | 'mal' | 'ojo' | 'nota';
  texto: string;
}

/** How the last action on an invoice went. */
export function usarMensaje(inicial?: Mensaje) {
  const [mensaje, ponerMensaje] = useState(inicial);
  return {
    mensaje,
    ponerMensaje,
    async intentar<T>(trabajo: Promise<T>, hecho: (respuesta: T) => string): Promise<void> {
      ponerMensaje(undefined);
      try {
        // hecho runs inside the try, so an error thrown while wording the success is also told as
        // a failure.
        ponerMensaje({ tipo: 'bien', texto: hecho(await trabajo) });
      } catch (fallo) {
        const texto = mensajeDeError(fallo);
        // An empty text means nothing to tell, and no band is left.
        if (texto) ponerMensaje({ tipo: 'mal', texto });
      }
    },
  };
}
