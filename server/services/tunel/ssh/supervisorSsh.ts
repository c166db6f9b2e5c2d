// The supervisor with the real programs, files and sockets behind it.
import { existsSync } from 'node:fs';
import type { Base } from '../../../db/sqlite.ts';
import { setConfig } from '../../config/configService.ts';
import { leerEstado, rutas } from './claves.ts';
import type { Supervisor } from './contrato.ts';
import { diagnosticarRed, tcpPorDefecto } from './diagnosticoRed.ts';
import { prepararKnownHosts } from './hostKey.ts';
import { elegirPuertoLibre } from './puertoLibre.ts';
import { lanzarAtado, rutaBinario } from './ssh.ts';
import { type DependenciasSupervisor, TunelSupervisor } from './supervisor.ts';

/**
 * Fills in the dependencies of TunelSupervisor: the caller brings settings, health check, log,
 * clock and randomness, and this code adds the key files, the ssh process, the port probes and the
 * stored port. It returns the supervisor without starting it.
 */
export interface EntradasDelSupervisor
  extends Pick<DependenciasSupervisor, 'obtenerAjustes' | 'salud' | 'log' | 'reloj' | 'random'> {
  db: Base;
  dirSsh: string;
}

/**
 * `sustitutos` is spread last, so it replaces any dependency, also those given by the caller.
 */
export function crearSupervisorSsh(
  { db, dirSsh, ...entradas }: EntradasDelSupervisor,
  sustitutos: Partial<DependenciasSupervisor> = {},
): Supervisor {
  const rutaSsh = rutaBinario('ssh');
  return new TunelSupervisor({
    ...entradas,
    rutas: rutas(dirSsh),
    // Looks at the disk at each call, so a key created later is found at the next attempt without
    // a restart.
    existeClave: () => existsSync(rutas(dirSsh).privada),
    huellaPropia: () => huellaPropia(dirSsh),
    prepararKnownHosts: ({ host, sshPort }, huellaEsperada) =>
      prepararKnownHosts({ host, port: sshPort, huellaEsperada, dir: dirSsh }),
    lanzarSsh: (argumentos) => lanzarAtado(rutaSsh, argumentos),
    puertoLocalAbierto: (puerto) => tcpPorDefecto({ host: '127.0.0.1', port: puerto, timeoutMs: 1000 }),
    elegirPuertoLibre,
    guardarPuertoAuto: (puerto) => setConfig(db, 'tunel_local_port_auto', puerto),
    diagnosticarRed,
    ...sustitutos,
  });
}

/**
 * A failed read counts as no key, so that the status message can still be built.
 */
function huellaPropia(dirSsh: string): string | null {
  try {
    const estado = leerEstado(dirSsh);
    return estado.existe ? estado.huella : null;
  } catch {
    return null;
  }
}
