// A real browser on the built screens, served by the real server.
import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { buscarNavegador } from '../desktop/cascaron/navegador.ts';
import { abrirRestaurante, type Restaurante } from '../test/restaurante.ts';

export interface Local extends Restaurante {
  /** A window of its own on the screens, with its own session. */
  abrirVentana(opciones?: BrowserContextOptions): Promise<Page>;
}

let construidas: Promise<string> | undefined;

/** Builds the screens once for all the journeys of this process. */
function construirPantallas(): Promise<string> {
  construidas ??= (async () => {
    const carpeta = mkdtempSync(join(tmpdir(), 'pantallas-'));
    process.once('exit', () => execFileSync('rm', ['-rf', carpeta]));
    await build({ logLevel: 'warn', build: { outDir: carpeta, emptyOutDir: true } });
    return carpeta;
  })();
  return construidas;
}

/** Opens a restaurant with its screens; `cerrar` closes the windows too. */
export async function abrirLocal(): Promise<Local> {
  const restaurante = await abrirRestaurante({ pantallas: await construirPantallas() });
  // The one that the machine has: playwright-core brings none.
  const executablePath = buscarNavegador();
  if (!executablePath)
    throw new Error('The browser journeys need a browser: install the package "chromium".');
  const navegador: Browser = await chromium.launch({
    executablePath,
    args: ['--no-sandbox'],
  });
  return {
    ...restaurante,
    async abrirVentana(opciones) {
      const contexto = await navegador.newContext({
        viewport: { width: 1366, height: 768 },
        locale: 'es-ES',
        ...opciones,
      });
      const pagina = await contexto.newPage();
      await pagina.goto(restaurante.url);
      return pagina;
    },
    async cerrar() {
      await navegador.close();
      await restaurante.cerrar();
    },
  };
}
