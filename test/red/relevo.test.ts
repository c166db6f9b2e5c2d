// Two programs: a terminal pairs, watches its principal and takes over when it is lost.

import dns from 'node:dns/promises';
import { once } from 'node:events';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { beforeEach, describe, expect, type Mock, onTestFinished, test, vi } from 'vitest';
import type { EstadoRelevo } from '../../comun/tipos/puente.ts';
import { abrirArchivo, type Base } from '../../server/db/sqlite.ts';
import { exigirParte, parteDe } from '../../server/partes.ts';
import { getConfig, setConfig } from '../../server/services/config/configService.ts';
import {
  fijarDudaDePrincipal,
  masterConfigurado,
  olvidarEnlace,
} from '../../server/services/equipos/enlaceMaster.ts';
import { hashSecreto } from '../../server/services/personal/secretos.ts';
import { guardarCopias } from '../elenco/copias.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { encenderPc, type Pc, tenderCable, URL_DE_RELEVO } from '../elenco/pcs.ts';
import { abrirRestaurante, crearPersona } from '../elenco/restaurante.ts';
import { enlaceCon, generarPar } from '../elenco/ssh.ts';
import { abrirCentral, type Central, negar, tunelDe } from '../terceros/central.ts';

abrirEnCadaPrueba();

/**
 * The server's pair is used twice: its public key is what `keyscan` answers and its fingerprint
 * comes with the redeemed link. The two must belong together for the host to be recognised.
 */
const [delPc, delServidor] = [generarPar(), generarPar()];
const RELEVO = 'POST /api/reparto/relevo';
/**
 * The permit is made out to `m-barra`, the terminal that the code K7M2QX9A stands for. A permit
 * naming only other terminals is no permit for this one.
 */
const PERMISOS = { activo: true, minutos: 5, terminales: [{ id: 'm-barra', token: 'tok-de-relevo' }] };
const PERMITIDO = {
  permitido: true,
  principal_ausente_s: 400,
  ultima_copia: { recibida: '2026-11-27T10:00:00Z' },
};

let central: Central;
let cable: Awaited<ReturnType<typeof tenderCable>>;
let pc: Pc;

/**
 * The default `pc` is read at each call, so it is the PC of the running test. `datos` comes last
 * and can replace any field with a wrong one.
 */
const emparejar = (quien = pc, datos = {}) =>
  quien.cascaron.llamar('posConfig.altaTerminal', {
    ip: cable.ip,
    puerto: cable.puerto,
    codigo: 'K7M2QX9A',
    nombre: 'Barra',
    ...datos,
  });
const estado = () => pc.cascaron.llamar('posRelevo.estado') as Promise<EstadoRelevo>;
const tomar = (pin?: string) => pc.cascaron.llamar('posRelevo.tomar', pin);
/**
 * One cycle is 20 seconds of the PC's own clock, so three cycles are a minute.
 */
const ciclos = (cuantos: number) => pc.reloj.avanzar(cuantos * 20_000);
/** On a busy machine an answer may come too late for a search: the terminal looks again, and so does the test. */
async function buscarHasta(hecho: () => boolean): Promise<void> {
  // At least 40 seconds pass before the first look. The loop has no limit of its own: if the thing
  // never happens, the test's timeout ends it.
  do await ciclos(2);
  while (!hecho());
}
const mudado = () => pc.ajustes().ip_servidor === '127.0.0.77';
const baseDelPc = () => pc.servidor?.db as Base;

/**
 * The permit goes from the central server to the principal with this heartbeat, and to the
 * terminal only at its next contact. Tests therefore let a cycle pass before they look at the
 * terminal.
 */
async function repartir(relevo: unknown): Promise<void> {
  central.estado.terminales = { relevo };
  await central.latido();
}

beforeEach(async () => {
  setConfig(local.db, 'local_nombre', 'Casa Pepa');
  central = await abrirCentral(local);
  guardarCopias(central);
  central.codigos.set('K7M2QX9A', 'm-barra');
  central.atender(`${RELEVO}/estado`, () => PERMITIDO);
  // The terminal reaches the principal only through this cable. Unplugging it loses the principal
  // for the terminal while `local` goes on running and can still be asked and changed.
  cable = await tenderCable(local.url);
});

