// Enrolment and the link's routes, through the real supervisor. Only ssh and the host-key scanner are played.
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { FinDeAlta } from '../../comun/tipos/tunel.ts';
import { getAllConfig, getConfig, setConfig } from '../../server/services/config/configService.ts';
import { leerAjustes } from '../../server/services/tunel/ajustes.ts';
import * as claves from '../../server/services/tunel/ssh/claves.ts';
import { crearSupervisorSsh } from '../../server/services/tunel/ssh/supervisorSsh.ts';
import { averiar } from '../elenco/averia.ts';
import { crearRelojDePrueba, type RelojDePrueba } from '../elenco/reloj.ts';
import { abrirRestaurante, type Persona, type Restaurante } from '../elenco/restaurante.ts';
import { enlaceCon, generarPar, PAQUETE, type Par, SshFingido } from '../elenco/ssh.ts';
import { abrirCentral, type Central, negar, tunelDe } from '../terceros/central.ts';

const [primera, segunda, delServidor] = [generarPar(), generarPar(), generarPar()];
/**
 * Differs from the usual link in identity, token and webhook port, so pasting it over an enrolment
 * calls for `reemplazar`. Port 20001 comes back in the ssh arguments and in the forwarding error
 * played below.
 */
const OTRO_LOCAL = { slave_id: 'local-2', token: 'token-del-local-2', webhook_remote_port: 20001 };

let local: Restaurante;
let eva: Persona;
let central: Central;
let reloj: RelojDePrueba;
let procesos: SshFingido[];
let finales: FinDeAlta[];
/** What the server shows at the next scans; its own key afterwards. */
let escaneos: string[];
/** What ssh ends with when it comes with the second key. */
let conLaSegunda: string;
/**
 * Holds function names, which `averiable` compares with `operacion.name`. If a key operation is
 * renamed in its module, the cases must follow, or it will no longer fail.
 */
let averiadas: string[];

const dirSsh = () => join(local.carpeta, 'ssh');
/**
 * Reads `averiadas` at each call and not when it wraps, so a test can break an operation after the
 * restaurant is open. A broken one rejects without running and leaves the files on disk as they
 * were.
 */
const averiable =
  <A extends unknown[], R>(operacion: (...datos: A) => Promise<R>) =>
  (...datos: A) =>
    averiadas.includes(operacion.name) ? Promise.reject(new Error('disco lleno')) : operacion(...datos);

beforeEach(async () => {
  [procesos, finales, escaneos, averiadas, conLaSegunda] = [[], [], [], [], ''];
  reloj = crearRelojDePrueba();
  local = await abrirRestaurante({
    sinClavesSsh: false,
    enlace: {
      reloj,
      random: () => 0.5,
      alta: {
        // Each scan uses up one entry, and `??` turns to the server's own key once the list has
        // run out. An enrolment can scan more than once, so two entries play a key that changes in
        // between.
        keyscan: async () => `master.example ${escaneos.shift() ?? delServidor.publica}`,
        claves: {
          respaldarPar: averiable(claves.respaldarPar),
          instalarPar: averiable(claves.instalarPar),
          restaurarPar: averiable(claves.restaurarPar),
        },
      },
      crearSupervisor: (entradas) =>
        crearSupervisorSsh(entradas, {
          // Accepts the fingerprint as given and writes no file, so a `known_hosts` found on disk
          // does not come from the supervisor.
          prepararKnownHosts: async (_ajustes, huella) => ({ ok: true, huella }),
          puertoLocalAbierto: async () => true,
          salud: async () => ({ ok: true }),
          diagnosticarRed: async () => 'master_inaccesible',
          lanzarSsh(argumentos) {
            const ssh = new SshFingido(argumentos);
            procesos.push(ssh);
            // From "remote port forwarding failed for listen port 20001" this takes 20001. ssh
            // then dies only while its arguments carry that port, and a later start without the
            // forward stays up.
            const negado = /listen port (\d+)/.exec(conLaSegunda)?.[1] ?? '';
            // The key is read from disk at the launch, so an ssh that starts after the former pair
            // has come back lives on. The death waits for a microtask: inside this function it
            // would come before the supervisor holds the process and can listen to it.
            if (conLaSegunda && archivos().id_ed25519 === segunda.privada && `${argumentos}`.includes(negado))
              queueMicrotask(() => ssh.morir(conLaSegunda));
            return ssh;
          },
        }),
    },
  });
  eva = local.persona('Eva');
  central = await abrirCentral();
  // Registered ahead of the listener that fills `finales`. Each test that finds an end there also
  // shows that a broken listener does not keep the others from hearing it.
  tunelDe(local).enrolador.alTerminar(() => {
    throw new Error('un oyente roto');
  });
  tunelDe(local).enrolador.alTerminar((fin) => finales.push(fin));
  await local.todoHecho();
});

