import { once } from 'node:events';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { EstadoTunel, ResultadoHostKey } from '../../../../comun/tipos/tunel.ts';
import { carpetaDePrueba } from '../../../../test/elenco/carpetaDePrueba.ts';
import { crearRelojDePrueba } from '../../../../test/elenco/reloj.ts';
import { PAQUETE, SshFingido } from '../../../../test/elenco/ssh.ts';
import type { LecturaAjustes } from '../ajustes.ts';
import { prepararKnownHosts } from './hostKey.ts';
import { type DependenciasSupervisor, TunelSupervisor } from './supervisor.ts';

const RECHAZO = 'tunnel@master.example: Permission denied (publickey).';
const reenvioNegado = (puerto: number) => `Error: remote port forwarding failed for listen port ${puerto}`;
const PUERTO_OCUPADO = 'bind [127.0.0.1]:3001: Address already in use';

/** A supervisor whose surroundings go well until the test changes `mundo`. */
function montar(sustitutos: Partial<DependenciasSupervisor> = {}) {
  const reloj = crearRelojDePrueba();
  const puertos = {
    sshPort: 22,
    puertoAsignado: 9001,
    masterApiPort: 3001,
    localPort: 3001,
    slaveApiPort: 4001,
  };
  const cfg: LecturaAjustes = {
    faltan: [],
    ajustes: { host: 'master.example', sshUser: 'tunnel', ...puertos, webhookPort: 20001, puertoApp: 4000 },
    huellaEsperada: 'SHA256:buena',
    firma: 'una',
    puertoLocalOrigen: 'defecto',
  };
  /** Every new ssh ends at once with `muerte`, while there is one. */
  const mundo = { muerte: '', sano: true, abierto: true, clave: true };
  const procesos: SshFingido[] = [];
  const lineas: string[] = [];
  const vistos: EstadoTunel[] = [];
  const anotar = (linea: unknown) => void lineas.push(String(linea));
  const supervisor = new TunelSupervisor({
    obtenerAjustes: () => structuredClone(cfg),
    rutas: { privada: 'clave', knownHosts: 'conocidos' },
    existeClave: () => mundo.clave,
    huellaPropia: () => 'SHA256:propia',
    prepararKnownHosts: async (_ajustes, huella) => ({ ok: true, huella }),
    lanzarSsh(argumentos) {
      const ssh = new SshFingido(argumentos);
      procesos.push(ssh);
      if (mundo.muerte) queueMicrotask(() => ssh.morir(mundo.muerte));
      return ssh;
    },
    salud: async () => (mundo.sano ? { ok: true } : { ok: false, motivo: 'timeout' }),
    puertoLocalAbierto: async () => mundo.abierto,
    elegirPuertoLibre: async ({ excluir }) => Math.max(50_000, ...excluir) + 1,
    guardarPuertoAuto: (localPort) => void Object.assign(cfg.ajustes, { localPort }),
    diagnosticarRed: async () => 'master_inaccesible',
    log: { info: anotar, warn: anotar, error: anotar },
    random: () => 0.5,
    reloj,
    ...sustitutos,
  });
  supervisor.on('estado', (estado) => vistos.push(estado));

  /** Each played process needs a turn of the loop to end, and a cycle can launch six. */
  async function pasan(ms: number): Promise<EstadoTunel> {
    await reloj.avanzar(ms);
    for (let turno = 0; turno < 8; turno++) await reloj.avanzar(0);
    return supervisor.obtenerEstado();
  }
  const arrancar = (ms = 0) => {
    supervisor.iniciar();
    return pasan(0).then(() => pasan(ms));
  };
  const espera = () => Date.parse(supervisor.obtenerEstado().siguienteIntentoEn ?? '') - reloj.ahora();
  return { supervisor, cfg, mundo, procesos, lineas, vistos, pasan, arrancar, espera };
}

test('it waits for its settings and its key, and is ready when the port has stayed open for 2 s', async () => {
  const { supervisor, cfg, mundo, procesos, pasan, arrancar } = montar();
  expect(supervisor.obtenerEstado()).toMatchObject({
    nivel: 'gris',
    mensaje: 'Conexión con el master detenida',
  });
  cfg.faltan = ['host del master', 'usuario SSH'];
  mundo.clave = false;
  expect((await arrancar()).mensaje).toBe(
    'Conexión con el master sin configurar. Falta: host del master, usuario SSH.',
  );
  cfg.faltan = [];
  expect(await pasan(15_000)).toMatchObject({ causa: 'sin_clave', reintentos: 0 });
  expect(procesos).toHaveLength(0);

  mundo.clave = true;
  expect(await pasan(15_000)).toMatchObject({ estado: 'CONECTANDO', pid: 4242 });
  await pasan(2000);
  mundo.abierto = false;
  await pasan(1000);
  mundo.abierto = true;
  expect((await pasan(2999)).estado).toBe('CONECTANDO');
  expect(await pasan(1)).toMatchObject({
    estado: 'CONECTADO',
    nivel: 'verde',
    ultimoContacto: expect.any(String),
  });
});

