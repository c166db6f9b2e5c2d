// When uploads happen and how they end. The file is a small stand-in, so that a day of copies takes no time.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { setConfig } from '../../server/services/config/configService.ts';
import { type CopiaNube, crearCopiaNube } from '../../server/services/copiaNube/copiaNube.ts';
import { fallo } from '../../server/utils/fallo.ts';
import { sha256De } from '../../server/utils/huella.ts';
import { guardarCopias } from '../elenco/copias.ts';
import { crearRelojDePrueba, type RelojDePrueba } from '../elenco/reloj.ts';
import { abrirRestaurante, type Restaurante } from '../elenco/restaurante.ts';
import { abrirCentral, type Central, negar, tunelDe } from '../terceros/central.ts';

/**
 * Clock time in milliseconds. It passes only when a test calls reloj.avanzar, so half an hour of
 * retries or a day of copies is a matter of adding up these units.
 */
const MINUTO = 60_000;
const HORA = 60 * MINUTO;
const SUBIR = 'PUT /api/slave/backup';

let local: Restaurante;
let central: Central;
let reloj: RelojDePrueba;
let nube: CopiaNube;
/**
 * The PC's state as the tests see it. datos stands for the content of the base, relevo is what
 * relevoActivo answers, and sinLimpiar counts the prepared copies whose limpiar has not run yet.
 */
let pc: { datos: string; relevo: boolean; sinLimpiar: number };

// The start is 24 October 2026 at 23:00 local time (month 9 is October). The next day lasts 25
// hours where summer time ends that night, and the first test needs such a time zone.
beforeEach(async () => {
  local = await abrirRestaurante();
  central = await abrirCentral(local);
  guardarCopias(central);
  reloj = crearRelojDePrueba(new Date(2026, 9, 24, 23, 0).getTime());
  pc = { datos: 'al abrir', relevo: false, sinLimpiar: 0 };
  arrancar();
});
// The service is stopped before its restaurant closes, so no timer of it works on a closed base.
// The count must then be back at 0: every prepared file was cleaned up, also after a failed or
// interrupted run.
afterEach(async () => {
  nube.detener();
  await local.cerrar();
  expect(pc.sinLimpiar).toBe(0);
});

/**
 * Builds a new instance on the current restaurant, clock and pc. Calling it again after
 * nube.detener() plays a restart of the program on the same database and folder.
 */
function arrancar(): void {
  const { db, carpeta } = local;
  const { cliente, log } = tunelDe(local);
  nube = crearCopiaNube({
    ...{ db, cliente, log, reloj, io: local.servidor.io, dataDir: carpeta, directorioTemporal: carpeta },
    versionApp: '',
    // A function and not a value, so a test can change pc.relevo while the service is running.
    relevoActivo: () => pc.relevo,
    // The content and its sha256 include the time, so two copies of the same data differ in both,
    // while huella depends on pc.datos alone. That lets unchanged data be recognised and skipped.
    // 'enormes' throws before sinLimpiar goes up, because there is no file to clean then.
    async preparar() {
      if (pc.datos === 'enormes') throw fallo('No cabe', 413, 'DEMASIADO_GRANDE');
      const ruta = join(carpeta, 'copia');
      const tomadaEn = new Date(reloj.ahora()).toISOString();
      writeFileSync(ruta, pc.datos + tomadaEn);
      pc.sinLimpiar++;
      return {
        ...{ ruta, tomadaEn, bytes: 1, sha256: sha256De(pc.datos + tomadaEn), huella: pc.datos },
        ...{ noIncluido: [], ficheros: 0, versionEsquema: '', vacia: false, sinPedidos: false },
        limpiar: async () => void pc.sinLimpiar--,
      };
    },
  });
  nube.iniciar();
}

/** The uploads so far, as «origin hh:mm» of this PC's clock. */
const subidas = () =>
  central
    .llamadas(SUBIR)
    .map(
      ({ cabeceras: c }) =>
        `${c['x-backup-origin']} ${new Date(String(c['x-backup-taken-at'])).toTimeString().slice(0, 5)}`,
    );

const aMano = () => nube.subir('manual', { forzada: true }).promesa;

