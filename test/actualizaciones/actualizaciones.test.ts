// The installed principal, version 1.9.0, against the maker's server of updates.
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pedir } from '../../server/services/actualizaciones/peticion.ts';
import { leerPublicadas, origenDe } from '../../server/services/actualizaciones/publicadas.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { crearRelojDePrueba, type RelojDePrueba } from '../elenco/reloj.ts';
import { abrirRestaurante, type Restaurante } from '../elenco/restaurante.ts';
import {
  abrirPublicador,
  contenidoDe,
  type Publicador,
  programaDePrueba,
  rutaDe,
} from '../terceros/publicador.ts';

/**
 * Compared as text, 1.10.0 would sort below 1.9.0 and no update would be found; the parts have to
 * be compared as numbers.
 */
const [VIEJA, ACTUAL, NUEVA] = ['1.2.0', '1.9.0', '1.10.0'];
const DE_LA_RED = { 'X-Forwarded-For': '192.168.1.50' };

let local: Restaurante;
let fabricante: Publicador;
let programa: ReturnType<typeof programaDePrueba>;
let reloj: RelojDePrueba;

// Only the old and the current version are published at first, so a test that wants an update
// publishes `NUEVA` itself. This first restaurant has no installed program behind it; it is there
// to hold the settings until `arrancar` opens it again.
beforeEach(async () => {
  fabricante = await abrirPublicador(VIEJA, ACTUAL);
  programa = programaDePrueba();
  local = await abrirRestaurante();
  // The address has a trailing slash here and none in the test of finished releases, so both forms
  // must work.
  setConfig(local.db, 'actualizaciones_url', `${fabricante.url}/`);
  setConfig(local.db, 'github_token', 'ghp_secreto', { secret: true });
});
afterEach(async () => {
  // The switch that turns updates off would otherwise stay set for the tests that follow.
  vi.unstubAllEnvs();
  await local.cerrar();
});

/**
 * A restart: the same folder is opened again, so settings and history carry over, while `programa`
 * keeps its downloads and its list of launches. Pending work has to end before the server closes.
 * The clock is new each time, so the times a test advances count from this start. Passing another
 * version plays an installation that worked; leaving it out plays one that did not.
 */
async function arrancar(versionDelCascaron = ACTUAL): Promise<void> {
  await local.todoHecho();
  local.servidor.close();
  reloj = crearRelojDePrueba();
  local = await abrirRestaurante({ versionDelCascaron, actualizaciones: { programa, reloj } }, local.carpeta);
}

const leer = (ruta: string) => local.persona('Ana').lograr('GET', `/api/actualizaciones${ruta}`);
const pulsar = (ruta: string, cuerpo?: object) =>
  local.persona('Ana').post(`/api/actualizaciones${ruta}`, cuerpo);
/**
 * Polls in real time, since the downloads are real requests; the program's own delays pass only
 * when a test advances `reloj`.
 */
const hasta = (ruta: string, esperado: object) =>
  expect.poll(() => leer(ruta), { timeout: 30_000, interval: 10 }).toMatchObject(esperado);
/**
 * The server lists the newest event first; this turns them into the order in which they happened.
 */
const historial = async () => (await leer('')).map(({ evento }: { evento: string }) => evento).reverse();

