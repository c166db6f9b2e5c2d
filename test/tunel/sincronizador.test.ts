// When the principal talks to the central server, and what it does when that fails.
import { readFileSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { getConfig, setConfig } from '../../server/services/config/configService.ts';
import {
  central,
  enlazarEnCadaPrueba,
  LATIDO,
  latidos,
  local,
  reabrir,
  reloj,
  tunel,
} from '../elenco/escenaEnlazada.ts';
import { llamadasDelEnlace, negar, saturado, silencio } from '../terceros/central.ts';

enlazarEnCadaPrueba();
// The environment belongs to the whole process, so the version faked by one test would otherwise
// reach the following ones.
afterEach(() => vi.unstubAllEnvs());

const EVENTOS = 'POST /api/slave/events';
const CONFIG = 'GET /api/slave/config';
const tipos = () => central.eventos.map(({ type }) => type);
const resumen = () => tunel.sincronizador.resumen();

/** The seconds at which heartbeats arrive during that time. */
async function ritmo(segundos: number): Promise<number[]> {
  const llegadas: number[] = [];
  // At second 0 the clock advances 0 ms, which catches a heartbeat that is due already. The
  // resolution is 10 s: several arrivals within one step are noted once.
  for (let s = 0; s <= segundos; s += 10) {
    const antes = latidos().length;
    await reloj.avanzar(s && 10_000);
    if (latidos().length > antes) llegadas.push(s);
  }
  return llegadas;
}

test('heartbeats go every 30 s while the tunnel is up, and an outage is told when it ends', async () => {
  const pantalla = await local.pantalla();
  expect(await ritmo(90)).toEqual([0, 30, 60, 90]);
  expect(await pantalla.espera('tunel:resumen')).toMatchObject({
    ultimoHeartbeat: { ok: true, status: 'ok' },
  });
  // Two bad states in a row are a single outage. It is announced only after the reconnection, with
  // the later cause and the 310 s that the clock advanced meanwhile.
  tunel.supervisor.pasarA('DEGRADADO', 'api_master_caida');
  tunel.supervisor.pasarA('RECONECTANDO', 'sin_internet');
  expect(await ritmo(310)).toEqual([]);
  tunel.supervisor.pasarA('CONECTADO');
  expect(await ritmo(30)).toEqual([0, 30]);

  // Stopping and starting the supervisor is not an outage: the list below is matched by length
  // too, so it would fail with an extra event.
  await tunel.supervisor.detener();
  tunel.supervisor.iniciar();
  await reloj.avanzar(1000);
  expect(central.eventos).toMatchObject([
    { type: 'app_started', severity: 'info' },
    { type: 'tunnel_down', severity: 'warning', details: { causa: 'sin_internet' } },
    { type: 'tunnel_recovered', duration_s: 310 },
  ]);
});

// The waits double from 60 s up to 300 s: 0, 60, 180, 420, 720. A requested delay counts when it
// is longer than that wait, so 200 s gives gaps of 200, 200 and then 240; 900 s is held to the 300
// s ceiling.
test.each([
  ['503', () => negar(503, 'CAIDO'), [0, 60, 180, 420, 720], 'CAIDO'],
  ['400 without a body', () => new Response('', { status: 400 }), [0, 60, 180, 420, 720], 'HTTP 400'],
  ['429 asking for 200 s', () => saturado(200), [0, 200, 400, 640], 'RATE_LIMITED'],
  ['429 asking for 900 s', () => saturado(900), [0, 300, 600], 'RATE_LIMITED'],
])('after %s the wait grows, until one heartbeat succeeds', async (_, fallo, llegadas, error) => {
  const arreglar = central.atender(LATIDO, fallo);
  expect(await ritmo(720)).toEqual(llegadas);
  expect(resumen()).toMatchObject({ ultimoHeartbeat: { ok: false, error }, eventosPendientes: 1 });
  arreglar();
  // The pending wait can be as long as 300 s, so 330 s leave room for the first success and the
  // one after it. That second one, 30 s later, shows that the wait has been reset.
  const [primera = 0, segunda] = await ritmo(330);
  expect(segunda).toBe(primera + 30);
});

test('a silent central server holds up neither a request nor the closing', async () => {
  central.atender('*', silencio);
  // The wait for the arrival is set up before the clock moves, so the request cannot slip past it.
  const llega = central.espera(LATIDO);
  await reloj.saltar(0);
  await llega;
  expect((await local.persona('Ana').get('/api/pedidos')).status).toBe(200);
  await reloj.saltar(8000);
  await local.todoHecho();
  expect(resumen().ultimoHeartbeat).toMatchObject({ ok: false, error: 'TIMEOUT' });
  // Closing is not awaited yet, because against a silent server it resolves only after its own
  // limit, within these 2.5 s.
  const cierre = tunel.cierreOrdenado();
  await reloj.saltar(2500);
  expect(await cierre).toEqual({ enviado: false });
});

test.each([
  ['new credentials', () => setConfig(local.db, 'slave_token', 'otro-token', { secret: true }), 'otro-token'],
  ['a retry', () => tunel.sincronizador.reintentarAhora(), 'token-del-local-1'],
])('refused credentials stop everything until %s', async (_, remedio, token) => {
  central.revocado = true;
  expect(await ritmo(600)).toEqual([0]);
  // Reconnecting, a new event, a notice from the central server and the passing of time are each a
  // reason to call. None may do so, hence a single call in all.
  tunel.supervisor.pasarA('CONECTADO');
  tunel.sincronizador.registrarEvento('prueba');
  await central.avisar('/api/config/notify');
  await reloj.avanzar(60_000);
  expect(llamadasDelEnlace(central)).toHaveLength(1);
  // app_started and prueba are kept while everything is stopped, and leave once the credentials
  // work again.
  expect(resumen()).toMatchObject({
    credencialesRechazadas: { codigo: 'SLAVE_REVOKED' },
    eventosPendientes: 2,
  });
  expect((await local.persona('PC').get('/api/terminal/info')).cuerpo.motivo).toBe('rechazado');

  central.revocado = false;
  // The central server has to accept the token before the remedy runs, since the remedy triggers a
  // call straight away.
  central.credenciales.token = token;
  remedio();
  tunel.supervisor.pasarA('CONECTADO');
  await reloj.avanzar(0);
  expect(resumen()).toMatchObject({ credencialesRechazadas: null, eventosPendientes: 0 });
  expect((await local.persona('PC').get('/api/terminal/info')).cuerpo.alta).toBe(true);
  expect(readFileSync(tunel.log.ruta, 'utf8') + JSON.stringify(resumen())).not.toContain(token);
});

test('a refusal of credentials that were replaced meanwhile does not stop the new ones', async () => {
  // The credentials change while the request is under way, so the 401 that follows speaks of the
  // old token. It must be compared with the current one before anything is stopped.
  central.atenderUnaVez(LATIDO, () => {
    central.credenciales.token = 'otro-token';
    setConfig(local.db, 'slave_token', 'otro-token', { secret: true });
    return negar(401, 'UNAUTHENTICATED');
  });
  await reloj.avanzar(0);
  expect(resumen()).toMatchObject({ credencialesRechazadas: null, ultimoHeartbeat: { ok: true } });
});

test('events outlive failures and restarts, and then leave in order and in batches', async () => {
  const arreglar = central.atender(EVENTOS, () => negar(503, 'CAIDO'));
  const muchos = Array.from({ length: 117 }, (_, n) => `evento_${n}`);
  for (const tipo of muchos) tunel.sincronizador.registrarEvento(tipo);
  await reloj.avanzar(0);
  // The version has to change before reopening, since the reopened program compares it with the
  // earlier one to report the update.
  vi.stubEnv('TAVOL_APP_VERSION', '99.0.0');
  await reabrir();
  arreglar();
  await reloj.avanzar(0);
  // The first 50 are the attempt that failed before the restart. Then 120 events leave as 50, 50
  // and 20: app_started, the 117, and the two added by reopening.
  expect(central.llamadas(EVENTOS).map(({ cuerpo }) => cuerpo.events.length)).toEqual([50, 50, 50, 20]);
  expect(tipos()).toEqual(['app_started', ...muchos, 'app_started', 'update_installed']);
  expect(central.eventos.at(-1).details.to).toBe('99.0.0');

  // With the backlog gone, a new event leaves within a second instead of waiting for the next
  // heartbeat.
  tunel.sincronizador.registrarEvento('nuevo');
  await reloj.avanzar(1000);
  expect([tipos().at(-1), resumen().eventosPendientes]).toEqual(['nuevo', 0]);
});

test('of a refused batch only the event that is refused alone is dropped', async () => {
  const recibidos: string[] = [];
  let cae = true;
  // A batch holding 'malo' gets a 400, a verdict on its content; 'tardio' gets a 503, which passes
  // with time. Otherwise the types are noted and the number that `push` returns serves as the
  // answer.
  central.atender(EVENTOS, ({ cuerpo }) => {
    const lote: string[] = cuerpo.events.map(({ type }: { type: string }) => type);
    if (lote.includes('malo')) return negar(400, 'BAD_REQUEST');
    return cae && lote.includes('tardio') ? negar(503, 'CAIDO') : recibidos.push(...lote);
  });
  for (const tipo of ['malo', 'bueno', 'tardio', 'ultimo']) tunel.sincronizador.registrarEvento(tipo);
  await reloj.avanzar(0);
  // 'malo' is gone, while 'tardio' stays after its 503 and 'ultimo' waits behind it, although
  // nothing is wrong with it: order matters more than speed.
  expect([recibidos, resumen().eventosPendientes]).toEqual([['app_started', 'bueno'], 2]);
  cae = false;
  await reloj.avanzar(30_000);
  expect(recibidos).toEqual(['app_started', 'bueno', 'tardio', 'ultimo']);
});

test('an announced configuration is applied and reported at once; a bad one is tried once', async () => {
  central.publicarConfig({ api_keys: { voz_token: 'muy-secreto' } });
  await reloj.avanzar(500);
  // The first heartbeat still says 0 and its answer announces version 1; once that is applied a
  // second heartbeat goes out without waiting 30 s.
  expect(latidos().map((latido) => latido.config_version)).toEqual([0, 1]);
  expect(central.eventos.at(-1)).toMatchObject({
    type: 'config_applied',
    details: { changed: ['voz_token'] },
  });

  // The bad section spoils the whole version: the valid key beside it is not stored either, as the
  // check on voz_token further down shows.
  central.publicarConfig({ api_keys: { voz_token: 'aun-mas-secreto' }, verifactu: 1 });
  await reloj.avanzar(120_000);
  // Two fetches in all, one per version, although several heartbeats announced the bad one during
  // these 120 s.
  expect(central.llamadas(CONFIG)).toHaveLength(2);
  expect(tipos().filter((tipo) => tipo === 'config_error')).toHaveLength(1);
  expect(latidos().at(-1)).toMatchObject({
    config_version: 1,
    status: 'degradado',
    error: 'Configuración v2: verifactu: debe ser un objeto',
  });

  // A notice fetches without waiting for a heartbeat, and nothing of its own body counts.
  central.publicarConfig({ blocked_urls: ['juego.example', 'master.example'] });
  const aviso = await central.avisar('/api/config/notify', { version: 9, config: { blocked_urls: [] } });
  await reloj.avanzar(500);
  expect([aviso.status, latidos().at(-1)]).toMatchObject([
    202,
    { config_version: 3, status: 'ok', error: null },
  ]);
  expect(getConfig(local.db, 'voz_token')).toBe('muy-secreto');
  // Both hosts were on the published list, but master.example is let through.
  const bloqueadas = ['juego', 'master'].map(
    (host) => tunel.bloqueo.decidir(`https://${host}.example`).bloquear,
  );
  expect(bloqueadas).toEqual([true, false]);
  // The word is part of both keys, the applied and the rejected one, so neither may appear in
  // events, heartbeats or log.
  expect(JSON.stringify([central.eventos, latidos(), tunel.log.leerUltimas(99)])).not.toContain('secreto');
});

test('a PC enrolled for other premises takes their configuration, although its version is lower', async () => {
  central.config = { version: 7, config: { api_keys: { redsys_secret_key: 'del-primero' } } };
  await reloj.avanzar(500);
  central.credenciales = { slaveId: 'local-2', token: 'token-del-local-2' };
  central.config = { version: 2, config: { api_keys: { redsys_secret_key: 'del-segundo' } } };
  central.enlazar(local);
  await reloj.avanzar(90_000);
  // The first two belong to local-1. After the enrolment the count starts again from 0, so version
  // 2 is newer than what the PC holds; compared with 7 it would have been ignored.
  expect(latidos().map((latido) => latido.config_version)).toEqual([0, 7, 0, 2, 2]);
  expect(getConfig(local.db, 'redsys_secret_key')).toBe('del-segundo');
});

test('the closing notice is the last word', async () => {
  await reloj.avanzar(0);
  expect(await tunel.cierreOrdenado('reinicio')).toEqual({ enviado: true });
  // Everything from here on is a reason to call again: an event, a change of state, a second
  // closing, a reconnection and a minute of time.
  tunel.sincronizador.registrarEvento('tardio');
  tunel.supervisor.pasarA('RECONECTANDO', 'desconocida');
  expect(await tunel.cierreOrdenado()).toEqual({ enviado: false });
  tunel.supervisor.pasarA('CONECTADO');
  await reloj.avanzar(60_000);
  expect(llamadasDelEnlace(central).at(-1)?.cuerpo).toEqual({ slave_id: 'local-1', reason: 'reinicio' });
  // The late event is kept, not sent. The drop and the reconnection after closing add no events of
  // their own.
  expect(resumen().eventosPendientes).toBe(1);
});
