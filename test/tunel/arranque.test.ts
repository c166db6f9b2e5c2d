// The principal's wait for the central server before it opens.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CausaTunel } from '../../comun/tipos/tunel.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { ultimaConexionCorrecta } from '../../server/services/equipos/enlaceMaster.ts';
import { amueblarCarta } from '../elenco/carta.ts';
import { abrirOtroPc } from '../elenco/copias.ts';
import { crearRelojDePrueba, type RelojDePrueba } from '../elenco/reloj.ts';
import { abrirRestaurante, type Restaurante } from '../elenco/restaurante.ts';
import { enlaceCon, generarPar } from '../elenco/ssh.ts';
import { abrirCentral, type Central, llamadasDelEnlace, tunelDe } from '../terceros/central.ts';

/** They serve as the server's host key too. */
const claves = generarPar();
let local: Restaurante;
let central: Central;
let reloj: RelojDePrueba;
let hayInternet: boolean;
let sondeos: string[];
/**
 * Stands for the second step of the start. It is made once for all the tests, so its calls are
 * cleared before each.
 */
const paso2 = vi.fn(async () => {});

beforeEach(async () => {
  reloj = crearRelojDePrueba();
  central = await abrirCentral();
  hayInternet = true;
  sondeos = [];
  paso2.mockClear();
  // An attempt is noted before it can fail, so `sondeos` also counts those without internet. A 404
  // is enough of an answer, since it shows that the server was reached.
  const fetchFn: typeof fetch = async (url) => {
    sondeos.push(String(url));
    if (!hayInternet) throw new Error('sin red');
    return new Response(null, { status: 404 });
  };
  const alta = { keyscan: async () => `master.example ${claves.publica}` };
  local = await abrirRestaurante({ versionDelCascaron: '1.0.0', enlace: { reloj, fetchFn, alta } });
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await local.cerrar();
});

/** The PC is enrolled and starts again; with a cause, its tunnel does not come up. */
async function arrancar(causa?: CausaTunel): Promise<void> {
  central.enlazar(local);
  await reiniciar(causa);
}

/**
 * Reopening gives a new restaurant with a new app, so `local` is replaced and the played second
 * step is put in again. The cause is forced after the start has settled, or the start's own work
 * could overwrite it.
 */
async function reiniciar(causa?: CausaTunel): Promise<void> {
  local = await local.reabrir();
  local.servidor.app.set('puertaDeActualizacion', { iniciarComprobacionDeArranque: paso2 });
  await local.todoHecho();
  if (causa) tunelDe(local).supervisor.pasarA('RECONECTANDO', causa);
}

const estado = () => local.persona('Ana').lograr('GET', '/api/arranque/master');
const pulsar = (boton: string) => local.persona('Ana').post(`/api/arranque/master/${boton}`);

test('a PC that is not enrolled, or that runs for development, does not wait', async () => {
  expect(await estado()).toMatchObject({ fase: 'no_aplica', bloquea: false });
  expect(await pulsar('listo')).toMatchObject({
    status: 409,
    cuerpo: { codigo: 'NO_ACTIVADO', fase: 'no_aplica' },
  });
  vi.stubEnv('TAVOL_DESARROLLO', '1');
  await arrancar();
  expect([(await estado()).fase, sondeos]).toEqual(['no_aplica', []]);
  // Both variables are set by now: `TAVOL_ARRANQUE` brings back the wait that `TAVOL_DESARROLLO`
  // had taken away.
  vi.stubEnv('TAVOL_ARRANQUE', 'si');
  await arrancar();
  expect(await estado()).toMatchObject({ fase: 'comprobando', bloquea: true });
});

// The last column is the millisecond at which the program opens: one before it the phase is still
// `comprobando`. In the first two rows a working tunnel ends the wait. In the third the server's
// answer is enough, but only after the tunnel has had some 20 seconds.
test.each([
  ['the server answers and accepts the heartbeat', true, undefined, 300],
  ['only the tunnel gets through', false, undefined, 2000],
  ['the server answers and the tunnel says nothing', true, 'fallo_reenvio', 20_100],
] as const)('it opens, and starts the second step once, when %s', async (_, internet, causa, ms) => {
  hayInternet = internet;
  await arrancar(causa);
  const pantalla = await local.pantalla();
  await reloj.avanzar(ms - 1);
  expect(await pulsar('abrir-sin-conexion')).toMatchObject({ status: 409, cuerpo: { fase: 'comprobando' } });
  await reloj.avanzar(1);
  expect(await pantalla.espera('arranque:master')).toMatchObject({ fase: 'ok', bloquea: false });
  await reloj.avanzar(120_000);
  expect([(await pulsar('reintentar')).cuerpo.fase, (await pulsar('listo')).status]).toEqual(['ok', 200]);
  // Two more minutes and two more touches have added neither a probe nor a second start of the
  // next step.
  expect([sondeos, paso2.mock.calls.length]).toEqual([['https://master.example/'], 1]);
});

