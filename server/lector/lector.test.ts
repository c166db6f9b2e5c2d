/*
 * Exercises reads made in a thread from two sides: through the server's routes against a real
 * base, and through a reader built by hand whose tiny script can be told to die. The first test
 * then reopens the server to see what its close leaves on disk.
 */
import { statSync } from 'node:fs';
import { expect, test } from 'vitest';
import { abrirEnCadaPrueba, ana, local, reabrir, servirMesa } from '../../test/elenco/escena.ts';
import { crearLector } from './lector.ts';

abrirEnCadaPrueba();

test('the thread sees what was just saved, refuses with its status, and leaves the base whole at the close', async () => {
  expect(await ana.lograr('GET', '/api/historial')).toEqual([]);
  const { id } = await servirMesa();
  expect(await ana.lograr('GET', '/api/historial')).toMatchObject([{ id }]);
  expect((await ana.get('/api/caja/resumen?desde=ayer')).status).toBe(400);

  const { servidor, db } = local;
  await local.todoHecho();
  const { close } = servidor;
  let registro: number | undefined;
  // A missing `-wal` file counts as 0, so `registro` stays undefined, and the check fails, if this
  // close is never called.
  servidor.close = () => {
    close();
    registro = statSync(`${db.ruta}-wal`, { throwIfNoEntry: false })?.size ?? 0;
  };
  await reabrir();
  expect(registro).toBe(0);
});

test('a thread that falls fails the reads that it held, and the next read starts another', async () => {
  const guion = `import { parentPort } from 'node:worker_threads';
    parentPort.on('message', ({ id, nombre }) => {
      if (nombre === 'historialCsv') process.exit(1);
      parentPort.postMessage({ id, cuerpo: new TextEncoder().encode('[]') });
    });`;
  // The script takes the place of `hilo.ts`. In a worker, `process.exit` ends the thread and not
  // the process.
  const lector = crearLector(local.db.ruta, new URL(`data:text/javascript,${encodeURIComponent(guion)}`));
  const retenidas = await Promise.allSettled([
    lector.cuerpo('historialCsv', {}),
    lector.cuerpo('historial', {}),
  ]);
  expect(retenidas).toMatchObject([{ reason: { status: 503 } }, { reason: { status: 503 } }]);
  expect(await lector.datos('historial', {})).toEqual([]);
  lector.cerrar();
});
