// An installed terminal, version 1.2.3, with a real principal that tells it where the versions are.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setConfig } from '../../server/services/config/configService.ts';
import { fijarMotivoCierre, leerMotivoCierre } from '../../server/services/tunel/motivoCierre.ts';
import { crearRelojDePrueba } from '../../test/elenco/reloj.ts';
import { abrirRestaurante, cifradoDePrueba, type Restaurante } from '../../test/elenco/restaurante.ts';
import { emparejar } from '../../test/elenco/terminales.ts';
import { abrirCentral } from '../../test/terceros/central.ts';
import {
  abrirPublicador,
  contenidoDe,
  type Publicador,
  programaDePrueba,
} from '../../test/terceros/publicador.ts';
import type { AjustesLocales } from '../ajustes.ts';
import { crearCascaronFalso } from '../cascaron/cascaronFalso.ts';
import { crearPrograma } from '../programa.ts';
import { crearActualizacionTerminalEscritorio } from './terminal.ts';

let principal: Restaurante;
let fabricante: Publicador;
/**
 * Settings of a terminal already paired with the principal; each test starts from them and
 * overrides what it needs.
 */
let emparejado: AjustesLocales;
/** Where its token has gone. */
let conToken: string[];

beforeEach(async () => {
  // The newest version is the one the terminal runs by default, so there is nothing to install
  // until a test publishes 1.3.0.
  fabricante = await abrirPublicador('1.0.0', '1.2.3');
  principal = await abrirRestaurante();
  const { token, secreto } = await emparejar(principal, await abrirCentral(principal), 'Barra');
  setConfig(principal.db, 'actualizaciones_url', fabricante.url);
  setConfig(principal.db, 'github_token', 'ghp_secreto', { secret: true });
  const puerto = Number(new URL(principal.url).port);
  // The secret and the token are encrypted as one text with a space between them. The test without
  // a proof builds its false one in the same layout.
  const terminal_secreto = cifradoDePrueba.cifrar(`${secreto} ${token}`).toString('base64');
  emparejado = { modo: 'cliente', ip_servidor: '127.0.0.1', puerto, terminal_token: token, terminal_secreto };
  // The principal takes whoever calls from its own machine for itself.
  const deVerdad = fetch;
  conToken = [];
  // Stands in for fetch across the process, so the program's own calls pass through here. The
  // caller's headers are spread last and win over the LAN address.
  vi.stubGlobal('fetch', (url: string, opciones: RequestInit) => {
    const headers = new Headers({ 'X-Forwarded-For': '192.168.1.50', ...opciones?.headers });
    if (headers.has('X-Terminal-Token')) conToken.push(url);
    return deVerdad(url, { ...opciones, headers });
  });
});
afterEach(async () => {
  vi.unstubAllGlobals();
  // The closing reason outlives the objects built for each test, and an installation leaves it at
  // "actualizacion".
  fijarMotivoCierre('cierre_ordenado');
  await principal.cerrar();
});

/**
 * Starts the whole program on a fake shell with a data folder of its own. A second call with the
 * settings that the first one left plays the next start of the same terminal.
 */
async function encender(ajustes: AjustesLocales, version = '1.2.3') {
  const { descargas, lanzar, lanzados } = programaDePrueba();
  // Shared by the updater, its gate and the request for credentials, so a test moves their waits
  // forward by hand.
  const reloj = crearRelojDePrueba();
  const cascaron = crearCascaronFalso({
    ...{ version, empaquetada: true, cifrado: cifradoDePrueba },
    ...{ carpetaDescargas: descargas, lanzarInstalador: lanzar },
  });
  const fichero = join(cascaron.carpetaDatos, 'device-settings.json');
  // Written before the program is built, so that it starts as a terminal that was already set up.
  writeFileSync(fichero, JSON.stringify(ajustes));
  const programa = crearPrograma(cascaron, {
    ...{ pantallas: '', urlPantallas: '', pedirAsistente: false },
    partes: {
      // The real part, wrapped only to hand it the test clock in place of the system's.
      crearActualizacionTerminalEscritorio: (contexto) =>
        crearActualizacionTerminalEscritorio(contexto, reloj),
    },
  });
  // Registered before the start, so that a start that fails is cleaned up too.
  onTestFinished(() => {
    programa.terminar();
    cascaron.borrar();
  });
  await programa.arrancar();
  return {
    ...{ cascaron, reloj, lanzados },
    // Reads the file again on each call: it shows what reached the disk, not what the program
    // holds in memory.
    guardados: (): AjustesLocales => JSON.parse(readFileSync(fichero, 'utf8')),
    // Polls in real time, because the requests and downloads are real and do not follow the test
    // clock.
    hasta: (operacion: string, esperado: object) =>
      expect
        .poll(() => cascaron.llamar(operacion), { timeout: 30_000, interval: 10 })
        .toMatchObject(esperado),
  };
}

