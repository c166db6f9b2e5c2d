/*
 * Follows a copy of the base from the single SQLite file that `prepararCopia` builds, through its
 * upload to a central server, to its restoration here or on another PC. Restoring only stages the
 * copy; the next start puts it in place, so the tests call `reabrir` before they look at restored
 * data. Temporary folders are made inside the data folder, where `restos` can find whatever was
 * not cleaned up. Failures matter as much as successes: after them nothing may be staged or left
 * over.
 */
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, utimesSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { abrirArchivo, type Base } from '../../server/db/sqlite.ts';
import { parteDe } from '../../server/partes.ts';
import { getConfig, setConfig } from '../../server/services/config/configService.ts';
import { type OpcionesDeCopiaNube, prepararCopia } from '../../server/services/copiaNube/prepararCopia.ts';
import {
  abrirOtroPc,
  danar,
  escribirArchivos,
  FOTOS,
  guardarCopias,
  leerArchivos,
  volcar,
} from '../elenco/copias.ts';
import { abrirEnCadaPrueba, ana, carta, local, reabrir, servirMesa } from '../elenco/escena.ts';
import type { Restaurante } from '../elenco/restaurante.ts';
import { abrirCentral, type Central, negar } from '../terceros/central.ts';
import { crearWeb, permitirGestion } from '../terceros/gestion.ts';

// Registered at the top level, so `local` is already open when the `beforeEach` further down links
// a central server to it.
abrirEnCadaPrueba();

/**
 * A function and not a constant, because `local` is another restaurant in each test and its folder
 * is known only while the test runs.
 */
const enDatos = (...tramos: string[]) => join(local.carpeta, ...tramos);
const restos = ({ carpeta }: Restaurante) =>
  readdirSync(carpeta).filter((nombre) => nombre.startsWith('tavol-'));
const firmar = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

/**
 * The caller's options come last and so replace these defaults. With `uploads` always given, a
 * test includes photos just by writing them there.
 */
const preparar = (opciones: OpcionesDeCopiaNube = {}) =>
  prepararCopia(local.db, { directorioTemporal: local.carpeta, uploadsDir: enDatos('uploads'), ...opciones });

/**
 * Closes the copy when the test ends, unless the test has closed it already.
 */
function abrirCopia(ruta: string) {
  const copia = abrirArchivo(ruta);
  onTestFinished(() => void (copia.isOpen && copia.close()));
  return copia;
}

/**
 * The result is read from the state once the work is done. An upload that was turned down also
 * arrives this way, in `ultimo` with its `codigo`.
 */
async function subir(desde: Restaurante) {
  const eva = desde.persona('Eva');
  await eva.lograr('POST', '/api/copia-nube/subir');
  await desde.todoHecho();
  return eva.lograr('GET', '/api/copia-nube/estado');
}

