// The reader thread: it answers one read after another.
import { parentPort, workerData } from 'node:worker_threads';
import { abrirArchivo, type Base } from '../db/sqlite.ts';
import { ponerVistas } from '../db/vistas.ts';
import type { Encargo, Entrega } from './lector.ts';
import { LECTURAS } from './lecturas.ts';

/** Each read opens the base anew (2 ms), so that an idle thread holds nothing when the server closes it. */
async function leer({ nombre, argumentos }: Encargo): Promise<Uint8Array<ArrayBuffer>> {
  const db = abrirArchivo(workerData, { soloLectura: true });
  try {
    ponerVistas(db);
    db.exec('BEGIN');
    const lectura = LECTURAS[nombre] as (db: Base, ...argumentos: unknown[]) => unknown;
    const resultado = await lectura(db, ...argumentos);
    return resultado instanceof Uint8Array
      ? new Uint8Array(resultado)
      : new TextEncoder().encode(JSON.stringify(resultado ?? null));
  } finally {
    db.close();
  }
}

async function atender(encargo: Encargo): Promise<void> {
  const { id } = encargo;
  try {
    const cuerpo = await leer(encargo);
    parentPort?.postMessage({ id, cuerpo } satisfies Entrega, [cuerpo.buffer]);
  } catch (fallo) {
    // An error that changes threads loses its own fields, such as the status.
    const error = fallo as Error;
    parentPort?.postMessage({ id, error, campos: { ...error } } satisfies Entrega);
  }
}

let turno = Promise.resolve();
parentPort?.on('message', (encargo: Encargo) => {
  turno = turno.then(() => atender(encargo));
});
