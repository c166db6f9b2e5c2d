import { spawn } from 'node:child_process';
import { once } from 'node:events';

/** Opens a file with the program that this PC has for it. */
export type Abridor = (ruta: string) => Promise<void>;

const PROGRAMAS: Partial<Record<NodeJS.Platform, string>> = { win32: 'explorer.exe', darwin: 'open' };

/** For a server without the desktop shell. No command interpreter ever sees the path. */
export const abridorReal: Abridor = async (ruta) => {
  const hijo = spawn(PROGRAMAS[process.platform] ?? 'xdg-open', [ruta], { detached: true, stdio: 'ignore' });
  hijo.unref();
  await once(hijo, 'spawn');
};
