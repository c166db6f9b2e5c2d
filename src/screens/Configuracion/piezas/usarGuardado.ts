import { useRef, useState } from 'react';
import { ErrorApi, mensajeDeError } from '../../../utils/errores.ts';

export interface Guardado {
  ocupado: boolean;
  /** Why the last action failed; empty when it did not. */
  error: string;
  /** What the last action had to say of its success. */
  hecho: string;
  /** Runs an action after those under way and never throws; true when it worked. */
  guardar<T>(trabajo: () => Promise<T>, hecho?: string | ((respuesta: T) => string)): Promise<boolean>;
  /** Tells a failure that no action had; the empty text takes both messages away. */
  ponerError(texto: string): void;
}

/**
 * The actions of a section and the outcome of the last one, for `Mensajes` or for a field's `error`. Controls that
 * save at a touch lose none: the actions queue up. A cancelled prompt says nothing, or «Cancelado» with `conCancelado`.
 */
export function usarGuardado({ conCancelado = false } = {}): Guardado {
  const [mensajes, ponerMensajes] = useState({ error: '', hecho: '' });
  const [enMarcha, ponerEnMarcha] = useState(0);
  const cola = useRef<Promise<unknown>>(Promise.resolve());
  const ponerError = (error: string) => ponerMensajes({ error, hecho: '' });

  const guardar: Guardado['guardar'] = (trabajo, hecho = '') => {
    ponerError('');
    ponerEnMarcha((cuantos) => cuantos + 1);
    const turno = cola.current.then(async () => {
      try {
        const respuesta = await trabajo();
        const texto = typeof hecho === 'string' ? hecho : hecho(respuesta);
        // The failure of an action ahead in the queue stays on show.
        ponerMensajes((antes) => (antes.error ? antes : { error: '', hecho: texto }));
        return true;
      } catch (fallo) {
        ponerError(conCancelado && fallo instanceof ErrorApi ? fallo.message : mensajeDeError(fallo));
        return false;
      } finally {
        ponerEnMarcha((cuantos) => cuantos - 1);
      }
    });
    cola.current = turno;
    return turno;
  };

  return { ...mensajes, ocupado: enMarcha > 0, guardar, ponerError };
}
