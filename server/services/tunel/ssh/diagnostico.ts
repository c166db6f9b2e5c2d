// From what ssh wrote when it ended to one cause, and from a cause to a plain sentence.
import type { CausaTunel } from '../../../../comun/tipos/tunel.ts';
import type { AjustesTunel } from '../ajustes.ts';
import type { DiagnosticarRed } from './diagnosticoRed.ts';
import { ultimaLinea } from './ssh.ts';

/**
 * Everything is optional: a sentence that lacks its value falls back to a more general one.
 */
export interface ContextoCausa {
  host?: string | undefined;
  sshPort?: number | undefined;
  huellaPropia?: string | null | undefined;
  huellaEsperada?: string | undefined;
  huellaRecibida?: string | undefined;
  localPort?: number | undefined;
  puertoManual?: boolean;
  /** The automatic changes of port of this cycle are used up. */
  puertoAgotado?: boolean;
  intentosPuerto?: number;
}

/**
 * `detalle` keeps ssh's own last line beside the cause, whichever way the cause was found.
 */
export interface Diagnostico {
  causa: CausaTunel;
  detalle: string;
}

/**
 * Typed over every `CausaTunel`, so a new cause does not compile until it has a sentence here.
 */
const CAUSAS: Record<CausaTunel, string> = {
  sin_configurar: 'Faltan ajustes de conexión con el master.',
  sin_clave: 'Este equipo no tiene par de claves SSH.',
  sin_ssh: 'No se encuentra el cliente OpenSSH (ssh.exe) en este equipo.',
  sin_internet: 'Sin conexión a internet.',
  dns: 'Hay internet, pero no se resuelve el nombre del master (DNS).',
  master_inaccesible: 'El master no responde (VPS caída, firewall o puerto erróneo).',
  host_key_no_coincide:
    'La clave del servidor no coincide con la esperada: posible cambio de servidor o ataque (MITM). No se conecta.',
  clave_rechazada: 'El master rechazó la clave de este equipo: no está registrada o fue revocada.',
  clave_permisos: 'Windows/OpenSSH rechaza la clave privada por sus permisos.',
  fallo_reenvio: 'Puerto ocupado en el master (sesión anterior aún sin liberar). Se reintenta solo.',
  webhook_no_permitido:
    'El servidor no permite el túnel de webhooks de este equipo. En el panel, desactiva y vuelve a activar los webhooks de este local, o pide un enlace nuevo.',
  puerto_local_reservado:
    'Windows tiene reservado el puerto local en este equipo. Se usará otro automáticamente.',
  puerto_local_ocupado: 'El puerto local lo está usando otro programa. Se usará otro automáticamente.',
  api_master_caida: 'El túnel está abierto, pero la API del master no responde (¿app del master caída?).',
  tunel_zombi: 'El túnel dejó de responder (sesión colgada). Se reabre.',
  desconocida: 'Fallo de conexión no identificado.',
};

/** The first rule that matches decides. `red` is a failure to connect that only the network can explain. */
const REGLAS: readonly (readonly [CausaTunel | 'red', RegExp])[] = [
  // The scanner runs before ssh does, so it is the first to be missed. These are Node's words for that.
  ['sin_ssh', /^spawn .*ssh-keyscan.* ENOENT$/],
  ['clave_permisos', /UNPROTECTED PRIVATE KEY FILE|bad permissions/i],
  [
    'host_key_no_coincide',
    /REMOTE HOST IDENTIFICATION HAS CHANGED|Host key verification failed|host key for .* has changed/i,
  ],
  ['clave_rechazada', /Permission denied \(publickey/i],
  ['fallo_reenvio', /remote port forwarding failed/i],
  ['puerto_local_reservado', /bind \[[^\]]*\]:\d+: Permission denied|forbidden by its access permissions/i],
  [
    'puerto_local_reservado',
    /cannot listen to port: \d+.*Permission denied|Permission denied.*cannot listen to port/is,
  ],
  ['puerto_local_ocupado', /Address already in use|cannot listen to port|bind \[[^\]]*\]:\d+/i],
  ['red', /Could not resolve hostname|Name or service not known|Temporary failure in name resolution/i],
  [
    'red',
    /timed out|Connection (refused|closed by|reset|to .* closed)|No route to host|Network is unreachable/i,
  ],
  ['red', /kex_exchange_identification|Broken pipe|Software caused connection abort|Read from remote host/i],
];