test('it uploads after the start and at each midnight, also of a 25-hour day, and skips what has not changed', async () => {
  // Each step is 1 ms short of an hour, so the first ends at 23:59:59.999 and midnight falls in
  // the second, when the data are no longer those uploaded at 23:01. After 27 steps the clock
  // reads 00:59:59.973 on the 26th, since the long day took one hour more.
  for (let hora = 0; hora < 27; hora++) {
    pc.datos = `a la hora ${hora}`;
    await reloj.avanzar(HORA - 1);
  }
  // On the long day, 24 hours pass before its midnight comes.
  expect(subidas()).toEqual(['diaria 23:01', 'diaria 00:00', 'diaria 23:01', 'diaria 00:00']);

  // The second closing is skipped because the data are the same, but a forced upload goes up all
  // the same. Once the central answers that it holds no copy, even unchanged data are sent again.
  // Switched off, the call returns at once and has no promise to wait for.
  pc.datos = 'con la caja cerrada';
  await nube.alCerrarCaja().promesa;
  expect(await nube.alCerrarCaja().promesa).toMatchObject({ ok: true, omitida: true });
  expect(await aMano()).not.toHaveProperty('omitida');
  central.atender('GET /api/slave/backup', () => ({ latest: null }));
  expect(await nube.alCerrarCaja().promesa).not.toHaveProperty('omitida');
  nube.configurarTrasCierre(false);
  expect(nube.alCerrarCaja()).toEqual({ iniciada: false, motivo: 'desactivado' });
  expect(subidas().slice(4)).toEqual(['cierre 00:59', 'manual 00:59', 'cierre 00:59']);
});

test('it tries six times with growing waits, and the copy stays pending until the next start', async () => {
  await aMano();
  pc.datos = 'con más ventas';
  const arreglar = central.atender(SUBIR, () => negar(507, 'DISK_FULL'));
  nube.alCerrarCaja();
  await reloj.avanzar(2 * MINUTO);
  expect(nube.estado()).toMatchObject({ enCurso: true, fase: 'esperando', intento: 2 });
  expect(nube.subir('manual')).toMatchObject({ iniciada: false, motivo: 'en_curso' });
  await expect(nube.restaurarDesdeNube()).rejects.toMatchObject({ codigo: 'EN_CURSO' });
  // The waits are 1, 5, 15, 15 and 15 minutes, so the sixth attempt is at 23:51. The 2 minutes
  // above plus these 50 reach 23:52, just past it.
  await reloj.avanzar(50 * MINUTO);
  expect(subidas().slice(1)).toEqual(
    ['00', '01', '06', '21', '36', '51'].map((minuto) => `cierre 23:${minuto}`),
  );
  expect(nube.estado()).toMatchObject({
    enCurso: false,
    pendiente: true,
    ultimo: { ok: false, intentos: 6 },
  });

  // Calling arreglar takes the failing answer away. The new instance finds the pending copy
  // without being told, and its run still carries the origin 'cierre', so both outlive the
  // instance that failed.
  arreglar();
  nube.detener();
  arrancar();
  await reloj.avanzar(2 * MINUTO);
  expect(nube.estado()).toMatchObject({
    pendiente: false,
    error: null,
    ultimo: { ok: true, origen: 'cierre' },
  });
});

// avanzar(0) gives the first attempt time to fail on the closed central, so the stop finds the run
// waiting and the code stays NETWORK. Without it the stop cuts into the attempt itself, which
// gives DETENIDO. The state is read right after detener, with no await between.
test.each([
  ['a wait', () => reloj.avanzar(0), 'NETWORK'],
  ['an attempt', async () => {}, 'DETENIDO'],
])('closing during %s leaves the copy pending at once', async (_, esperar, codigo) => {
  central.cerrar();
  nube.alCerrarCaja();
  await esperar();
  nube.detener();
  expect(nube.estado()).toMatchObject({ pendiente: true, ultimo: { codigo } });
});

