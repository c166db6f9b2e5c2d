/** Trimmed and cut, never through the middle of an emoji. */
export const recortar = (valor: string | number | null | undefined, maximo: number): string =>
  String(valor ?? '')
    .trim()
    .slice(0, maximo)
    .replace(/[\ud800-\udbff]$/, '');
