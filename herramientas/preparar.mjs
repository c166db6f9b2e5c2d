// Gets ready what `npm start` and `npm test` need: packages, runtime, built screens and, for the tests, a browser.
// Plain JavaScript, because the Node that starts it may be any from 18.18 on.
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const pruebas = process.argv.includes('--pruebas');
const esWindows = process.platform === 'win32';
const empaquetar = process.argv.includes('--empaquetar');
const wine = process.argv.includes('--wine');
const puedeInstalar = (pruebas || wine) && process.getuid?.() === 0 && enElPath('apt-get');

instalarPaquetes();
const node = prepararNode();
construirPantallas(node);
if (pruebas) prepararNavegador();
if (pruebas) prepararHerramienta('pdftotext', 'poppler-utils');
if (pruebas) prepararHerramienta('ssh-keygen', 'openssh-client');
if (pruebas && process.platform === 'linux') prepararHerramienta('/usr/sbin/sshd', 'openssh-server');
if (pruebas) prepararHerramienta('unzip', 'unzip');
if (pruebas) prepararHerramienta('xmllint', 'libxml2-utils');
if (pruebas) prepararHerramienta('xmlsec1', 'xmlsec1');
if (pruebas) prepararHerramienta('openssl', 'openssl');
if (pruebas && !existsSync('../shared/verifactu'))
  console.log(
    'Sin los esquemas de Hacienda en ../shared/verifactu: no se comprobarán los registros con ellos.',
  );
if (empaquetar) prepararHerramienta('makensis', 'nsis');
if (wine) prepararHerramienta('/usr/lib/wine/wine64', 'wine64');
if (wine) prepararHerramienta('/usr/bin/wine', 'wine');
if (wine) prepararHerramienta('/sbin/ip', 'iproute2');

function instalarPaquetes() {
  if (fecha('node_modules/.package-lock.json') >= fecha('package-lock.json')) return;
  console.log('Instalando los paquetes…');
  const npm = process.env.npm_execpath;
  // Their scripts are not needed, and would run on a Node that may lack a system library yet.
  const argumentos = ['ci', '--include=dev', '--ignore-scripts', '--no-update-notifier', '--loglevel=error'];
  // They run on the pinned Node; npm would leave out those that the one running it is too old for.
  const version = 'Object.defineProperty(process,"version",{value:"v26.0.0"})';
  const entorno = {
    ...process.env,
    NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(version)}`,
  };
  const hecho = npm
    ? ejecutar(process.execPath, [npm, ...argumentos], false, entorno)
    : ejecutar('npm', argumentos, esWindows, entorno);
  if (!hecho.ok) terminar(`No se han podido instalar los paquetes:\n${hecho.salida}`);
}

/** The pinned runtime, or this one where it is new enough and there is no pinned one for the platform. */
function prepararNode() {
  const propio = join('node_modules', '.bin', esWindows ? 'node.cmd' : 'node');
  if (!existsSync(propio)) {
    if (Number.parseInt(process.versions.node, 10) >= 26) return process.execPath;
    terminar('Hace falta Node 26 o posterior: no hay uno incluido para este sistema.');
  }
  let prueba = ejecutar(propio, ['--version'], esWindows);
  if (!prueba.ok && prueba.salida.includes('libatomic')) {
    if (!puedeInstalar) terminar('Falta una biblioteca del sistema: sudo apt-get install libatomic1');
    instalarDelSistema('libatomic1');
    prueba = ejecutar(propio, ['--version'], esWindows);
  }
  if (!prueba.ok) terminar(`El Node incluido no arranca en este equipo: ${prueba.salida}`);
  return propio;
}

function construirPantallas(node) {
  const fuentes = ['src', 'comun', 'vite.config.ts', 'package-lock.json'];
  if (fecha('dist/index.html') >= Math.max(...fuentes.map(masReciente))) return;
  console.log('Preparando las pantallas…');
  const vite = join('node_modules', 'vite', 'bin', 'vite.js');
  const hecho = ejecutar(node, [vite, 'build', '--logLevel', 'warn'], esWindows);
  if (!hecho.ok) terminar(`No se han podido preparar las pantallas:\n${hecho.salida}`);
}

function prepararNavegador() {
  if (['chromium', 'chromium-browser', 'google-chrome', 'microsoft-edge'].some(enElPath) || esWindows) return;
  if (!puedeInstalar) terminar('Falta un navegador para las pruebas: sudo apt-get install chromium');
  instalarDelSistema('chromium', 'fonts-liberation');
}

/** The tests read our documents, and answer our tunnel, with programs that are not ours. */
function prepararHerramienta(orden, paquete) {
  if (enElPath(orden) || esWindows) return;
  if (!puedeInstalar) terminar(`Falta ${orden}: sudo apt-get install ${paquete}`);
  instalarDelSistema(paquete);
}

function instalarDelSistema(...paquetes) {
  console.log(`Instalando ${paquetes.join(' y ')}…`);
  const entorno = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const listas = ejecutar('apt-get', ['update', '-q'], false, entorno);
  const hecho = ejecutar(
    'apt-get',
    ['install', '-qy', '--no-install-recommends', ...paquetes],
    false,
    entorno,
  );
  if (!hecho.ok)
    terminar(`No se ha podido instalar ${paquetes.join(' y ')}:\n${listas.salida}${hecho.salida}`);
}

function ejecutar(programa, argumentos, shell = false, env = process.env) {
  const hecho = spawnSync(programa, argumentos, { encoding: 'utf8', shell, env, maxBuffer: 1 << 28 });
  return { ok: hecho.status === 0, salida: hecho.error?.message ?? `${hecho.stdout}${hecho.stderr}`.trim() };
}

function enElPath(programa) {
  return (process.env.PATH ?? '').split(delimiter).some((carpeta) => existsSync(resolve(carpeta, programa)));
}

/** Modification time, 0 for what does not exist. */
function fecha(ruta) {
  return statSync(ruta, { throwIfNoEntry: false })?.mtimeMs ?? 0;
}

/** The folders count too: a deleted file changes nothing else. */
function masReciente(ruta) {
  if (!statSync(ruta).isDirectory()) return fecha(ruta);
  const dentro = readdirSync(ruta).filter((nombre) => !/\.test\.tsx?$/.test(nombre));
  return Math.max(fecha(ruta), ...dentro.map((nombre) => masReciente(join(ruta, nombre))));
}

function terminar(mensaje) {
  console.error(mensaje);
  process.exit(1);
}
