// The desktop program's windows in a real browser, seen from the page and from the main process.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { CausaDeCierre, Ventana } from '../desktop/cascaron/tipos.ts';
import { crearVentanas } from '../desktop/cascaron/ventanas.ts';
import { puertoLibre } from '../test/elenco/puertoLibre.ts';

/**
 * The inline script runs while the page is being parsed, before the module, and writes down what
 * it finds at that moment. If the bridge came late, `posConfig.terminalToken` would throw and
 * `alPrincipio` would never be set.
 */
const PAGINA = `<!doctype html><title>Prueba</title>
<script>
  window.alPrincipio = [typeof posConfig, posConfig.terminalToken, posConfig.canal];
  posConfig.appInfo();
</script>
<script type="module" src="./modulo.js"></script>`;

/**
 * One browser, one folder and one page serve the whole file, so the tests run in order and leave
 * things behind: the token, for instance, is emptied by the first test and given another value
 * later on.
 */
let carpeta: string;
let ventanas: ReturnType<typeof crearVentanas>;
let ventana: Ventana;
let pagina: Page;
let mirilla: Browser;
let token = 'trm_uno';
/** The page's first script calls it at each load. */
const cargada = vi.fn();

beforeAll(async () => {
  carpeta = mkdtempSync(join(tmpdir(), 'escritorio-'));
  writeFileSync(join(carpeta, 'index.html'), PAGINA);
  writeFileSync(join(carpeta, 'modulo.js'), 'window.modulo = true;');
  ventanas = crearVentanas({
    perfil: join(carpeta, 'perfil'),
    pantallas: carpeta,
    kiosco: true,
    sinPantalla: true,
    // Only so that the test can look through the page's eyes.
    argumentos: ['--remote-debugging-port=0', '--screen-info={0,0 1366x768}{1024x768}'],
  });
  // A function and not a value: it reads `token` when asked, so a page that loads after a change
  // gets the new one.
  ventanas.fijarSincrono('terminalToken', () => token);
  // Answered before the window opens, because the page calls it from its first script.
  ventanas.atender('posConfig.appInfo', cargada);
  ventana = await ventanas.abrir({
    url: 'http://tavol.localhost/',
    argumentos: ['--canal=kiosco', '--api-base-url=http://localhost:4000'],
    conFoco: true,
  });
  // With port 0 the browser picks a free one and writes it in this file of its profile, on the
  // first line. The file's appearance is the sign that there is something to connect to.
  const puerto = join(carpeta, 'perfil', 'DevToolsActivePort');
  await vi.waitFor(() => expect(existsSync(puerto)).toBe(true));
  mirilla = await chromium.connectOverCDP(`http://127.0.0.1:${readFileSync(puerto, 'utf8').split('\n')[0]}`);
  pagina = mirilla.contexts()[0]?.pages()[0] as Page;
});

// The folder goes last, because the browser's profile is inside it and is in use until the windows
// are closed.
afterAll(async () => {
  await mirilla.close();
  await ventanas.cerrar();
  rmSync(carpeta, { recursive: true, force: true });
});

/**
 * Gives what the first script saw as it ran, not what the bridge holds now.
 */
const alPrincipio = () => pagina.evaluate('window.alPrincipio');

test('the bridge is there before the first script, with the token of the moment', async () => {
  expect(await alPrincipio()).toEqual(['object', 'trm_uno', 'kiosco']);
  await pagina.waitForFunction('window.modulo');

  ventanas.atender('posConfig.olvidarTerminal', () => {
    token = '';
    return true;
  });
  // The page's own call empties the token in the main process, and the reload must then find it
  // empty. What the page keeps in `localStorage` has to survive that same reload.
  await pagina.evaluate('posConfig.olvidarTerminal()');
  await pagina.evaluate('localStorage.pedido = "dos cafés"');
  await pagina.reload();

  expect(await alPrincipio()).toEqual(['object', '', 'kiosco']);
  expect(await pagina.evaluate('localStorage.pedido')).toBe('dos cafés');
});