afterEach(async () => {
  const dicho = JSON.stringify([
    await eva.get('/api/tunel/log?lineas=500'),
    await progreso(),
    await resumen(),
  ]);
  // Checked after each test, so failed enrolments are covered too: neither a token nor a private
  // key may appear in the log, the progress or the summary.
  expect(dicho).not.toMatch(/token-del|PRIVATE KEY|TAVOL-ENLACE/);
  await local.cerrar();
  expect(procesos.filter(({ vivo }) => vivo)).toEqual([]);
});

const progreso = () => eva.lograr('GET', '/api/tunel/enrolamiento/progreso');
const resumen = () => eva.lograr('GET', '/api/tunel/resumen');
/**
 * A function and not a constant, since the central server's port is known only after `beforeEach`.
 * `mas` comes last, so it can also override the fingerprint or the port.
 */
const campos = (mas: object = {}) => ({
  host_key_fingerprint: delServidor.huella,
  master_api_port: central.puerto,
  ...mas,
});
const pegar = (par: Par, mas?: object, reemplazar?: unknown) =>
  eva.post('/api/tunel/enrolar', { paquete: enlaceCon(par, campos(mas)), reemplazar });
const estados = ({ pasos }: { pasos: { estado: string }[] }) => pasos.map(({ estado }) => estado).join(' ');

/**
 * A folder is shown as 'carpeta' and not read, so a copy `.anterior` left behind makes an exact
 * comparison fail.
 */
function archivos(): Record<string, string> {
  const entradas = readdirSync(dirSsh(), { withFileTypes: true });
  return Object.fromEntries(
    entradas.map((e) => [e.name, e.isFile() ? readFileSync(join(dirSsh(), e.name), 'utf8') : 'carpeta']),
  );
}

/** Everything that says who this PC is. */
const identidad = () => ({
  archivos: archivos(),
  ajustes: getAllConfig(local.db).filter(({ clave, valor }) => valor && /^(tunel|slave)_/.test(clave)),
  token: getConfig(local.db, 'slave_token'),
});

/**
 * The enrolment waits on the played clock, so this loop has to move it, half a second at a time.
 * An enrolment that did not close would hold the test here until it timed out.
 */
async function hastaElFinal() {
  while ((await progreso()).activo) await reloj.avanzar(500);
  return progreso();
}

/** The base refuses the last of a package's values. */
const llenarElDisco = () =>
  averiar(local.db, "INSERT ON configuracion WHEN NEW.clave = 'tunel_master_api_port'");

/**
 * Gives the identity for a later comparison. `finales` is emptied so that a test sees its own
 * ends, but `procesos` keeps the first ssh, which later checks find at index 0.
 */
async function darDeAlta() {
  await pegar(primera);
  await hastaElFinal();
  finales.length = 0;
  return identidad();
}

