// The program's own windows, with a port through which their page can be looked at.
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { crearVentanas } from '../desktop/cascaron/ventanas.ts';

export function crearVentanasConMirilla(perfil: string, pantallas: string) {
  const mirilla = join(perfil, 'DevToolsActivePort');
  rmSync(mirilla, { force: true });
  const argumentos = ['--remote-debugging-port=0', '--screen-info={0,0 1366x768}'];
  return {
    ...crearVentanas({ perfil, pantallas, kiosco: true, sinPantalla: true, argumentos }),
    /** It fails until the browser has started. */
    async mirar(): Promise<Page> {
      const [puerto] = readFileSync(mirilla, 'utf8').split('\n');
      const navegador = await chromium.connectOverCDP(`http://127.0.0.1:${puerto}`);
      return navegador.contexts()[0]?.pages()[0] as Page;
    },
  };
}
