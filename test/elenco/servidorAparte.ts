// The server in a process of its own, for tests that pull the plug on it. Arguments: base, port and, when the
// power is to fail at the worst moment, after how many commits: the work is done and nobody has been told.
import { dirname } from 'node:path';
import { startServer } from '../../server/index.ts';

const [dbPath, port, confirmaciones] = process.argv.slice(2) as [string, string, string?];
const { db } = startServer({ dbPath, port, documentos: dirname(dbPath) });

if (confirmaciones) {
  const ejecutar = db.exec;
  let quedan = Number(confirmaciones);
  db.exec = (texto) => {
    ejecutar(texto);
    if (texto === 'COMMIT' && --quedan === 0) process.kill(process.pid, 'SIGKILL');
  };
}