test.each([
  ['a server that is down', 'Connection refused', 0.5, [1, 2, 4, 8, 16, 32, 60, 60]],
  ['the least jitter', 'Connection refused', 0, [0.8, 1.6, 3.2, 6.4, 12.8, 25.6, 48]],
  ['the most jitter', 'Connection refused', 1, [1.2, 2.4, 4.8, 9.6, 19.2, 38.4, 60]],
  ['a refused key', RECHAZO, 0.5, [1, 2, 4, 8, 300, 300]],
  ['a refused webhook forward', reenvioNegado(20001), 0.5, [300, 300]],
])('the waits with %s; a retry by hand skips them and starts over', async (_caso, muerte, azar, segundos) => {
  const { supervisor, mundo, procesos, pasan, arrancar, espera } = montar({ random: () => azar });
  mundo.muerte = muerte;
  expect((await arrancar()).nivel).toBe('rojo');
  for (const [fallos, s] of segundos.entries()) {
    expect(espera()).toBe(s * 1000);
    await pasan(s * 1000 - 1);
    expect(procesos).toHaveLength(fallos + 1);
    await pasan(1);
  }
  supervisor.reintentarAhora();
  expect(supervisor.obtenerEstado().estado).toBe('CONECTANDO');
  expect((await pasan(0)).reintentos).toBe(1);
  expect(espera() / 1000).toBe(segundos[0]);
});

test('a port still held on the central server is amber for three minutes, and never green', async () => {
  const { mundo, vistos, pasan, arrancar } = montar();
  mundo.muerte = reenvioNegado(9001);
  expect(await arrancar(179_999)).toMatchObject({ nivel: 'ambar', mensaje: 'Reconectando…' });
  expect((await pasan(1)).mensaje).toMatch(/^No hay conexión con el master: Puerto ocupado/);
  expect(vistos.map(({ nivel }) => nivel)).not.toContain('verde');
  mundo.muerte = '';
  expect(await pasan(70_000)).toMatchObject({ nivel: 'verde', reintentos: 0, siguienteIntentoEn: null });
});

test.each<[ResultadoHostKey, Partial<EstadoTunel>]>([
  [
    { ok: false, causa: 'host_key_no_coincide', detalle: '', huellaEsperada: 'A', huellaRecibida: 'B' },
    { estado: 'RECONECTANDO', mensaje: expect.stringContaining('Esperada A, recibida B.') },
  ],
  [
    { ok: false, causa: 'no_alcanzable', detalle: 'timed out' },
    { estado: 'RECONECTANDO', mensaje: expect.stringContaining('no responde en master.example:22') },
  ],
  [
    { ok: false, causa: 'config_invalida', detalle: 'Mala huella.' },
    { estado: 'DESCONECTADO', causa: 'sin_configurar', detalle: 'Mala huella.' },
  ],
])('no ssh starts while the host key is not pinned: %j', async (resultado, estado) => {
  const { procesos, arrancar } = montar({ prepararKnownHosts: async () => resultado });
  expect(await arrancar(70_000)).toMatchObject(estado);
  expect(procesos).toHaveLength(0);
});

test('a missing ssh, one that never connects and one that drops are each told, and tried again', async () => {
  const { mundo, procesos, lineas, pasan, arrancar } = montar();
  await arrancar();
  Object.assign(procesos[0] ?? {}, { pid: undefined });
  procesos[0]?.emit('error', Object.assign(new Error('spawn ssh ENOENT'), { code: 'ENOENT' }));
  procesos[0]?.emit('close', -2, null);
  expect(await pasan(0)).toMatchObject({ causa: 'sin_ssh', reintentos: 1 });

  mundo.abierto = false;
  expect(await pasan(26_000)).toMatchObject({ causa: 'master_inaccesible', detalle: 'Connection timed out' });
  mundo.abierto = true;
  const { ultimoContacto } = await pasan(5000 + 125_000);
  procesos[2]?.morir(RECHAZO);
  expect(await pasan(0)).toMatchObject({
    ...{ reintentos: 1, ultimoContacto, pid: null },
    mensaje: expect.stringMatching(/Huella de este equipo: SHA256:propia$/),
  });
  expect(lineas.slice(-3)).toEqual([
    'ssh terminó (código 255, señal null), estuvo conectado 2 min 5 s',
    `estado CONECTADO -> RECONECTANDO (causa: clave_rechazada — ${RECHAZO})`,
    'reintento 1 en 1 s',
  ]);
});