test('a principal installs a higher version before it opens, and then finds itself up to date', async () => {
  fabricante.publicar(NUEVA);
  // Holds the installer back halfway, hence the 50% below. Called with a number, `soltar` lets
  // that many more bytes through; without one, all the rest.
  const soltar = fabricante.retener(NUEVA);
  // Left by an earlier update; it must be gone by the end, when only the new installer remains.
  writeFileSync(join(programa.descargas, 'Tavol-instalador-1.0.0.exe'), 'de otra vez');
  await arrancar();
  await hasta('/arranque', { bloquea: true, mensaje: 'Descargando la versión 1.10.0… 50%' });
  // A check during the download reports the one under way instead of failing.
  expect((await pulsar('/comprobar')).cuerpo).toMatchObject({ ok: true, estado: { descargando: true } });
  expect((await pulsar('/instalar')).cuerpo).toEqual({ ok: false });

  // Opened before the download is let go, so that it is there to hear both events.
  const pantalla = await local.pantalla();
  soltar();
  await hasta('/arranque', { fase: 'instalando', bloquea: true, puedeContinuar: false });
  await Promise.all(['actualizacion:arranque', 'actualizacion:evento'].map(pantalla.espera));
  // The installer starts within 2.5 s, but the program quits only between then and 4 s. In that
  // gap a second request to install is refused, so the installer runs once.
  await reloj.avanzar(2500);
  expect(programa.lanzados).toEqual([contenidoDe(NUEVA)]);
  expect((await pulsar('/instalar')).cuerpo).toEqual({ ok: false });
  expect(programa.salir).not.toHaveBeenCalled();
  await reloj.avanzar(1500);
  expect(programa.salir).toHaveBeenCalledOnce();

  await arrancar(NUEVA);
  await hasta('/arranque', { fase: 'al_dia', bloquea: false });
  // The last two events come from the second start: the history outlives the change of version.
  expect(await historial()).toEqual([
    'comprobando',
    'disponible',
    'descargada',
    'comprobando',
    'no_disponible',
  ]);
  expect(readdirSync(programa.descargas)).toEqual(['Tavol-instalador-1.10.0.exe']);
  // `github_token` is set, but these requests go to a server configured by its address, which must
  // not see it.
  expect(JSON.stringify(fabricante.pedidas)).not.toContain('ghp_secreto');
});

test('a release that does not install is tried once by itself, and after that only by hand', async () => {
  fabricante.publicar(NUEVA);
  await arrancar();
  await hasta('/arranque', { fase: 'instalando' });
  // 4 s cover both the launch and the exit. The starts below still report 1.9.0, which is how the
  // program knows that the installation failed.
  await reloj.avanzar(4000);

  const error = 'No se pudo instalar la versión 1.10.0.';
  for (const _ of ['the next start', 'the one after']) {
    await arrancar();
    await hasta('/arranque', { fase: 'omitida', error, mensaje: expect.stringContaining('ha fallado') });
  }
  const errores = (await leer('')).filter(({ evento }: { evento: string }) => evento === 'error');
  // Both starts show the error, yet the history holds it once.
  expect(errores).toMatchObject([{ version: NUEVA, detalle: error }]);
  await hasta('/estado', { listaParaInstalar: true });
  // Ten minutes without a launch: the installer is ready, but it is not tried again by itself.
  await reloj.avanzar(600_000);
  expect(programa.lanzados).toHaveLength(1);
  expect((await pulsar('/instalar')).cuerpo).toEqual({ ok: true });
  expect(programa.lanzados).toHaveLength(2);
  // The launch by hand uses the file from the first download.
  expect(fabricante.pedidas.filter(({ ruta }) => ruta === rutaDe(NUEVA))).toHaveLength(1);
});

test('a chosen version that does not install is told at the next start, and only then', async () => {
  await arrancar();
  await hasta('/arranque', { fase: 'al_dia' });
  await pulsar('/versiones/instalar', { version: VIEJA });
  await expect.poll(() => programa.lanzados, { timeout: 30_000 }).toHaveLength(1);
  // Still 1.9.0, so the change to 1.2.0 counts as failed. Unlike a failed automatic update, which
  // each later start goes on showing, this is told once: the start after it is plainly up to date.
  await arrancar();
  await hasta('/arranque', { fase: 'omitida', error: 'No se pudo instalar la versión 1.2.0.' });
  await arrancar();
  await hasta('/arranque', { fase: 'al_dia' });
});

test('a chosen version that does not install leaves the one that runs as pinned as it was', async () => {
  fabricante.publicar(NUEVA);
  // Pinned to 1.9.0 with 1.10.0 on offer. The failed change must leave that pin, not one to 1.2.0,
  // and the last start must still pass over the newer version.
  setConfig(local.db, 'version_fijada', ACTUAL);
  await arrancar();
  await pulsar('/versiones/instalar', { version: VIEJA });
  await expect.poll(() => programa.lanzados, { timeout: 30_000 }).toHaveLength(1);
  await arrancar();
  await hasta('/arranque', { fase: 'omitida', error: 'No se pudo instalar la versión 1.2.0.' });
  expect((await leer('/versiones')).versionFijada).toBe(ACTUAL);
  await arrancar();
  await hasta('/arranque', { fase: 'no_aplica' });
});

