// The line of a chart, in the units of its drawing.

export const ANCHO_GRAFICO = 900;
export const ALTO_GRAFICO = 260;
export const MARGEN = 24;
/**
 * The y of the lowest value, 260 - 24 = 236; y grows downwards, so larger values have a smaller y.
 */
export const SUELO = ALTO_GRAFICO - MARGEN;

interface Punto {
  x: number;
  y: number;
}

/** The scale always holds 0. */
export function puntosGrafico(valores: readonly number[]): Punto[] {
  const fondo = Math.min(...valores, 0);
  // With nothing but zeros the range would be 0 and the division NaN; 1 leaves them on the floor.
  const recorrido = Math.max(...valores, 0) - fondo || 1;
  // A single value would divide by 0; with 1 it stays at the left margin.
  const paso = (ANCHO_GRAFICO - 2 * MARGEN) / Math.max(valores.length - 1, 1);
  return valores.map((valor, n) => ({
    x: MARGEN + paso * n,
    y: SUELO - ((valor - fondo) / recorrido) * (SUELO - MARGEN),
  }));
}

export const trazoLinea = (puntos: readonly Punto[]): string =>
  puntos.map(({ x, y }, n) => `${n ? 'L' : 'M'} ${x.toFixed(1)} ${y.toFixed(1)}`).join(' ');

export function trazoArea(puntos: readonly Punto[]): string {
  // Without points there is nothing to close, so the path is empty.
  const [primero, ultimo] = [puntos[0], puntos.at(-1)];
  if (!primero || !ultimo) return '';
  return `${trazoLinea(puntos)} L ${ultimo.x.toFixed(1)} ${SUELO} L ${primero.x.toFixed(1)} ${SUELO} Z`;
}

/** Its position; the first one on a tie. */
export function puntoMasCercano(puntos: readonly Punto[], x: number): number {
  // With no points the minimum is Infinity, which is not found, and the result is -1.
  const distancias = puntos.map((punto) => Math.abs(punto.x - x));
  return distancias.indexOf(Math.min(...distancias));
}
