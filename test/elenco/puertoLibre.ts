import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer } from 'node:net';

/**
 * For programs that have to be told their port beforehand, and come back to it. It lies below those that the system
 * gives to whoever asks for any, and stays this test's: its UDP twin, which nobody needs, is held until the worker ends.
 */
export async function puertoLibre(): Promise<number> {
  for (;;) {
    const puerto = 26_000 + Math.floor(Math.random() * 6_000);
    const [reserva, servidor] = [createSocket('udp4').unref(), createServer()];
    try {
      await once(reserva.bind(puerto), 'listening');
      await once(servidor.listen(puerto), 'listening');
      return puerto;
    } catch {
      reserva.close();
    } finally {
      servidor.close();
    }
  }
}
