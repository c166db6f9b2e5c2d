import type { Base } from '../../db/sqlite.ts';

/** The series in which this base has given numbers to invoices, for the customers or the tax agency. */
export const seriesUsadas = (db: Base): string[] =>
  db.sql.all<{ serie: string }>`SELECT serie FROM fact_contadores
    UNION SELECT serie FROM verifactu_registros ORDER BY serie`.map(({ serie }) => serie);