// Each row has the final code, the central's answer, the number of sendings and a piece of the
// message. The first two are sent twice, without the clock moving. The status outweighs the body
// in the 413 row, and the last two show that a successful answer still fails if it does not
// confirm the integrity and the sum.
test.each([
  ['BAD_CHECKSUM', () => negar(400, 'BAD_CHECKSUM'), 2, 'no coincide la firma'],
  ['NOT_SQLITE', () => Response.json({ error: 'NOT_SQLITE' }, { status: 400 }), 2, 'no reconoce'],
  ['OTRO', () => Response.json({ code: 'OTRO' }, { status: 400 }), 1, 'rechazado la copia (400)'],
  ['AUTH', () => new Response('', { status: 401 }), 1, 'credenciales'],
  ['PAYLOAD_TOO_LARGE', () => negar(413, 'OTRO'), 1, 'demasiado grande'],
  ['INTEGRITY_FAILED', () => new Response('', { status: 422 }), 1, 'dañada'],
  ['HTTP_404', () => new Response('', { status: 404 }), 1, '(404)'],
  ['INTEGRITY', () => ({ ok: true }), 1, 'integridad'],
  ['SHA_DISTINTO', () => ({ integrity: 'ok', sha256: 'otra' }), 1, 'distinta'],
])('%s ends the run, and nothing stays pending', async (codigo, respuesta, envios, texto) => {
  central.atender(SUBIR, respuesta);
  await aMano();
  expect(subidas()).toHaveLength(envios);
  const ultimo = { ok: false, codigo, error: expect.stringContaining(texto) };
  const noCabe = codigo === 'PAYLOAD_TOO_LARGE';
  expect(nube.estado()).toMatchObject({ ultimo, ultimoOk: null, pendiente: false, enCurso: false, noCabe });
});

// Here preparar itself throws, so the flag rises without asking the central.
test('data that have outgrown the copy say so at once, until one goes up again', async () => {
  pc.datos = 'enormes';
  await nube.alCerrarCaja().promesa;
  expect(nube.estado()).toMatchObject({ noCabe: true, avisoCopias: false });
  pc.datos = 'otra vez pocos';
  await aMano();
  expect(nube.estado().noCabe).toBe(false);
});

// The first advance ends at 00:05, with the one daily upload that slice(1) drops. Failures at
// 00:30 and 01:00 are not enough; the third, at 01:30, raises the warning. The 02:00 copy goes up
// and clears it, and 02:30 sends nothing because the data are the same.
test('with the handover on, three failed half-hour copies raise the warning and a good one clears it', async () => {
  await reloj.avanzar(HORA + 5 * MINUTO);
  Object.assign(pc, { relevo: true, datos: 'con más ventas' });
  const arreglar = central.atender(SUBIR, () => negar(503, 'BUSY'));
  await reloj.avanzar(HORA);
  expect(nube.estado()).toMatchObject({ avisoCopias: false, pendiente: false });
  await reloj.avanzar(HORA / 2);
  expect(nube.estado().avisoCopias).toBe(true);
  arreglar();
  await reloj.avanzar(HORA);
  expect(nube.estado().avisoCopias).toBe(false);
  expect(subidas().slice(1)).toEqual(['00:30', '01:00', '01:30', '02:00'].map((hora) => `periodica ${hora}`));
});

// The closing run fails at 23:00 and waits until 23:01, so at 23:00:15 the pairing finds it in the
// way. The clock stops at 23:01:05: by then the retry has gone up, and the manual run after it has
// nothing new to send.
test('a pairing is uploaded 15 s later, after the run that was in its way', async () => {
  const arreglar = central.atender(SUBIR, () => negar(503, 'BUSY'));
  nube.alCerrarCaja();
  expect(nube.alCambiarElLocal()).toEqual({ programada: true });
  await reloj.avanzar(20_000);
  arreglar();
  await reloj.avanzar(45_000);
  expect(nube.estado().ultimo).toMatchObject({ origen: 'manual', omitida: true });
});

test('nothing goes up while this PC is taking over, not even by hand', async () => {
  setConfig(local.db, 'relevo_en_curso', '{}', { secret: true });
  // With this on, half-hour copies would be due, as in the handover test, so two hours without
  // uploads show that those are held back too.
  pc.relevo = true;
  nube.alCerrarCaja();
  nube.alCambiarElLocal();
  expect((await local.persona('Ana').post('/api/copia-nube/subir')).status).toBe(409);
  await reloj.avanzar(2 * HORA);
  expect(subidas()).toEqual([]);
  await expect(nube.restaurarDesdeNube()).rejects.toMatchObject({ codigo: 'SIN_COPIA' });
});
