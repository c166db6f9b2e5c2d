// The life of an installation, as `probarInstalador.ts` runs it: in a folder that holds the installers.
import assert from 'node:assert/strict';
import { createReadStream, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as esperar } from 'node:timers/promises';
import { openDatabase } from '../../server/db/connection.ts';
import { CLAVE_SERVIDOR } from '../../server/services/actualizaciones/principal.ts';
import { nombreDeInstalador } from '../../server/services/actualizaciones/publicadas.ts';
import { noSePudo } from '../../server/services/actualizaciones/puerta.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { aplicarValoresDeFabrica } from '../../server/services/config/valoresDeFabrica.ts';
import { abrirServidorSeguro } from '../../test/terceros/servidorSeguro.ts';
import { entradaDe } from './construir.ts';
import { CORTADA, NUEVA, PRIMERA, ROTA } from './versionesDePrueba.ts';
import { abrirWindows } from './wine.ts';

/**
 * The limit of a single wait, not of a step: a step that waits three times may take up to three
 * times as long.
 */
const TOPE_ESPERA_MS = 5 * 60_000;
const CLIENTE = { nombre: 'Begoña Muñoz', telefono: '600112233' };

const taller = process.argv[2] ?? '';
const instalador = (version: string) => join(taller, nombreDeInstalador(version));
/**
 * The published list as it stands now. The steps change this same array, and the server below
 * turns it into JSON at each request, so a push, splice or pop is seen at the program's next
 * check.
 */
const publicadas = [await entradaDe(PRIMERA, instalador(PRIMERA))];
const servidor = await abrirServidorSeguro(({ url = '' }, res) => {
  if (url === '/versiones.json') res.end(JSON.stringify(publicadas));
  else createReadStream(join(taller, url)).pipe(res);
});
// This has to be on disk before the program starts, because Node reads its extra certificates at
// startup. Z: is the drive where wine shows the root of the Linux file system.
writeFileSync(join(taller, 'ca.pem'), servidor.certificado);

const windows = await abrirWindows(taller, { NODE_EXTRA_CA_CERTS: `Z:${join(taller, 'ca.pem')}` });
const programa = join(windows.perfil, 'AppData/Local/Programs/Tavol');
const datos = join(windows.perfil, 'AppData/Local/Tavol');
const marca = (version: string) => existsSync(join(programa, 'versiones', version, 'completa'));
/**
 * The promise settles when the program exits, with its exit code. That is why the steps that want
 * it running use `void` and do not wait for it.
 */
const abrir = () => windows.ejecutar(join(programa, 'Tavol.exe'));

// The program reads where its versions are when it opens: left here before, it opens once less.
const base = openDatabase(join(datos, 'pos.db'), aplicarValoresDeFabrica);
setConfig(base, CLAVE_SERVIDOR, servidor.url);
base.close();

