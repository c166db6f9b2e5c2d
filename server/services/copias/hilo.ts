// The thread of `enHilo`.
import { parentPort, workerData } from 'node:worker_threads';
import { mensajeDe } from '../../utils/fallo.ts';
import type { Encargo, Entrega } from './enHilo.ts';

const { modulo, nombre, argumentos } = workerData as Encargo;
const entregar = (entrega: Entrega) => parentPort?.postMessage(entrega);

try {
  entregar({ resultado: await (await import(modulo))[nombre](...argumentos) });
} catch (error) {
  // Spreading takes only own enumerable fields, such as the `code` of a system error. The message
  // is not one, so it travels apart.
  entregar({ mensaje: mensajeDe(error), campos: { ...(error as object) } });
}