test('a link takes a new PC through the five steps', async () => {
  expect(await resumen()).toMatchObject({
    tunel: { causa: 'sin_configurar' },
    identificado: false,
    dadoDeAlta: false,
  });
  expect(await eva.lograr('GET', '/api/tunel/claves')).toMatchObject({ existe: true });

  const { cuerpo, cabeceras } = await pegar(primera);
  expect(cuerpo).toMatchObject({ ok: true, formato: 2, resumen: { slaveId: 'local-1', sshUser: 'tunnel' } });
  expect([estados(cuerpo.operacion), cabeceras.get('cache-control')]).toEqual([
    'ok ok ok en_curso pendiente',
    'no-store',
  ]);
  const ocupado = { status: 409, cuerpo: { codigo: 'ENROLAMIENTO_EN_CURSO' } };
  expect(await pegar(segunda)).toMatchObject(ocupado);
  expect(await eva.post('/api/tunel/enrolar', { paquete: PAQUETE })).toMatchObject(ocupado);
  // The date is missing here and present after the last step: it marks a finished enrolment, not
  // one that has begun.
  expect(getConfig(local.db, 'tunel_alta_en')).toBeNull();

  expect(estados(await hastaElFinal())).toBe('ok ok ok ok ok');
  expect(finales).toEqual([{ ok: true, aplicado: true, revertido: false, sinConfirmar: false }]);
  expect(archivos()).toEqual({
    id_ed25519: primera.privada,
    'id_ed25519.pub': `${primera.publica}\n`,
    known_hosts: expect.stringContaining('[master.example]:2222 ssh-ed25519 '),
  });
  expect(identidad().ajustes).toContainEqual(
    expect.objectContaining({ clave: 'slave_token', cifrado: true }),
  );
  expect(getConfig(local.db, 'tunel_alta_en')).toMatch(/^\d{4}-.*Z$/);
  expect(await resumen()).toMatchObject({
    servidor: 'master.example',
    tunel: { nivel: 'verde' },
    faltan: [],
    dadoDeAlta: true,
  });
});

test('another identity needs the boolean true, and until then nobody hears of it', async () => {
  const antes = await darDeAlta();
  expect(await pegar(segunda, OTRO_LOCAL, 'true')).toMatchObject({
    status: 409,
    cuerpo: {
      codigo: 'ENROLAMIENTO_DISTINTO',
      actual: { slaveId: 'local-1' },
      nuevo: { slaveId: 'local-2' },
    },
  });
  expect([await progreso(), finales, identidad()]).toEqual([{ activo: false }, [], antes]);

  // The central server must know the new identity before the link is pasted. Otherwise it would
  // refuse the heartbeat and the former identity would return, as in the `credenciales_rechazadas`
  // case below.
  central.credenciales = { slaveId: 'local-2', token: OTRO_LOCAL.token };
  await pegar(segunda, OTRO_LOCAL, true);
  expect((await hastaElFinal()).ok).toBe(true);
  expect(procesos.map(({ vivo }) => vivo)).toEqual([false, true]);
  expect(procesos[1]?.argumentos).toContain(`127.0.0.1:20001:127.0.0.1:${new URL(local.url).port}`);
});

// Columns: the cause, the first three steps, changes to the link, the keys that the scans show and
// the operations that fail. In the fourth row the first scan shows the right key and the second
// another, so step two turns to error when step three is already under way.
test.each([
  ['enlace_invalido', 'error pendiente pendiente', { format_version: 3 }, [], []],
  ['no_alcanzable', 'ok error pendiente', {}, [''], []],
  ['host_key_no_coincide', 'ok error pendiente', {}, [primera.publica], []],
  ['host_key_no_coincide', 'ok error en_curso', {}, [delServidor.publica, primera.publica], []],
  ['no_se_pudo_guardar', 'ok ok error', {}, [], ['respaldarPar']],
  ['no_se_pudo_guardar', 'ok ok error', {}, [], ['instalarPar']],
])(
  'a link that fails with %s (%s) changes nothing and leaves the tunnel up',
  async (causa, pasos, mas, claveVista, averias) => {
    const antes = await darDeAlta();
    // The list is copied because each scan takes an entry out of it, which would change the
    // table's own array.
    [escaneos, averiadas] = [[...claveVista], averias];
    const { status, cuerpo } = await pegar(segunda, { ...OTRO_LOCAL, ...mas }, true);
    expect([status, cuerpo.codigo, cuerpo.causa]).toEqual([400, 'ENROLAMIENTO_FALLIDO', causa]);
    expect(estados(cuerpo.operacion)).toBe(`${pasos} pendiente pendiente`);
    expect(finales).toMatchObject([{ ok: false, aplicado: false }]);
    expect([identidad(), procesos.map(({ vivo }) => vivo)]).toEqual([antes, [true]]);
  },
);