// The steps run in order on one installation, each starting from the version, data and published
// list that the one before left. The first that fails skips the rest.
try {
  await paso('se instala y contesta', async () => {
    assert.equal(await windows.ejecutar(instalador(PRIMERA), '/S'), 0);
    void abrir();
    await hasta('/actualizaciones/arranque', { versionActual: PRIMERA, fase: 'al_dia' });
    await api('/clientes', 'POST', CLIENTE);
  });

  await paso('un instalador que muere no deja la caja cerrada, y luego se actualiza sola', async () => {
    await instalar(CORTADA);
    // The cut installer is the last entry, so 1.9.0 and 1.12.0 become 1.9.0 and 1.10.0. Nothing
    // here asks for another check: the program has to find the new version by itself.
    publicadas.splice(-1, 1, await entradaDe(NUEVA, instalador(NUEVA)));
    await hasta('/actualizaciones/arranque', { versionActual: NUEVA, fase: 'al_dia' });
    const fallos = (await api('/actualizaciones')) as { evento: string; detalle: string }[];
    // By now the phase is `al_dia` again, so the failure has to be looked for in the list of
    // events.
    assert.ok(fallos.some(({ detalle }) => detalle === noSePudo(CORTADA)));
    await conservaLosDatos();
    assert.deepEqual([PRIMERA, NUEVA].filter(marca), [NUEVA]);
    // Whoever watched over the installer would open the program again after a person closed it.
    await hastaQue('que acabe el vigía del instalador', () => !windows.enMarcha('cmd.exe'));
    assert.match(await (await fetch('http://127.0.0.1:4000/')).text(), /<script/);
  });

  await paso('si le falta un archivo lo dice, y basta con reinstalar encima', async () => {
    const archivo = join(programa, 'versiones', NUEVA, 'node_modules/koffi/build/koffi/win32_x64/koffi.node');
    rmSync(archivo);
    // Not awaited yet: the program stays in `spawnSync` while the process that shows the message
    // lives, and only then exits with 1.
    const sinArrancar = abrir();
    const aviso = join(taller, 'aviso.txt');
    // Reading throws until the file exists, which `hastaQue` takes as not yet.
    await hastaQue('el aviso', () => /Vuelve a instalarlo/.test(readFileSync(aviso, 'utf16le')));
    assert.equal(await windows.ejecutar(instalador(NUEVA), '/S'), 0);
    assert.ok(existsSync(archivo));
    assert.equal(await sinArrancar, 1);
  });

  if (process.argv.includes('--a-fondo')) await aFondo();
} catch (error) {
  console.error(error, `\n---- wine\n${windows.salida().slice(-8000)}`);
  process.exitCode = 1;
}
// A listening server or a running child would keep Node alive. Without an argument the exit code
// is the one set above, or 0.
process.exit();

/**
 * Expects 1.10.0 installed and closed, and the installer of the broken version in the folder,
 * which is built only with `--a-fondo`.
 */
async function aFondo(): Promise<void> {
  void abrir();
  await hasta('/actualizaciones/arranque', { versionActual: NUEVA, fase: 'al_dia' });

  await paso('una versión rota deja la que había', () => fallaAlInstalar(ROTA));

  await paso('un instalador que matan con el programa ya cerrado lo deja abierto otra vez', () =>
    fallaAlInstalar(ROTA, async () => {
      // Turned round on purpose: an answer means still open, and a failed request means closed.
      const cerrado = () =>
        api('/health').then(
          () => false,
          () => true,
        );
      // Asks every 50 ms instead of 250, because the installer must be caught between the closing
      // of the program and its own end.
      await hastaQue('que se cierre el programa', cerrado, 50);
      // The 0 matters: `taskkill` gives another code when it finds no such process, and then
      // nothing would have been interrupted.
      assert.equal(await windows.ejecutar('taskkill', '/f', '/im', nombreDeInstalador(ROTA)), 0);
    }),
  );

  await paso('vuelve a una versión anterior, que queda fijada', async () => {
    await api('/actualizaciones/versiones/instalar', 'POST', { version: PRIMERA });
    await hasta('/actualizaciones/arranque', { versionActual: PRIMERA, fase: 'no_aplica' });
    await conservaLosDatos();
    await api('/config/actualizaciones_url', 'PUT', { valor: '' });
  });

  await paso('un apagón en cualquier momento de la instalación deja una versión que arranca', async () => {
    const nuevo = join(programa, 'Tavol-nuevo.exe');
    // Each moment pairs the version that must start after the cut with the sign on disk to wait
    // for. Until 1.10.0 has its mark and 1.9.0 has lost its own, the old one must still start. The
    // order counts: the first two leave 1.9.0 in place, from which the third begins.
    const momentos: [version: string, llegado: () => boolean][] = [
      [PRIMERA, () => existsSync(join(programa, 'versiones', NUEVA, 'node_modules'))],
      [PRIMERA, () => existsSync(nuevo)],
      [NUEVA, () => marca(NUEVA) && !marca(PRIMERA)],
    ];
    for (const [versionActual, llegado] of momentos) {
      const instalacion = windows.ejecutar(instalador(NUEVA), '/S');
      await hastaQue('el momento del apagón', llegado, 10);
      await windows.cortarLaLuz();
      // The exit code is of no interest, as the installer was killed, but its process must be gone
      // before the next round starts another.
      await instalacion;
      void abrir();
      await hasta('/actualizaciones/estado', { versionActual });
      await conservaLosDatos();
    }
  });

  await paso('abierto a mano, el instalador cierra el programa y abre el suyo', async () => {
    // Without `/S`, and with no call to `abrir` afterwards: if 1.9.0 answers where 1.10.0 was
    // running, the installer opened it.
    assert.equal(await windows.ejecutar(instalador(PRIMERA)), 0);
    await hasta('/actualizaciones/estado', { versionActual: PRIMERA });
  });

  await paso('el fin de la sesión de Windows encuentra la base cerrada', async () => {
    await windows.ejecutar('wineboot', '--end-session');
    // SQLite removes this file when the last connection closes properly, so finding it would mean
    // that the program was killed with the base open.
    assert.ok(!existsSync(join(datos, 'pos.db-wal')));
  });

  await paso('se desinstala sin tocar los datos', async () => {
    await windows.ejecutar(join(programa, 'Desinstalar.exe'), '/S');
    // An NSIS uninstaller usually goes on from a temporary copy of itself, so its exit does not
    // yet mean that the folder is gone.
    await hastaQue('que desaparezca el programa', () => !existsSync(programa));
    assert.ok(existsSync(join(datos, 'pos.db')));
  });
}