describe('the file', () => {
  test('holds the whole base, the files and what it lacks, and leaves the live base as it was', async () => {
    escribirArchivos(enDatos('uploads'), FOTOS);
    escribirArchivos(local.carpeta, {
      'device-settings.json': '{}',
      'Firma.PFX': 'c',
      ticket: 't',
      'ssh/id': 'no',
    });
    // The certificate is found through this setting, not by its name in the folder; in the copy it
    // is always `certificados/verifactu.pfx`.
    setConfig(local.db, 'verifactu_certificado_ruta', enDatos('Firma.PFX'));
    setConfig(local.db, 'twilio_token', 'secreto', { secret: true });
    setConfig(local.db, 'local_nombre', 'Casa Pepa');
    // Pending work could still write to the base, and the comparison with `antes` would then fail
    // for no fault of the copy.
    await local.todoHecho();
    const antes = volcar(local.db);
    const { ruta, sha256, versionEsquema } = await preparar({
      ...{ dataDir: local.carpeta, rutaPlantilla: enDatos('ticket'), versionApp: '9.9.9', origen: 'manual' },
      ahora: () => Date.parse('2026-11-19T23:00:04.567Z'),
    });

    // The copy must be complete in one file, with no SQLite journal beside it.
    expect(readdirSync(join(ruta, '..'))).toEqual(['copia.sqlite']);
    expect(sha256).toBe(firmar(readFileSync(ruta)));
    // Takes the two tables that exist only in the copy out of the dump, so that the rest can be
    // compared table by table with the live base.
    const { _copia_ficheros: ficheros = [], _copia_info: info = [], ...tablas } = volcar(abrirCopia(ruta));
    expect([tablas, volcar(local.db)]).toEqual([antes, antes]);
    expect(ficheros.map((fila) => fila.ruta)).toEqual([
      'plantillas/ticket-plantilla.txt',
      'config/device-settings.json',
      'certificados/verifactu.pfx',
      'uploads/vacía.png',
      'uploads/logos/ñ.png',
      'uploads/cola.png',
    ]);
    expect(versionEsquema).toMatch(/^esquema-[0-9a-f]{12}$/);
    expect(Object.fromEntries(info.map(({ clave, valor }) => [clave, valor]))).toEqual({
      version_tavol: '9.9.9',
      version_esquema: versionEsquema,
      equipo: hostname(),
      fecha_utc: '2026-11-19T23:00:04Z',
      local: 'Casa Pepa',
      no_incluido: expect.stringMatching(/^\["Ajustes secretos [^"]*: twilio_token","Claves SSH [^"]*"\]$/),
      origen: 'manual',
    });
  });

  test('has a fingerprint that follows the data and the photos, and not the date', async () => {
    await local.todoHecho();
    // The first two copies differ only in their date, 1970 against now, and must share a
    // fingerprint.
    const huellas = [(await preparar({ ahora: () => 0 })).huella, (await preparar()).huella];
    escribirArchivos(enDatos('uploads'), FOTOS);
    huellas.push((await preparar()).huella);
    local.db.sql.run`UPDATE productos SET nombre = 'Refresco' WHERE id = ${carta.cola.id}`;
    huellas.push((await preparar()).huella);
    // Each fingerprint is replaced by the position where it first appears. 0, 0, 2, 3 means that
    // the second equals the first, while the photos and then the renamed product each give a new
    // one.
    expect(huellas.map((huella) => huellas.indexOf(huella))).toEqual([0, 0, 2, 3]);
  });

  test('leaves out the invoices that the office has, but the newest', async () => {
    local.db.exec(`INSERT INTO oficina_cambios (seq, tipo, registro_id, payload, estado) VALUES
      (1, 'facturas', 'P-1', '{}', 'confirmado'), (2, 'facturas', 'P-2', '{}', 'confirmado'),
      (3, 'facturas', 'P-3', '{}', 'pendiente'), (4, 'ventas', 'T-1', '{}', 'confirmado')`);
    const seqs = (db: Base) => db.sql.all<{ seq: number }>`SELECT seq FROM oficina_cambios`.map((c) => c.seq);
    // Only 1 is left out. 2 is also confirmed but is the newest confirmed invoice, 3 is still
    // pending and 4 is not an invoice. The live base keeps all four.
    expect([seqs(abrirCopia((await preparar()).ruta)), seqs(local.db)]).toEqual([
      [2, 3, 4],
      [1, 2, 3, 4],
    ]);
  });

  test('leaves out the photos that do not fit; a base too large or damaged leaves nothing', async () => {
    const { bytes, limpiar } = await preparar();
    // Whoever asks for a copy must clean it up when it succeeds. Without this call and the one
    // after `justa`, the last check would find their folders.
    await limpiar();
    escribirArchivos(enDatos('uploads'), { 'a.png': 'x'.repeat(400 * 1024), 'b.png': 'x'.repeat(10 * 1024) });
    setConfig(local.db, 'verifactu_certificado_ruta', enDatos('perdido.p12'));
    // The limit is set from the size of the same base without photos. With it `b.png`, of 10 KB,
    // goes in and `a.png`, of 400 KB, is left out and reported as 0,4 MB. The missing certificate
    // is reported too, and does not stop the copy.
    const justa = await preparar({ maxBytes: bytes + (2048 + 100) * 1024 });
    await justa.limpiar();
    expect(justa.ficheros).toBe(1);
    expect(justa.noIncluido.slice(1)).toEqual([
      expect.stringContaining('no se ha podido leer el fichero'),
      expect.stringMatching(/^1 foto de productos \(0,4 MB\) por no caber en el límite de \d+,\d MB$/),
    ]);

    // Photos can be left out but the base cannot, so a limit below the size of the base is an
    // error.
    await expect(preparar({ maxBytes: 1024 })).rejects.toMatchObject({
      status: 413,
      codigo: 'DEMASIADO_GRANDE',
    });
    // Comes last because no copy can be made from this base afterwards.
    danar(local.db);
    await expect(preparar()).rejects.toMatchObject({ status: 422, codigo: 'BASE_DANADA' });
    expect(restos(local)).toEqual([]);
  });
});

test('a start removes the whole bases that killed programs left, and no copy under way', async () => {
  const carpetas = ['tavol-copia-nube-a', 'tavol-copia-descargada-b', 'tavol-copia-nube-c', 'tavol-otra'];
  const haceDosHoras = Date.now() / 1000 - 7200;
  for (const nombre of carpetas) {
    escribirArchivos(enDatos(nombre), { 'copia.sqlite': 'datos' });
    // The date is set after the file is written, since writing into a folder renews its date. Only
    // the one ending in `c` stays recent, as a copy under way would be.
    if (!nombre.endsWith('c')) utimesSync(enDatos(nombre), haceDosHoras, haceDosHoras);
  }
  await reabrir();
  await local.todoHecho();
  // `tavol-otra` is just as old as the removed ones, but its name is not that of a copy folder.
  expect(restos(local)).toEqual(['tavol-copia-nube-c', 'tavol-otra']);
});

