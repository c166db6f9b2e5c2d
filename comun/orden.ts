const espanol = new Intl.Collator('es', { sensitivity: 'base' });

/** Order of names: case and accents do not count, «ñ» follows «n». */
export const compararNombres = (a: string, b: string): number => espanol.compare(a, b);