/** Publishes it, and has the program install it. */
async function instalar(version: string): Promise<void> {
  // It goes last, where `splice(-1, 1)` and `pop` expect to find it.
  publicadas.push(await entradaDe(version, instalador(version)));
  await api('/actualizaciones/comprobar', 'POST');
  await hasta('/actualizaciones/estado', { listaParaInstalar: true });
  assert.deepEqual(await api('/actualizaciones/instalar', 'POST'), { ok: true });
}

/** The version that there was opens again by itself, says so, and does not try once more. */
async function fallaAlInstalar(version: string, entretanto = async () => {}): Promise<void> {
  await instalar(version);
  await entretanto();
  await hasta('/actualizaciones/arranque', {
    versionActual: NUEVA,
    fase: 'omitida',
    error: noSePudo(version),
  });
  // Withdrawn only now: the phase `omitida` has to be reached with the version still on offer.
  publicadas.pop();
}

async function paso(titulo: string, trabajo: () => Promise<void>): Promise<void> {
  const desde = Date.now();
  await trabajo();
  console.log(`✓ ${titulo} (${Math.round((Date.now() - desde) / 1000)} s)`);
}

async function conservaLosDatos(): Promise<void> {
  // Only the given fields are compared, so an id or further customers do no harm. The customer was
  // created in the first step.
  assert.partialDeepStrictEqual(await api('/clientes'), [CLIENTE]);
}

/** Each on a connection of its own: the program comes and goes. */
async function api(ruta: string, method = 'GET', cuerpo?: object): Promise<unknown> {
  const respuesta = await fetch(`http://127.0.0.1:4000/api${ruta}`, {
    method,
    headers: { 'Content-Type': 'application/json', Connection: 'close' },
    body: cuerpo && JSON.stringify(cuerpo),
    signal: AbortSignal.timeout(60_000),
  });
  // The body goes into the error, which `hastaQue` keeps as the cause if the wait runs out.
  if (!respuesta.ok) throw new Error(`${method} ${ruta}: ${respuesta.status} ${await respuesta.text()}`);
  return respuesta.json();
}

function hasta(ruta: string, esperado: object): Promise<void> {
  // A mismatch throws instead of giving false, so that the final error can show what the last
  // answer lacked.
  return hastaQue(ruta, async () => {
    assert.partialDeepStrictEqual(await api(ruta), esperado);
    return true;
  });
}

/**
 * Whatever `llegado` throws counts as not yet, since the program may be closed or halfway through
 * starting. The first try comes before any pause, and the limit is looked at only between tries,
 * so a slow one can overrun it.
 */
async function hastaQue(que: string, llegado: () => boolean | Promise<boolean>, cadaMs = 250): Promise<void> {
  let cause: unknown;
  for (const limite = Date.now() + TOPE_ESPERA_MS; Date.now() < limite; await esperar(cadaMs)) {
    try {
      if (await llegado()) return;
    } catch (error) {
      cause = error;
    }
  }
  throw new Error(`Se ha acabado la espera de ${que}.`, { cause });
}
