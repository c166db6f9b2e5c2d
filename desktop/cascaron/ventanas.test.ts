/*
 * Opens a window with a silent script in the browser's place, on a faked clock, so that the wait
 * costs no real time.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { crearVentanas } from './ventanas.ts';

test('a browser that starts and never answers is ended, and whoever asked for the window is told', async () => {
  const carpeta = mkdtempSync(join(tmpdir(), 'mudo-'));
  const mudo = join(carpeta, 'navegador');
  // `exec` puts `tail` in the shell's place, so a signal to the process reaches it directly.
  writeFileSync(mudo, '#!/bin/sh\nexec tail -f /dev/null\n');
  chmodSync(mudo, 0o755);
  vi.stubEnv('TAVOL_NAVEGADOR', mudo);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
    rmSync(carpeta, { recursive: true, force: true });
  });

  const ventanas = crearVentanas({ perfil: carpeta, pantallas: carpeta, kiosco: true, sinPantalla: true });
  const abierta = ventanas.abrir({ url: 'http://tavol.localhost/', argumentos: [], conFoco: true });
  // Attached before the clock moves: otherwise the rejection could come while nobody handles it.
  const fallo = expect(abierta).rejects.toThrow('el navegador no arranca');
  await vi.advanceTimersByTimeAsync(60_000);
  await fallo;
});
