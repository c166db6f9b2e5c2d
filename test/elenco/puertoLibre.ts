import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';

/** For programs that have to be told their port beforehand. */
export async function puertoLibre(): Promise<number> {
  const servidor = createServer().listen(0);
  await once(servidor, 'listening');
  const { port } = servidor.address() as AddressInfo;
  servidor.close();
  return port;
}
