// An ssh left from an earlier run still holds this PC's port on the central server. It is known by the key
// folder on its command line; anybody else's ssh is left alone.
import { ejecutarPowerShell } from '../../../utils/powershell.ts';
import type { Log } from '../logger.ts';
import { type Ejecutar, ejecutarPrograma } from './ssh.ts';

interface Limpieza {
  dirSsh: string;
  log: Log;
  consultar?: typeof ejecutarPowerShell;
  ejecutar?: Ejecutar;
  plataforma?: NodeJS.Platform;
}

const CONSULTA = `Get-CimInstance Win32_Process -Filter "Name='ssh.exe'" | Select-Object ProcessId,CommandLine | ConvertTo-Json -Compress`;

/** Gives the ids of the processes that it ended, and never fails. */
export async function limpiarHuerfanos({
  dirSsh,
  log,
  consultar = ejecutarPowerShell,
  ejecutar = ejecutarPrograma,
  plataforma = process.platform,
}: Limpieza): Promise<number[]> {
  const marca = normalizar(dirSsh).replace(/\/+$/, '');
  if (plataforma !== 'win32' || !marca) return [];
  const procesos = await listarSshWindows(consultar).catch((error: Error) => {
    log.warn(`no se pudo buscar ssh.exe huérfanos: ${error.message}`);
    return [];
  });

  const eliminados: number[] = [];
  for (const { pid, linea } of procesos) {
    if (!pid || pid === process.pid || !nombraLaCarpeta(linea, marca)) continue;
    try {
      await ejecutar('taskkill', ['/F', '/T', '/PID', String(pid)]);
      eliminados.push(pid);
      log.info(`eliminado ssh.exe huérfano de una ejecución anterior (pid ${pid})`);
    } catch {
      log.warn(`no se pudo eliminar el ssh.exe huérfano pid ${pid}`);
    }
  }
  return eliminados;
}

async function listarSshWindows(consultar: typeof ejecutarPowerShell) {
  const salida = (await consultar(CONSULTA)).trim();
  // A single process comes without a list around it.
  const procesos: { ProcessId?: number; CommandLine?: string | null }[] = salida
    ? [JSON.parse(salida)].flat()
    : [];
  return procesos.map(({ ProcessId, CommandLine }) => ({ pid: ProcessId, linea: CommandLine ?? '' }));
}

const normalizar = (texto: string): string => texto.replaceAll('\\', '/').toLowerCase();

const nombraLaCarpeta = (linea: string, marca: string): boolean =>
  normalizar(linea)
    .split(marca)
    .slice(1)
    .some((resto) => /^([/"'\s]|$)/.test(resto));
