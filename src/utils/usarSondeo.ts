import { useEffect } from 'react';
import { usarUltima } from './usarUltima.ts';

/** Runs `leer` now and `ms` after each run has ended, failed or not; returns what ends it. */
export function sondear(leer: (vigente: () => boolean) => unknown, ms: number): () => void {
  let activo = true;
  let reloj: ReturnType<typeof setTimeout> | undefined;
  async function vuelta(): Promise<void> {
    try {
      await leer(() => activo);
    } catch {
      // The next run tries again; whoever wants to show a failure catches it in `leer`.
    }
    if (activo) reloj = setTimeout(vuelta, ms);
  }
  void vuelta();
  return () => {
    activo = false;
    clearTimeout(reloj);
  };
}

/**
 * Polls while the component is shown and `ms` is not null; runs never overlap. After a wait, `vigente()` tells
 * whether the answer is still wanted.
 */
export function usarSondeo(leer: (vigente: () => boolean) => unknown, ms: number | null): void {
  const ultima = usarUltima(leer);
  useEffect(
    () => (ms === null ? undefined : sondear((vigente) => ultima.current(vigente), ms)),
    [ms, ultima],
  );
}