test('an installer that does not start closes nothing', async () => {
  fabricante.publicar(NUEVA);
  programa.lanzar.mockRejectedValue(new Error('spawn EACCES'));
  await arrancar();
  await hasta('/arranque', { fase: 'instalando' });
  // Well past the 4 s in which a launch that worked would have closed the program; quitting here
  // would leave nothing running.
  await reloj.avanzar(10_000);
  expect(await leer('/arranque')).toMatchObject({ fase: 'omitida', bloquea: false });
  expect(programa.salir).not.toHaveBeenCalled();
});

test('once people have been let in, the download that ends installs nothing', async () => {
  fabricante.publicar(NUEVA);
  const soltar = fabricante.retener(NUEVA);
  await arrancar();
  await hasta('/arranque', { progreso: 50, puedeContinuar: true });
  // No error, since going on without the update is the user's choice and not a failure.
  expect((await pulsar('/arranque/continuar')).cuerpo).toMatchObject({ fase: 'omitida', error: null });
  soltar();
  await hasta('/estado', { listaParaInstalar: true, versionDisponible: NUEVA });
  await reloj.avanzar(600_000);
  // Even a retry does not bring the gate back once it has been passed.
  expect([(await pulsar('/arranque/reintentar')).cuerpo.fase, programa.lanzados]).toEqual(['omitida', []]);
});

const BUENO = contenidoDe(NUEVA);
type Atencion = Parameters<Publicador['rutas']['set']>[1];
const redirigir =
  (location: string): Atencion =>
  (res) =>
    res.writeHead(302, { location }).end();

// Each row replaces one answer of the server. Upper case keeps the length and changes only the
// digest; one byte less fails on size. The answer without end is never closed, so it has to be
// given up as soon as it exceeds the announced size.
test.each<[caso: string, ruta: string, atencion: Atencion, error: string]>([
  ['other bytes', rutaDe(NUEVA), (res) => res.end(BUENO.toUpperCase()), 'La descarga está dañada.'],
  ['too few bytes', rutaDe(NUEVA), (res) => res.end(BUENO.slice(1)), 'La descarga está dañada.'],
  ['bytes without end', rutaDe(NUEVA), (res) => res.write(`${BUENO}y más`), 'La descarga está dañada.'],
  ['a cut', rutaDe(NUEVA), (res) => res.write('in', () => res.socket?.end()), 'Se ha cortado la conexión'],
  ['a redirect to plain http', rutaDe(NUEVA), redirigir('http://127.0.0.1:9/x'), 'dirección segura'],
  ['redirects without end', rutaDe(NUEVA), redirigir(rutaDe(NUEVA)), 'demasiadas veces'],
  ['a list that is none', '/versiones.json', (res) => res.end('<html>'), 'no se puede leer'],
  ['a refusal', '/versiones.json', (res) => res.writeHead(401).end(), 'no da acceso (401)'],
])('with %s the old version opens and no file is kept', async (_, ruta, atencion, error) => {
  fabricante.publicar(NUEVA);
  // Set after publishing, so that it takes the place of the normal answer.
  fabricante.rutas.set(ruta, atencion);
  await arrancar();
  await hasta('/arranque', { fase: 'omitida', bloquea: false, error: expect.stringContaining(error) });
  expect((await leer(''))[0]).toMatchObject({ evento: 'error', detalle: expect.stringContaining(error) });
  expect((await pulsar('/instalar')).cuerpo).toEqual({ ok: false });
  expect(readdirSync(programa.descargas)).toEqual([]);
});

test('a download that crawls lets people in after two minutes, and is installed at the next start', async () => {
  fabricante.publicar(NUEVA);
  const soltar = fabricante.retener(NUEVA);
  await arrancar();
  await hasta('/arranque', { progreso: 50 });
  await reloj.avanzar(60_000);
  // A tenth more arrives halfway through the wait. It does not extend it: 60 + 59 s still block,
  // and the next second completes the two minutes.
  soltar(BUENO.length / 10);
  await hasta('/arranque', { progreso: 60 });
  await reloj.avanzar(59_000);
  expect((await leer('/arranque')).bloquea).toBe(true);
  await reloj.avanzar(1000);
  expect(await leer('/arranque')).toMatchObject({ fase: 'omitida', bloquea: false, error: null });

  // The download went on behind the open program. It ends ready but is not launched in this run;
  // the next start installs it without asking for the file again.
  soltar();
  await hasta('/estado', { listaParaInstalar: true });
  await reloj.avanzar(600_000);
  expect(programa.lanzados).toEqual([]);
  await arrancar();
  await hasta('/arranque', { fase: 'instalando' });
  expect(fabricante.pedidas.filter(({ ruta }) => ruta === rutaDe(NUEVA))).toHaveLength(1);
});

