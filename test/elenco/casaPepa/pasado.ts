// Takes the whole server to a past moment, so that a history is written by the real routes and adds up.
import { DatabaseSync } from 'node:sqlite';
import { mock } from 'node:test';
import type { Base } from '../../../server/db/sqlite.ts';
import { nowUtc } from '../../../server/utils/fechas.ts';

export interface Pasado {
  /** The program's clock and the base's stand still at that moment. */
  irA(momento: Date): void;
  volver(): void;
}

export function viajarAlPasado(db: Base): Pasado {
  const sqlite = new DatabaseSync(':memory:');
  // The base reads its clock only as datetime('now', …); from here on that asks the program's.
  conexionDe(db).function('datetime', { varargs: true }, (...valores) => {
    const consulta = sqlite.prepare(`SELECT datetime(${valores.map(() => '?')}) AS instante`);
    return consulta.get(...valores.map((valor) => (valor === 'now' ? nowUtc() : valor)))?.instante ?? null;
  });
  mock.timers.enable({ apis: ['Date'], now: Date.now() });
  return {
    irA: (momento) => mock.timers.setTime(momento.getTime()),
    volver: () => mock.timers.reset(),
  };
}

function conexionDe(db: Base): DatabaseSync {
  const espia = mock.method(DatabaseSync.prototype, 'exec');
  db.exec('SELECT 1');
  const conexion = espia.mock.calls[0]?.this as DatabaseSync;
  espia.mock.restore();
  return conexion;
}
