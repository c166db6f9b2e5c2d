import type { Base } from '../../server/db/sqlite.ts';

let averias = 0;

/**
 * A write such as `INSERT ON pedidos` fails with that message, as with a full disk or a power cut right before it,
 * until what this returns is called or the program starts again.
 */
export function averiar(db: Base, escritura: string, mensaje = 'disco lleno'): () => void {
  const nombre = `averia_${++averias}`;
  db.exec(`CREATE TEMP TRIGGER ${nombre} BEFORE ${escritura} BEGIN SELECT RAISE(ABORT, '${mensaje}'); END`);
  return () => db.exec(`DROP TRIGGER ${nombre}`);
}
