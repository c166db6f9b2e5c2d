// A whole program whose window is a real one, with its bridge, and which the test looks at through the page.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { inject, onTestFinished, vi } from 'vitest';
import { crearVentanas } from '../desktop/cascaron/ventanas.ts';
import { encenderPc } from '../test/pcs.ts';

export async function encenderPcConVentana(opciones: Omit<Parameters<typeof encenderPc>[0], 'cascaron'>) {
  const perfil = mkdtempSync(join(tmpdir(), 'perfil-'));
  const mirilla = join(perfil, 'DevToolsActivePort');
  let ventanas: ReturnType<typeof crearVentanas>;
  onTestFinished(async () => {
    await ventanas.cerrar();
    rmSync(perfil, { recursive: true, force: true, maxRetries: 5 });
  });

  const pc = await encenderPc({
    ...opciones,
    cascaron() {
      rmSync(mirilla, { force: true });
      const argumentos = ['--remote-debugging-port=0', '--screen-info={0,0 1366x768}'];
      ventanas = crearVentanas({
        perfil,
        pantallas: inject('pantallas'),
        kiosco: true,
        sinPantalla: true,
        argumentos,
      });
      const { abrir: abrirVentana, atender, fijarSincrono, difundir } = ventanas;
      return { abrirVentana, atender, fijarSincrono, difundir };
    },
  });

  async function mirar(): Promise<Page> {
    const navegador = await vi.waitFor(() => {
      const [puerto] = readFileSync(mirilla, 'utf8').split('\n');
      return chromium.connectOverCDP(`http://127.0.0.1:${puerto}`);
    }, 30_000);
    return navegador.contexts()[0]?.pages()[0] as Page;
  }

  return {
    pc,
    mirar,
    /** It closes the window and starts the program again. */
    async reiniciar(): Promise<Page> {
      pc.apagar();
      await ventanas.cerrar();
      await pc.encender();
      return mirar();
    },
  };
}