describe('pairing', () => {
  test('a check spends no code, and no wrong address is given it', async () => {
    pc = await encenderPc({ central, nuevo: true });
    const sinActivar = await abrirRestaurante();
    onTestFinished(sinActivar.cerrar);
    // Only the port is taken from the new cable; the address stays that of the usual one.
    const hacia = async (url: string) => ({ puerto: (await tenderCable(url)).puerto });
    const casos = [
      [{ ip: '192.168.1' }, 'DIRECCION_INVALIDA'],
      [{ ip: 'otro@127.0.0.2/x?' }, 'DIRECCION_INVALIDA'],
      [{ puerto: 70_000 }, 'PUERTO_INVALIDO'],
      [{ ip: 'localhost' }, 'ES_ESTE_EQUIPO'],
      [{ ip: '127.0.0.1' }, 'ES_ESTE_EQUIPO'],
      [{ ip: '127.0.0.9' }, 'SIN_PRINCIPAL'],
      [await hacia(`http://127.0.0.1:${central.puerto}`), 'NO_ES_PRINCIPAL'],
      [await hacia(sinActivar.url), 'PRINCIPAL_SIN_ACTIVAR'],
    ] as const;
    for (const [datos, codigo] of casos)
      expect(await emparejar(pc, datos)).toMatchObject({ ok: false, codigo });

    const comprobar = (codigo: string) =>
      pc.cascaron.llamar('posConfig.comprobarCodigoTerminal', { ip: cable.ip, puerto: cable.puerto, codigo });
    expect(await comprobar('AAAAAAAA')).toMatchObject({ codigo: 'CODIGO_INVALIDO', local: 'Casa Pepa' });
    expect(await comprobar('K7M2QX9A')).toMatchObject({ ok: true, local: 'Casa Pepa', reintento: false });
    // Neither the failed pairings nor the two checks have reached the request that spends the
    // code. That is why the same code still pairs on the next line.
    expect(central.llamadas('POST /api/slave/terminales')).toEqual([]);
    expect(await emparejar()).toMatchObject({ ok: true, terminal: { nombre: 'Barra' } });
  });

  test('a former principal counts what it never uploaded, keeps a copy and forgets its link', async () => {
    pc = await encenderPc({ central });
    const db = baseDelPc();
    // Remains of a link as a principal. The refused pairing below must leave it as it is, and the
    // successful one must clear it.
    for (const clave of ['tunel_master_host', 'slave_id', 'slave_token']) setConfig(db, clave, 'viejo');
    // With no upload noted, the three paid orders count and the pending one does not. Once an
    // upload at 10:00 is noted, only the one paid at 11:00 is left: a sale at the very moment of
    // the upload counts as uploaded.
    const pedidos = [
      ['pagado', '09:00'],
      ['pagado', '10:00'],
      ['pagado', '11:00'],
      ['pendiente', '11:00'],
    ];
    for (const [pago = '', hora] of pedidos)
      db.sql
        .run`INSERT INTO pedidos (tipo, estado_pago, pagado_at) VALUES ('mesa', ${pago}, ${`2026-11-27 ${hora}:00`})`;
    db.exec(`INSERT INTO fichajes (id, usuario_id, usuario_nombre, tipo, fecha_hora)
        VALUES ('f1', 1, 'Eva', 'entrada', '2026-11-27T11:30:00.000Z');
      INSERT INTO fichajes_camareros (id, camarero_id, camarero_nombre, tipo, fecha_hora)
        VALUES ('f2', 1, 'Luis', 'entrada', '2026-11-27T08:00:00.000Z')`);
    const resumen = () => pc.cascaron.llamar('posConfig.resumenSalida');
    expect(await resumen()).toEqual({ desde: null, ventas: 3, fichajes: 2 });
    // This mark has a `T` between date and time, while `pagado_at` has a space, which sorts before
    // it. Compared as plain text, the sale of 11:00 would pass for older than this and the count
    // would be 0.
    setConfig(db, 'copia_nube_ultimo_ok', '2026-11-27T10:00:00.000Z');
    expect(await resumen()).toMatchObject({ ventas: 1, fichajes: 1 });

    // It knows itself under any address.
    const { puerto } = await tenderCable(`http://127.0.0.1:${pc.ajustes().puerto}`);
    expect(await emparejar(pc, { puerto })).toMatchObject({ codigo: 'ES_ESTE_EQUIPO' });
    expect(masterConfigurado(db)).toBe(true);

    expect(await emparejar()).toMatchObject({ ok: true });
    expect(getConfig(db, 'slave_token')).toBe('');
    const carpeta = join(pc.carpetaDatos, 'antes-de-pasar-a-terminal');
    const nombre = readdirSync(carpeta).find((uno) => /^pos-\d{4}-\d\d-\d\d_\d{6}\.db$/.test(uno)) ?? '';
    const copia = abrirArchivo(join(carpeta, nombre));
    // The copy holds all four orders, the unpaid one included, though the summary counts only
    // sales.
    expect(copia.sql.all`SELECT id FROM pedidos`).toHaveLength(4);
    copia.close();
  });
});

