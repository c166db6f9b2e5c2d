import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { construirArgumentosSsh } from './argumentos.ts';
import { limpiarHuerfanos } from './limpiezaHuerfanos.ts';
import { lanzarAtado } from './ssh.ts';

const CARPETA = 'C:\\Users\\José Luis\\Tavol\\ssh';
const puertos = {
  sshPort: 2222,
  puertoAsignado: 9001,
  masterApiPort: 3001,
  localPort: 54321,
  slaveApiPort: 4001,
};
const argumentos = construirArgumentosSsh({
  ajustes: { host: 'master.example', sshUser: 'tunnel', ...puertos },
  rutaClave: `${CARPETA}\\id_ed25519`,
  rutaKnownHosts: `${CARPETA}\\known_hosts`,
  plataforma: 'win32',
});

test('on Windows ssh trusts only the pinned key, wherever the data folder lies', () => {
  expect(argumentos).toHaveLength(31);
  expect(argumentos).toEqual(
    expect.arrayContaining([
      'C:\\Users\\José Luis\\Tavol\\ssh\\id_ed25519',
      'StrictHostKeyChecking=yes',
      'UserKnownHostsFile="C:/Users/José Luis/Tavol/ssh/known_hosts"',
      'GlobalKnownHostsFile=NUL',
    ]),
  );
});

const nuestro = { ProcessId: 1, CommandLine: `ssh.exe ${argumentos.join(' ')}` };

test.each([
  [
    [
      { ProcessId: 13, CommandLine: nuestro.CommandLine },
      { ProcessId: 2, CommandLine: `ssh -i "${CARPETA.toUpperCase()}"` },
      { ProcessId: 3, CommandLine: `ssh -i ${CARPETA}-otro\\id_ed25519` },
      { ProcessId: 4, CommandLine: 'ssh ana@casa' },
      { ProcessId: 5, CommandLine: null },
      { ...nuestro, ProcessId: process.pid },
      { ...nuestro, ProcessId: 0 },
    ],
    [2],
    ['no se pudo eliminar el ssh.exe huérfano pid 13'],
  ],
  [nuestro, [1], []],
  ['', [], []],
  ['Acceso denegado', [], [expect.stringContaining('no se pudo buscar ssh.exe huérfanos: ')]],
])('the cleanup ends only what names our key folder (case %#)', async (listado, eliminados, avisos) => {
  const dichos: unknown[] = [];
  const resultado = await limpiarHuerfanos({
    dirSsh: `${CARPETA}\\`,
    plataforma: 'win32',
    log: { info() {}, error() {}, warn: (aviso) => dichos.push(aviso) },
    consultar: async () => (typeof listado === 'string' ? listado : JSON.stringify(listado)),
    async ejecutar(_programa, orden) {
      if (orden.at(-1) === '13') throw new Error('no');
      return '';
    },
  });
  expect([resultado, dichos]).toEqual([eliminados, avisos]);
});

test('a program that does not exist fails as missing', async () => {
  expect(await once(lanzarAtado('no-hay-tal-programa', []), 'error')).toMatchObject([{ code: 'ENOENT' }]);
});

test.runIf(process.platform === 'linux')('the child ends with a program that is killed', async () => {
  const guion = `const { lanzarAtado } = await import(${JSON.stringify(import.meta.resolve('./ssh.ts'))});
    lanzarAtado('sh', ['-c', 'echo $$ >&2; exec tail -f /dev/null']).stderr.pipe(process.stdout);`;
  const programa = spawn(process.execPath, ['--input-type=module', '-e', guion]);
  const pid = Number(await once(programa.stdout, 'data'));
  const vive = () => {
    try {
      return !readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ');
    } catch {
      return false;
    }
  };
  expect(vive()).toBe(true);
  programa.kill('SIGKILL');
  await expect.poll(vive, { timeout: 30_000 }).toBe(false);
});
