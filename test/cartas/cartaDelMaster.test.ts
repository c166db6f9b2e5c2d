/*
 * Plays a local server against a simulated central one to check menus travelling both ways.
 * Central announces versions through `central.estado`; the local server downloads them, applies or
 * rejects them, and reports the outcome, while its own current menus go up when they change.
 * Nothing moves until `reloj` advances, so each test sets its announcements and answers first and
 * then lets time pass. The checks read the calls central recorded, the heartbeats sent and the
 * local tables.
 */
import { beforeEach, expect, test } from 'vitest';
import { hashCarta } from '../../server/services/cartas/cartaUno.ts';
import { hashConfig } from '../../server/services/tunel/protocolo/protocolo.ts';
import { amueblarCarta } from '../elenco/carta.ts';
import { central, enlazarEnCadaPrueba, latidos, local, reabrir, reloj } from '../elenco/escenaEnlazada.ts';
import { negar } from '../terceros/central.ts';

enlazarEnCadaPrueba();

const DESCARGA = 'GET /api/slave/carta';
const RESULTADO = 'POST /api/slave/carta/resultado';
const ACTUAL = 'PUT /api/slave/carta/actual';

beforeEach(async () => {
  central.atender(RESULTADO, () => ({ ok: true }));
  central.atender(ACTUAL, () => ({ ok: true }));
});

const latido = () => reloj.avanzar(30_000);
const cuerpos = (ruta: string) => central.llamadas(ruta).map(({ cuerpo }) => cuerpo);
/**
 * The condition goes into the SQL as raw text, so pass only fixed strings such as a column name.
 */
const productos = (condicion = 'true') =>
  local.db
    .prepare(`SELECT nombre FROM productos WHERE ${condicion} ORDER BY id`)
    .all()
    .map(({ nombre }) => nombre);

const categorias = (nombre: string, precio?: number) => [
  { nombre: 'Tapas', productos: [{ nombre, precio }] },
];

function archivo(version: number, nombre: string, precio?: number) {
  const carta = { version: 1, formato: 'tavol-carta', categorias: categorias(nombre, precio) };
  return { version, carta, hash: hashConfig(carta) };
}

function cartaUno(version: number, nombre: string) {
  const carta = { formato: 'carta-1', categorias: categorias(nombre, 4) };
  return { version, carta, hash: hashCarta(carta) };
}

test('the one menu of an older central server is applied once, and its result is sent until it is taken', async () => {
  const pantalla = await local.pantalla();
  central.estado.carta = { version: 3 };
  central.atender(DESCARGA, () => negar(503, 'DOWN'));
  await reloj.avanzar(0);
  // The answer arrives but its JSON is cut short. Like the 503 before it, this must count as no
  // download at all: no result is sent and the menu is asked for again, which gives the three
  // downloads counted below.
  central.atender(DESCARGA, () => new Response('{"version": 3, "car'));
  await latido();
  expect(cuerpos(RESULTADO)).toEqual([]);

  central.atender(DESCARGA, () => archivo(3, 'Bravas', 4));
  const caido = central.atender(RESULTADO, () => negar(503, 'DOWN'));
  await latido();
  caido();
  await reloj.avanzar(60_000);
  // A version below the applied 3 must not trigger another download.
  central.estado.carta = { version: 2 };
  await latido();

  const resumen = expect.objectContaining({
    modo: 'anadir',
    aplicada: true,
    advertencias: expect.any(Number),
  });
  const resultado = { slave_id: 'local-1', version: 3, estado: 'aplicada', resumen, errores: [] };
  expect(cuerpos(RESULTADO)).toEqual([resultado, resultado]);
  expect(central.llamadas(DESCARGA)).toHaveLength(3);
  expect(await pantalla.espera('carta:actualizada')).toMatchObject({ origen: 'master', version: 3 });
  expect(latidos().at(-1)).toMatchObject({ carta_version: 3 });
  expect(latidos().filter(({ carta_aplicada }) => carta_aplicada)).toEqual([]);
  expect(cuerpos(ACTUAL).findLast(({ canal }) => !canal).carta.categorias).toMatchObject(
    categorias('Bravas', 4),
  );
});

