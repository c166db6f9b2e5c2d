// The measured server. It tells its port and, at each message, its loop's longest wait since the last one.
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { startServer } from '../../server/index.ts';

const carpeta = process.argv[2] as string;
const { io } = startServer({
  port: 0,
  dbPath: join(carpeta, 'pos.db'),
  documentos: carpeta,
  pantallas: join(carpeta, 'pantallas'),
});
await once(io.httpServer, 'listening');
process.send?.((io.httpServer.address() as AddressInfo).port);

const bucle = monitorEventLoopDelay({ resolution: 1 });
bucle.enable();
process.on('message', () => {
  process.send?.(bucle.max / 1e6);
  bucle.reset();
});
process.on('disconnect', () => process.exit());