/**
 * It leaves `pc` as a paired terminal with a permit. The permit is handed out before the second
 * start, so the program that comes up paired can collect it from the principal.
 */
async function hacerTerminal(): Promise<void> {
  const enlace = { alta: { keyscan: async () => `master.example ${delServidor.publica}` } };
  pc = await encenderPc({ central, nuevo: true, enlace });
  await emparejar();
  await repartir(PERMISOS);
  await pc.encender();
  await ciclos(0);
}

/** A stranger who says what the principal tells anybody, yes to everything else, and where to hand over. */
async function imitarPrincipal(ip: string, id = 'local-1'): Promise<IncomingMessage[]> {
  // The answer to a GET is the real principal's own, with only the id replaced, so nothing in it
  // but the id can give the stranger away.
  const info = JSON.stringify({ ...(await ana.lograr('GET', '/api/terminal/info')), id });
  const relevo = { id: 'x', token: 'x', url: 'https://otro.example', slave_id: 'otro-local', minutos: 1 };
  // It agrees to whatever is posted, with an invented proof and a permit of its own. If the
  // terminal believed it, its minutes would turn from 5 to 1 and its handover would go to another
  // address.
  const dice = JSON.stringify({ ok: true, pruebas: ['inventada'], slave_id: 'otro-local', relevo });
  // The caller gets this same list and requests are added as they come, so a test can wait for one
  // to appear.
  const oido: IncomingMessage[] = [];
  const extrano = createServer((req, res) => {
    oido.push(req);
    res.end(req.method === 'GET' ? info : dice);
  });
  // It listens on the cable's port, so at the cable's own address it can start only after the
  // cable is unplugged.
  await once(extrano.listen(cable.puerto, ip), 'listening');
  onTestFinished(() => void extrano.close());
  return oido;
}

