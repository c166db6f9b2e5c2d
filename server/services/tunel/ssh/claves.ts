// This PC's own key pair. Only the public line and its fingerprint ever leave this file.
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import type { EstadoClaves } from '../../../../comun/tipos/tunel.ts';
import type { Base } from '../../../db/sqlite.ts';
import { renombrarYa } from '../../../utils/disco.ts';
import { enFila } from '../../../utils/enFila.ts';
import {
  type Ejecutar,
  ejecutarPrograma,
  faltaElPrograma,
  huellaDeBlob,
  rutaBinario,
  sinOpenSsh,
} from './ssh.ts';

const PRIVADA = 'id_ed25519';
const PUBLICA = `${PRIVADA}.pub`;
const KNOWN_HOSTS = 'known_hosts';
const RESPALDO = '.anterior';
const RESPALDADOS = [PRIVADA, PUBLICA, KNOWN_HOSTS];
const COMENTARIO = 'tavol-slave';

interface Herramientas {
  ejecutar?: Ejecutar;
  restringir?: (ruta: string) => Promise<void>;
}

export const carpetaSsh = (dataDir: string): string => join(dataDir, 'ssh');

export const rutas = (dir: string) => ({
  privada: join(dir, PRIVADA),
  publica: join(dir, PUBLICA),
  knownHosts: join(dir, KNOWN_HOSTS),
});

/** The key tools are awaited, so whoever changes the folder takes a turn. */
export const conLasClaves = <T>(db: Base, trabajo: () => Promise<T>): Promise<T> =>
  enFila(db, 'claves-ssh', trabajo);

/** An existing private key is never replaced; its public file is mended when it is missing or another's. */
export async function asegurarPar(
  dir: string,
  herramientas: Herramientas = {},
): Promise<{ creada: boolean }> {
  const creada = !existsSync(rutas(dir).privada);
  await (creada ? regenerarPar : repararPublica)(dir, herramientas);
  return { creada };
}

export function regenerarPar(dir: string, herramientas: Herramientas = {}): Promise<void> {
  const { ejecutar = ejecutarPrograma } = herramientas;
  return ponerPar(dir, async ({ privada }) => {
    const argumentos = ['-q', '-t', 'ed25519', '-N', '', '-C', COMENTARIO, '-f', privada];
    await ejecutar(rutaBinario('ssh-keygen'), argumentos).catch((cause) => {
      throw faltaElPrograma(cause)
        ? sinOpenSsh(cause)
        : new Error('No se pudo generar el par de claves.', { cause });
    });
    await restringirCon(herramientas, privada);
  });
}

export const instalarPar = (
  dir: string,
  pem: string,
  linea: string,
  herramientas: Herramientas = {},
): Promise<void> =>
  ponerPar(dir, async ({ privada, publica }) => {
    await escribirSecreto(privada, pem, herramientas);
    writeFileSync(publica, `${linea.trim()}\n`);
  });

/** The pair is made in a working folder and moved into place, so ssh never reads half a key. */
async function ponerPar(
  dir: string,
  hacer: (nuevas: ReturnType<typeof rutas>) => Promise<void>,
): Promise<void> {
  mkdirSync(dir, { recursive: true });
  const taller = mkdtempSync(join(dir, '.tmp-'));
  try {
    await hacer(rutas(taller));
    for (const nombre of [PRIVADA, PUBLICA]) renombrarYa(join(taller, nombre), join(dir, nombre));
  } finally {
    rmSync(taller, { recursive: true, force: true });
  }
}

async function repararPublica(dir: string, { ejecutar = ejecutarPrograma }: Herramientas): Promise<void> {
  const { privada, publica } = rutas(dir);
  const derivada = (await ejecutar(rutaBinario('ssh-keygen'), ['-y', '-f', privada])).trim();
  const clave = claveDe(derivada);
  if (!clave) throw new Error('clave pública no válida');
  const actual = existsSync(publica) ? readFileSync(publica, 'utf8') : '';
  if (claveDe(actual) !== clave) writeFileSync(publica, `ssh-ed25519 ${clave} ${COMENTARIO}\n`);
}

export function leerEstado(dir: string): EstadoClaves {
  const { privada, publica } = rutas(dir);
  if (!existsSync(privada) || !existsSync(publica)) return { existe: false };
  const linea = readFileSync(publica, 'utf8').trim();
  const huella = huellaDeBlob(claveDe(linea));
  const creada = statSync(privada).birthtime.toISOString();
  return { existe: true, algoritmo: 'ed25519', publica: linea, huella, creada };
}

/** The base64 field of a public line; empty when it is no such line. */
const claveDe = (linea: string): string => /^\s*ssh-ed25519\s+(\S+)/.exec(linea)?.[1] ?? '';

/** Copies the pair and the pinned host key aside, in place of any earlier copy. */
export async function respaldarPar(dir: string): Promise<void> {
  descartarRespaldo(dir);
  mkdirSync(join(dir, RESPALDO), { recursive: true });
  for (const nombre of RESPALDADOS) {
    if (existsSync(join(dir, nombre))) await copiar(nombre, dir, join(dir, RESPALDO, nombre));
  }
}

/** A file that did not exist at the time of the copy is deleted. A failure leaves the copy where it is. */
export async function restaurarPar(dir: string): Promise<{ restaurado: boolean }> {
  const respaldo = join(dir, RESPALDO);
  if (!existsSync(respaldo)) return { restaurado: false };
  for (const nombre of RESPALDADOS) {
    const destino = join(dir, nombre);
    if (existsSync(join(respaldo, nombre))) {
      await copiar(nombre, respaldo, `${destino}.restaurando`);
      renombrarYa(`${destino}.restaurando`, destino);
    } else rmSync(destino, { force: true });
  }
  descartarRespaldo(dir);
  return { restaurado: true };
}

export const descartarRespaldo = (dir: string): void =>
  rmSync(join(dir, RESPALDO), { recursive: true, force: true });

async function copiar(nombre: string, carpeta: string, destino: string): Promise<void> {
  const contenido = readFileSync(join(carpeta, nombre));
  if (nombre === PRIVADA) await escribirSecreto(destino, contenido);
  else writeFileSync(destino, contenido);
}

/** Key text only ever enters a file that is already restricted. */
export async function escribirSecreto(
  ruta: string,
  contenido: string | Buffer,
  herramientas: Herramientas = {},
): Promise<void> {
  writeFileSync(ruta, '', { mode: 0o600 });
  await restringirCon(herramientas, ruta);
  // Opened without replacing it: a new file would not have the restriction.
  writeFileSync(ruta, contenido, { flag: 'r+', flush: true });
}

const restringirCon = ({ restringir, ejecutar }: Herramientas, ruta: string): Promise<void> =>
  restringir ? restringir(ruta) : restringirPermisos(ruta, ejecutar);

export async function restringirPermisos(
  ruta: string,
  ejecutar = ejecutarPrograma,
  plataforma = process.platform,
): Promise<void> {
  if (plataforma !== 'win32') return chmodSync(ruta, 0o600);
  const { USERDOMAIN, USERNAME } = process.env;
  const cuentas = [...(USERDOMAIN && USERNAME ? [`${USERDOMAIN}\\${USERNAME}`] : []), userInfo().username];
  let motivo = '';
  for (const cuenta of cuentas) {
    try {
      await ejecutar('icacls', [ruta, '/inheritance:r', '/grant:r', `${cuenta}:F`]);
      return;
    } catch (error) {
      motivo = (error as Error).message;
    }
  }
  throw new Error(`No se pudieron restringir los permisos de la clave privada: ${motivo}`);
}
