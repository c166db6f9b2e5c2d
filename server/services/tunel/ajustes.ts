// The link's connection settings. Nobody keeps them: every user reads them when it needs them.
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from '../config/configService.ts';

const DEFECTOS_PROTOCOLO = { sshPort: 22, sshUser: 'tunnel', masterApiPort: 3001, slaveApiPort: 4001 };

/** Neither a host nor a user can pass for an option of a command line. */
export const RE_HOST = /^[A-Za-z0-9]([A-Za-z0-9.-]*[A-Za-z0-9])?$/;
const RE_USUARIO = /^[A-Za-z_][\w.-]*$/;

/** A port that is missing or not valid is absent, and `faltan` names it. */
export interface AjustesTunel {
  host: string;
  sshUser: string;
  sshPort?: number;
  puertoAsignado?: number;
  masterApiPort?: number;
  localPort?: number;
  slaveApiPort?: number;
  webhookPort?: number;
  puertoApp?: number;
}

export interface LecturaAjustes {
  /** Empty when the link can connect. */
  faltan: string[];
  ajustes: AjustesTunel;
  huellaEsperada: string;
  /** Changes with whatever shapes the tunnel, and never holds the token. */
  firma: string;
  puertoLocalOrigen: 'manual' | 'auto' | 'defecto';
}

/** Without `puertoApp` the forward of the webhooks is left out. */
export function leerAjustes(db: Base, { puertoApp }: { puertoApp?: number } = {}): LecturaAjustes {
  const leer = (clave: string) => getConfig(db, clave)?.trim() ?? '';
  const faltan: string[] = [];
  const exigir = (rotulo: string, texto: string, valido: boolean) => {
    if (!texto || !valido) faltan.push(texto ? `${rotulo} (no válido)` : rotulo);
  };

  const host = leer('tunel_master_host');
  exigir('host del master', host, RE_HOST.test(host));
  const sshUser = leer('tunel_ssh_user') || DEFECTOS_PROTOCOLO.sshUser;
  exigir('usuario SSH', sshUser, RE_USUARIO.test(sshUser));

  const api = leer('tunel_master_api_port') || DEFECTOS_PROTOCOLO.masterApiPort;
  const manual = leer('tunel_local_port');
  const auto = comoPuerto(leer('tunel_local_port_auto'));
  const puertos: Omit<AjustesTunel, 'host' | 'sshUser'> = {};
  for (const [campo, rotulo, valor] of [
    ['sshPort', 'puerto SSH', leer('tunel_ssh_port') || DEFECTOS_PROTOCOLO.sshPort],
    ['puertoAsignado', 'puerto asignado en el master', leer('tunel_puerto_asignado')],
    ['masterApiPort', 'puerto de la API del master', api],
    ['localPort', 'puerto local hacia el master', manual || auto || api],
    [
      'slaveApiPort',
      'puerto de escucha para el master',
      leer('tunel_slave_api_port') || DEFECTOS_PROTOCOLO.slaveApiPort,
    ],
  ] as const) {
    const puerto = comoPuerto(valor);
    exigir(rotulo, String(valor), !!puerto);
    if (puerto) puertos[campo] = puerto;
  }

  const huellaEsperada = leer('tunel_master_host_key_huella');
  exigir('huella de la host key del master', huellaEsperada, true);

  const ajustes: AjustesTunel = { host, sshUser, ...puertos };
  const firma: unknown[] = [host, sshUser, puertos, huellaEsperada];
  const webhookPort = puertoWebhook(leer('tunel_webhook_port'), puertos.puertoAsignado);
  if (webhookPort && puertoApp) {
    Object.assign(ajustes, { webhookPort, puertoApp });
    firma.push(['webhook', webhookPort, puertoApp]);
  }
  const puertoLocalOrigen = manual ? 'manual' : auto ? 'auto' : 'defecto';
  return { faltan, ajustes, huellaEsperada, firma: JSON.stringify(firma), puertoLocalOrigen };
}

export function comoPuerto(valor: string | number, minimo = 1): number | undefined {
  const numero = Number(valor);
  return Number.isInteger(numero) && numero >= minimo && numero <= 65535 ? numero : undefined;
}

function puertoWebhook(valor: string, puertoPrincipal: number | undefined): number | undefined {
  const puerto = /^\d+$/.test(valor) ? comoPuerto(valor, 1024) : undefined;
  return puerto === puertoPrincipal ? undefined : puerto;
}