describe('the watch', () => {
  beforeEach(hacerTerminal);

  test('the permit follows the central server, and outlives a principal that cannot read it', async () => {
    expect(await estado()).toMatchObject({
      fase: 'normal',
      sinPermiso: false,
      minutos: 5,
      pinRequerido: false,
    });
    // The permit's token must not be readable in the settings file.
    expect(readFileSync(pc.fichero, 'utf8')).not.toContain('tok-de-relevo');
    expect((await ana.post('/api/terminal/contacto')).cuerpo).not.toHaveProperty('relevo');

    // With the table renamed the principal cannot read the permit. Not being able to tell is not
    // the same as having none, so the terminal keeps its 5 minutes and does not learn of the 9.
    // The name is put back before the next cases.
    local.db.exec('ALTER TABLE supervisor_ajustes RENAME TO ilegible');
    await repartir({ ...PERMISOS, minutos: 9 });
    await ciclos(1);
    expect(await estado()).toMatchObject({ sinPermiso: false, minutos: 5 });
    local.db.exec('ALTER TABLE ilegible RENAME TO supervisor_ajustes');

    // Each block is followed by the minutes that the terminal must end up with, `null` for no
    // permit. 9.4 is rounded to 9, while 5000 is out of range and gives 5. A plain `http` address
    // makes the whole permit void, as does a list without this terminal.
    for (const [bloque, minutos] of [
      [{ ...PERMISOS, minutos: 9.4 }, 9],
      [{ ...PERMISOS, url: 'http://master.example/relevo' }, null],
      [{ ...PERMISOS, minutos: 5000, url: `${URL_DE_RELEVO}/` }, 5],
      [{ ...PERMISOS, terminales: [{ id: 'm-otro', token: 'suyo' }] }, null],
      [PERMISOS, 5],
      [null, null],
    ] as const) {
      await repartir(bloque);
      await ciclos(1);
      expect(await estado()).toMatchObject({ sinPermiso: minutos === null, minutos });
    }
    cable.quitar();
    await ciclos(4);
    expect(await estado()).toMatchObject({ fase: 'sin_principal' });
    // The last block took the permit away, so even with its principal gone the terminal asks the
    // central server nothing about a handover.
    expect(central.llamadas(`${RELEVO}/*`)).toEqual([]);
  });

  test('the handover is offered only while the principal is gone and the central server allows it', async () => {
    // The phases in the order in which they were broadcast, so a change that lasts less than a
    // cycle is seen too.
    const fases = () => pc.cascaron.difundidos.map(([, uno]) => (uno as EstadoRelevo).fase);
    cable.quitar();
    // After two cycles, 40 seconds, nothing has been broadcast and a handover is refused. It takes
    // the third to count the principal as lost.
    await ciclos(2);
    expect([fases(), await tomar()]).toMatchObject([[], { codigo: 'NO_DISPONIBLE' }]);
    await ciclos(1);
    expect(await estado()).toMatchObject({ ausenteS: 400, ultimaCopia: PERMITIDO.ultima_copia });
    expect(central.llamadas(`${RELEVO}/estado`).map(({ cuerpo }) => cuerpo)).toEqual([
      { slave_id: 'local-1', terminal_id: 'm-barra', token: 'tok-de-relevo' },
    ]);

    // `atender` returns a function that takes the answer away again, and the earlier one, which
    // permits, is back in force.
    const quitar = central.atender(`${RELEVO}/estado`, () => ({ permitido: false }));
    await ciclos(1);
    quitar();
    await ciclos(1);
    // No phase is added after this one: a central server that does not answer leaves the offer
    // standing, while one that says no withdraws it.
    central.cerrar();
    await ciclos(1);
    expect(fases()).toEqual(['sin_principal', 'puede_relevar', 'sin_principal', 'puede_relevar']);

    // A principal that refuses this terminal is alive all the same.
    await ana.lograr('POST', '/api/terminal/1/revocar');
    await cable.enchufar();
    await ciclos(1);
    expect(fases().at(-1)).toBe('normal');
  });

  test('it finds its own principal at a new address, and never takes another restaurant for it', async () => {
    cable.quitar();
    const oido = await imitarPrincipal('127.0.0.5');
    await cable.enchufar('127.0.0.77');
    setConfig(local.db, 'slave_id', 'otro-local');
    // Waiting for the request for a proof makes sure that the stranger was really considered.
    // Otherwise the unchanged address could just mean that the search had not begun.
    await buscarHasta(() => oido.some(({ url }) => url === '/api/terminal/prueba'));
    expect(pc.ajustes().ip_servidor).toBe('127.0.0.2');
    expect(oido.filter(({ headers }) => headers['x-terminal-token'])).toEqual([]);
    setConfig(local.db, 'slave_id', 'local-1');
    await buscarHasta(mudado);
    expect(await pc.cascaron.fin).toBe('reinicio');
    expect(pc.ajustes()).toMatchObject({ modo: 'cliente', ip_servidor: '127.0.0.77', puerto: cable.puerto });
  });

  test.each([
    ['copies its words', 'local-1', { fase: 'normal' }],
    [
      'is a neighbour',
      'otro-local',
      { fase: 'sin_principal', mensaje: expect.stringContaining('contesta otro equipo') },
    ],
  ])(
    'whoever takes the usual address and %s gets neither its token nor its trust, and it looks for its own',
    async (_, id, mientras) => {
      // With the permit refused, a lost principal stays at `sin_principal` and does not go on to
      // `puede_relevar`.
      central.atender(`${RELEVO}/estado`, () => ({ permitido: false }));
      cable.quitar();
      const oido = await imitarPrincipal('127.0.0.2', id);
      await ciclos(3);
      // Whoever copies the id is enough for the phase `normal`, but the minutes stay at 5, so the
      // permit it offers was not taken.
      expect(await estado()).toMatchObject({ ...mientras, minutos: 5 });
      await cable.enchufar('127.0.0.77');
      await buscarHasta(mudado);
      expect(oido.filter(({ headers }) => headers['x-terminal-token'])).toEqual([]);
    },
  );

  test.each([
    ['127.0.0.77', ['127.0.0.9', '127.0.0.5', '127.0.0.77']],
    ['::1', ['127.0.0.9', '::1']],
  ])('a principal whose name has several numbers is greeted at its own, %s', async (ip, numeros) => {
    const resolver = vi.spyOn(dns, 'lookup') as Mock;
    resolver.mockResolvedValue(numeros.map((address) => ({ address })));
    // Named imports of a built-in module keep the old function until this call passes the spy on
    // to them. After the restore it is needed again, or the spy would stay in use there.
    syncBuiltinESMExports();
    onTestFinished(() => {
      resolver.mockRestore();
      syncBuiltinESMExports();
    });
    cable.quitar();
    await imitarPrincipal('127.0.0.5');
    await cable.enchufar(ip);
    // The settings hold a name instead of a number from here on, and the program has to start
    // again to read it.
    writeFileSync(pc.fichero, JSON.stringify({ ...pc.ajustes(), ip_servidor: 'pc-caja' }));
    await pc.encender();
    await repartir({ ...PERMISOS, minutos: 9 });
    await ciclos(1);
    // The 9 minutes can only have come from the real principal, since the stranger offers 1. Being
    // listed earlier has not helped it.
    expect(await estado()).toMatchObject({ fase: 'normal', minutos: 9 });
  });

  test('a principal that proves itself is not taken for lost, though its answer is late or its copy is old', async () => {
    const deVerdad = fetch;
    const red = vi
      .spyOn(globalThis, 'fetch')
      .mockImplementation((url, opciones) =>
        String(url).endsWith('/contacto') ? Promise.reject(new Error('tarde')) : deVerdad(url, opciones),
      );
    onTestFinished(() => red.mockRestore());
    await ciclos(4);
    expect(await estado()).toMatchObject({ fase: 'normal', minutos: 5 });
    // The copy is older than the pairing.
    local.db.exec("UPDATE terminales SET secreto = NULL, token_hash = 'otro'");
    await ciclos(4);
    // The principal has neither the secret nor the right token hash for this terminal any more,
    // and is still not taken for lost.
    expect(await estado()).toMatchObject({ fase: 'normal', minutos: 5 });
  });

  test('updated since it paired, it still finds its principal, which gives it the secret that it lacks', async () => {
    // The secret is removed on both sides, here and in the settings file below, as if the pairing
    // had been made without one.
    local.db.exec('UPDATE terminales SET secreto = NULL, secreto_guardado = 0');
    const { terminal_secreto: _, ...deAntes } = pc.ajustes();
    writeFileSync(pc.fichero, JSON.stringify(deAntes));
    cable.quitar();
    await pc.encender();
    await cable.enchufar('127.0.0.77');
    await buscarHasta(mudado);
    // The move itself is made without the secret. It arrives only with the first contact after the
    // restart, and the principal then notes that the terminal has stored it.
    expect([await pc.cascaron.fin, pc.ajustes().terminal_secreto]).toEqual(['reinicio', undefined]);
    await pc.encender();
    await ciclos(1);
    expect(pc.ajustes()).toMatchObject({ ip_servidor: '127.0.0.77', terminal_secreto: expect.any(String) });
    expect(local.db.sql.get`SELECT secreto_guardado FROM terminales`).toEqual({ secreto_guardado: 1 });
  });

  test.each([
    ['closed', { fase: 'sin_principal', mensaje: expect.stringContaining('buscando el nuevo') }],
    ['open, since it found no internet', { fase: 'normal' }],
  ])('it leaves a principal that has been replaced, and is %s, for the new one', async (como, mientras) => {
    central.atender(`${RELEVO}/estado`, () => ({ permitido: false }));
    const nuevo = await abrirRestaurante();
    onTestFinished(nuevo.cerrar);
    // As the copy with which it took over brought it.
    const fila = local.db.sql.get`SELECT * FROM terminales` as Record<string, string>;
    // The whole row is copied with one placeholder per column, so the new principal knows the
    // terminal with the same token and secret as the old one.
    nuevo.db
      .prepare(`INSERT INTO terminales VALUES (${Object.keys(fila).map(() => '?')})`)
      .run(...Object.values(fila));
    const otro = await tenderCable(nuevo.url);
    otro.quitar();
    otro.puerto = cable.puerto;

    tunelDe(local).supervisor.pasarA('RECONECTANDO', 'clave_rechazada');
    // Two ways for the old principal to be in doubt: it is marked as rejected and so closed, or it
    // stays open but admits that there may be another. The terminal must look for the new one in
    // both.
    if (como === 'closed') fijarDudaDePrincipal(local.db, 'rechazado');
    else vi.spyOn(exigirParte(local.servidor.app, 'arranque'), 'puedeHaberOtro').mockReturnValue(true);
    // The new principal is not plugged in yet, so this shows what the terminal says while it is
    // still looking.
    await ciclos(1);
    expect(await estado()).toMatchObject(mientras);

    await otro.enchufar('127.0.0.77');
    central.enlazar(nuevo);
    await central.latido();
    await buscarHasta(mudado);
    expect(await pc.cascaron.fin).toBe('reinicio');
    expect(pc.ajustes()).toMatchObject({ modo: 'cliente', ip_servidor: '127.0.0.77' });
  });

  test('the supervisor PIN guards the handover, and each refusal is told', async () => {
    local.db.sql
      .run`INSERT INTO supervisor_ajustes (clave, valor) VALUES ('pin_supervisor', ${hashSecreto('4321')})`;
    // The cycle must come before the cable is pulled: the terminal learns from its principal that
    // a PIN is needed and could not ask later.
    await ciclos(1);
    cable.quitar();
    await ciclos(3);
    expect(await tomar()).toMatchObject({ codigo: 'PIN_REQUERIDO' });
    // Of two attempts at once only the first is judged; the other is turned away although its PIN
    // is right. Guesses sent together therefore do not get round the count of five.
    expect(await Promise.all([tomar('0000'), tomar('4321')])).toMatchObject([
      { codigo: 'PIN_INCORRECTO', intentosRestantes: 4 },
      { codigo: 'NO_DISPONIBLE' },
    ]);
    // With `0000` these make five wrong PINs, so the next attempt is refused even with the right
    // one, and nothing reaches the central server.
    for (const pin of ['0001', '0002', '0003', '0004']) await tomar(pin);
    expect(await tomar('4321')).toMatchObject({ error: 'Demasiados intentos. Espera 5 min.' });
    expect(central.llamadas(`${RELEVO}/solicitar`)).toEqual([]);
    // 15 cycles of 20 seconds are 300 seconds, just the 5 minutes of waiting.
    await ciclos(15);

    // After a refusal the offer stands and can be tried again, save when the central server says
    // that the principal is active: then the phase goes back to `normal`.
    for (const [respuesta, codigo, fase] of [
      [negar(409, 'RELEVO_EN_CURSO'), 'RELEVO_EN_CURSO', 'puede_relevar'],
      [negar(403, 'NO'), 'PERMISO_NO_VALIDO', 'puede_relevar'],
      [negar(429, 'NO'), 'ESPERA', 'puede_relevar'],
      [
        Response.redirect(`http://127.0.0.1:${central.puerto}/otra`, 307),
        'SOLICITUD_FALLIDA',
        'puede_relevar',
      ],
      [Response.json({ code: 'PRINCIPAL_ACTIVO' }, { status: 409 }), 'PRINCIPAL_ACTIVO', 'normal'],
    ] as const) {
      central.atender(`${RELEVO}/solicitar`, () => respuesta);
      expect([await tomar('4321'), await estado()]).toMatchObject([{ ok: false, codigo }, { fase }]);
    }
    // A 307 asks for the same POST, body included, to be sent to the new address. The terminal
    // must fail instead of following it.
    expect(central.llamadas('POST /otra')).toEqual([]);
    expect(pc.ajustes().modo).toBe('cliente');
  });
});

