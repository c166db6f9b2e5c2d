// One running program for each data folder. A second one only asks the first to show itself.
import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';
import { resolve } from 'node:path';

const esWindows = process.platform === 'win32';

/** Returns what releases the place, or null when another process has it (and has now been told). */
export async function ocuparSitio(
  carpeta: string,
  alLlegarOtro: () => void,
): Promise<(() => Promise<void>) | null> {
  const nombre = `tavol-${createHash('sha256').update(resolve(carpeta)).digest('hex').slice(0, 16)}`;
  // Neither kind of socket leaves a file behind when its process dies.
  const puerta = esWindows ? `\\\\.\\pipe\\${nombre}` : `\0${nombre}`;
  const windows = esWindows ? await import('./windows.ts') : undefined;
  // A pipe alone lets two in on Windows.
  const soltar = windows ? windows.tomarCerrojo(nombre) : () => {};
  const servidor = createServer((otro) => {
    otro.on('error', () => {}).destroy();
    alLlegarOtro();
  });
  const abierta = await new Promise<boolean>((resolver) => {
    servidor.once('error', () => resolver(false));
    if (soltar) servidor.listen(puerta, () => resolver(true));
    else resolver(false);
  });
  if (!soltar || (!abierta && !windows)) {
    windows?.permitirPrimerPlano();
    await new Promise((resolver) =>
      connect(puerta)
        .once('close', resolver)
        .on('error', () => {}),
    );
    return null;
  }
  servidor.unref();
  return async () => {
    soltar();
    await new Promise((resolver) => servidor.close(resolver));
  };
}
