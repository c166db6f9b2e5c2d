// The central server's SSH service: OpenSSH's own sshd behind a loopback port, one process for each connection.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { carpetaDePrueba } from '../elenco/carpetaDePrueba.ts';
import { generarPar } from '../elenco/ssh.ts';

/** It admits one key, and closes by itself when the test ends. */
export async function abrirServidorSsh(clavePublica: string) {
  // Run by root, sshd would want folders of the system; run by anybody else, it lets only that account in.
  const cuenta = process.getuid?.() === 0 ? { username: 'daemon', uid: 1, gid: 1 } : userInfo();
  const carpeta = carpetaDePrueba();
  chownSync(carpeta, cuenta.uid, cuenta.gid);
  const escribir = (nombre: string, texto: string) => {
    writeFileSync(join(carpeta, nombre), texto, { mode: 0o600 });
    chownSync(join(carpeta, nombre), cuenta.uid, cuenta.gid);
  };
  escribir('admitidas', `${clavePublica}\n`);
  escribir(
    'ajustes',
    `HostKey "${carpeta}/clave"\nAuthorizedKeysFile "${carpeta}/admitidas"\nStrictModes no\nAuthenticationMethods publickey\n`,
  );

  const lineas = new Set<Socket>();
  const puerta = createServer((linea) => {
    const { uid, gid } = cuenta;
    const sshd = spawn('/usr/sbin/sshd', ['-i', '-q', '-f', join(carpeta, 'ajustes')], { uid, gid });
    lineas.add(linea);
    linea.on('error', () => {}).on('close', () => sshd.stdin.end());
    sshd.stdin.on('error', () => {});
    linea.pipe(sshd.stdin);
    sshd.stdout.pipe(linea);
  });
  await once(puerta.listen(0, '127.0.0.1'), 'listening');

  const servidor = {
    puerto: (puerta.address() as AddressInfo).port,
    usuario: cuenta.username,
    huella: '',
    /** The next connections meet another host key. */
    cambiarClave(): void {
      const { privada, huella } = generarPar();
      escribir('clave', privada);
      servidor.huella = huella;
    },
    cortar(): void {
      for (const linea of lineas) linea.destroy();
    },
  };
  servidor.cambiarClave();
  onTestFinished(() => {
    puerta.close();
    servidor.cortar();
  });
  return servidor;
}
