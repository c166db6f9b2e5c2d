// What was changed of a record, by content.

export const esIgual = (uno: unknown, otro: unknown): boolean => JSON.stringify(uno) === JSON.stringify(otro);

/** The fields that differ from what the form opened with: another screen may have changed the rest meanwhile. */
export const soloLoCambiado = <R extends object>(registro: R, antes: R): Partial<R> =>
  Object.fromEntries(
    Object.entries(registro).filter(([campo, valor]) => !esIgual(valor, antes[campo as keyof R])),
  ) as Partial<R>;
