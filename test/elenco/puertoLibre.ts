import { once } from 'node:events';
import { createServer } from 'node:net';

const PRIMERO = 20_000;
const DE_CADA_TRABAJADOR = 400;
let dados = 0;

/**
 * For programs that have to be told their port beforehand, and come back to it. It lies below those that the system
 * gives to whoever asks for any, and no other worker of this run gets it: between two starts nobody else takes it.
 */
export async function puertoLibre(): Promise<number> {
  const trabajador = Number(process.env.VITEST_POOL_ID ?? 0) % 30;
  for (;;) {
    const puerto = PRIMERO + trabajador * DE_CADA_TRABAJADOR + (dados++ % DE_CADA_TRABAJADOR);
    const servidor = createServer().listen(puerto);
    const libre = await once(servidor, 'listening').catch(() => null);
    servidor.close();
    if (libre) return puerto;
  }
}