describe('the take-over', () => {
  const CANJE = `${RELEVO}/canjear`;
  const DESCARGA = 'GET /api/slave/backup/latest';
  // The one code that can be redeemed. A new request replaces it and redeeming it clears it, so an
  // old or used code gets 410.
  let vigente: string | undefined;
  const nuevoPrincipal = () => crearPersona(`http://127.0.0.1:${pc.ajustes().puerto}`, 'Eva', {});

  /** The program starts, and is killed when that request has reached the central server and got no answer. */
  async function morirEn(ruta: string, antes = async () => {}): Promise<void> {
    const tarde = Promise.withResolvers<Response>();
    const quitar = central.atender(ruta, () => tarde.promise);
    // The wait is set up before the program starts, since the request may arrive while it is still
    // starting.
    const llega = central.espera(ruta);
    await pc.encender();
    await llega;
    await antes();
    pc.apagar();
    quitar();
    // The held request is answered only after the program is dead, so the answer cannot reach it
    // and the central server is left with nothing open.
    tarde.resolve(negar(503, 'TARDE'));
  }

  /** It moves the clock until the screens are told of a failure. */
  async function fallar(): Promise<string> {
    await pc.encender();
    const emitido = vi.spyOn(pc.servidor?.io ?? { emit() {} }, 'emit');
    // Each attempt moves the clock ten seconds and looks at the latest progress. While there is
    // none yet, taking it apart throws, which simply counts as one more attempt to come.
    return vi.waitFor(async () => {
      await pc.reloj.saltar(10_000);
      const [, progreso] = emitido.mock.calls.findLast(
        ([nombre]) => nombre === 'relevo:principal',
      ) as unknown[];
      expect(progreso).toHaveProperty('fase', 'error');
      return (progreso as { mensaje: string }).mensaje;
    }, 30_000);
  }

  beforeEach(async () => {
    await hacerTerminal();
    // The order and the menu version are stored before the upload, so that tests can recognise the
    // copy by them after the take-over.
    await ana.crearPedido({ items: [{ producto_id: carta.cola.id }] });
    setConfig(local.db, 'carta_master_version', '12');
    await ana.lograr('POST', '/api/copia-nube/subir');
    await local.todoHecho();
    // The principal is lost, to the terminal and to the central server.
    cable.quitar();
    // Pulling the cable hides the principal from the terminal alone. Its tunnel is stopped and its
    // link forgotten so that the central server does not hear from it either.
    await tunelDe(local).detener();
    olvidarEnlace(local.db);
    central.atender(`${RELEVO}/solicitar`, () => {
      // The number of requests goes into the code, so a second request gives a different one from
      // the first.
      vigente = `codigo-${central.llamadas(`${RELEVO}/solicitar`).length}`;
      return { codigo_activacion: vigente };
    });
    central.atender(CANJE, ({ cuerpo }) => {
      if (cuerpo.codigo !== vigente) return negar(410, 'CODIGO_USADO');
      vigente = undefined;
      central.credenciales.token = 'token-del-relevo';
      const campos = {
        token: 'token-del-relevo',
        master_api_port: central.puerto,
        host_key_fingerprint: delServidor.huella,
      };
      return { enlace: enlaceCon(delPc, campos) };
    });
    await ciclos(3);
    // From here the PC is off, with the handover accepted and stored in its settings. Each test
    // starts the program itself to carry it on.
    expect(await tomar()).toEqual({ ok: true });
    expect(await pc.cascaron.fin).toBe('reinicio');
  });

  test('it survives a kill after each step, and sends nothing until it holds the orders of the copy', async () => {
    // The calls up to here belong to the preparation and are cut off when the routes are checked
    // at the end.
    const yaHechas = central.llamadas().length;
    expect(pc.ajustes()).toMatchObject({ modo: 'servidor', principal_anterior: '127.0.0.2' });
    expect(JSON.stringify(pc.ajustes())).not.toMatch(/codigo-1|terminal_token"|ip_servidor/);
    // This payment belongs to an order that exists only in the copy, so it must stay with the
    // central server until the copy is in place. So must the revocation.
    central.dejar('pagos_confirmados', { pago_id: 'p1', pedido_id: '1', importe_centimos: 250 });
    central.dejar('terminales_revocados', 'm-otro');

    await morirEn(CANJE);
    // The held answer stood in for the one that spends the code, so it is spent by hand here. The
    // next start meets a code already used and has to ask for a second one.
    vigente = undefined;
    await morirEn('POST /api/slave/heartbeat');
    // By now the central server has a principal again, and would give no third code.
    central.atender(`${RELEVO}/solicitar`, () => negar(409, 'PRINCIPAL_ACTIVO'));
    // The download is held, so the program is running with an empty base. This is when it could do
    // harm: it must not take terminals, upload that base as a copy, or acknowledge what is
    // waiting.
    await morirEn(DESCARGA, async () => {
      const eva = nuevoPrincipal();
      expect((await eva.get('/api/terminal/info')).cuerpo).toMatchObject({
        alta: false,
        motivo: 'sin_conexion',
      });
      await eva.post('/api/copia-nube/subir');
      // What one heartbeat's answer brings would be acknowledged in the next.
      for (let n = 0; n < 2; n++) {
        await local.todoHecho();
        const latido = central.espera('POST /api/slave/heartbeat');
        parteDe(pc.servidor?.app, 'tunel')?.sincronizador.reintentarAhora();
        await latido;
      }
    });

    // The copy is ready to be applied, and the power fails before that is noted.
    const sinAnotar = readFileSync(pc.fichero);
    await pc.encender();
    expect(await pc.cascaron.fin).toBe('reinicio');
    // The earlier settings are put back over the newer ones, so the next start finds a step
    // already done but not noted and must be able to repeat it.
    writeFileSync(pc.fichero, sinAnotar);
    await pc.encender();
    expect(await pc.cascaron.fin).toBe('reinicio');

    const rutas = new Set(
      central
        .llamadas()
        .slice(yaHechas)
        .map(({ ruta }) => ruta),
    );
    // Any other route in the list would mean that something was sent before the orders were there.
    // An upload of the empty base would show up here.
    expect(
      [...rutas].filter((ruta) => !/^GET \/$|relevo|heartbeat|events|shutdown|backup\/latest/.test(ruta)),
    ).toEqual([]);
    // Both are still waiting: the heartbeats brought them, but none acknowledged them.
    expect(central.pendientes).toMatchObject({ pagos_confirmados: [{}], terminales_revocados: ['m-otro'] });

    await pc.encender();
    const eva = nuevoPrincipal();
    // The single order of 250 is the one made before the upload, so this is the recovered base.
    expect(await eva.lograr('GET', '/api/pedidos')).toMatchObject([{ total: 250 }]);
    expect((await eva.lograr('GET', '/api/terminal')).terminales).toEqual([]);
    await expect
      .poll(async () => (await eva.get('/api/terminal/info')).cuerpo.alta, { timeout: 30_000 })
      .toBe(true);
    expect(Object.keys(pc.ajustes()).filter((clave) => /^relevo_(p|l)/.test(clave))).toEqual([]);
    const claves = ['asistente_pendiente', 'carta_master_version', 'avisos_tras_restaurar'];
    // The 12 was stored by the old principal before its upload, so it has come with the copy. The
    // notice tells that invoices issued after that copy are missing.
    expect(claves.map((clave) => getConfig(baseDelPc(), clave))).toEqual([
      ...['no', '12'],
      expect.stringContaining('las facturas emitidas después no están aquí'),
    ]);
  });

  test('a copy that could not be put in place is fetched again, and the empty base never passes for it', async () => {
    await pc.encender();
    expect(await pc.cascaron.fin).toBe('reinicio');
    // The copy disappears between the restart that was to apply it and the start that does.
    rmSync(join(pc.carpetaDatos, 'restauracion-pendiente', 'pos.db'));
    expect(await fallar()).toBe('No se ha podido poner en su sitio la copia recuperada.');
    expect((await nuevoPrincipal().get('/api/terminal/info')).cuerpo.alta).toBe(false);

    // Two more starts are needed: the first downloads the copy again and ends in a restart, and
    // the second puts it in place.
    await pc.encender();
    expect(await pc.cascaron.fin).toBe('reinicio');
    await pc.encender();
    expect(await nuevoPrincipal().lograr('GET', '/api/pedidos')).toMatchObject([{ total: 250 }]);
    expect(getConfig(baseDelPc(), 'relevo_en_curso')).toBe('');
  });

  test('without a copy it goes on as an empty principal', async () => {
    // A 404 is a clear answer, that there is no copy, and the take-over ends without one. A 500,
    // as in the next test, is a failure to be tried again.
    central.atender(DESCARGA, () => negar(404, 'NOT_FOUND'));
    await pc.encender();
    expect(await pc.cascaron.fin).toBe('reinicio');
    await pc.encender();
    expect([masterConfigurado(baseDelPc()), getConfig(baseDelPc(), 'relevo_en_curso')]).toEqual([true, '']);
  });

  test.each([
    ['the third start that fails', DESCARGA, 500, 3],
    ['a refused permit', `${RELEVO}/*`, 403, 1],
  ])('it is given up after %s', async (_, ruta, status, arranques) => {
    central.atender(ruta, () => negar(status, 'NO'));
    // Only the last failure may say that the handover is given up. With three starts the first two
    // must not say it; with a refused permit the first one does.
    for (let n = 1; n <= arranques; n++)
      expect((await fallar()).includes('Se deja el relevo')).toBe(n === arranques);
    await pc.encender();
    expect((await nuevoPrincipal().get('/api/terminal/info')).cuerpo.motivo).toBe('sin_activar');
    // The settings and the base must both be rid of the handover, or a later start would take it
    // up again.
    expect([pc.ajustes().relevo_pendiente, pc.ajustes().relevo_permiso]).toEqual([undefined, undefined]);
    expect(getConfig(baseDelPc(), 'relevo_en_curso')).toBe('');
  });
});
