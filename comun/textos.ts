// How the texts that people read are put together.

/** The parts that are there, with a dot between them. */
export const conPuntos = (...partes: (string | false | null | undefined)[]): string =>
  partes.filter(Boolean).join(' · ');

/** The number with its word: «1 copia», «2 copias». */
export const pluralizar = (n: number, singular: string, plural: string): string =>
  `${n} ${n === 1 ? singular : plural}`;
