// Chance that can be played again.

export type Azar = () => number;

/** From 0 to 1, and the same row of numbers for the same seed. */
export function azarDe(semilla: number): Azar {
  let estado = (semilla + 100) * 7919;
  return () => {
    estado = (estado * 48_271) % 2_147_483_647;
    return estado / 2_147_483_647;
  };
}

/** Those of the environment (SEMILLA=7, or several with commas), to play a failure again; else the given ones. */
export const semillas = (...propias: readonly number[]): readonly number[] =>
  process.env.SEMILLA?.split(',').map(Number) ?? propias;

export const uno = <T>(opciones: readonly T[], azar: Azar): T =>
  opciones[Math.floor(azar() * opciones.length)] as T;