// The first menu has a correct hash but lacks a price; the second is complete but its hash is
// altered. Each row therefore reaches a different check.
test.each([
  ['categorias[0].productos[0].precio', archivo(1, 'Bravas')],
  ['hash', { ...archivo(1, 'Bravas', 4), hash: 'sha256:0' }],
])('a menu with a wrong %s changes nothing and counts as processed', async (ruta, descarga) => {
  central.estado.carta = { version: 1 };
  central.atender(DESCARGA, () => descarga);
  await reloj.avanzar(60_000);
  expect(cuerpos(RESULTADO)).toMatchObject([
    { version: 1, estado: 'error', resumen: null, errores: [{ ruta }] },
  ]);
  // Version 1 stays announced for the whole minute, yet one download is enough, because a rejected
  // menu is not tried again.
  expect([productos(), central.llamadas(DESCARGA).length]).toEqual([[], 1]);
});

test('each announced menu changes only itself, fails alone, and is confirmed while it is announced', async () => {
  const descargas = {
    local: cartaUno(1, 'Bravas'),
    kiosko: { ...cartaUno(7, 'Nachos'), hash: 'sha256:0' },
    web: archivo(3, 'Croquetas', 6),
  };
  for (const [canal, descarga] of Object.entries(descargas)) {
    central.atender(`${DESCARGA}?canal=${canal}`, () => descarga);
  }
  // `domicilio` has no version, so four announcements lead to three downloads.
  central.estado.cartas = {
    local: { version: 1 },
    kiosko: { version: 7 },
    web: { version: 3 },
    domicilio: {},
  };
  await reloj.avanzar(0);
  await latido();

  expect(central.llamadas(`${DESCARGA}*`)).toHaveLength(3);
  expect(['canal_barra', 'canal_kiosco', 'visible_web'].map(productos)).toEqual([
    ['Bravas'],
    [],
    ['Croquetas'],
  ]);
  const resumen = { creados: 1, actualizados: 0, sin_cambios: 0, desactivados: 0, omitidos: 0 };
  // The rejected kiosko menu still reports version 7. The outcome of `local` travels in
  // `carta_aplicada`, and the others under their own name in `cartas_aplicadas`.
  expect(latidos().at(-1)).toMatchObject({
    cartas_version: { local: 1, kiosko: 7, web: 3 },
    carta_aplicada: { version: 1, ok: true, resumen },
    cartas_aplicadas: {
      kiosko: { version: 7, ok: false, error: 'hash no coincide' },
      web: { version: 3, ok: true, resumen },
    },
  });

  central.estado.cartas = { web: { version: 2 } };
  await reloj.avanzar(60_000);
  expect(Object.keys(latidos().at(-1)).filter((campo) => campo.includes('aplicada'))).toEqual([]);
  expect(cuerpos(RESULTADO)).toEqual([]);
});

test('the current menus go back when they change, and no change is lost to a failure or a send in flight', async () => {
  const { cola } = amueblarCarta(local.db);
  const cobrarA = (precio: number) =>
    local.persona('Ana').lograr('PUT', `/api/productos/${cola.id}`, { precio });
  let vistas = 0;
  /** Menu and price of the cola in what has gone since the last look. */
  const nuevas = () => {
    const enviadas = cuerpos(ACTUAL).slice(vistas);
    vistas += enviadas.length;
    // A body without `canal` is the local menu. The cola is the second product of the first
    // family, and its 250 cents are sent as 2.5.
    return enviadas.map(
      ({ canal = 'local', carta }) => `${canal} ${carta.categorias[0].productos[1].precio}`,
    );
  };
  await reloj.avanzar(0);
  await cobrarA(250);
  await reloj.avanzar(55_000);
  expect(nuevas()).toEqual(['local 2.5', 'domicilio 2.5']);

  await cobrarA(260);
  await reloj.avanzar(5000);
  expect(nuevas()).toEqual([]);
  // The price changes to 270 while the 2.6 menu is still being received, so that send must not
  // mark the newer price as delivered.
  central.atenderUnaVez(ACTUAL, async () => {
    await cobrarA(270);
  });
  await reloj.avanzar(60_000);
  expect(nuevas()).toEqual(['local 2.6', 'local 2.7', 'domicilio 2.7']);

  // Only the local menu is refused. Domicilio is accepted at 2.8 and is not sent again, while
  // local is not retried within these nine minutes but does go in the two after the outage ends.
  const caido = central.atender(ACTUAL, ({ cuerpo }) => (cuerpo.canal ? { ok: true } : negar(503, 'DOWN')));
  await cobrarA(280);
  await reloj.avanzar(540_000);
  expect(nuevas()).toEqual(['local 2.8', 'domicilio 2.8']);
  caido();
  await reloj.avanzar(120_000);
  expect(nuevas()).toEqual(['local 2.8']);

  // From now on it knows the other menus too; the web's is empty.
  central.estado.cartas = {};
  await reabrir();
  await latido();
  expect(nuevas()).toEqual(['kiosko 2.8', 'domicilio 2.8']);
});
