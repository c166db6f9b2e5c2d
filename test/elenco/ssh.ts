// What the tunnel's tests are made of: real keys, the panel's packages and links, and an ssh that is only played.
import { execFileSync } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export interface Par {
  privada: string;
  publica: string;
  /** As OpenSSH itself prints it. */
  huella: string;
}

export function generarPar(...opciones: string[]): Par {
  // A new folder for each pair, because ssh-keygen asks before it overwrites a key file.
  const carpeta = mkdtempSync(join(tmpdir(), 'par-'));
  const ruta = join(carpeta, 'k');
  try {
    execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-C', 'local-1', '-f', ruta, ...opciones]);
    const publica = readFileSync(`${ruta}.pub`, 'utf8').trim();
    // Both keys and the fingerprint are in memory before `finally` removes the folder.
    return { privada: readFileSync(ruta, 'utf8'), publica, huella: huellaDe(`${ruta}.pub`) };
  } finally {
    rmSync(carpeta, { recursive: true });
  }
}

/**
 * ssh-keygen prints the size, the fingerprint and the comment, parted by spaces, so the second
 * field is the one wanted.
 */
export const huellaDe = (ruta: string): string =>
  String(execFileSync('ssh-keygen', ['-lf', ruta])).split(' ')[1] ?? '';

export const PAQUETE = {
  master_host: 'master.example',
  ssh_port: 2222,
  host_key_fingerprint: `SHA256:${'A'.repeat(43)}`,
  slave_id: 'local-1',
  token: 'token-del-local-1',
  remote_port: 9001,
  master_api_port: 3001,
};

/**
 * Takes text, not an object, so that a test can also wrap JSON that is broken.
 */
export const comoEnlace = (json: string): string =>
  `TAVOL-ENLACE-1.${Buffer.from(json).toString('base64url')}`;

/**
 * `campos` is spread last and wins over the rest; a field given as undefined vanishes from the
 * JSON, which makes a link without it.
 */
export const enlaceCon = ({ privada, publica }: Par, campos: object = {}): string =>
  comoEnlace(
    JSON.stringify({
      ...{ format_version: 2, ...PAQUETE, ssh_user: 'tunnel' },
      ...{ ssh_private_key: privada, ssh_public_key: publica, ...campos },
    }),
  );

/** It lives until it is killed or the test ends it. */
export class SshFingido extends EventEmitter {
  readonly stderr = new EventEmitter();
  readonly argumentos: string[];
  pid: number | undefined = 4242;
  vivo = true;

  constructor(argumentos: string[]) {
    super();
    this.argumentos = argumentos;
  }

  morir(texto = ''): void {
    if (texto) this.stderr.emit('data', Buffer.from(`${texto}\r\n`));
    this.vivo = false;
    // `close` comes a turn later, after the stderr text and with `vivo` already false, so whoever
    // calls `kill` can still attach a listener.
    setImmediate(() => this.emit('close', 255, null));
  }

  kill(): boolean {
    this.morir();
    return true;
  }
}
