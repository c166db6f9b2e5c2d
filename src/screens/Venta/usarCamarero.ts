/*
 * Remembers which waiter is chosen at this window, in React state and in local storage, and checks
 * the choice against the list that the server gives.
 */
import { useState } from 'react';
import type { Camarero } from '../../../comun/tipos/camarero.ts';
import { guardarLocal, leerLocal } from '../../utils/memoria.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';

const CLAVE = 'tavol_camarero_activo';

function leerCamareroActivo(): number | null {
  // What is stored may be of any kind, so anything but a number counts as no choice.
  const id = leerLocal<unknown>(CLAVE);
  return typeof id === 'number' ? id : null;
}

const guardarCamareroActivo = (id: number | null): void => guardarLocal(CLAVE, id ?? undefined);

export interface CamareroActivo {
  camareros: readonly Camarero[];
  /** Who is taking orders at this window; stays from one order to the next. */
  camarero: Camarero | undefined;
  camareroId: number | null;
  elegir(id: number): void;
}

/** `deClientes`: there is none, whoever used this window before. */
export function usarCamarero(deClientes: boolean): CamareroActivo {
  const [elegido, ponerElegido] = useState(() => (deClientes ? null : leerCamareroActivo()));
  const { datos } = usarDatos(async (api) => (deClientes ? [] : (await api.getCamareros()).camareros), {
    eventos: ['camarero:actualizado'],
  });
  const camareros = datos ?? [];
  const camarero = camareros.find(({ id }) => id === elegido);
  // Waits for `datos`: while the list loads it is empty, and a good choice would look gone.
  // Setting state during render is fine here because `elegido` becomes null and the condition does
  // not hold again.
  if (datos && elegido !== null && !camarero) {
    guardarCamareroActivo(null);
    ponerElegido(null);
  }
  return {
    camareros,
    camarero,
    camareroId: elegido,
    elegir(id) {
      guardarCamareroActivo(id);
      ponerElegido(id);
    },
  };
}
