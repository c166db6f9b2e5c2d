// A real browser on the built screens, served by the real server.
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { inject } from 'vitest';
import { buscarNavegador } from '../desktop/cascaron/navegador.ts';
import type { OpcionesServidor } from '../server/montaje/servidor.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { abrirRestaurante, type Restaurante } from '../test/elenco/restaurante.ts';

export interface Local extends Restaurante {
  /** A window of its own on the screens, with its own session. */
  abrirVentana(opciones?: BrowserContextOptions): Promise<Page>;
}

/** Opens a restaurant with its screens; `cerrar` closes the windows too. */
export async function abrirLocal(servidor: Partial<OpcionesServidor> = {}, carpeta?: string): Promise<Local> {
  const restaurante = await abrirRestaurante({ pantallas: inject('pantallas'), ...servidor }, carpeta);
  // A new base would open with its first steps over the screen.
  setConfig(restaurante.db, 'asistente_pendiente', 'no');
  // Invoices without an issuer would put a band above every screen.
  setConfig(restaurante.db, 'fact_emisor_nombre', 'Casa Pepa, S. L.');
  setConfig(restaurante.db, 'fact_emisor_nif', 'B00000000');
  // The one that the machine has: playwright-core brings none.
  const executablePath = buscarNavegador();
  if (!executablePath)
    throw new Error('The browser journeys need a browser: install the package "chromium".');
  const navegador: Browser = await chromium.launch({
    executablePath,
    args: ['--no-sandbox'],
    // The real window has scroll bars, and they take room.
    ignoreDefaultArgs: ['--hide-scrollbars'],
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