test('a terminal updates before it opens, also with its principal off once it has been told where', async () => {
  // The principal stays up, but the terminal looks for it on a port where it does not listen.
  const sinRespuesta = { puerto: 9 };
  const nuevo = await encender({ ...emparejado, ...sinRespuesta });
  // Nothing has been stored yet, so there is nowhere to look: the check is skipped and the window
  // may open.
  await nuevo.hasta('posActualizacion.estado', { fase: 'omitida', bloquea: false });

  const ayer = await encender(emparejado);
  await ayer.hasta('posActualizacion.estado', { fase: 'al_dia' });
  // Decoded first, since a search in the base64 text would not find the token even if it were
  // there unencrypted.
  expect(atob(ayer.guardados().actualizacion_credenciales ?? '')).not.toContain('ghp_secreto');

  fabricante.publicar('1.3.0');
  // The only difference from the first start, besides the new version, is the stored credentials.
  const hoy = await encender({ ...ayer.guardados(), ...sinRespuesta });
  await hoy.hasta('posActualizacion.estado', { fase: 'instalando', bloquea: true });
  await hoy.reloj.avanzar(4000);
  // The fake shell's fin gives 0 once the exit is requested and nobody holds it back.
  expect([hoy.lanzados, await hoy.cascaron.fin]).toEqual([[contenidoDe('1.3.0')], 0]);
  expect(leerMotivoCierre()).toBe('actualizacion');
});

test('without a proof nobody says where the versions are, not even at the usual address', async () => {
  fabricante.publicar('1.3.0');
  // The token is the right one and only the secret is false, so the refusal can come from nothing
  // but the proof.
  const deOtro = cifradoDePrueba.cifrar(`inventado ${emparejado.terminal_token}`).toString('base64');
  const { guardados, lanzados, hasta } = await encender({ ...emparejado, terminal_secreto: deOtro });
  await hasta('posActualizacion.estado', { fase: 'omitida', bloquea: false });
  // Nothing stored, nothing launched, and the token sent nowhere.
  expect([guardados().actualizacion_credenciales, lanzados, conToken]).toEqual([undefined, [], []]);
});

test('a download that outlasts the wait is only installed by hand', async () => {
  fabricante.publicar('1.3.0');
  // The publisher stops halfway. Letting a tenth of the content through takes the progress from 50
  // to 60.
  const soltar = fabricante.retener('1.3.0');
  const { cascaron, reloj, lanzados, hasta } = await encender(emparejado);
  await hasta('posActualizacion.estado', { progreso: 50 });
  await reloj.avanzar(80_000);
  soltar(contenidoDe('1.3.0').length / 10);
  await hasta('posActualizacion.estado', { progreso: 60 });
  // With the 80 seconds before, 96 have passed when the rest of the file arrives, and the startup
  // wait is over.
  await reloj.avanzar(16_000);
  soltar();
  await hasta('posActualizacion.estadoManual', { fase: 'lista', versionNueva: '1.3.0' });
  // Ten more minutes show that a finished download does not install itself later.
  await reloj.avanzar(600_000);
  expect([await cascaron.llamar('posActualizacion.estado'), lanzados]).toMatchObject([
    { fase: 'omitida' },
    [],
  ]);
  expect(await cascaron.llamar('posActualizacion.instalar')).toBe(true);
  expect(lanzados).toHaveLength(1);
});

test('a terminal goes back to a version and keeps the pin in its own settings', async () => {
  const antes = await encender(emparejado);
  // 1.1.0 was not published, and the failure comes back as data instead of a rejected call.
  expect(await antes.cascaron.llamar('posVersiones.instalar', '1.1.0')).toMatchObject({
    ok: false,
    status: 404,
  });
  expect(await antes.cascaron.llamar('posVersiones.instalar', '1.0.0')).toEqual({
    ok: true,
    version: '1.0.0',
  });
  await expect.poll(() => antes.lanzados, { timeout: 30_000 }).toEqual([contenidoDe('1.0.0')]);

  // Plays the start after the installer has run: the older version, with the pin in the settings
  // it inherits.
  const { cascaron, hasta } = await encender(antes.guardados(), '1.0.0');
  expect(await cascaron.llamar('posActualizacion.estado')).toMatchObject({ fase: 'no_aplica' });
  expect(await cascaron.llamar('posActualizacion.comprobar')).toMatchObject({
    fase: 'error',
    error: expect.stringContaining('La versión 1.0.0 está fijada'),
  });
  expect(await cascaron.llamar('posVersiones.desfijar')).toMatchObject({ ok: true, versionFijada: null });
  // Without the pin the same check goes ahead and offers 1.2.3, the newest one published here.
  await cascaron.llamar('posActualizacion.comprobar');
  await hasta('posActualizacion.estadoManual', { fase: 'lista', versionNueva: '1.2.3' });
});
