// The life of an installation, as `probarInstalador.ts` runs it: in a folder that holds the installers.
import assert from 'node:assert/strict';
import { createReadStream, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as esperar } from 'node:timers/promises';
import { nombreDeInstalador } from '../../server/services/actualizaciones/publicadas.ts';
import { abrirServidorSeguro } from '../../test/terceros/servidorSeguro.ts';
import { entradaDe } from './construir.ts';
import { CORTADA, NUEVA, PRIMERA, ROTA } from './versionesDePrueba.ts';
import { abrirWindows } from './wine.ts';

const TOPE_ESPERA_MS = 5 * 60_000;
const CLIENTE = { nombre: 'Begoña Muñoz', telefono: '600112233' };

const taller = process.argv[2] ?? '';
const instalador = (version: string) => join(taller, nombreDeInstalador(version));
const publicadas = [await entradaDe(PRIMERA, instalador(PRIMERA)), await entradaDe(NUEVA, instalador(NUEVA))];
const servidor = await abrirServidorSeguro(({ url = '' }, res) => {
  if (url === '/versiones.json') res.end(JSON.stringify(publicadas));
  else createReadStream(join(taller, url)).pipe(res);
});
writeFileSync(join(taller, 'ca.pem'), servidor.certificado);

const windows = await abrirWindows(taller, { NODE_EXTRA_CA_CERTS: `Z:${join(taller, 'ca.pem')}` });
const programa = join(windows.perfil, 'AppData/Local/Programs/Tavol');
const datos = join(windows.perfil, 'AppData/Local/Tavol');
const marca = (version: string) => existsSync(join(programa, 'versiones', version, 'completa'));
const abrir = () => windows.ejecutar(join(programa, 'Tavol.exe'));

try {
  await paso('se instala y contesta', async () => {
    assert.equal(await windows.ejecutar(instalador(PRIMERA), '/S'), 0);
    void abrir();
    await hasta('/health', { ok: true });
    await hasta('/actualizaciones/arranque', { versionActual: PRIMERA, fase: 'omitida' });
    await api('/clientes', 'POST', CLIENTE);
    await api('/config/actualizaciones_url', 'PUT', { valor: servidor.url });
  });

  await paso('si le falta un archivo, no vuelve a abrirse sin decirlo', async () => {
    rmSync(join(programa, 'versiones', PRIMERA, 'node_modules/koffi/build/koffi/win32_x64/koffi.node'));
    assert.equal(await abrir(), 1);
    assert.match(readFileSync(join(taller, 'aviso.txt'), 'utf16le'), /Vuelve a instalarlo/);
  });

  await paso('reinstalado se abre entero, se actualiza solo y conserva los datos', async () => {
    assert.equal(await windows.ejecutar(instalador(PRIMERA), '/S', '/abrir'), 0);
    await hasta('/actualizaciones/arranque', { versionActual: NUEVA, fase: 'al_dia' });
    await conservaLosDatos();
    assert.deepEqual([PRIMERA, NUEVA].filter(marca), [NUEVA]);
    // Whoever watched over the installer would open the program again after a person closed it.
    await hastaQue('que acabe el vigía del instalador', () => !windows.enMarcha('cmd.exe'));
    assert.match(await (await fetch('http://127.0.0.1:4000/')).text(), /<script/);
  });

  await paso('un instalador que muere a medias no deja la caja cerrada', () => fallaAlInstalar(CORTADA));

  if (process.argv.includes('--a-fondo')) await aFondo();
} catch (error) {
  console.error(error, `\n---- wine\n${windows.salida().slice(-8000)}`);
  process.exitCode = 1;
}
process.exit();

async function aFondo(): Promise<void> {
  await paso('una versión rota deja la que había', () => fallaAlInstalar(ROTA));

  await paso('un instalador que matan con el programa ya cerrado lo deja abierto otra vez', () =>
    fallaAlInstalar(ROTA, async () => {
      const cerrado = () =>
        api('/health').then(
          () => false,
          () => true,
        );
      await hastaQue('que se cierre el programa', cerrado, 50);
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
    const momentos: [version: string, llegado: () => boolean][] = [
      [PRIMERA, () => existsSync(join(programa, 'versiones', NUEVA, 'node_modules'))],
      [PRIMERA, () => existsSync(nuevo)],
      [NUEVA, () => marca(NUEVA) && !marca(PRIMERA)],
    ];
    for (const [versionActual, llegado] of momentos) {
      const instalacion = windows.ejecutar(instalador(NUEVA), '/S');
      await hastaQue('el momento del apagón', llegado, 10);
      await windows.cortarLaLuz();
      await instalacion;
      void abrir();
      await hasta('/actualizaciones/estado', { versionActual });
      await conservaLosDatos();
    }
  });

  await paso('abierto a mano, el instalador cierra el programa y abre el suyo', async () => {
    assert.equal(await windows.ejecutar(instalador(PRIMERA)), 0);
    await hasta('/actualizaciones/estado', { versionActual: PRIMERA });
  });

  await paso('el fin de la sesión de Windows encuentra la base cerrada', async () => {
    await windows.ejecutar('wineboot', '--end-session');
    assert.ok(!existsSync(join(datos, 'pos.db-wal')));
  });

  await paso('se desinstala sin tocar los datos', async () => {
    await windows.ejecutar(join(programa, 'Desinstalar.exe'), '/S');
    await hastaQue('que desaparezca el programa', () => !existsSync(programa));
    assert.ok(existsSync(join(datos, 'pos.db')));
  });
}

/** The version that there was opens again by itself, says so, and does not try once more. */
async function fallaAlInstalar(version: string, entretanto = async () => {}): Promise<void> {
  publicadas.push(await entradaDe(version, instalador(version)));
  await api('/actualizaciones/comprobar', 'POST');
  await hasta('/actualizaciones/estado', { listaParaInstalar: true });
  assert.deepEqual(await api('/actualizaciones/instalar', 'POST'), { ok: true });
  await entretanto();
  const error = `No se pudo instalar la versión ${version}.`;
  await hasta('/actualizaciones/arranque', { versionActual: NUEVA, fase: 'omitida', error });
  publicadas.pop();
}

async function paso(titulo: string, trabajo: () => Promise<void>): Promise<void> {
  const desde = Date.now();
  await trabajo();
  console.log(`✓ ${titulo} (${Math.round((Date.now() - desde) / 1000)} s)`);
}

async function conservaLosDatos(): Promise<void> {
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
  if (!respuesta.ok) throw new Error(`${method} ${ruta}: ${respuesta.status} ${await respuesta.text()}`);
  return respuesta.json();
}

function hasta(ruta: string, esperado: object): Promise<void> {
  return hastaQue(ruta, async () => {
    assert.partialDeepStrictEqual(await api(ruta), esperado);
    return true;
  });
}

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