test('without an answer it opens by itself after a minute, and pushes the link until that is back', async () => {
  hayInternet = false;
  await arrancar('sin_internet');
  const pantalla = await local.pantalla();
  await reloj.avanzar(59_000);
  // Thirty probes fit one at once and one every two seconds, the last of them at second 58.
  expect([await estado(), sondeos.length]).toMatchObject([{ fase: 'comprobando', segundos: 59 }, 30]);
  await reloj.avanzar(1000);
  expect(await estado()).toMatchObject({ fase: 'abierta_sin_conexion', bloquea: false });
  expect((await pantalla.espera('arranque:master')).motivo).toBe(
    'No hay conexión a internet en este equipo.',
  );
  expect((await local.persona('PC').get('/api/terminal/info')).cuerpo.alta).toBe(true);

  const empujar = vi.spyOn(tunelDe(local).supervisor, 'reintentarAhora');
  // The first push is swallowed, so the link stays down and a second is needed, which runs the
  // real method. The link is then back and the count stays at two.
  empujar.mockImplementationOnce(() => {});
  await reloj.avanzar(599_000);
  expect([empujar.mock.calls.length, llamadasDelEnlace(central)]).toEqual([1, []]);
  await reloj.avanzar(700_000);
  expect([empujar.mock.calls.length, (await estado()).fase]).toEqual([2, 'abierta_sin_conexion']);
  expect(paso2).not.toHaveBeenCalled();
});

test('a server that answered late keeps the program closed until somebody decides', async () => {
  hayInternet = false;
  await arrancar('fallo_reenvio');
  await reloj.avanzar(49_000);
  // An answer at second 49 rules out the opening after a minute: the network works and the link
  // does not, so the program waits for a decision.
  hayInternet = true;
  await reloj.avanzar(120_000);
  expect(await estado()).toMatchObject({ fase: 'sin_conexion', puedeAbrirSinConexion: true });
  // Not awaited yet, because the answer comes when the check ends and the check needs the clock to
  // move. Waiting for `comprobando` makes sure that it has begun before the 300 milliseconds pass.
  const reintento = pulsar('reintentar');
  await vi.waitFor(async () => expect((await estado()).fase).toBe('comprobando'), 30_000);
  await reloj.avanzar(300);
  expect((await reintento).cuerpo.fase).toBe('ok');
});

test.each([true, false])(
  'a refused PC stays closed until it is enrolled again (internet: %s)',
  async (internet) => {
    central.revocado = true;
    hayInternet = internet;
    setConfig(local.db, 'master_ultimo_ok', '2026-01-01 00:00:00');
    await arrancar();
    await reloj.avanzar(120_000);
    // Unlike a missing connection, a refusal by the central server cannot be passed over with this
    // button.
    expect(await pulsar('abrir-sin-conexion')).toMatchObject({
      status: 409,
      cuerpo: {
        codigo: 'NO_PERMITIDO',
        rechazado: true,
        bloquea: true,
        motivo: expect.stringMatching(/^Este equipo ya no/),
      },
    });

    central.revocado = false;
    // Lifting the refusal is not enough, as the token has changed too and the PC must receive the
    // new one in a link. Once enrolled, the program opens without another touch.
    central.credenciales.token = 'token-nuevo';
    const nuevo = {
      token: 'token-nuevo',
      host_key_fingerprint: claves.huella,
      master_api_port: central.puerto,
    };
    await local.persona('Ana').lograr('POST', '/api/tunel/enrolar', { paquete: enlaceCon(claves, nuevo) });
    expect(await estado()).toMatchObject({ fase: 'sin_conexion', activando: true });
    while (tunelDe(local).enrolador.progreso().activo) await reloj.avanzar(500);
    await local.todoHecho();
    expect([(await estado()).fase, paso2.mock.calls.length]).toEqual(['ok', 1]);
  },
);