test('the former key comes back also when the base takes no setting', async () => {
  const antes = await darDeAlta();
  llenarElDisco();
  // No `reemplazar` is needed, as this link brings another key for the same `local-1`. Undoing has
  // to bring back the files as well as the settings.
  expect((await pegar(segunda)).cuerpo).toMatchObject({
    causa: 'no_se_pudo_guardar',
    operacion: { revertido: true },
  });
  expect(identidad()).toEqual(antes);
});

const CLAVE_AJENA = 'Permission denied (publickey).';

// The first two rows kill ssh while `segunda` is installed, the second through the port of
// `OTRO_LOCAL`. In the third the central server still expects the credentials of `local-1` and
// refuses the new ones. Each shows that the new link is wrong, so the former identity returns.
test.each([
  ['clave_rechazada', CLAVE_AJENA],
  ['webhook_no_permitido', 'remote port forwarding failed for listen port 20001'],
  ['credenciales_rechazadas', ''],
])('after %s the former identity comes back, and beats again', async (causa, muerte) => {
  const antes = await darDeAlta();
  conLaSegunda = muerte;
  await pegar(segunda, OTRO_LOCAL, true);
  expect((await hastaElFinal()).error).toMatchObject({
    causa,
    mensaje: expect.stringContaining('Se han restaurado'),
  });
  expect(finales).toEqual([{ ok: false, aplicado: true, revertido: true, sinConfirmar: false }]);
  expect(identidad()).toEqual(antes);
  if (process.platform !== 'win32') expect(statSync(claves.rutas(dirSsh()).privada).mode & 0o777).toBe(0o600);

  // The count so far is also the index of the next heartbeat, so the check reads the first one
  // sent after the return.
  const latidos = central.llamadas('POST /api/slave/heartbeat').length;
  await reloj.avanzar(4000);
  expect(central.llamadas('POST /api/slave/heartbeat')[latidos]?.cabeceras['x-slave-id']).toBe('local-1');
  expect((await resumen()).sincronizacion.credencialesRechazadas).toBeNull();
});

// There are two grounds for keeping the new settings. In the first row there is no former
// enrolment to go back to. In the others the failure does not prove the link wrong, so the end
// says `sinConfirmar`.
test.each([
  ['clave_rechazada', false, CLAVE_AJENA, false],
  ['master_inaccesible', true, 'Connection refused', true],
  ['sin_heartbeat', true, '', true],
])(
  'after %s the new settings stay (enrolled before: %s)',
  async (causa, conAltaPrevia, muerte, sinConfirmar) => {
    if (conAltaPrevia) await darDeAlta();
    conLaSegunda = muerte;
    // Set after `darDeAlta`, whose own enrolment needs a good heartbeat. A 500 neither confirms
    // the identity nor refuses it.
    central.atender('POST /api/slave/heartbeat', () => negar(500, 'INTERNAL'));
    await pegar(segunda);
    expect((await hastaElFinal()).error.causa).toBe(causa);
    expect(finales).toEqual([{ ok: false, aplicado: true, revertido: false, sinConfirmar }]);
    expect([archivos().id_ed25519, archivos()['.anterior']]).toEqual([segunda.privada, undefined]);
  },
);

test('a link without a webhook port takes away the stored one that the central server refuses', async () => {
  await pegar(primera, { webhook_remote_port: 20001 });
  await hastaElFinal();
  expect(getConfig(local.db, 'tunel_webhook_port')).toBe('20001');
  conLaSegunda = 'remote port forwarding failed for listen port 20001';
  // The second link names no webhook port, so the stored 20001 is asked for at first and ssh dies
  // of it. The setting is then cleared, the next ssh goes without the forward and lives, and the
  // enrolment ends well instead of being undone.
  await pegar(segunda);
  expect(await hastaElFinal()).toMatchObject({ ok: true, error: null });
  expect([getConfig(local.db, 'tunel_webhook_port'), archivos().id_ed25519]).toEqual(['', segunda.privada]);
});