test('calls, failures and states travel both ways', async () => {
  // The page's argument arrives second. Sending it back inside another object shows that accents
  // and the euro sign survive both ways.
  ventanas.atender('posImpresion.ejecutar', (_, trabajo) => ({ impresoras: [trabajo] }));
  ventanas.atender('posConfig.restartApp', () => {
    throw new Error('La impresora «Barra» está apagada');
  });
  // Turns a rejection into its message, so that the test compares the text the page receives.
  const fallo = (operacion: string) => pagina.evaluate(`${operacion}.catch((e) => e.message)`);

  expect(await pagina.evaluate('posImpresion.ejecutar({ datos: "ñ €" })')).toEqual({
    impresoras: [{ datos: 'ñ €' }],
  });
  expect(await fallo('posConfig.restartApp()')).toBe('La impresora «Barra» está apagada');
  // Nothing has been registered for this operation: the call must be rejected with a message
  // rather than wait for ever.
  expect(await fallo('posConfig.getPantallaCliente()')).toContain('no está disponible');

  // The second listener removes the first while a state is being delivered. The first state
  // reaches both and the second only «dos», so three entries are expected. The braces keep `baja`
  // out of the page's globals.
  await pagina.evaluate(`{
    window.vistos = [];
    const baja = posRelevo.alCambiar((estado) => vistos.push(['uno', estado.fase]));
    posRelevo.alCambiar((estado) => { vistos.push(['dos', estado.fase]); baja(); });
  }`);
  ventanas.difundir('posRelevo.alCambiar', { fase: 'sin_principal' });
  ventanas.difundir('posRelevo.alCambiar', { fase: 'normal' });
  await pagina.waitForFunction('vistos.length === 3');
  expect(await pagina.evaluate('vistos')).toEqual([
    ['uno', 'sin_principal'],
    ['dos', 'sin_principal'],
    ['dos', 'normal'],
  ]);
});

test('pages of other origins get no way into the main process', async () => {
  const ajena = createServer((_, res) => {
    res.setHeader('Content-Type', 'text/html');
    // The foreign page looks for the bridge's names among its own globals and posts what it finds
    // to the page that holds it.
    res.end(
      '<script>parent.postMessage(Object.keys(window).filter((n) => /^(pos[A-Z]|tavol)/.test(n)), "*")</script>',
    );
  }).listen(0);
  const { port } = ajena.address() as AddressInfo;

  // The listener is in place before the frame is added, so the message can't be missed. An empty
  // list means that the frame ran its script and found nothing.
  const halladas = await pagina.evaluate(`new Promise((resolver) => {
    addEventListener('message', (evento) => resolver(evento.data), { once: true });
    document.body.append(Object.assign(document.createElement('iframe'), { src: 'http://127.0.0.1:${port}/' }));
  })`);

  expect(halladas).toEqual([]);
  ajena.close();
});

test("the browser's own keys do nothing and outside addresses leave the till", async () => {
  const fuera = vi.fn();
  ventanas.atender('abrirFuera', (_, url) => fuera(url));
  // Notes the keys that nobody has cancelled by the time they reach the window.
  await pagina.evaluate(`{
    window.pasan = [];
    addEventListener('keydown', (e) => { if (!e.defaultPrevented) pasan.push(e.key); });
  }`);
  for (const tecla of ['F5', 'Control+w', 'Control+t', 'Alt+ArrowLeft', 'Control+c', 'a'])
    await pagina.keyboard.press(tecla);
  // The filter drops the names of modifiers and arrows, which are longer than one character. Of
  // F5, w, t, c and a only the last two are left, so copying and writing still work while
  // reloading, closing and opening tabs are cancelled.
  expect(await pagina.evaluate('pasan.filter((tecla) => tecla.length === 1 || /^F/.test(tecla))')).toEqual([
    'c',
    'a',
  ]);

  await pagina.evaluate(`{
    document.body.insertAdjacentHTML('beforeend', '<a target="_blank" href="https://ejemplo.invalid/chat">Chat</a>');
    document.querySelector('a').click();
  }`);
  await vi.waitFor(() => expect(fuera).toHaveBeenCalledWith('https://ejemplo.invalid/chat'));
  // The link asked for a new tab, and the address went to `abrirFuera` instead of opening one
  // here.
  expect(mirilla.contexts()[0]?.pages()).toHaveLength(1);
});