test('a mistaken refusal lasts until one touch asks again, before the program opens and after', async () => {
  central.revocado = true;
  setConfig(local.db, 'master_ultimo_ok', '2026-01-01 00:00:00');
  await arrancar();
  await reloj.avanzar(1000);
  central.revocado = false;
  // After a refusal the link asks nothing more by itself: eight hours later the count is the same,
  // though the server would accept again.
  const preguntas = llamadasDelEnlace(central).length;
  await reloj.avanzar(8 * 3_600_000);
  expect(await estado()).toMatchObject({ rechazado: true, puedeAbrirSinConexion: false });
  expect(llamadasDelEnlace(central)).toHaveLength(preguntas);
  const saludo = async () => (await local.persona('Ana').post('/api/terminal/contacto')).status;
  expect(await saludo()).toBe(409);
  const reintento = pulsar('reintentar');
  await vi.waitFor(async () => expect((await estado()).fase).toBe('comprobando'), 30_000);
  await reloj.avanzar(300);
  expect((await reintento).cuerpo).toMatchObject({ fase: 'ok', abiertoPeseAlRechazo: false });
  expect(await saludo()).toBe(200);

  central.revocado = true;
  // Thirty seconds let the open program run into the refusal. As the link then stops asking, the
  // mark lasts until the tunnel's own retry clears it.
  await reloj.avanzar(30_000);
  central.revocado = false;
  await reloj.avanzar(8 * 3_600_000);
  expect((await estado()).abiertoPeseAlRechazo).toBe(true);
  await local.persona('Ana').lograr('POST', '/api/tunel/reintentar');
  await reloj.avanzar(0);
  expect(await estado()).toMatchObject({ fase: 'ok', abiertoPeseAlRechazo: false });
});

test('a PC whose key is refused opens only when it is told to', async () => {
  await arrancar('clave_rechazada');
  await reloj.avanzar(120_000);
  expect(await estado()).toMatchObject({ bloquea: true, claveRechazada: true, rechazado: false });
  // A refused key is another case than `rechazado`: here the button does open the program, though
  // the second step is not started.
  expect((await pulsar('abrir-sin-conexion')).cuerpo).toMatchObject({
    bloquea: false,
    claveRechazada: false,
  });
  expect(paso2).not.toHaveBeenCalled();
});

test('a PC that is refused at its start sells nothing, but keeps the money that a card has paid', async () => {
  const { agua } = amueblarCarta(local.db);
  const pedido = { mesa_numero: '4', items: [{ producto_id: agua.id, cantidad: 2 }] };
  const { id } = await local.persona('Ana').crearPedido(pedido);
  await arrancar('clave_rechazada');
  await reloj.avanzar(120_000);
  const ana = local.persona('Ana');
  // Counts how many of five actions are turned away: a new order, a new line, a cash payment, a QR
  // charge and a terminal's greeting.
  const rechazos = async () =>
    (
      await Promise.all([
        ana.post('/api/pedidos', { tipo: 'mesa', ...pedido }),
        ana.post(`/api/pedidos/${id}/items`, pedido.items[0]),
        ana.post(`/api/pedidos/${id}/cobros`, { importe: 100, metodo: 'efectivo' }),
        ana.post(`/api/pedidos/${id}/cobro-qr`, { importe: 100 }),
        ana.post('/api/terminal/contacto'),
      ])
    ).filter(({ cuerpo }) => cuerpo.codigo === 'PRINCIPAL_RECHAZADO').length;
  expect(await rechazos()).toBe(5);
  // A card payment is still written down, as its money has already been taken. The order comes to
  // 300, so 100 leaves 200 pending.
  expect((await ana.cobrarParte(id, 'tarjeta', { importe: 100 })).pendiente).toBe(200);
  // A new check does not lift it.
  const { supervisor } = tunelDe(local);
  // The retry now does no more than change the state, so the check stays open while the five
  // actions are tried. The refusal has to be put back by hand to end it.
  supervisor.reintentarAhora = () => supervisor.pasarA('CONECTANDO');
  const reintento = pulsar('reintentar');
  await vi.waitFor(async () => expect((await estado()).fase).toBe('comprobando'), 30_000);
  expect(await rechazos()).toBe(5);
  supervisor.pasarA('RECONECTANDO', 'clave_rechazada');
  await reloj.avanzar(300);
  await reintento;

  expect((await pulsar('abrir-sin-conexion')).cuerpo.abiertoPeseAlRechazo).toBe(true);
  expect(await rechazos()).toBe(0);
  // An attempt to connect proves nothing, so the mark stays until `CONECTADO`.
  supervisor.pasarA('CONECTANDO');
  expect((await estado()).abiertoPeseAlRechazo).toBe(true);
  supervisor.pasarA('CONECTADO');
  expect((await estado()).abiertoPeseAlRechazo).toBe(false);
});

