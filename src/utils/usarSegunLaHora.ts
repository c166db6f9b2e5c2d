import { useSyncExternalStore } from 'react';

const TIC_MS = 30_000;

const oyentes = new Set<() => void>();
let reloj: ReturnType<typeof setInterval> | undefined;

function suscribir(oyente: () => void): () => void {
  if (oyentes.size === 0) {
    reloj = setInterval(() => {
      for (const avisar of oyentes) avisar();
    }, TIC_MS);
  }
  oyentes.add(oyente);
  return () => {
    oyentes.delete(oyente);
    if (oyentes.size === 0) clearInterval(reloj);
  };
}

/** A text or flag that changes as time passes. One clock serves all, and only those that change are drawn again. */
export const usarSegunLaHora = <T extends string | boolean>(calcular: () => T): T =>
  useSyncExternalStore(suscribir, calcular);