test('a silent server is given up after 45 s, and a download 90 s after its last byte', async () => {
  fabricante.publicar(NUEVA);
  // Kept so that the second half of the test can put the working answer back.
  const lista = fabricante.rutas.get('/versiones.json') as Atencion;
  // Takes the request and never answers it.
  fabricante.rutas.set('/versiones.json', () => {});
  await arrancar();
  await hasta('/arranque', { fase: 'comprobando' });
  await reloj.avanzar(45_000);
  await hasta('/arranque', { fase: 'omitida', error: 'El servidor de actualizaciones no contesta.' });

  fabricante.rutas.set('/versiones.json', lista);
  const soltar = fabricante.retener(NUEVA);
  await arrancar();
  // Three waits of 89 s are far more than 90 in all, but fresh bytes restart the count after the
  // first two. Nothing follows the third, so one more second makes 90. It reads `/estado` because
  // the gate has already opened after two minutes.
  for (const progreso of [50, 60, 70]) {
    await hasta('/estado', { descargando: true, progreso });
    await reloj.avanzar(89_000);
    if (progreso < 70) soltar(BUENO.length / 10);
  }
  await reloj.avanzar(1000);
  await hasta('/estado', { descargando: false, ultimoError: 'La descarga se ha quedado parada.' });
});

test('the gate does not apply to a copy of the sources, nor when it is switched off', async () => {
  // `arrancar` has not run yet, so there is no installed program to update.
  expect((await leer('/arranque')).fase).toBe('no_aplica');
  expect((await pulsar('/comprobar')).cuerpo).toMatchObject({
    ok: false,
    error: 'Solo se puede actualizar desde el programa instalado.',
  });
  expect((await pulsar('/versiones/instalar', { version: VIEJA })).status).toBe(409);
  vi.stubEnv('TAVOL_SIN_ACTUALIZAR', '1');
  await arrancar();
  // Nothing has been asked of the server in the whole test, by hand or at the start.
  expect([(await leer('/arranque')).fase, fabricante.pedidas]).toEqual(['no_aplica', []]);
});

test('going back makes a copy and pins that version until it is released', async () => {
  fabricante.publicar(NUEVA);
  // Both downloads are held: the automatic one is halfway when the user chooses the old version,
  // which has to take over from it.
  fabricante.retener(NUEVA);
  const soltar = fabricante.retener(VIEJA);
  await arrancar();
  await hasta('/arranque', { progreso: 50 });
  // The order matters: 1.9.0 is refused only because the change to 1.2.0, accepted just before, is
  // under way. The first is not a version at all, the second was never published.
  for (const [version, status] of [
    ['../1.2.0', 400],
    ['1.3.0', 404],
    [VIEJA, 200],
    [ACTUAL, 409],
  ])
    expect([version, (await pulsar('/versiones/instalar', { version })).status]).toEqual([version, status]);
  await hasta('/versiones/estado', { fase: 'descargando', version: VIEJA, progreso: 50 });
  expect((await pulsar('/comprobar')).cuerpo.error).toBe('Ya hay un cambio de versión en curso.');
  soltar();
  await expect.poll(() => programa.lanzados, { timeout: 30_000 }).toEqual([contenidoDe(VIEJA)]);
  const copia = await local.persona('Ana').lograr('GET', '/api/backup/completa');
  expect(existsSync(copia.ruta)).toBe(true);
  // Launching does not pin yet; the pin shows once the chosen version is the one running.
  expect((await leer('/versiones')).versionFijada).toBeNull();

  await arrancar(VIEJA);
  expect((await leer('/arranque')).fase).toBe('no_aplica');
  expect((await pulsar('/comprobar')).cuerpo.error).toContain('La versión 1.2.0 está fijada');
  expect(await leer('/versiones')).toMatchObject({
    versionFijada: VIEJA,
    versiones: [{ version: NUEVA, anterior: false }, { version: ACTUAL }, { version: VIEJA, actual: true }],
  });
  // Without the pin the check offers 1.10.0 again.
  await pulsar('/versiones/desfijar');
  expect((await pulsar('/comprobar')).cuerpo).toMatchObject({
    ok: true,
    estado: { versionDisponible: NUEVA },
  });
});