// `test.each` spreads a row into arguments, hence the extra brackets: the one argument is the
// array of names. In the second row `segunda` is not installed at all, so the saving fails and not
// the key.
test.each([[['restaurarPar']], [['instalarPar', 'restaurarPar']]])(
  'when undoing fails too it says so, and keeps the copy of the keys (%j fail)',
  async (averias) => {
    await darDeAlta();
    [conLaSegunda, averiadas] = [CLAVE_AJENA, averias];
    await pegar(segunda);
    expect(await hastaElFinal()).toMatchObject({
      revertido: false,
      error: { mensaje: expect.stringMatching(/ No se ha podido recuperar la configuración anterior\.$/) },
    });
    expect(readFileSync(join(dirSsh(), '.anterior', 'id_ed25519'), 'utf8')).toBe(primera.privada);
  },
);

test('a tunnel that throws while it restarts does not leave the enrolment open for ever', async () => {
  await darDeAlta();
  const { supervisor } = tunelDe(local);
  supervisor.iniciar = () => {
    throw new Error('roto');
  };
  expect(await pegar(segunda)).toMatchObject({
    status: 500,
    cuerpo: { error: 'Error interno siguiendo la conexión.' },
  });
  expect(finales).toEqual([{ ok: false, aplicado: true, revertido: false, sinConfirmar: false }]);
  // `iniciar` still throws, yet this paste is accepted. A 409 would mean that the broken enrolment
  // had stayed open.
  expect((await pegar(segunda)).status).toBe(200);
});

test('a retry that arrives while the server closes starts no ssh', async () => {
  await darDeAlta();
  await tunelDe(local).detener();
  await eva.lograr('POST', '/api/tunel/reintentar');
  await reloj.avanzar(1000);
  expect(procesos.map(({ vivo }) => vivo)).toEqual([false]);
});

test('a package is stored whole or not at all, and connects with the own key', async () => {
  const enrolar = (mas: object, reemplazar?: boolean) =>
    eva.post('/api/tunel/enrolar', {
      paquete: JSON.stringify({ ...PAQUETE, ...campos(mas) }, null, 2),
      reemplazar,
    });
  const vacia = identidad();
  expect(await enrolar({ master_host: '<host>' })).toMatchObject({
    status: 400,
    cuerpo: { error: expect.stringContaining('master_host') },
  });
  // `averiar` gives back the function that repairs the base. The value refused is the last one, so
  // an equal identity shows that the earlier ones were taken back too.
  const arreglar = llenarElDisco();
  expect([(await enrolar({})).status, identidad()]).toEqual([500, vacia]);
  arreglar();

  const { cuerpo } = await enrolar({});
  expect(cuerpo).toMatchObject({
    ok: true,
    reemplazado: false,
    resumen: { host: 'master.example', sshPort: 2222 },
  });
  expect(JSON.stringify(cuerpo)).not.toContain(PAQUETE.token);
  await reloj.avanzar(3500);
  expect([(await resumen()).sincronizacion.ultimoHeartbeat.ok, archivos()]).toEqual([true, vacia.archivos]);

  expect((await enrolar(OTRO_LOCAL)).cuerpo.codigo).toBe('ENROLAMIENTO_DISTINTO');
  expect((await enrolar(OTRO_LOCAL, true)).cuerpo.reemplazado).toBe(true);
});

test('the token of a package for another server never goes through the old tunnel', async () => {
  await darDeAlta();
  // The played central server stands behind both tunnels, so a heartbeat sent too early through
  // the old ssh would raise this count.
  const latidos = () => central.llamadas('POST /api/slave/heartbeat').length;
  const antes = latidos();
  const otro = { ...OTRO_LOCAL, master_host: 'otro.example', host_key_fingerprint: segunda.huella };
  await eva.lograr('POST', '/api/tunel/enrolar', {
    paquete: { ...PAQUETE, ...campos(otro) },
    reemplazar: true,
  });
  await reloj.avanzar(1000);
  expect([procesos.length, latidos()]).toEqual([1, antes]);

  central.credenciales = { slaveId: 'local-2', token: OTRO_LOCAL.token };
  await reloj.avanzar(35_000);
  expect(procesos.map(({ vivo }) => vivo)).toEqual([false, true]);
  expect(latidos()).toBeGreaterThan(antes);
  expect((await resumen()).sincronizacion).toMatchObject({
    ultimoHeartbeat: { ok: true },
    credencialesRechazadas: null,
  });
});

