/*
 * Checks which requests the server lets in by their origin, their tokens and the exact form of
 * their path. A path that no route serves is the probe: 404 means that the request got past the
 * device check, 401 or 403 that it was stopped there.
 */
import { expect, test } from 'vitest';
import { esRutaPublica } from '../server/middleware/dispositivoToken.ts';
import {
  generarTokenDispositivos,
  quitarTokenDispositivos,
} from '../server/services/equipos/origenPeticion.ts';
import { abrirCentral } from './central.ts';
import { abrirEnCadaPrueba, ana, local } from './escena.ts';
import { emparejar } from './terminales.ts';

abrirEnCadaPrueba();

/**
 * This header makes a request count as coming from another device; without it, it counts as this
 * PC's own.
 */
const DESDE_LA_RED = { 'X-Forwarded-For': '192.168.1.50' };

test('the network is trusted until a token or a terminal exists; then each device needs its own', async () => {
  const movil = local.persona('móvil', DESDE_LA_RED);
  const ruta = '/api/ninguna';
  expect((await movil.get(ruta)).status).toBe(404);

  const token = generarTokenDispositivos(local.db);
  expect((await movil.get(ruta)).cuerpo).toMatchObject({ codigo: 'DISPOSITIVO_NO_AUTORIZADO' });
  expect((await movil.get(ruta, { 'X-Dispositivo-Token': token })).status).toBe(404);
  expect((await movil.get('/api/health')).cuerpo).toEqual({ ok: true });
  // This PC needs no token even while the network does.
  expect((await local.persona('esta ventana').get(ruta)).status).toBe(404);

  quitarTokenDispositivos(local.db);
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  // The general token is gone, but one paired terminal is enough to keep the network closed.
  expect((await movil.get(ruta)).status).toBe(401);
  expect((await movil.get(ruta, { 'X-Terminal-Token': 'trm_inventado' })).cuerpo).toMatchObject({
    codigo: 'TERMINAL_NO_AUTORIZADO',
  });
  expect((await movil.get(ruta, { 'X-Terminal-Token': barra.token })).status).toBe(404);
  // The route takes the id without the first character of `equipo`.
  await ana.lograr('POST', `/api/terminal/${barra.equipo.slice(1)}/revocar`);
  expect(await movil.get(ruta, { 'X-Terminal-Token': barra.token })).toMatchObject({
    status: 403,
    cuerpo: { codigo: 'TERMINAL_REVOCADO' },
  });
});

// `/pago` opens `/pago/ok` but not `/pagos-secretos`, which a bare prefix test would let through.
test('public routes are whole path segments', () => {
  for (const ruta of ['/pago', '/pago/ok', '/api/gestion/estado', '/api/twilio/voz', '/pantalla-cliente/1']) {
    expect(esRutaPublica(ruta), ruta).toBe(true);
  }
  for (const ruta of [
    '/pagos-secretos',
    '/api/gestion-ajustes',
    '/api/carta-archivo',
    '/api/twilio/test',
    '/api/pantalla-cliente/ajustes',
  ]) {
    expect(esRutaPublica(ruta), ruta).toBe(false);
  }
});

test('a path has one form: no trailing slash, other case or encoded letters', async () => {
  // `%61` is an encoded `a`; were it decoded for one check and not for another, the two would
  // judge different paths.
  for (const ruta of ['/api/health/', '/API/health', '/api/he%61lth']) {
    expect((await ana.get(ruta)).status, ruta).toBe(404);
  }
});