test('without its copy a change of version installs and pins nothing', async () => {
  // A plain file where the path needs a folder, so the folder for the copies cannot be created and
  // the copy fails.
  writeFileSync(join(local.carpeta, 'ocupado'), '');
  setConfig(local.db, 'backup_carpeta', join(local.carpeta, 'ocupado', 'copias'));
  await arrancar();
  await pulsar('/versiones/instalar', { version: ACTUAL });
  await hasta('/versiones/estado', { fase: 'error', error: expect.stringContaining('copia de seguridad') });
  expect([(await leer('/versiones')).versionFijada, programa.lanzados]).toEqual([null, []]);
  // The failed change is over and no longer blocks a check.
  expect((await pulsar('/comprobar')).cuerpo.ok).toBe(true);
});

test('only this PC chooses the code that runs, and only a terminal is told where it comes from', async () => {
  const otro = local.persona('Otro PC', DE_LA_RED);
  const valor = 'https://ajeno.example';
  // `%5F` is an encoded underscore, so the second path names the same setting in another form and
  // must be refused as well. The terminal's route answers 401 for want of a terminal's token. The
  // last request comes from this PC and is the only one accepted.
  const respuestas = await Promise.all([
    otro.put('/api/config/actualizaciones_url', { valor }),
    otro.put('/api/configuracion/actualizaciones%5Furl', { valor }),
    otro.get('/api/actualizaciones/versiones'),
    otro.post('/api/actualizaciones/versiones/instalar', { version: VIEJA }),
    otro.get('/api/terminal/actualizacion'),
    local.persona('Ana').put('/api/config/actualizaciones_url', { valor }),
  ]);
  expect(respuestas.map(({ status }) => status)).toEqual([403, 403, 403, 403, 401, 200]);
});

test('only finished releases with their installer and its digest count', async () => {
  // Each of these six outranks 1.10.0 and fails on one point: draft, prerelease, a suffix in the
  // version, no digest, an installer named for another version, or an empty asset. One let through
  // would come first in the result, which runs from highest to lowest.
  fabricante.publicar('2.0.0', { draft: true });
  fabricante.publicar('2.1.0', { prerelease: true });
  fabricante.publicar('2.2.0-beta');
  fabricante.publicar('2.3.0', {}, { digest: null });
  fabricante.publicar('2.4.0', {}, { name: 'Tavol-instalador-2.3.0.exe' });
  fabricante.publicar('2.5.0', { assets: [null] });
  // A release without notes still counts.
  fabricante.publicar(NUEVA, { tag_name: NUEVA, body: null });
  const origen = origenDe({ url: fabricante.url, token: null });
  const publicadas = await leerPublicadas(origen, crearRelojDePrueba(), new AbortController().signal);
  expect(publicadas.map(({ version }) => version)).toEqual([NUEVA, ACTUAL, VIEJA]);
});

test('the token of the repository does not follow a redirect to another server', async () => {
  const sinServidor = { url: null, token: 'ghp_secreto' };
  expect(() => origenDe(sinServidor, '')).toThrow('No hay ningún servidor de actualizaciones configurado.');
  // With no address but a repository, the token is kept; below it is joined to the test's server,
  // so that a request carries it.
  const { token } = origenDe(sinServidor, 'casa/tavol');
  const almacen = await abrirPublicador(NUEVA);
  fabricante.rutas.set('/archivo', redirigir(almacen.url + rutaDe(NUEVA)));
  const origen = { lista: new URL(fabricante.url), token };
  // Reading the answer to its end makes sure that the redirect has been followed to the second
  // server.
  await (await pedir(origen, '/archivo', '*/*', new AbortController().signal)).toArray();
  // The first server gets the token; the one it redirects to gets no authorization header at all.
  expect([...fabricante.pedidas, ...almacen.pedidas].map(({ cabeceras }) => cabeceras.authorization)).toEqual(
    ['Bearer ghp_secreto', undefined],
  );
});
