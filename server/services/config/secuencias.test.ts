import { afterEach, beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from './configService.ts';
import { asegurarGseq, cursorDe, MARGEN_TRAS_RESTAURAR, saltarTrasRestaurar } from './secuencias.ts';

let db: Base;
beforeEach(() => {
  db = openDatabase(':memory:');
});
afterEach(() => db.close());

const TABLAS = ['salidas_caja', 'salidas_caja_eliminadas'];

function anotarSalida(): number {
  const { lastInsertRowid } = db.sql.run`INSERT INTO salidas_caja (importe, concepto) VALUES (500, 'Hielo')`;
  return Number(db.sql.get`SELECT gseq FROM salidas_caja WHERE id = ${lastInsertRowid}`?.gseq);
}

test('the numbers follow the clock and never go down, whatever happens to the counter or the rows', () => {
  const primera = anotarSalida();
  expect(primera).toBeGreaterThanOrEqual(Math.floor(Date.now() / 1000) - 1);

  db.exec("UPDATE gestion_seq SET valor = 3 WHERE clave = 'caja'");
  const segunda = anotarSalida();
  expect(segunda).toBeGreaterThan(primera);

  db.exec('DELETE FROM salidas_caja');
  expect(cursorDe(db, 'caja', TABLAS)).toBe(segunda);
  // The copy of a deleted movement is read after everything before it.
  db.exec("INSERT INTO salidas_caja_eliminadas (id, datos_json) VALUES (1, '{}')");
  expect(cursorDe(db, 'caja', TABLAS)).toBeGreaterThan(segunda);
});

test('a movement whose amount changes is read again, and one that is only closed is not', () => {
  const [rebajado, cerrado] = [anotarSalida(), anotarSalida()];
  db.exec(`UPDATE salidas_caja SET importe = 400 WHERE gseq = ${rebajado};
    UPDATE salidas_caja SET nota = 'x', importe = importe WHERE gseq = ${cerrado}`);
  const leidos = db.sql.all`SELECT importe FROM salidas_caja WHERE gseq > ${cerrado}`;
  expect(leidos).toEqual([{ importe: 400 }]);
});

test('after a restore every counter jumps over what had been read', () => {
  const antes = anotarSalida();
  const enUnDia = Date.now() + 86_400_000;
  saltarTrasRestaurar(db, enUnDia);
  const esperado = Math.floor(enUnDia / 1000) + MARGEN_TRAS_RESTAURAR;
  expect(antes).toBeLessThan(esperado);
  expect(anotarSalida()).toBe(esperado + 1);
  expect(getConfig(db, 'gestion_seq_ultimo')).toBe(String(esperado));
});

test('rows from before the numbers keep their own key, or take new ones in order', () => {
  db.exec(`DROP TRIGGER trg_gseq_mermas; DROP TRIGGER trg_gseq_salidas_caja;
    INSERT INTO mermas (id, concepto, cantidad, motivo) VALUES (4, 'Pan', 1, 'Caducado');
    INSERT INTO salidas_caja (id, importe, concepto) VALUES (7, 100, 'Hielo'), (9, 200, 'Pan')`);
  const asegurar = () => {
    asegurarGseq(db, 'mermas', 'mermas', { pk: 'id' });
    asegurarGseq(db, 'salidas_caja', 'caja', { pk: 'id', relleno: 'nuevo' });
    return db.sql.all<{ gseq: number }>`SELECT gseq FROM mermas UNION ALL SELECT gseq FROM salidas_caja`;
  };
  const [merma, hielo, pan] = asegurar().map(({ gseq }) => gseq);
  expect(merma).toBe(4);
  expect(hielo).toBeGreaterThanOrEqual(Math.floor(Date.now() / 1000) - 1);
  expect(pan).toBe(Number(hielo) + 1);
  expect(asegurar().map(({ gseq }) => gseq)).toEqual([merma, hielo, pan]);
});
