// Builds installers and tries them on a Windows played by wine: `npm run probar-instalador -- [--a-fondo]`.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { nombreDeInstalador } from '../server/services/actualizaciones/publicadas.ts';
import { prepararArbol, sellarArbol } from './instalador/arbol.ts';
import { construirInstalador } from './instalador/construir.ts';
import { ejecutar } from './instalador/ejecutar.ts';
import { CORTADA, NUEVA, PRIMERA, ROTA } from './instalador/versionesDePrueba.ts';

/** Far beyond what it takes: it only ends what hangs. */
const TOPE_MS = 25 * 60_000;

const aFondo = process.argv.includes('--a-fondo');
const taller = mkdtempSync(join(tmpdir(), 'tavol-wine-'));
try {
  console.log('Construyendo los instaladores…');
  const [base, node] = [join(taller, 'arbol'), join(taller, 'node.exe')];
  await prepararArbol(base, node);
  await Promise.all(
    [PRIMERA, NUEVA, ...(aFondo ? [ROTA] : [])].map((version) => {
      const arbol = join(taller, version);
      cpSync(base, arbol, { recursive: true });
      sellarArbol(arbol, version);
      if (version === ROTA) rmSync(join(arbol, 'dist/index.html'));
      return construirInstalador({ version, arbol, node, destino: taller, rapido: true });
    }),
  );

  const entero = readFileSync(join(taller, nombreDeInstalador(NUEVA)));
  writeFileSync(join(taller, nombreDeInstalador(CORTADA)), entero.subarray(0, entero.length / 2));
  // Windows looks first where the program was started from.
  const powershell = join(taller, 'powershell.exe');
  const guion = join(import.meta.dirname, 'instalador/powershell.nsi');
  await ejecutar('makensis', ['-V2', '-INPUTCHARSET', 'UTF8', `-DSALIDA=${powershell}`, guion]);

  // With a network and processes of its own it finds its port free, reaches nobody and leaves nothing running.
  const aislado = ['--net', '--pid', '--mount-proc', '--kill-child'];
  const recorrido = [process.execPath, join(import.meta.dirname, 'instalador/recorrido.ts'), taller];
  const prueba = spawn(
    'unshare',
    [
      ...(process.getuid?.() === 0 ? [] : ['--map-root-user']),
      ...aislado,
      // The shell stays as the first process, which has to collect those that lose their parent.
      ...['sh', '-c', '/sbin/ip link set lo up && "$@"; exit $?', 'sh'],
      ...recorrido,
      ...process.argv.slice(2),
    ],
    { stdio: ['ignore', 'inherit', 'inherit'], timeout: TOPE_MS, killSignal: 'SIGKILL' },
  );
  const [codigo] = await once(prueba, 'exit');
  process.exitCode = codigo ?? 1;
} finally {
  rmSync(taller, { recursive: true, force: true, maxRetries: 5 });
}
