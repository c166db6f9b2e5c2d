// What sections save by themselves: «Guardar cambios» says how things went only once all of it has ended.
import { useEffect } from 'react';
import { usarUltima } from '../../../utils/usarUltima.ts';

const enCurso = new Set<Promise<unknown>>();
const pendientes = new Set<() => void>();

/** The save itself, which never rejects. */
export function anotarGuardado<T>(guardado: Promise<T>): Promise<T> {
  enCurso.add(guardado);
  return guardado.finally(() => enCurso.delete(guardado));
}

/** `guardar` sends at once what waits for the hand to rest, and again what could not be saved. */
export function usarGuardadoPropio(guardar: () => void): void {
  const ultimo = usarUltima(guardar);
  useEffect(() => {
    const suyo = () => ultimo.current();
    pendientes.add(suyo);
    return () => void pendientes.delete(suyo);
  }, [ultimo]);
}

export async function acabarGuardadosPropios(): Promise<void> {
  for (const guardar of pendientes) guardar();
  await Promise.all(enCurso);
}