test.each([
  ['', 'tunel_zombi'],
  ['channel 2: open failed: connect failed: Connection refused', 'api_master_caida'],
])('the third failed check in a row reopens the tunnel; after %j the cause is %s', async (aviso, causa) => {
  const { mundo, procesos, pasan, arrancar } = montar();
  await arrancar(3000);
  mundo.sano = false;
  expect(await pasan(60_000)).toMatchObject({ estado: 'DEGRADADO', nivel: 'ambar', detalle: 'timeout' });
  mundo.sano = true;
  expect((await pasan(30_000)).estado).toBe('CONECTADO');

  mundo.sano = false;
  procesos[0]?.stderr.emit('data', aviso);
  expect(await pasan(90_000)).toMatchObject({ estado: 'RECONECTANDO', causa });
  // The next one is ready but unhealthy: it is not green first, and its recovery forgets no failure.
  expect((await pasan(4000)).estado).toBe('DEGRADADO');
  mundo.sano = true;
  expect(await pasan(30_000)).toMatchObject({ estado: 'CONECTADO', reintentos: 1 });
  expect(procesos.map(({ vivo }) => vivo)).toEqual([false, true]);
});

test('changed settings reopen the tunnel at the next check, once and without a wait', async () => {
  const { cfg, procesos, vistos, pasan, arrancar } = montar();
  await arrancar(3000);
  Object.assign(cfg, { firma: 'otra', ajustes: { ...cfg.ajustes, puertoAsignado: 9002 } });
  expect(await pasan(30_000)).toMatchObject({ estado: 'CONECTANDO', reintentos: 0 });
  await pasan(120_000);
  expect(procesos.map(({ vivo }) => vivo)).toEqual([false, true]);
  expect(procesos[1]?.argumentos).toContain('127.0.0.1:9002:127.0.0.1:4001');
  expect(vistos.map(({ estado }) => estado)).not.toContain('RECONECTANDO');
});

test('a busy local port is changed at once, five times in a cycle', async () => {
  const { mundo, procesos, pasan, arrancar } = montar();
  mundo.muerte = PUERTO_OCUPADO;
  expect(await arrancar()).toMatchObject({
    reintentos: 1,
    mensaje: expect.stringMatching(/50005 .* tras 5 intentos/),
  });
  await pasan(1000);
  const locales = procesos.map(({ argumentos }) => Number(argumentos.at(-2)?.split(':')[1]) % 100);
  expect(locales).toEqual([1, 1, 2, 3, 4, 5, 5, 6, 7, 8, 9, 10]);
});

test.each<[string, LecturaAjustes['puertoLocalOrigen'], Partial<DependenciasSupervisor>, string]>([
  ['typed by hand', 'manual', {}, 'fijado a mano'],
  [
    'for which no other is found',
    'auto',
    { elegirPuertoLibre: () => Promise.reject(new Error('no')) },
    '3001',
  ],
])('a busy local port %s is a plain failure', async (_caso, origen, sustitutos, dice) => {
  const { cfg, mundo, procesos, arrancar } = montar(sustitutos);
  cfg.puertoLocalOrigen = origen;
  mundo.muerte = PUERTO_OCUPADO;
  expect(await arrancar()).toMatchObject({
    causa: 'puerto_local_ocupado',
    mensaje: expect.stringContaining(dice),
  });
  expect([procesos.length, cfg.ajustes.localPort]).toEqual([1, 3001]);
});

test.each([
  ['prepararKnownHosts', '', { ok: true }],
  ['diagnosticarRed', 'Connection refused', 'dns'],
  ['elegirPuertoLibre', PUERTO_OCUPADO, 50_001],
  ['salud', '', { ok: false }],
])('a late answer of %s to an attempt that was stopped changes nothing', async (paso, muerte, tardia) => {
  const { promise, resolve } = Promise.withResolvers<unknown>();
  const { supervisor, cfg, mundo, procesos, vistos, pasan, arrancar } = montar({ [paso]: () => promise });
  mundo.muerte = muerte;
  await arrancar(3000);
  await supervisor.detener();
  const antes = [procesos.length, vistos.length, 3001];
  resolve(tardia);
  expect(await pasan(300_000)).toMatchObject({ estado: 'DESCONECTADO', causa: 'detenido' });
  expect([procesos.length, vistos.length, cfg.ajustes.localPort]).toEqual(antes);
  expect(procesos.filter(({ vivo }) => vivo)).toEqual([]);
});

test('neither a listener that throws nor an ssh deaf to its kill leaves the supervisor stuck', async () => {
  const { supervisor, procesos, pasan, arrancar } = montar();
  supervisor.on('estado', () => {
    throw new Error('disco lleno');
  });
  expect((await arrancar(3000)).estado).toBe('CONECTADO');
  Object.assign(procesos[0] ?? {}, { kill: () => true });
  void supervisor.detener();
  expect((await pasan(2000)).causa).toBe('detenido');
});

test.skipIf(process.platform === 'win32')('a PC that has lost OpenSSH is told so', async () => {
  const dir = carpetaDePrueba();
  vi.stubEnv('PATH', dir);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { supervisor } = montar({
    prepararKnownHosts: () =>
      prepararKnownHosts({ host: '127.0.0.1', huellaEsperada: PAQUETE.host_key_fingerprint, dir }),
  });
  supervisor.iniciar();
  expect(await once(supervisor, 'estado')).toMatchObject([{ nivel: 'rojo', causa: 'sin_ssh' }]);
});
