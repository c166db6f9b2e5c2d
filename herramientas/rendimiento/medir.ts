// Prints a figure beside its budget.

/** The first run warms up, and does not count. */
export function medir(que: string, presupuesto: number, trabajo: () => unknown): void {
  const tiempos = Array.from({ length: 31 }, () => {
    const inicio = performance.now();
    trabajo();
    return performance.now() - inicio;
  });
  decir(que, presupuesto, tiempos.slice(1));
}

export function decir(que: string, presupuesto: number, tiempos: number[], unidad = 'ms'): void {
  const medio = mediana(tiempos);
  const peor = tiempos.length > 1 ? ` (peor ${Math.max(...tiempos).toFixed(1)})` : '';
  const juicio = medio <= presupuesto ? 'dentro' : 'FUERA';
  console.log(
    `${que}: ${medio.toFixed(1)} ${unidad}${peor}, presupuesto ${presupuesto} ${unidad}: ${juicio}`,
  );
}

export function mediana(tiempos: number[]): number {
  return tiempos.toSorted((a, b) => a - b)[Math.floor(tiempos.length / 2)] as number;
}