/** A text that names its cause for certain never waits for the network. */
export async function resolverCausa({
  stderr,
  ajustes: { host, sshPort = 22, webhookPort },
  red,
}: {
  stderr: string;
  /**
   * A missing `sshPort` is taken as 22 when the network is asked.
   */
  ajustes: Pick<AjustesTunel, 'host' | 'sshPort' | 'webhookPort'>;
  /**
   * Called only when the text leaves the cause open. If it rejects, so does `resolverCausa`.
   */
  red: DiagnosticarRed;
}): Promise<Diagnostico> {
  const detalle = ultimaLinea(stderr);
  // This goes before the rules because the same warning also matches `fallo_reenvio`, which would
  // hide that the refused port is the webhook's.
  if (fallaElWebhook(stderr, webhookPort)) return { causa: 'webhook_no_permitido', detalle };
  const clase = clasificarSalidaSsh(stderr);
  // Both `red` and no match at all go on to the network.
  if (clase && clase !== 'red') return { causa: clase, detalle };
  const veredicto = await red({ host, port: sshPort });
  if (veredicto !== 'ssh_alcanzable') return { causa: veredicto, detalle };
  // Here the ssh port does answer. A recognised connection failure, such as "Connection to m
  // closed by remote host.", is still put down to the master; a text that matched no rule, such as
  // "Timeout, server m not responding.", stays unknown.
  return { causa: clase ? 'master_inaccesible' : 'desconocida', detalle };
}

/**
 * The order of `REGLAS` matters, since one text can match several. "bind: Permission denied"
 * followed by "cannot listen to port: 3001" has to meet the reserved-port rules first, because the
 * rule for a busy port matches it too. The result is undefined when nothing matches.
 */
const clasificarSalidaSsh = (texto: string) => REGLAS.find(([, regla]) => regla.test(texto))?.[0];

/**
 * Looks at every warning, as ssh may write one per forward: with 9001 and then 20001, a webhook
 * port of 20001 is found in the second. Without a webhook port nothing is equal, so the answer is
 * false.
 */
const fallaElWebhook = (texto: string, webhookPort: number | undefined): boolean =>
  texto
    .matchAll(/remote port forwarding failed for listen port (\d+)/gi)
    .some(([, puerto]) => Number(puerto) === webhookPort);

/** ssh writes this while the tunnel is up and nothing listens at its far end. */
export const indicaApiMasterCaida = (texto: string): boolean =>
  /open failed: connect failed|connect_to .* failed/i.test(texto);

/**
 * The two causes whose message speaks of moving to another local port.
 */
export const esDePuertoLocal = (causa: CausaTunel): boolean =>
  causa === 'puerto_local_reservado' || causa === 'puerto_local_ocupado';

/**
 * Accepts any string or null; what is not a known cause reads as `desconocida`. Values from
 * `contexto` are added only where the sentence can use them.
 */
export function mensajeCausa(causa: string | null, contexto: ContextoCausa = {}): string {
  const { host, sshPort, huellaPropia, huellaEsperada, huellaRecibida, localPort } = contexto;
  const base = CAUSAS[causa as CausaTunel] ?? CAUSAS.desconocida;
  // With 3001 this reads "puerto local 3001"; without a port the sentence still holds, just less
  // exact.
  const puerto = localPort ? `puerto local ${localPort}` : 'puerto local';
  switch (causa) {
    case 'puerto_local_reservado':
      // The general sentence promises an automatic change of port, which is untrue when the port
      // is fixed by hand or the attempts are used up, so the ending is chosen apart.
      return `Windows tiene reservado el ${puerto} en este equipo. ${salidaDelPuerto(contexto)}`;
    case 'puerto_local_ocupado':
      return `El ${puerto} lo está usando otro programa. ${salidaDelPuerto(contexto)}`;
    case 'dns':
      return host ? `Hay internet, pero no se resuelve ${host} (DNS).` : base;
    case 'master_inaccesible':
      // Both are needed, or the address would show "undefined".
      return host && sshPort
        ? `El master no responde en ${host}:${sshPort} (VPS caída, firewall o puerto erróneo).`
        : base;
    case 'clave_rechazada':
      return huellaPropia ? `${base} Huella de este equipo: ${huellaPropia}` : base;
    case 'host_key_no_coincide':
      // One fingerprint alone gives nothing to compare, so the sentence then stays general.
      return huellaEsperada && huellaRecibida
        ? `${base} Esperada ${huellaEsperada}, recibida ${huellaRecibida}.`
        : base;
    default:
      return base;
  }
}

function salidaDelPuerto({ puertoAgotado, puertoManual, intentosPuerto }: ContextoCausa): string {
  // Tested before `puertoManual`, so used-up attempts decide the text even if both are set.
  if (puertoAgotado) {
    // A count of 0 is replaced by 5 as well, not just a missing one.
    return `No se ha podido abrir ningún puerto local tras ${intentosPuerto || 5} intentos. Revisa el antivirus o el cortafuegos de este equipo; se vuelve a intentar solo.`;
  }
  // A port set by hand is left to the user to change or clear; otherwise the sentence announces
  // the automatic change.
  return puertoManual
    ? 'Está fijado a mano en Detalles técnicos: cámbialo o déjalo vacío para que se elija otro solo.'
    : 'Se usará otro automáticamente.';
}