test('no swipe leaves the screens, and behind them there is no page to go back to', async () => {
  const paginas = async () => {
    const mano = await pagina.context().newCDPSession(pagina);
    return (await mano.send('Page.getNavigationHistory')).entries.map(({ url }) => url);
  };
  await pagina.goto('http://tavol.localhost/?otra');
  // A normal navigation would leave the earlier address behind this one. The history is polled
  // because it may be cleared only after the page has loaded.
  await expect.poll(paginas).toEqual(['http://tavol.localhost/?otra']);
  // With a page behind again, as while the next one loads, the finger still does not reach it.
  await pagina.evaluate('history.pushState(null, "", "/")');
  const mano = await pagina.context().newCDPSession(pagina);
  // The points are given as their x alone, all at the same height. Lifting the finger takes none,
  // as the protocol wants for `touchEnd`.
  const dedo = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...equis: number[]) =>
    mano.send('Input.dispatchTouchEvent', { type, touchPoints: equis.map((x) => ({ x, y: 400 })) });
  await dedo('touchStart', 100);
  // From 100 to 1300 in steps of 10, waiting for a frame each time, so that the browser sees a
  // finger sliding and not a jump across the screen.
  for (let x = 110; x <= 1300; x += 10) {
    await dedo('touchMove', x);
    await pagina.evaluate('new Promise(requestAnimationFrame)');
  }
  await dedo('touchEnd');
  // The way back would be taken before this answer comes.
  await pagina.evaluate('fetch("/").then((hoja) => hoja.text())');
  // Going back would have brought «?otra» again.
  expect(pagina.url()).toBe('http://tavol.localhost/');
});

test('blocked addresses never leave this PC', async () => {
  const cancelar = vi.fn((url: string) => url.includes('prohibido'));
  ventanas.filtrarPeticiones(cancelar);
  const pedir = (url: string) => pagina.evaluate(`fetch('${url}').catch((e) => 'cancelada')`);

  // The filter may take a moment to reach the browser, so the request is repeated until the filter
  // has seen it.
  await vi.waitFor(async () => {
    expect(await pedir('https://prohibido.invalid/x?secreto=1')).toBe('cancelada');
    // An `.invalid` name never resolves, so the fetch would fail in any case; this call is what
    // proves that the filter was asked, and with the whole address.
    expect(cancelar).toHaveBeenCalledWith('https://prohibido.invalid/x?secreto=1');
  });
  expect(cancelar.mock.results.at(-1)?.value).toBe(true);

  // A blocked address must throw as the socket is built, and then the expression gives the error's
  // name; otherwise it gives `true`.
  const conectar = (url: string) =>
    pagina.evaluate(`try { new WebSocket('${url}') instanceof WebSocket } catch (e) { e.name }`);
  expect(await conectar('wss://prohibido.invalid/x')).toBe('SecurityError');
  // Nobody listens on that port, but a failed connection is told later by an event, so building
  // the socket still succeeds.
  expect(await conectar(`ws://127.0.0.1:${await puertoLibre()}/`)).toBe(true);
});

