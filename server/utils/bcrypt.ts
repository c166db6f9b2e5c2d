// PINs in the form that the central server checks. Hashing one would hold the loop for a tenth of a second, so a
// thread does it, started on this same file.
import { once } from 'node:events';
import { parentPort, Worker, workerData } from 'node:worker_threads';

const COSTE_BCRYPT = 10;

export async function hashBcrypt(pin: string): Promise<string> {
  const hilo = new Worker(new URL(import.meta.url), { workerData: { pinPorCifrar: pin }, execArgv: [] });
  const [hash] = await once(hilo, 'message');
  return hash;
}

if (workerData?.pinPorCifrar !== undefined) {
  const { hashSync } = await import('bcryptjs');
  parentPort?.postMessage(hashSync(workerData.pinPorCifrar, COSTE_BCRYPT));
}
