/*
 * Tests who may use the management API and when it exists at all. Access needs a switch and a key,
 * and the key can be the shop's own or one granted through the remote configuration; both routes
 * end in the same settings in the database. Most tests go through HTTP, locally or by the tunnel,
 * and read the status: 404 while closed, 401 for a wrong key, 429 while locked. The order of
 * granting, switching and withdrawing is tried directly on the service functions.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getConfig, setConfig } from '../../server/services/config/configService.ts';
import {
  aplicarClaveMaster,
  cambiarEnlace,
  estaHabilitada,
  prepararEnlaceAlArrancar,
} from '../../server/services/gestion/enlace.ts';
import { abrirOtroPc, volcar } from '../elenco/copias.ts';
import { abrirEnCadaPrueba, ana, local } from '../elenco/escena.ts';
import { activarUsuarios } from '../elenco/personal.ts';
import { abrirCentral } from '../terceros/central.ts';
import { CLAVE, conClave, crearWeb, permitirGestion } from '../terceros/gestion.ts';

abrirEnCadaPrueba();
afterEach(() => void vi.restoreAllMocks());

const AJUSTES = '/api/gestion-ajustes';
const CONCEDIDA = 'concedida-por-el-administrador';
/**
 * Given as a function so that the scene's current value is read at each call and not once on
 * loading.
 */
const web = crearWeb(() => local);
const probar = async (clave: string) => (await ana.get('/api/gestion/estado', conClave(clave))).status;

test('the API exists only with the switch and a key, and wants no session', async () => {
  expect((await web.pedir('GET', 'estado')).cuerpo).toEqual({
    error: { code: 'NO_ENCONTRADO', message: 'Ruta inexistente.' },
  });
  // The lengths sit one step outside the allowed 16 to 128, and a non-breaking space counts as a
  // space too.
  for (const [cambio, motivo] of [
    [{ activo: true }, 'Pon primero una clave'],
    [{ activo: true, clave: 'x'.repeat(15) }, 'al menos 16'],
    [{ clave: 'x'.repeat(129) }, 'como mucho 128'],
    [{ clave: `${CLAVE}\u00a0x` }, 'espacios'],
  ] as const)
    expect(await ana.put(AJUSTES, cambio)).toMatchObject({
      status: 400,
      cuerpo: { error: expect.stringContaining(motivo) },
    });
  expect(JSON.stringify(await permitirGestion(local))).not.toContain(CLAVE);
  const eva = await activarUsuarios(local);

  // A key cut short, one with a letter too many and an empty one all fail alike.
  expect([await probar(CLAVE.slice(0, -1)), await probar(`${CLAVE}x`), await probar('')]).toEqual([
    401, 401, 401,
  ]);
  // The scheme is accepted in lower case and with several spaces before the key.
  expect((await ana.get('/api/gestion/empleados', { Authorization: `bearer   ${CLAVE}` })).cuerpo).toEqual({
    ok: true,
    empleados: [{ id: 'u1', nombre: 'Eva', rol: 'dueno', activo: true }],
  });
  expect(await web.pedir('POST', 'estado', {})).toMatchObject({
    status: 404,
    cuerpo: { error: { code: 'NO_ENCONTRADO' } },
  });
  // With users active, the key opens the management API but not its own settings, which want a
  // session.
  expect((await ana.get(AJUSTES, conClave(CLAVE))).status).toBe(401);
  // The last successful query is the one remembered; the refused POST after it leaves no mark.
  expect(await eva.lograr('GET', AJUSTES)).toMatchObject({
    activo: true,
    ultima_consulta_ruta: 'GET /empleados',
  });

  // Generating a key replaces the previous one at once. The request carries an idempotency key, so
  // the search of the whole database below would also catch a copy kept for repeating the answer.
  const { clave } = await eva.lograr('POST', `${AJUSTES}/generar`, {}, { 'Idempotency-Key': 'una' });
  expect(await eva.lograr('GET', `${AJUSTES}/clave`)).toEqual({ clave });
  expect([await probar(clave), await probar(CLAVE)]).toEqual([200, 401]);
  expect(JSON.stringify(volcar(local.db))).not.toContain(clave);
});