test('a file chosen in the dialog comes as its path', async () => {
  const copia = join(carpeta, 'copia.tavol');
  writeFileSync(copia, '');
  // Nobody is there to use the browser's dialog: the test answers in its place.
  const navegador = await pagina.context().newCDPSession(pagina);
  // Set before the dialog is asked for. The event says which input opened it, and the file is put
  // straight into that one.
  navegador.once('Page.fileChooserOpened', ({ backendNodeId = 0 }) => {
    void navegador.send('DOM.setFileInputFiles', { files: [copia], backendNodeId });
  });
  await navegador.send('Page.enable');
  // Without this the browser would open its own dialog and no event would come.
  await navegador.send('Page.setInterceptFileChooserDialog', { enabled: true });
  const opciones = { titulo: 'Elegir', tipo: 'Copia', extensiones: ['tavol'], inicio: undefined };
  const elegido = ventana.elegirArchivo(opciones);
  expect(await elegido).toBe(copia);
});

test('a second window fills the other monitor', async () => {
  // The second screen in `--screen-info` has no position of its own and is expected to the right
  // of the first, so it starts at 1366.
  const monitor = (await ventanas.monitores()).find(({ principal }) => !principal);
  expect(monitor).toMatchObject({ x: 1366, ancho: 1024, alto: 768 });
  // The wait begins before the window is opened; begun later, it could miss the page.
  const aparece = mirilla.contexts()[0]?.waitForEvent('page');
  const segunda = await ventanas.abrir({
    url: 'http://tavol.localhost/',
    argumentos: [],
    conFoco: false,
    ...(monitor && { monitor }),
  });
  const otra = (await aparece) as Page;
  await otra.waitForURL('http://tavol.localhost/');
  // No `--canal` was passed for this window, and the bridge then says «barra».
  expect(await otra.evaluate('[screenX, innerWidth, innerHeight, posConfig.canal]')).toEqual([
    1366,
    1024,
    768,
    'barra',
  ]);
  // Listening starts before the page is closed. As the program did not ask for this closing, its
  // cause must be «persona».
  const cerrada = new Promise<CausaDeCierre>((resolver) => segunda.alCerrar(resolver));
  await otra.close();
  expect(await cerrada).toBe('persona');
});

test('a page from the network gets only its token and its own operations, and is closed if it does not load', async () => {
  token = 'trm_dos';
  // With `remota` the window gets these operations in place of the full bridge.
  const remota = { 'posConfig.reenfocarVentana': () => 'al TPV' };
  const abrir = (url: string) => ventanas.abrir({ url, argumentos: [], conFoco: false, remota });
  const aparece = pagina.context().waitForEvent('page');
  const segunda = await abrir('http://tavol.localhost/');
  const otra = await aparece;
  await otra.waitForURL('http://tavol.localhost/');
  // Neither `posImpresion` nor `posRelevo` is there, and `posConfig` holds just the token and the
  // one operation that was handed over.
  expect(
    await otra.evaluate('[Object.keys(window).filter((n) => /^pos[A-Z]/.test(n)), Object.keys(posConfig)]'),
  ).toEqual([['posConfig'], ['terminalToken', 'reenfocarVentana']]);
  expect(await otra.evaluate('posConfig.reenfocarVentana()')).toBe('al TPV');
  await segunda.cerrar();

  // Nothing listens on a free port, so the load fails: `abrir` must reject and also take away the
  // window it had opened, which the count of pages confirms.
  await expect(abrir(`http://127.0.0.1:${await puertoLibre()}/`)).rejects.toThrow('No se ha podido cargar');
  await expect.poll(() => pagina.context().pages().length).toBe(1);
});

