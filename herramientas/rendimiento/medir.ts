// Prints a figure beside its budget.

export interface Medida {
  /**
   * Elapsed wall-clock milliseconds, waiting included. This is the figure that `decirTrabajo`
   * judges against the budget.
   */
  ms: number;
  /** On a busy machine only this one can be compared: the other counts the waiting too. */
  procesador: number;
}

/**
 * Calling it takes the starting readings, and the function it gives back returns what has passed
 * since then, so the work goes between the two calls.
 */
const cronometro = (): (() => Medida) => {
  const [inicio, antes] = [performance.now(), process.cpuUsage()];
  return () => {
    // Given the earlier reading, `cpuUsage` returns the difference in microseconds, hence the
    // division by 1000. It counts the whole process, so work done on a reader thread is included.
    const { user, system } = process.cpuUsage(antes);
    return { ms: performance.now() - inicio, procesador: (user + system) / 1000 };
  };
};

/** The first run warms up, and does not count. */
export function medir(que: string, presupuesto: number, trabajo: () => unknown): void {
  // Of 31 runs, 30 are kept. `trabajo` is not awaited: a promise would be timed just until it is
  // returned, which is why asynchronous work goes through `medirLectura`.
  const medidas = Array.from({ length: 31 }, () => {
    const parar = cronometro();
    trabajo();
    return parar();
  });
  decirTrabajo(que, presupuesto, medidas.slice(1));
}

/**
 * Runs one reading after another, so that they don't compete, and keeps the first one too. A
 * caller that wants a warm-up must do it beforehand.
 */
export async function medirLectura(veces: number, lectura: () => Promise<unknown>): Promise<Medida[]> {
  const medidas: Medida[] = [];
  while (medidas.length < veces) {
    const parar = cronometro();
    await lectura();
    medidas.push(parar());
  }
  return medidas;
}

export function decirTrabajo(que: string, presupuesto: number, medidas: Medida[]): void {
  // The two medians are taken separately, so the processor figure and the elapsed one may come
  // from different runs.
  const procesador = mediana(medidas.map((medida) => medida.procesador));
  const tiempos = medidas.map(({ ms }) => ms);
  decir(`${que} (${procesador.toFixed(1)} ms de procesador)`, presupuesto, tiempos);
}

export function decir(que: string, presupuesto: number, tiempos: number[], unidad = 'ms'): void {
  const medio = mediana(tiempos);
  const peor = tiempos.length > 1 ? ` (peor ${Math.max(...tiempos).toFixed(1)})` : '';
  // The median decides, not the worst run, and it is compared before rounding: 50.04 against 50
  // prints as 50.0 and still says FUERA. The verdict is just printed; nothing is thrown.
  const juicio = medio <= presupuesto ? 'dentro' : 'FUERA';
  console.log(
    `${que}: ${medio.toFixed(1)} ${unidad}${peor}, presupuesto ${presupuesto} ${unidad}: ${juicio}`,
  );
}

export function mediana(tiempos: number[]): number {
  // Sorts a copy, so the caller's order survives. An even count takes the upper of the two middle
  // values: with 30 runs, index 15, the 16th. The list must hold at least one value, since an
  // empty one has no element to return.
  return tiempos.toSorted((a, b) => a - b)[Math.floor(tiempos.length / 2)] as number;
}
