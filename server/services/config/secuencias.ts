// Feed numbers that never go down, not even when an older copy of the base is restored.
import { asegurarDisparador } from '../../db/disparadores.ts';
import type { Base } from '../../db/sqlite.ts';
import { getConfig, setConfig } from './configService.ts';

/** Covers the numbers that had run ahead of the clock when the copy was restored. */
export const MARGEN_TRAS_RESTAURAR = 1000;

const maximoDe = (db: Base, tabla: string): number =>
  Number(db.prepare(`SELECT coalesce(max(gseq), 0) AS maximo FROM ${tabla}`).get()?.maximo);

const valorDe = (db: Base, clave: string): number =>
  db.sql.get<{ valor: number }>`SELECT valor FROM gestion_seq WHERE clave = ${clave}`?.valor ?? 0;

/**
 * Numbers every row of `tabla` in its column `gseq` with the counter `clave`, which tables may share.
 * Rows without number take their own key ("seq") or new ones above everything handed out ("nuevo"). A row whose
 * column `alCambiar` changes gets a new number, and so is read again.
 */
export function asegurarGseq(
  db: Base,
  tabla: string,
  clave: string,
  {
    relleno = 'seq',
    pk = 'seq',
    alCambiar,
  }: { relleno?: 'seq' | 'nuevo'; pk?: string; alCambiar?: string } = {},
): void {
  db.sql.run`INSERT OR IGNORE INTO gestion_seq (clave, valor) VALUES (${clave}, 0)`;
  const numerar = `BEGIN
      UPDATE gestion_seq SET valor = max(
        valor + 1, unixepoch(), (SELECT coalesce(max(gseq), 0) + 1 FROM ${tabla})
      ) WHERE clave = '${clave}';
      UPDATE ${tabla} SET gseq = (SELECT valor FROM gestion_seq WHERE clave = '${clave}') WHERE ${pk} = NEW.${pk};
    END`;
  asegurarDisparador(
    db,
    `trg_gseq_${tabla}`,
    `AFTER INSERT ON ${tabla} WHEN NEW.gseq IS NULL
    ${numerar}`,
  );
  if (alCambiar) {
    asegurarDisparador(
      db,
      `trg_gseq_${tabla}_${alCambiar}`,
      `AFTER UPDATE OF ${alCambiar} ON ${tabla} WHEN NEW.${alCambiar} <> OLD.${alCambiar}
    ${numerar}`,
    );
  }
  if (relleno === 'seq') {
    db.exec(`UPDATE ${tabla} SET gseq = ${pk} WHERE gseq IS NULL`);
  } else {
    const inicio = Math.max(valorDe(db, clave), maximoDe(db, tabla), Math.floor(Date.now() / 1000) - 1);
    db.exec(`UPDATE ${tabla} SET gseq = ${inicio} + nueva.orden
      FROM (SELECT ${pk} AS fila, row_number() OVER (ORDER BY ${pk}) AS orden FROM ${tabla} WHERE gseq IS NULL) nueva
      WHERE ${pk} = nueva.fila`);
  }
  const maximo = maximoDe(db, tabla);
  db.sql.run`UPDATE gestion_seq SET valor = ${maximo} WHERE clave = ${clave} AND valor < ${maximo}`;
}

/** The highest number ever handed out: deleting rows does not lower it. */
export const cursorDe = (db: Base, clave: string, tablas: readonly string[]): number =>
  Math.max(valorDe(db, clave), ...tablas.map((tabla) => maximoDe(db, tabla)));

/** The restored counters are behind what the management web has read: jump over it. */
export function saltarTrasRestaurar(db: Base, ahora = Date.now()): void {
  const segundos = Math.floor(ahora / 1000);
  db.sql.run`UPDATE gestion_seq SET valor = max(valor, ${segundos}) + ${MARGEN_TRAS_RESTAURAR}`;
  setConfig(db, 'gestion_seq_ultimo', Math.max(ultimoSeq(db), segundos) + MARGEN_TRAS_RESTAURAR);
}

/** The number of the feed's next stored change: the time in seconds, or more while a burst runs ahead of it. */
export function siguienteSeq(db: Base): number {
  const seq = Math.max(ultimoSeq(db) + 1, Math.floor(Date.now() / 1000));
  setConfig(db, 'gestion_seq_ultimo', seq);
  return seq;
}

const ultimoSeq = (db: Base): number =>
  Math.max(
    Number(getConfig(db, 'gestion_seq_ultimo')) || 0,
    db.sql.get<{ seq: number | null }>`SELECT max(seq) AS seq FROM gestion_cambios`?.seq ?? 0,
  );
