// A Windows PC played by Debian's wine 8, whole inside one folder.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, mkdirSync, openSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { constants } from 'node:os';
import { join } from 'node:path';

const TOPE_MS = 5 * 60_000;

export async function abrirWindows(carpeta: string, variables: Record<string, string>) {
  const prefijo = join(carpeta, 'windows');
  const registro = join(carpeta, 'wine.log');
  const env = {
    PATH: '/usr/bin:/bin',
    LANG: 'C.UTF-8',
    HOME: join(carpeta, 'casa'),
    TMPDIR: join(carpeta, 'casa'),
    WINEPREFIX: prefijo,
    WINEDEBUG: '-all',
    WINEDLLOVERRIDES: 'mscoree,mshtml,winemenubuilder.exe,winedbg.exe=',
    ...variables,
  };
  for (const nueva of [env.HOME, prefijo]) mkdirSync(nueva);

  /** Gives the exit code. What it starts may go on; its output goes to a file, since pipes do not work there. */
  async function orden(programa: string, ...argumentos: string[]): Promise<number | null> {
    const salida = openSync(registro, 'a');
    const proceso = spawn(programa, argumentos, {
      env,
      cwd: carpeta,
      stdio: ['ignore', salida, salida],
      timeout: TOPE_MS,
      killSignal: 'SIGKILL',
    });
    closeSync(salida);
    return (await once(proceso, 'exit'))[0];
  }
  const ejecutar = (...argumentos: string[]) => orden('wine', ...argumentos);

  /** Without it wine would shut down whenever no program runs, and the next one might arrive halfway. */
  const encender = () => orden('wineserver', '--persistent');
  async function apagar(senal: number): Promise<void> {
    await orden('wineserver', `--kill=${senal}`);
    await orden('wineserver', '--wait');
  }

  await encender();
  for (const paso of [
    ['wineboot', '--init'],
    ['reg', 'add', 'HKCU\\Software\\Wine\\Drivers', '/v', 'Graphics', '/d', 'null', '/f'],
    ['winecfg', '-v', 'win10'],
  ]) {
    if ((await ejecutar(...paso)) !== 0)
      throw new Error(`wine ${paso.join(' ')} ha fallado:\n${readFileSync(registro, 'utf8')}`);
  }
  await apagar(constants.signals.SIGINT);
  esconderMapViewOfFile3(join(prefijo, 'drive_c/windows/system32/kernelbase.dll'));
  env.WINEDLLOVERRIDES += ';kernelbase=n';
  await encender();

  const usuarios = join(prefijo, 'drive_c/users');
  const usuario = readdirSync(usuarios).find((nombre) => nombre !== 'Public') ?? '';
  return {
    ejecutar,
    /** The user's own folder. */
    perfil: join(usuarios, usuario),
    salida: () => readFileSync(registro, 'utf8'),
    enMarcha: (programa: string): boolean =>
      readdirSync('/proc')
        .filter(Number)
        .some((pid) => lineaDeOrdenes(pid).includes(programa)),
    /** Every program dies where it stands. */
    async cortarLaLuz(): Promise<void> {
      await apagar(constants.signals.SIGKILL);
      await encender();
    },
  };
}

/** Empty for a process that has just ended. */
function lineaDeOrdenes(pid: string): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return '';
  }
}

/** Node dies at start with this wine's version of that call, and does well without it. */
function esconderMapViewOfFile3(biblioteca: string): void {
  const texto = readFileSync(biblioteca, 'latin1').replaceAll('MapViewOfFile3\0', 'MapViewOfFile1\0');
  // Without its signature wine takes the file for a library of Windows, and loads it in place of its own.
  writeFileSync(biblioteca, Buffer.from(texto, 'latin1').fill(0, 0x40, 0x50));
}
