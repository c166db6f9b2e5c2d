import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { basename, dirname } from 'node:path';

/**
 * Resolves once the installer runs. It opens the program when it ends; a small watcher does so too, should it die
 * before that. The watcher reads from a pipe that stays open while this program or the installer lives.
 */
export async function lanzarInstalador(ruta: string): Promise<void> {
  const vigia = spawn('cmd.exe', ['/d', '/c', `set /p fin= & start "" ".\\${basename(process.execPath)}"`], {
    cwd: dirname(process.execPath),
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    windowsHide: true,
    windowsVerbatimArguments: true,
  });
  await once(vigia, 'spawn');
  vigia.stdin.on('error', () => {});
  const instalador = spawn(ruta, ['/S', '/abrir'], {
    detached: true,
    // As its output, the pipe would pass on to the program that the installer opens.
    stdio: ['ignore', 'ignore', 'ignore', vigia.stdin],
  });
  try {
    await once(instalador, 'spawn');
  } catch (error) {
    vigia.kill();
    throw error;
  }
  instalador.unref();
}