test('a page from the network comes back after a crash, and is closed if its server has gone', async () => {
  // `no-store` forces each load to ask the server again; a page kept by the browser would hide
  // that the server has gone.
  const servidor = createServer((_, res) => res.setHeader('Cache-Control', 'no-store').end('hola'));
  await once(servidor.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(servidor.address() as AddressInfo).port}/`;
  const recargada = vi.fn();
  const segunda = await ventanas.abrir({ url, argumentos: [], conFoco: false, remota: {} });
  const cerrada = new Promise<CausaDeCierre>((resolver) => segunda.alCerrar(resolver));
  const suya = () =>
    pagina
      .context()
      .pages()
      .find((una) => una.url() === url);
  const otra = await vi.waitUntil(suya, 10_000);
  // The first load has to be over before loads are listened for, or it could be taken for the
  // reload after the crash.
  await otra.waitForLoadState();
  const navegador = await pagina.context().newCDPSession(otra);
  navegador.on('Page.loadEventFired', recargada);
  await navegador.send('Page.enable');

  // A page that crashes can't be counted on to answer the command, so it is not awaited and its
  // failure is swallowed.
  navegador.send('Page.crash').catch(() => {});
  await vi.waitFor(() => expect(recargada).toHaveBeenCalled(), 10_000);
  // `close` only stops new connections; those kept alive are cut too, so that the next reload
  // finds nobody.
  servidor.close().closeAllConnections();
  navegador.send('Page.crash').catch(() => {});
  // This time the program closes the window itself, since the page can't be loaded again.
  expect(await cerrada).toBe('programa');
  await expect.poll(() => pagina.context().pages().length).toBe(1);
});

test('a page that crashes comes back by itself', async () => {
  // Earlier loads were counted too; from zero, one call means exactly one reload after the crash.
  cargada.mockClear();
  const navegador = await pagina.context().newCDPSession(pagina);
  navegador.send('Page.crash').catch(() => {});
  await vi.waitFor(() => expect(cargada).toHaveBeenCalledOnce(), 10_000);
});

test('killed and started again, the principal keeps everything; told to end, it closes its base', async () => {
  const datos = join(carpeta, 'datos');
  const puerto = await puertoLibre();
  mkdirSync(datos);
  // Fixes the port beforehand, so that the test knows which address to wait for and to ask.
  writeFileSync(join(datos, 'device-settings.json'), JSON.stringify({ puerto }));
  const url = `http://localhost:${puerto}`;
  /** Without a display it says which address to open, and serves. */
  const encender = async () => {
    // Taken out of the environment so that the program finds no display, even on a machine that
    // has one.
    const { DISPLAY, WAYLAND_DISPLAY, ...entorno } = process.env;
    const programa = spawn(process.execPath, [join(import.meta.dirname, '../desktop/main.ts')], {
      env: { ...entorno, TAVOL_DATOS: datos, TAVOL_DOCUMENTOS: datos },
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    // The line with the address is the sign that it is serving. Leaving the loop at that point
    // lets the test go on while the program keeps running.
    for await (const linea of createInterface(programa.stderr)) if (linea.includes(`${url}/`)) break;
    return programa;
  };

  const primero = await encender();
  const nombre = {
    method: 'PUT',
    headers: { 'Content-Type': 'application/json' },
    body: '{"valor":"Casa Ana"}',
  };
  expect((await fetch(`${url}/api/config/local_nombre`, nombre)).ok).toBe(true);
  // SIGKILL can't be handled, so nothing is closed or written at the end: the name must have been
  // on disk already when the request was answered.
  primero.kill('SIGKILL');
  // The second program uses the same port and data, so the first has to be gone before it starts.
  await once(primero, 'exit');

  const segundo = await encender();
  expect(await (await fetch(`${url}/api/config`)).json()).toContainEqual(
    expect.objectContaining({ clave: 'local_nombre', valor: 'Casa Ana' }),
  );
  segundo.kill('SIGTERM');
  // Code 0 and no signal: the program handled SIGTERM and ended by itself, instead of being killed
  // by it.
  expect(await once(segundo, 'exit')).toEqual([0, null]);
  // SQLite removes its `-wal` and `-shm` files when the last connection closes properly, so
  // finding `pos.db` alone shows that the base was closed.
  expect(readdirSync(datos).filter((fichero) => fichero.startsWith('pos.db'))).toEqual(['pos.db']);
});
