import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { nombreSeguro } from '../../comun/textosFactura.ts';

/** Opens a file with the program that this PC has for it. */
export type Abridor = (ruta: string) => Promise<void>;

const PROGRAMAS: Partial<Record<NodeJS.Platform, string>> = { win32: 'explorer.exe', darwin: 'open' };

/** For a server without the desktop shell. No command interpreter ever sees the path. */
export const abridorReal: Abridor = async (ruta) => {
  const hijo = spawn(PROGRAMAS[process.platform] ?? 'xdg-open', [ruta], { detached: true, stdio: 'ignore' });
  hijo.unref();
  await once(hijo, 'spawn');
};

/** Shows a PDF that is not kept, to be printed from the viewer. Gives its path. */
export async function abrirPdf(abrir: Abridor, nombre: string, pdf: Buffer): Promise<string> {
  const carpeta = join(tmpdir(), 'tavol-facturas-a4');
  const ruta = join(carpeta, `${nombreSeguro(nombre)}.pdf`);
  await mkdir(carpeta, { recursive: true });
  await writeFile(ruta, pdf);
  await abrir(ruta);
  return ruta;
}