test('a webhook port from the remote configuration reopens the tunnel once, and its removal once more', async () => {
  await darDeAlta();
  // Three configurations cause two reopenings: 20001 is new, 20001 again changes nothing, and null
  // removes it. With the first ssh that makes three processes, and the forward accounts for two
  // arguments, 33 against 31.
  for (const puerto of [20001, 20001, null]) {
    central.publicarConfig({ network: { webhook_remote_port: puerto } });
    await reloj.avanzar(70_000);
  }
  expect(procesos.map(({ argumentos }) => argumentos.length)).toEqual([31, 33, 31]);
  expect(procesos[2]?.argumentos).toEqual(procesos[0]?.argumentos);
});

// Columns: the settings, the labels refused, the local port and its origin. A manual port beats
// the automatic one (3555 before 54321), and without either the API port serves: 3100, as 12.5 is
// no whole number. In the last row 'abc' spoils the API port and with it the local one, and ssh
// would read a host such as '-oX' as an option.
test.each([
  [{}, [], 3001, 'defecto'],
  [
    { tunel_master_api_port: '3100', tunel_local_port_auto: '12.5', tunel_webhook_port: '9001' },
    [],
    3100,
    'defecto',
  ],
  [{ tunel_local_port_auto: '54321', tunel_local_port: ' ', tunel_webhook_port: '80' }, [], 54321, 'auto'],
  [{ tunel_local_port_auto: '54321', tunel_local_port: '3555' }, [], 3555, 'manual'],
  [
    { tunel_master_host: '-oX', tunel_ssh_user: '1a', tunel_master_api_port: 'abc' },
    ['host del master', 'usuario SSH', 'puerto de la API del master', 'puerto local hacia el master'],
    undefined,
    'defecto',
  ],
])('the connection settings with %j', (ajustes, noValidos, localPort, origen) => {
  const base = { tunel_master_host: 'm', tunel_puerto_asignado: '9001', tunel_master_host_key_huella: 'h' };
  for (const [clave, valor] of Object.entries({ ...base, ...ajustes })) setConfig(local.db, clave, valor);
  const leidos = leerAjustes(local.db, { puertoApp: 4000 });
  expect(leidos.faltan).toEqual(noValidos.map((rotulo) => `${rotulo} (no válido)`));
  expect([leidos.ajustes.localPort, leidos.puertoLocalOrigen, JSON.parse(leidos.firma).length]).toEqual([
    localPort,
    origen,
    4,
  ]);
});

test('support reads the log and the voice card, and replaces the pair only on purpose', async () => {
  for (let n = 0; n < 600; n++) tunelDe(local).log.info(n);
  const cuantas = async (lineas: string) =>
    (await eva.lograr('GET', `/api/tunel/log?lineas=${lineas}`)).lineas.length;
  // Text that is no number and zero both give 50, -5 is raised to 1, 1000 is cut to 500 and 7.9
  // loses its fraction.
  expect(await Promise.all(['abc', '0', '-5', '1000', '7.9'].map(cuantas))).toEqual([50, 50, 1, 500, 7]);
  setConfig(local.db, 'voz_local', '{"activa":true}');
  expect(await eva.lograr('GET', '/api/tunel/voz')).toEqual({ voz: { activa: true }, recibida_en: null });
  expect(await eva.lograr('POST', '/api/tunel/host-key/verificar')).toMatchObject({
    ok: false,
    causa: 'sin_configurar',
  });

  const antes = archivos();
  expect([(await eva.post('/api/tunel/claves/regenerar', { confirmar: 'true' })).status, archivos()]).toEqual(
    [400, antes],
  );
  const { publica } = await eva.lograr('POST', '/api/tunel/claves/regenerar', { confirmar: true });
  expect(archivos()).toEqual({
    id_ed25519: expect.not.stringContaining(`${antes.id_ed25519}`),
    'id_ed25519.pub': `${publica}\n`,
  });
});
