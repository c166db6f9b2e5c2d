/** The number with its word: «1 copia», «2 copias». */
export const pluralizar = (n: number, singular: string, plural: string): string =>
  `${n} ${n === 1 ? singular : plural}`;
