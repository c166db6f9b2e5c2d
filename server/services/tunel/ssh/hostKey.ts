// The central server's host key: read without trusting it, and pinned only when it is the expected one.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { FalloHostKey, ResultadoHostKey } from '../../../../comun/tipos/tunel.ts';
import { renombrarYa } from '../../../utils/disco.ts';
import { comoPuerto, RE_HOST } from '../ajustes.ts';
import { comoOpciones, soloKnownHosts } from './argumentos.ts';
import { rutas } from './claves.ts';
import { ejecutarPrograma, huellaDeBlob, RE_HUELLA, rutaBinario, ultimaLinea } from './ssh.ts';

interface Destino {
  host: string;
  port: number;
}

/** Gives text in the form of a known-hosts file. */
export type Keyscan = (destino: Destino) => Promise<string>;

interface Consulta {
  host: string;
  /** Empty means 22. */
  port?: number | string | undefined;
  keyscan?: Keyscan;
}

const HOST_NO_VALIDO = 'El host del master no es válido.';
const SIN_ACUERDO =
  /choose_kex|unsupported (KEX|cipher|MAC)|no matching (key exchange|host key|cipher|MAC)|Unable to negotiate/i;

/** Servers whose key exchange only ssh itself completes; knowing them spares every attempt a failed scan. */
const SOLO_CON_SSH = new Set<string>();

const no = (causa: FalloHostKey['causa'], detalle: string): FalloHostKey => ({ ok: false, causa, detalle });

/** Whatever fails, `known_hosts` stays as it was. */
export async function prepararKnownHosts(
  consulta: Consulta & { huellaEsperada: string; dir: string },
): Promise<ResultadoHostKey> {
  const host = consulta.host.trim();
  if (!host || !consulta.huellaEsperada.trim()) {
    return no('sin_configurar', 'Faltan el host del master o la huella esperada de su host key.');
  }
  const port = comoPuerto(consulta.port || 22);
  const huellaEsperada = normalizarHuella(consulta.huellaEsperada);
  if (!RE_HOST.test(host)) return no('config_invalida', HOST_NO_VALIDO);
  if (!port) return no('config_invalida', 'El puerto SSH no es válido.');
  if (!huellaEsperada) {
    return no(
      'config_invalida',
      'La huella esperada no es válida (formato SHA256:…, 43 caracteres tras los dos puntos).',
    );
  }

  const vista = await observarHostKey(consulta);
  if (!vista.ok) return vista;
  if (vista.huella !== huellaEsperada) {
    const detalle =
      'La host key del master no coincide con la esperada: posible cambio de servidor o ataque MITM.';
    return { ...no('host_key_no_coincide', detalle), huellaEsperada, huellaRecibida: vista.huella };
  }

  const archivo = rutas(consulta.dir).knownHosts;
  const linea = `${port === 22 ? host : `[${host}]:${port}`} ssh-ed25519 ${vista.base64}\n`;
  mkdirSync(consulta.dir, { recursive: true });
  writeFileSync(`${archivo}.tmp`, linea, { mode: 0o600 });
  renombrarYa(`${archivo}.tmp`, archivo);
  return { ok: true, huella: vista.huella };
}

export async function observarHostKey({
  host,
  port,
  keyscan = keyscanPorDefecto,
}: Consulta): Promise<{ ok: true; huella: string; base64: string } | FalloHostKey> {
  if (!RE_HOST.test(host.trim())) return no('config_invalida', HOST_NO_VALIDO);
  let base64: string | undefined;
  try {
    base64 = parsearKeyscan(await keyscan({ host: host.trim(), port: Number(port) || 22 }));
  } catch (error) {
    return no('no_alcanzable', ultimaLinea(salidaDeError(error)));
  }
  return base64
    ? { ok: true, huella: huellaDeBlob(base64), base64 }
    : no(
        'no_alcanzable',
        'El master no respondió a la consulta de su host key (¿caído, puerto o firewall?).',
      );
}

function normalizarHuella(texto: string): string | undefined {
  return [texto.trim(), `SHA256:${texto.trim()}`].find((huella) => RE_HUELLA.test(huella));
}

/** The first Ed25519 key of the text. */
const parsearKeyscan = (texto: string): string | undefined =>
  /^[ \t]*[^#\s]\S*[ \t]+ssh-ed25519[ \t]+(\S+)/m.exec(texto)?.[1];

function salidaDeError(error: unknown): string {
  const { stderr, message } = error as Error & { stderr?: string };
  return stderr?.trim() || message;
}

export async function keyscanPorDefecto(
  destino: Destino,
  { ejecutar = ejecutarPrograma, sondeo = sondearConSsh, recordar = SOLO_CON_SSH } = {},
): Promise<string> {
  const { host, port } = destino;
  if (recordar.has(`${host}:${port}`)) return sondeo(destino);
  let salida: string;
  try {
    salida = await ejecutar(rutaBinario('ssh-keyscan'), [
      '-T',
      '8',
      '-t',
      'ed25519',
      '-p',
      String(port),
      host,
    ]);
  } catch (error) {
    const sondeado = SIN_ACUERDO.test(salidaDeError(error)) ? await sondeo(destino) : '';
    if (!parsearKeyscan(sondeado)) throw error;
    recordar.add(`${host}:${port}`);
    return sondeado;
  }
  return parsearKeyscan(salida) ? salida : sondeo(destino);
}

/** ssh offers no credential and is refused, but by then it has written the server's key down. */
export async function sondearConSsh({ host, port }: Destino): Promise<string> {
  const carpeta = mkdtempSync(join(tmpdir(), 'tavol-hostkey-'));
  const archivo = rutas(carpeta).knownHosts;
  const opciones = comoOpciones(
    'BatchMode=yes',
    'ConnectTimeout=8',
    'StrictHostKeyChecking=no',
    ...soloKnownHosts(archivo),
    'HashKnownHosts=no',
    'UpdateHostKeys=no',
    'HostKeyAlgorithms=ssh-ed25519',
    'PreferredAuthentications=none',
    'LogLevel=ERROR',
  );
  try {
    const argumentos = [...opciones, '-p', String(port), `tunnel@${host}`, 'exit'];
    await ejecutarPrograma(rutaBinario('ssh'), argumentos).catch(() => {});
    return existsSync(archivo) ? readFileSync(archivo, 'utf8') : '';
  } finally {
    rmSync(carpeta, { recursive: true, force: true });
  }
}
