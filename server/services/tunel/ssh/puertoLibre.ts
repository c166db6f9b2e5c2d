import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';

/** A port that the system hands out never lies in a range that Windows keeps for itself, as a guessed one may. */
export async function elegirPuertoLibre({ excluir = [] }: { excluir?: number[] } = {}): Promise<number> {
  for (let intento = 0; intento < 10; intento++) {
    const servidor = createServer().listen(0, '127.0.0.1');
    await once(servidor, 'listening');
    const { port } = servidor.address() as AddressInfo;
    await once(servidor.close(), 'close');
    if (!excluir.includes(port)) return port;
  }
  throw new Error('no se encontró un puerto local libre');
}
