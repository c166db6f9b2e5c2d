// A whole program whose window is a real one, with its bridge, and which the test looks at through the page.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { inject, onTestFinished, vi } from 'vitest';
import { encenderPc } from '../test/elenco/pcs.ts';
import { crearVentanasConMirilla } from './ventanaConMirilla.ts';

export async function encenderPcConVentana(opciones: Omit<Parameters<typeof encenderPc>[0], 'cascaron'>) {
  const perfil = mkdtempSync(join(tmpdir(), 'perfil-'));
  let ventanas: ReturnType<typeof crearVentanasConMirilla>;
  onTestFinished(async () => {
    await ventanas.cerrar();
    rmSync(perfil, { recursive: true, force: true, maxRetries: 5 });
  });

  const pc = await encenderPc({
    ...opciones,
    cascaron() {
      ventanas = crearVentanasConMirilla(perfil, inject('pantallas'));
      const { abrir: abrirVentana, atender, fijarSincrono, difundir } = ventanas;
      return { abrirVentana, atender, fijarSincrono, difundir };
    },
  });

  const mirar = (): Promise<Page> => vi.waitFor(() => ventanas.mirar(), 30_000);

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