test('a refusal that is taken back opens the start, and one that was not is remembered without internet', async () => {
  const saludo = async () => (await local.persona('PC').lograr('POST', '/api/terminal/contacto')).busca_otro;
  const admiteAltas = async () => (await local.persona('PC').get('/api/terminal/info')).cuerpo.alta;
  await arrancar('clave_rechazada');
  await reloj.avanzar(1000);
  expect((await estado()).claveRechazada).toBe(true);
  hayInternet = false;
  await reiniciar('sin_internet');
  await reloj.avanzar(60_000);
  // The refusal has outlived the restart. Without internet the program still opens after a minute,
  // but marked: it sends terminals to look for another principal and pairs no new ones.
  expect(await estado()).toMatchObject({ fase: 'abierta_sin_conexion', abiertoPeseAlRechazo: true });
  expect([await saludo(), await admiteAltas()]).toEqual([true, false]);

  hayInternet = true;
  await reiniciar('clave_rechazada');
  await reloj.avanzar(1000);
  expect((await estado()).bloquea).toBe(true);
  tunelDe(local).supervisor.pasarA('CONECTADO');
  await reloj.avanzar(300);
  await local.todoHecho();
  expect(await estado()).toMatchObject({ fase: 'ok', abiertoPeseAlRechazo: false });
  expect([await saludo(), await admiteAltas()]).toEqual([undefined, true]);
});

test('a revoked link that a copy has brought to a PC without one does not stop its sale', async () => {
  central.enlazar(local);
  setConfig(local.db, 'master_ultimo_ok', '2026-01-01 00:00:00');
  amueblarCarta(local.db);
  const { ruta } = await local.persona('Ana').lograr('POST', '/api/backup/completa/ahora');
  // Revoked after the copy is made, so the copy carries a link that was still accepted when it was
  // saved.
  central.revocado = true;
  const enlace = { reloj, fetchFn: async () => new Response() };
  const pc = await abrirOtroPc({ versionDelCascaron: '1.0.0', enlace });
  await pc.local.persona('Eva').lograr('POST', '/api/backup/completa/restaurar', { ruta });
  // The second start shows that the decision is asked for again. This PC may open despite the
  // refusal because the link came with the copy and was not its own.
  for (let vez = 0; vez < 2; vez++) {
    await pc.reabrir();
    await reloj.avanzar(1000);
    const eva = pc.local.persona('Eva');
    expect(await eva.lograr('GET', '/api/arranque/master')).toMatchObject({
      rechazado: true,
      motivo: expect.stringContaining('que traía la copia'),
    });
    const pantalla = await pc.local.pantalla();
    expect((await eva.lograr('POST', '/api/arranque/master/abrir-sin-conexion')).bloquea).toBe(false);
    await eva.crearPedido({ items: [{ producto_id: 1 }] });
    // The notice does not come and go with each new try, which would move the sale under a finger.
    await reloj.avanzar(700_000);
    // The screen was opened before the touch, so the one event is that of the opening, and 700
    // seconds of further tries have added none.
    const estados = pantalla.eventos.filter(({ nombre }) => nombre === 'arranque:master');
    expect(estados.map(({ datos }) => datos.abiertoPeseAlRechazo)).toEqual([true]);
  }
});

// The stored moment names no zone and is read as UTC. It goes before the enrolment date, here a
// year older, while text that is no date, such as 'ayer', gives way to it.
test.each([
  ['2020-01-01 00:00:00', '2019-01-01T00:00:00.000Z', Date.UTC(2020, 0, 1)],
  ['ayer', '2019-01-01T00:00:00.000Z', Date.UTC(2019, 0, 1)],
  ['', '', null],
])('the last good connection with %j and the enrolment at %j', (ultimoOk, alta, instante) => {
  setConfig(local.db, 'master_ultimo_ok', ultimoOk);
  setConfig(local.db, 'tunel_alta_en', alta);
  expect(ultimaConexionCorrecta(local.db)).toBe(instante);
});