test('without a central server nothing is sent or brought', async () => {
  expect(await ana.post('/api/copia-nube/subir')).toMatchObject({
    status: 409,
    cuerpo: { configurado: false, error: expect.stringContaining('no hay dónde subir') },
  });
  expect((await ana.post('/api/copia-nube/restaurar')).cuerpo.codigo).toBe('SIN_MASTER');
  expect((await ana.get('/api/copia-nube/estado?refrescar=1')).cuerpo).not.toHaveProperty('error');
});

describe('with a central server', () => {
  let central: Central;
  beforeEach(async () => {
    central = await abrirCentral(local);
    guardarCopias(central);
  });

  test('a new PC cannot displace the copy with its empty base, and restores it keeping its own link', async () => {
    const { id } = await servirMesa();
    escribirArchivos(enDatos('uploads'), FOTOS);
    escribirArchivos(local.carpeta, { 'ticket-plantilla.txt': 'mi ticket', 'device-settings.json': '{}' });
    const viejos = { local_nombre: 'Casa Pepa', voz_token: 'viejo', gestion_clave_master_hash: 'viejo' };
    for (const [clave, valor] of Object.entries(viejos)) setConfig(local.db, clave, valor);
    const { ultimo, nube } = await subir(local);
    expect(ultimo).toMatchObject({ ok: true, origen: 'manual', sha256: nube.sha256 });
    expect(readFileSync(enDatos('logs', 'tunel.log'), 'utf8')).toMatch(
      /bytes=\d+ sha256=[0-9a-f]{64} resultado=ok/,
    );

    const pc = await abrirOtroPc();
    // Gives the new PC a token of its own, so that the end of the test can tell its link from the
    // one the old PC had.
    central.credenciales.token = 'token-del-pc-nuevo';
    central.enlazar(pc.local);
    setConfig(pc.local.db, 'gestion_clave_master_hash', 'nuevo');
    expect((await subir(pc.local)).ultimo).toMatchObject({ ok: false, codigo: 'BASE_VACIA' });
    // Nor does it go up by itself once the central server has sent it a menu.
    pc.local.db.exec(`INSERT INTO categorias (id, nombre) VALUES (900, 'Bebidas');
      INSERT INTO productos (categoria_id, nombre, precio) VALUES (900, 'Agua', 150)`);
    const diaria = parteDe(pc.local.servidor.app, 'copiaNube')?.subir('diaria');
    // Having products is not enough: a base with a menu but no orders still counts as empty and
    // must not replace the good copy.
    expect(await diaria?.promesa).toMatchObject({ ok: false, codigo: 'BASE_VACIA' });
    expect(await pc.local.persona('Eva').lograr('POST', '/api/copia-nube/restaurar')).toMatchObject({
      ...{ ok: true, tipo: 'nube', requiereReinicio: true, creada: nube.taken_at, resumen: { pedidos: 1 } },
      avisos: ['No se restaura «config/device-settings.json» (es un ajuste propio de cada equipo).'],
      descargada: { cual: 'latest', sha256: nube.sha256, origen: 'manual' },
    });
    expect([...restos(local), ...restos(pc.local)]).toEqual([]);
    await pc.reabrir();

    const { db, carpeta } = pc.local;
    const claves = [...Object.keys(viejos), 'slave_token'];
    // One case of each kind: the name comes from the copy, `voz_token` is not carried over, and
    // the password hash and the link token stay those of the new PC.
    expect(claves.map((clave) => getConfig(db, clave))).toEqual([
      'Casa Pepa',
      null,
      'nuevo',
      'token-del-pc-nuevo',
    ]);
    // The same tables on both sides also means that the two extra tables of the copy do not stay
    // in the restored base.
    expect(Object.keys(volcar(db))).toEqual(Object.keys(volcar(local.db)));
    expect((await pc.local.persona('Eva').get(`/api/pedidos/${id}`)).cuerpo).toEqual(
      (await ana.get(`/api/pedidos/${id}`)).cuerpo,
    );
    expect(leerArchivos(join(carpeta, 'uploads'))).toEqual(FOTOS);
    expect(readFileSync(join(carpeta, 'ticket-plantilla.txt'), 'utf8')).toBe('mi ticket');
    expect(existsSync(join(carpeta, 'device-settings.json'))).toBe(false);
  });

  test('a base where nobody sells goes up once, whatever the program notes of its own work', async () => {
    const periodica = () => parteDe(local.servidor.app, 'copiaNube')?.subir('periodica').promesa;
    // Does what makes the program write for itself: a heartbeat, a look from the web and a local
    // backup. None of it may count as a change.
    async function pasarUnRato() {
      await central.latido();
      await crearWeb(() => local).leer('estado');
      await ana.lograr('POST', '/api/backup/ahora');
    }
    const { id } = await servirMesa();
    await permitirGestion(local);
    central.estado.voz = { nombre: 'Casa Pepa' };
    await pasarUnRato();
    expect(await periodica()).not.toHaveProperty('omitida');
    for (let n = 0; n < 4; n++) {
      await pasarUnRato();
      expect(await periodica()).toMatchObject({ ok: true, omitida: true });
    }
    await ana.cobrar(id);
    expect(await periodica()).not.toHaveProperty('omitida');
    // One for the first upload and one after the payment; the four rounds between them sent
    // nothing.
    expect(central.llamadas('PUT /api/slave/backup')).toHaveLength(2);
  });

  test('a download that cannot be trusted stages nothing', async () => {
    escribirArchivos(enDatos('uploads'), FOTOS);
    const { ruta, limpiar } = await preparar();
    const buena = readFileSync(ruta);
    const copia = abrirCopia(ruta);
    // Changes the content but not the signature stored for that file, so only the check of each
    // single file can notice it.
    copia.sql.run`UPDATE _copia_ficheros SET contenido = x'00' WHERE ruta = 'uploads/cola.png'`;
    const alterada = readFileSync(ruta);
    copia.close();
    await limpiar();
    // By default the signature fits the bytes, even damaged ones. That lets a case pass the
    // signature check and reach the later ones.
    const dar = (bytes: Buffer, firma = firmar(bytes)) =>
      new Response(new Uint8Array(bytes), { headers: { 'X-Backup-Sha256': firma } });
    // The cases go deeper step by step: refusals by the server, a header that is no signature, one
    // of other bytes, bytes that are not SQLite, half a base, and a whole base with one altered
    // file.
    const casos: [Response, number, object][] = [
      [
        negar(404, 'NOT_FOUND'),
        404,
        { codigo: 'SIN_COPIA', error: expect.stringContaining('copia anterior') },
      ],
      [negar(403, 'SLAVE_REVOKED'), 409, { codigo: 'AUTH' }],
      [negar(413, 'LARGE'), 502, { codigo: 'DEMASIADO_GRANDE' }],
      [negar(500, 'INTERNAL'), 503, { codigo: 'INTERNAL' }],
      [Response.json({ error: 'OCUPADO' }, { status: 503 }), 503, { codigo: 'OCUPADO' }],
      [new Response('', { status: 418 }), 502, { codigo: 'MASTER' }],
      [dar(buena, 'abc'), 502, { codigo: 'SIN_FIRMA' }],
      [dar(buena, firmar(alterada)), 502, { codigo: 'FIRMA_DISTINTA' }],
      [dar(Buffer.from('hola')), 502, { codigo: 'NO_ES_SQLITE' }],
      [dar(buena.subarray(0, buena.length / 2)), 400, { error: 'La base de datos de la copia está dañada' }],
      [dar(alterada), 400, { error: 'La copia está dañada: «uploads/cola.png» no coincide con su firma' }],
    ];
    for (const [respuesta, status, cuerpo] of casos) {
      central.atender('GET /api/slave/backup/previous', () => respuesta);
      expect(await ana.post('/api/copia-nube/restaurar', { cual: 'previous' })).toMatchObject({
        status,
        cuerpo,
      });
      expect([existsSync(enDatos('restauracion-pendiente')), restos(local)]).toEqual([false, []]);
    }
    // A request forwarded for another device is refused with 403.
    expect(
      (await ana.post('/api/copia-nube/restaurar', {}, { 'X-Forwarded-For': '192.168.1.50' })).status,
    ).toBe(403);
    central.cerrar();
    expect(await ana.post('/api/copia-nube/restaurar')).toMatchObject({
      status: 503,
      cuerpo: { codigo: 'NETWORK' },
    });
  });
});

test('a file of the copy whose path leads out of the photos is not written', async () => {
  const { ruta } = await preparar();
  // From `uploads` this path climbs two levels, out of the data folder. The whole copy is refused
  // for it, not just this one file.
  abrirCopia(ruta).sql.run`INSERT INTO _copia_ficheros VALUES ('uploads/../../pos.db', x'00', '', '')`;
  const respuesta = await ana.post('/api/backup/completa/restaurar', { ruta });
  expect(respuesta).toMatchObject({ status: 400, cuerpo: { error: 'La copia está dañada o incompleta' } });
  expect(existsSync(enDatos('restauracion-pendiente'))).toBe(false);
});
