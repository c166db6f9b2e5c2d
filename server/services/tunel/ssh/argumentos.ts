// The command line of the tunnel's ssh. Every forward is bound to loopback at both ends.
import type { AjustesTunel } from '../ajustes.ts';

interface Datos {
  ajustes: AjustesTunel;
  rutaClave: string;
  rutaKnownHosts: string;
  plataforma?: NodeJS.Platform;
}

export function construirArgumentosSsh({ ajustes, rutaClave, rutaKnownHosts, plataforma }: Datos): string[] {
  const { webhookPort, puertoApp } = ajustes;
  return [
    ...['-N', '-T', '-i', rutaClave, '-p', String(ajustes.sshPort)],
    ...comoOpciones(
      'BatchMode=yes',
      'IdentitiesOnly=yes',
      'PasswordAuthentication=no',
      'StrictHostKeyChecking=yes',
      ...soloKnownHosts(rutaKnownHosts, plataforma),
      'ServerAliveInterval=15',
      'ServerAliveCountMax=3',
      'ExitOnForwardFailure=yes',
      'ConnectTimeout=15',
    ),
    ...reenvio('-R', ajustes.puertoAsignado, ajustes.slaveApiPort),
    ...(webhookPort && puertoApp ? reenvio('-R', webhookPort, puertoApp) : []),
    ...reenvio('-L', ajustes.localPort, ajustes.masterApiPort),
    `${ajustes.sshUser}@${ajustes.host}`,
  ];
}

const reenvio = (sentido: string, de?: number, a?: number) => [sentido, `127.0.0.1:${de}:127.0.0.1:${a}`];

export const comoOpciones = (...opciones: string[]): string[] => opciones.flatMap((opcion) => ['-o', opcion]);

/** OpenSSH splits an option's value at blanks, so the path goes in quotes, and with forward slashes. */
export const soloKnownHosts = (ruta: string, plataforma = process.platform): string[] => [
  `UserKnownHostsFile="${ruta.replaceAll('\\', '/')}"`,
  `GlobalKnownHostsFile=${plataforma === 'win32' ? 'NUL' : '/dev/null'}`,
];