test('twenty wrong keys over both mounts lock both for ten minutes', async () => {
  await permitirGestion(local);
  const central = await abrirCentral(local);
  const porElTunel = (clave: string) => central.avisar('/api/gestion/estado', {}, conClave(clave), 'GET');
  const fallar = async (veces: number) => {
    // Alternates between tunnel and local, so twenty failures are ten on each side and lock only
    // if both share one count.
    for (let n = 0; n < veces; n++)
      expect(n % 2 ? await probar('mala') : (await porElTunel('mala')).status).toBe(401);
  };
  const inicio = Date.now();
  const reloj = vi.spyOn(Date, 'now').mockReturnValue(inicio);

  // Nineteen is one short of the lock. The right key then clears the count, or the next nineteen
  // would reach it.
  await fallar(19);
  expect((await porElTunel(CLAVE)).cuerpo).toMatchObject({
    ok: true,
    tavol_id: expect.stringMatching(/^tavol-/),
  });
  await fallar(19);
  // Just over ten minutes later the old failures no longer count, so twenty more are all answered
  // 401 before the lock falls.
  reloj.mockReturnValue(inicio + 600_001);
  await fallar(20);
  const negada = await porElTunel(CLAVE);
  expect([negada.status, negada.cabeceras.get('Retry-After'), await probar(CLAVE)]).toEqual([
    429,
    '600',
    429,
  ]);
  // Exactly 600 seconds after the last failure, matching the announced wait, the right key works
  // again.
  reloj.mockReturnValue(inicio + 1_200_001);
  expect(await probar(CLAVE)).toBe(200);
});

test('the remote configuration grants access and withdraws it', async () => {
  const central = await abrirCentral(local);
  central.publicarConfig({ api_keys: { gestion_clave: CONCEDIDA } });
  // What was published takes effect with the heartbeat, not before.
  await central.latido();
  expect(await probar(CONCEDIDA)).toBe(200);
  expect(await ana.lograr('GET', AJUSTES)).toMatchObject({
    por_administrador: true,
    tiene_clave: false,
    puerto_tunel: 9001,
  });
  // A granted key is never shown here; the shop has none of its own, so the answer is empty.
  expect(await ana.lograr('GET', `${AJUSTES}/clave`)).toEqual({ clave: '' });

  central.publicarConfig({ api_keys: { gestion_clave: null } });
  await central.latido();
  // 404 and not 401: withdrawing the grant closes the API, as no other key holds it open.
  expect(await probar(CONCEDIDA)).toBe(404);
});

const SUCESOS: Record<string, () => unknown> = {
  key: () => cambiarEnlace(local.db, { clave: CLAVE }),
  on: () => cambiarEnlace(local.db, { activo: true }),
  off: () => cambiarEnlace(local.db, { activo: false }),
  grant: () => aplicarClaveMaster(local.db, CONCEDIDA),
  other: () => aplicarClaveMaster(local.db, `${CONCEDIDA}-2`),
  withdraw: () => aplicarClaveMaster(local.db, null),
  // Imitates the first start after restoring a backup, with the switch off as it arrives.
  restore() {
    setConfig(local.db, 'gestion_activa', 'no');
    prepararEnlaceAlArrancar(local.db, { aplicada: true });
  },
};

// Withdrawing closes only what the grant alone had opened: a key of the shop's own, switched on or
// added while open, keeps it. Switching off by hand outlasts a restore and the same grant sent
// again, but a different granted key opens it anew.
test.each([
  ['key on grant withdraw', true],
  ['key grant withdraw', false],
  ['grant key withdraw', true],
  ['grant off grant', false],
  ['grant off other', true],
  ['key on withdraw', true],
  ['grant restore', true],
  ['grant off restore', false],
])('after «%s» the link is open: %s', (sucesos, abierto) => {
  for (const suceso of sucesos.split(' ')) SUCESOS[suceso]?.();
  expect(estaHabilitada(local.db)).toBe(abierto);
});

test('the settings give away neither the granted key nor the hash of any', async () => {
  await permitirGestion(local);
  aplicarClaveMaster(local.db, CONCEDIDA);
  // The second path writes the underscore as %5F, so the name has to be decoded before it is
  // compared with the protected ones.
  for (const ruta of ['config/gestion_clave_master', 'configuracion/gestion%5Fclave_master_hash'])
    expect((await ana.get(`/api/${ruta}/valor`)).status).toBe(403);
  const lista = JSON.stringify(await ana.lograr('GET', '/api/config'));
  for (const clave of ['gestion_clave_hash', 'gestion_clave_master_hash'])
    expect(lista).not.toContain(getConfig(local.db, clave));
});

test('a key that cannot be read here still opens; without encryption neither key nor hash is stored', async () => {
  await permitirGestion(local);
  const { ruta } = await ana.lograr('POST', '/api/backup/completa/ahora');
  // This computer has no encryption available, so saving a key fails with 503, and the hash must
  // not be left behind on its own.
  const pc = await abrirOtroPc({ cifrado: undefined });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await expect(permitirGestion(pc.local)).rejects.toThrow('503');
  expect(getConfig(pc.local.db, 'gestion_clave_hash')).toBeNull();

  await pc.local.persona('Eva').lograr('POST', '/api/backup/completa/restaurar', { ruta });
  await pc.reabrir();
  // After the restore the key is checked against its hash, which needs no decryption. Showing it
  // does, hence the 409 below.
  expect((await crearWeb(() => pc.local).leer('estado')).ok).toBe(true);
  expect((await pc.local.persona('Eva').get(`${AJUSTES}/clave`)).status).toBe(409);
});
