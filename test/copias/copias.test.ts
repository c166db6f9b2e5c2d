/*
 * Exercises the full copy, the daily copy, the restore and the factory reset on real files and
 * databases in a temporary restaurant, mostly through the HTTP routes. A restore or a reset is
 * only staged by its request. What was staged by a restore takes effect when the restaurant is
 * opened again, so those tests call reabrir before they look at the data. Failure cases compare
 * the folders before and after, because a refused or failed operation must leave the existing data
 * and copies as they were.
 */
import { existsSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { abrirArchivo, type Base } from '../../server/db/sqlite.ts';
import { parteDe } from '../../server/partes.ts';
import { getConfig, setConfig } from '../../server/services/config/configService.ts';
import { aplicarResetPendiente } from '../../server/services/copias/reset.ts';
import { ponerSupervisor } from '../../server/services/personal/supervisorService.ts';
import { abrirOtroPc, danar, escribirArchivos, FOTOS, leerArchivos, volcar } from '../elenco/copias.ts';
import { abrirEnCadaPrueba, ana, local, reabrir, servirMesa } from '../elenco/escena.ts';
import { crearRelojDePrueba } from '../elenco/reloj.ts';

abrirEnCadaPrueba();

const HORA = 3_600_000;
const COMPLETA = '/api/backup/completa';
/**
 * The paths and requests below are functions because local and ana are imported bindings that are
 * set anew for the tests. A path worked out when the module loads would not belong to the
 * restaurant of the running test.
 */
const enDatos = (...tramos: string[]) => join(local.carpeta, ...tramos);
/**
 * Without a name it gives the folder itself, as join ignores an empty part.
 */
const enCopias = (nombre = '') => enDatos('Documentos', 'Tavol', 'Copias de seguridad', nombre);
const hacerCompleta = () => ana.lograr('POST', `${COMPLETA}/ahora`);
/**
 * Calls the closing copy directly on the server's part, without a request. If the part were not
 * there the result would be undefined and the expectations on it would fail.
 */
const alCerrar = () => parteDe(local.servidor.app, 'copias')?.copiaAlCerrar();
const pedidos = () => local.db.sql.get`SELECT COUNT(*) AS n FROM pedidos`?.n;

/**
 * Sets the file's modification time back by that many days from the real clock, which is how a
 * test gets an old copy without waiting.
 */
function copiaVieja(nombre: string, dias: number): void {
  escribirArchivos(enCopias(), { [nombre]: 'buena' });
  const fecha = new Date(Date.now() - dias * 24 * HORA);
  utimesSync(enCopias(nombre), fecha, fecha);
}

test('a full copy restores on an empty PC with every table, photo and the template equal', async () => {
  await servirMesa();
  await local.todoHecho();
  escribirArchivos(enDatos('uploads'), { ...FOTOS, 'grande.png': 'x'.repeat(700_000) });
  escribirArchivos(local.carpeta, { 'ticket-plantilla.txt': 'mi ticket' });
  // A start queues an event and pauses the phone; after a restore it also renews the feed's epoch and numbers.
  const contenido = (db: Base) => ({
    ...volcar(db, 'cola_eventos_master', 'sqlite_sequence', 'gestion_seq'),
    configuracion: db.sql.all`SELECT clave, valor, cifrado FROM configuracion
      WHERE clave NOT IN ('gestion_epoca', 'gestion_seq_ultimo') ORDER BY clave`,
  });
  const tablas = contenido(local.db);
  const { ruta, resumen } = await hacerCompleta();
  expect((await ana.get(COMPLETA)).cuerpo).toMatchObject({
    ruta,
    anterior: false,
    info: { resumen, fotos: 4 },
  });

  // The second PC has a photo and a template of its own, to show that a restore moves them to
  // antes-de-restaurar and does not mix them with the copy's or lose them.
  const pc = await abrirOtroPc();
  escribirArchivos(pc.local.carpeta, { 'uploads/suya.png': 'suya', 'ticket-plantilla.txt': 'su ticket' });
  const respuesta = await pc.local.persona('Eva').lograr('POST', `${COMPLETA}/restaurar`, { ruta });
  expect(respuesta).toMatchObject({ ok: true, requiereReinicio: true, resumen: { pedidos: 1 } });
  await pc.reabrir();

  // Taken from pc.local only after the restart, so the comparison reads the base that the restore
  // left in place.
  const { carpeta, db } = pc.local;
  expect(contenido(db)).toEqual(tablas);
  expect(leerArchivos(join(carpeta, 'uploads'))).toEqual(leerArchivos(enDatos('uploads')));
  expect(leerArchivos(carpeta)).toMatchObject({
    'ticket-plantilla.txt': 'mi ticket',
    'antes-de-restaurar/ticket-plantilla.txt': 'su ticket',
    'antes-de-restaurar/uploads/suya.png': 'suya',
  });
  expect(existsSync(join(carpeta, 'restauracion-pendiente'))).toBe(false);
});

test('copies asked for at once and in full service are each whole, and the former one is kept', async () => {
  // One leftover carries the name of a full copy's partial file and must disappear; the other
  // belongs to someone else and must stay, although it has the same ending.
  escribirArchivos(enCopias(), { 'Tavol-copia-completa.tavol.parcial': 'de un apagón', 'ajeno.parcial': '' });
  const copias = Promise.all([hacerCompleta(), hacerCompleta()]);
  // Tables are served while both copies are being made, so each copy has to take a consistent
  // picture of a base that is changing. The copy that finishes first ends up as the former one.
  for (let n = 0; n < 10; n++) await servirMesa();
  await copias;
  expect(readdirSync(enCopias()).sort()).toEqual([
    'Tavol-copia-completa-anterior.tavol',
    'Tavol-copia-completa.tavol',
    'ajeno.parcial',
  ]);
  await ana.lograr('POST', `${COMPLETA}/restaurar`, {
    ruta: enCopias('Tavol-copia-completa-anterior.tavol'),
  });
  await reabrir();
  // Each served table leaves one order with two items, so half the items must equal the orders,
  // however many had got into the copy. A picture taken in the middle of an order would break
  // this. Dividing by 2.0 matters: 3 items give 1.5, while whole-number division would give 1 and
  // hide the odd one.
  expect(local.db.sql.get`SELECT COUNT(*) / 2.0 AS n FROM items_pedido`?.n).toBe(pedidos());
});

test('a bad copy is refused, stages nothing and leaves the data alone', async () => {
  escribirArchivos(enDatos('uploads'), { 'aa/bb/foto-1': 'una', 'aa/bb/foto-2': 'otra' });
  const buena = readFileSync((await hacerCompleta()).ruta);
  // latin1 maps each byte to one character and back, so the unpacked copy can be edited as text
  // and packed again with no other byte changed.
  const inflada = gunzipSync(buena).toString('latin1');
  const rehecha = (texto: string) => gzipSync(Buffer.from(texto, 'latin1'));
  // Every name passed here has 20 characters, like 'uploads/aa/bb/foto-2'. The stored name length
  // therefore stays right, and the refusal is due to the name and not to a shifted format.
  const llamando = (nombre: string) => rehecha(inflada.replace('uploads/aa/bb/foto-2', nombre));
  // A sound SQLite file that lacks nearly all the tables, for the last case: being a valid base is
  // not enough to be restored.
  const sinTablas = abrirArchivo(enDatos('otra.db'));
  sinTablas.exec('CREATE TABLE pedidos (id)');
  sinTablas.close();
  const AJENA = 'El archivo no es una copia de seguridad de Tavol';
  const DANADA = 'La copia está dañada o incompleta';
  const BASE_DANADA = 'La base de datos de la copia está dañada';
  // What does not begin as a Tavol copy is called foreign; what begins as one and then fails is
  // called damaged. The wrong sum flips one bit 6 bytes from the end, inside the CRC that gzip
  // keeps before its final 4-byte length. In the 'no base' case the name's length changes with the
  // name, from 6 to 9, so the copy stays readable and only lacks its pos.db.
  const casos: [string, Buffer, string][] = [
    ['a text', Buffer.from('hola'), AJENA],
    ['an empty file', Buffer.alloc(0), AJENA],
    ['another gzip', gzipSync('hola'), AJENA],
    ['cut in half', buena.subarray(0, buena.length / 2), DANADA],
    ['without its last byte', buena.subarray(0, -1), DANADA],
    ['a wrong sum', Buffer.from(buena.map((n, i) => (i === buena.length - 6 ? n ^ 1 : n))), DANADA],
    ['a broken header', rehecha(inflada.replace('{"creada"', '["creada"')), DANADA],
    ['no end mark', rehecha(inflada.slice(0, -2)), DANADA],
    ['more after the end', rehecha(`${inflada}x`), DANADA],
    ['a way out', llamando('uploads/../../foto-2'), DANADA],
    ['a way out on Windows', llamando('uploads/..\\..\\foto-2'), DANADA],
    ['a file of the PC', llamando('device-settings.json'), DANADA],
    ['a repeated name', llamando('uploads/aa/bb/foto-1'), DANADA],
    ['a damaged base', rehecha(inflada.replace('SQLite format 3', 'SQLite format 4')), BASE_DANADA],
    ['no base', rehecha(inflada.replace('\0\x06pos.db', '\0\x09uploads/b')), `${AJENA} (faltan datos)`],
    ['another base', readFileSync(enDatos('otra.db')), `${AJENA} (faltan datos)`],
  ];
  const ruta = enDatos('mala.tavol');
  // The file must exist before the folder is listed. Otherwise its own name would show up as a
  // difference in the first case.
  writeFileSync(ruta, '');
  const antes = readdirSync(local.carpeta);
  for (const [caso, bytes, error] of casos) {
    writeFileSync(ruta, bytes);
    const respuesta = await ana.post(`${COMPLETA}/restaurar`, { ruta });
    expect(respuesta, caso).toMatchObject({ status: 400, cuerpo: { error } });
    expect(readdirSync(local.carpeta), caso).toEqual(antes);
  }
});

// The forwarded address makes the request look as if it came from another device, and it is
// refused although its body is empty. From this PC, a file that is not a copy gives 400. An empty
// ruta asks for the latest full copy, and as none has been made yet the answer is 404.
test('only this PC names files, and only copies', async () => {
  for (const accion of ['inspeccionar', 'restaurar', 'cancelar-restauracion']) {
    const deFuera = await ana.post(`${COMPLETA}/${accion}`, {}, { 'X-Forwarded-For': '192.168.1.50' });
    expect(deFuera.status).toBe(403);
  }
  expect((await ana.post(`${COMPLETA}/inspeccionar`, { ruta: enDatos('clave.txt') })).status).toBe(400);
  expect((await ana.post(`${COMPLETA}/inspeccionar`, { ruta: '' })).status).toBe(404);
});

test('neither a damaged base nor an empty one displaces a good copy', async () => {
  await hacerCompleta();
  // At 40 days this one is a candidate for clearing away, so finding it afterwards shows that a
  // failed daily copy does not delete old ones either.
  copiaVieja('pos-vieja.db', 40);
  const buenas = leerArchivos(enCopias());

  danar(local.db);
  const danada = { ok: false, error: expect.stringContaining('dañada') };
  expect(await hacerCompleta()).toEqual(danada);
  expect(await ana.lograr('POST', '/api/backup/ahora')).toEqual(danada);
  expect(leerArchivos(enCopias())).toEqual(buenas);
  expect((await ana.get('/api/backup')).cuerpo).toMatchObject([
    { estado: 'error' },
    { estado: 'error', detalle: expect.stringMatching(/^Copia completa: /) },
    { estado: 'ok', detalle: 'Copia completa' },
  ]);

  // A PC with an empty base that shares the same Documentos folder. Its full copy is skipped,
  // since it would take the place of the good one. The daily copy has a name of its own and may be
  // added, which is why toMatchObject is used here: new files are allowed, lost or changed ones
  // are not.
  const nuevo = (await abrirOtroPc({ documentos: enDatos('Documentos') })).local.persona('Eva');
  expect(await nuevo.lograr('POST', `${COMPLETA}/ahora`)).toMatchObject({ ok: true, omitida: true });
  await nuevo.lograr('POST', '/api/backup/ahora');
  expect(leerArchivos(enCopias())).toMatchObject(buenas);
});

// On Linux nothing can be created under /proc, which gives the missing folder. A path below
// lista.txt cannot be a folder because lista.txt is a file.
test('a folder that is gone, or takes no file, is said in Spanish by both copies', async () => {
  writeFileSync(enDatos('lista.txt'), '');
  for (const [carpeta, motivo] of [
    ['/proc/sin-disco', 'no se encuentra /proc/sin-disco'],
    [enDatos('lista.txt', 'copias'), `no se puede escribir en ${enDatos('lista.txt', 'copias')}`],
  ] as const) {
    setConfig(local.db, 'backup_carpeta', carpeta);
    const fallida = { ok: false, error: `La copia no se puede guardar: ${motivo}.` };
    expect(await ana.lograr('POST', '/api/backup/ahora')).toEqual(fallida);
    expect(await hacerCompleta()).toEqual(fallida);
  }
});

test('the copy at closing is skipped when it is off or a restore waits, which can be cancelled', async () => {
  await ana.lograr('POST', `${COMPLETA}/al-cerrar`, { activo: false });
  expect(await alCerrar()).toMatchObject({ omitida: true });
  await ana.lograr('POST', `${COMPLETA}/al-cerrar`, { activo: true });
  expect(await alCerrar()).toMatchObject({ ruta: enCopias('Tavol-copia-completa.tavol') });

  // This order comes after the full copy, so the copy holds 0 orders and the live base 1. Finding
  // 1 after the restart proves that the cancelled restore was not applied.
  await servirMesa();
  await ana.lograr('POST', `${COMPLETA}/restaurar`, { ruta: '' });
  expect((await ana.get(COMPLETA)).cuerpo.restauracionPendiente).toBe(true);
  expect(await alCerrar()).toMatchObject({ omitida: true });
  await ana.lograr('POST', `${COMPLETA}/cancelar-restauracion`);
  await reabrir();
  expect(pedidos()).toBe(1);
});

describe('the daily copy', () => {
  test('is made 30 s after the start and again a day later, whatever full copies there are', async () => {
    const reloj = crearRelojDePrueba();
    const eva = (await abrirOtroPc({ copias: { reloj } })).local.persona('Eva');
    // The history also lists the full copy made by hand, which the subtraction leaves out.
    const diarias = async () => (await eva.get('/api/backup')).cuerpo.length - 1;
    await eva.lograr('POST', `${COMPLETA}/ahora`);
    await reloj.avanzar(29_000);
    expect(await diarias()).toBe(0);
    // This reaches 23 h 30 min 29 s after the start, so only the copy of second 30 exists. Two
    // hours more pass the 24 hours and bring the next one.
    await reloj.avanzar(23.5 * HORA);
    expect(await diarias()).toBe(1);
    await reloj.avanzar(2 * HORA);
    expect(await diarias()).toBeGreaterThan(1);
  });

  test('a chosen folder that is gone is told after a day of failures, and the usual one gets a copy a day', async () => {
    const reloj = crearRelojDePrueba();
    // The history goes by the PC's own clock, so what is past is moved back in it.
    const pc = await abrirOtroPc({ copias: { reloj: { ...reloj, ahora: Date.now } } });
    const { db, carpeta } = pc.local;
    const eva = pc.local.persona('Eva');
    const elegida = join(carpeta, 'usb', 'copias');
    const habitual = join(carpeta, 'Documentos', 'Tavol', 'Copias de seguridad');
    const aviso = async () => (await eva.lograr('GET', '/api/config/avisos/copias')).aviso;
    // Counts the good entries of the history whose file lies in the usual folder and still exists,
    // so neither a deleted copy nor one in the chosen folder is counted.
    const guardadas = () =>
      db.sql.all<{ ruta: string }>`SELECT ruta FROM copias_seguridad WHERE estado = 'ok'`.filter(
        ({ ruta }) => dirname(ruta) === habitual && existsSync(ruta),
      ).length;
    // Makes the history older by the given hours but runs the timers for one hour only. pasar(1)
    // is thus an hour with the PC on, and pasar(24 * 5) five days with it off, followed by an hour
    // of work.
    const pasar = async (horas: number) => {
      db.sql.run`UPDATE copias_seguridad SET created_at = datetime(created_at, ${`-${horas} hours`})`;
      await reloj.avanzar(HORA);
    };
    // A file named usb makes it impossible to create usb/copias, like a stick that is not plugged
    // in.
    writeFileSync(join(carpeta, 'usb'), 'no es una carpeta');
    setConfig(db, 'backup_carpeta', elegida);

    await pasar(0);
    // The failure before the gap is now five days old, yet no warning is due: time with the PC off
    // does not count as a day of failures. The 23 hours that follow fall just short of one.
    await pasar(24 * 5);
    expect(await aviso(), 'the PC was off for days').toBeNull();
    for (let n = 0; n < 23; n++) await pasar(1);
    expect([await aviso(), guardadas()]).toEqual([null, 0]);
    const avisado = { carpeta: elegida, reserva: { carpeta: habitual, seGuarda: true } };
    // Only the history moves here, not the timers, so the copy asked for by hand is the sole new
    // attempt. It completes the day of failures and brings the warning, while the usual folder is
    // still empty until the timers run again.
    db.exec("UPDATE copias_seguridad SET created_at = datetime(created_at, '-1 hour')");
    await eva.lograr('POST', '/api/backup/ahora');
    expect([await aviso(), guardadas()], 'nothing has been tried there yet').toEqual([avisado, 0]);
    await reloj.avanzar(HORA);
    expect([await aviso(), guardadas()]).toEqual([avisado, 1]);
    await pasar(1);
    expect(guardadas(), 'one a day').toBe(1);
    await pasar(24);
    expect([await aviso(), guardadas()]).toEqual([avisado, 2]);

    // With the file out of the way the chosen folder can be created. One good full copy there ends
    // the warning, and the next daily copy joins it: two files in the chosen folder, and still two
    // in the usual one.
    rmSync(join(carpeta, 'usb'));
    await eva.lograr('POST', `${COMPLETA}/ahora`);
    expect(await aviso(), 'the stick is plugged in for the copy at closing').toBeNull();
    await pasar(1);
    expect([await aviso(), readdirSync(elegida).length, guardadas()]).toEqual([null, 2, 2]);
  });

  test('stands alone, clears away the old ones, and restores without taking the photos or the link', async () => {
    // With 7 days kept, the copy of 8 days goes and the one of 6 stays. recetas.db is far older
    // but does not have the name of a daily copy, so it is left alone.
    setConfig(local.db, 'backup_retener_dias', '7');
    copiaVieja('pos-vieja.db', 8);
    copiaVieja('pos-reciente.db', 6);
    copiaVieja('recetas.db', 90);
    const { ruta } = await ana.lograr('POST', '/api/backup/ahora');
    expect(basename(ruta)).toMatch(/^pos-\d{4}-\d\d-\d\d_\d{6}\.db$/);
    expect(await ana.lograr('POST', `${COMPLETA}/inspeccionar`, { ruta })).toMatchObject({ fotos: 0 });
    expect(readdirSync(enCopias()).sort()).toEqual([basename(ruta), 'pos-reciente.db', 'recetas.db']);

    // The order, the photos and the link are all newer than the copy. After the restore the order
    // is gone, as the base is the old one, but the photos and slave_id are still those of now.
    await servirMesa();
    escribirArchivos(enDatos('uploads'), FOTOS);
    setConfig(local.db, 'slave_id', 'de ahora');
    await ana.lograr('POST', `${COMPLETA}/restaurar`, { ruta });
    await reabrir();
    expect([pedidos(), getConfig(local.db, 'slave_id')]).toEqual([0, 'de ahora']);
    expect(leerArchivos(enDatos('uploads'))).toEqual(FOTOS);
  });
});

test('a base that was put aside with its log restores with the sales that are only in the log', async () => {
  await servirMesa();
  // The base is in use and its newest writes may be only in the -wal file, so both are copied
  // under matching names. SQLite looks for the log by the name of the base, and without it the
  // order could be missing from the summary.
  for (const fin of ['', '-wal'])
    writeFileSync(enDatos(`aparte.db${fin}`), readFileSync(enDatos(`pos.db${fin}`)));
  const { resumen } = await ana.lograr('POST', `${COMPLETA}/restaurar`, { ruta: enDatos('aparte.db') });
  expect(resumen.pedidos).toBe(1);
});

describe('the factory reset', () => {
  const PREPARAR = '/api/reset-fabrica/preparar';
  const BORRAR = { confirmacion: 'BORRAR' };

  test('asks for this PC, the word and the PIN, and makes a final copy first', async () => {
    await ponerSupervisor(local.db, '4321', undefined);
    const conPin = { 'X-Pin-Supervisor': '4321' };
    // Each refused request has just one thing wrong: the address, then the word, then the missing
    // PIN. So each answer shows its own check, and none of them may leave reset-pendiente.json
    // behind.
    expect((await ana.post(PREPARAR, BORRAR, { ...conPin, 'X-Forwarded-For': '192.168.1.50' })).status).toBe(
      403,
    );
    expect((await ana.post(PREPARAR, { confirmacion: 'borra' }, conPin)).status).toBe(400);
    for (const ruta of [PREPARAR, '/api/reset-fabrica/pin'])
      expect((await ana.post(ruta, BORRAR)).cuerpo.codigo).toBe('PIN_REQUERIDO');
    expect(existsSync(enDatos('reset-pendiente.json'))).toBe(false);

    await servirMesa();
    const { copia } = await ana.lograr('POST', PREPARAR, BORRAR, conPin);
    expect((await ana.lograr('POST', `${COMPLETA}/inspeccionar`, { ruta: copia })).resumen.pedidos).toBe(1);
    // With the reset waiting, the final copy has already been made, and the closing one is
    // skipped.
    expect(await alCerrar()).toMatchObject({ omitida: true });
    expect(existsSync(enDatos('reset-pendiente.json'))).toBe(true);
  });

  test('erases nothing when the final copy fails', async () => {
    // A file in place of Documentos keeps the copies folder from being created. No PIN is sent
    // because this test has set none. The last check plays the next start and finds no reset to
    // apply, so the request stopped before staging it.
    writeFileSync(enDatos('Documentos'), 'no es una carpeta');
    expect(await ana.post(PREPARAR, BORRAR)).toMatchObject({
      status: 500,
      cuerpo: { error: expect.stringMatching(/^No se ha podido hacer la copia final/) },
    });
    expect(aplicarResetPendiente(local.carpeta, local.carpeta)).toEqual({ aplicado: false });
  });
});
