/*
 * Plays whole conversations between a window, its server and its user, and checks what was sent,
 * what was asked and what the caller got. `ventana` builds the request function with a scripted
 * server, a real session store and waiting queue, and a clock moved by hand. Prompts opened by the
 * session are answered from a list, in order. The tests go through PINs, passwords and reasons,
 * then expired sessions, repeated writes and their keys, and finally the messages for a principal
 * that fails.
 */
import { expect, test } from 'vitest';
import { ErrorApi } from '../errores.ts';
import { crearAlmacenSesion } from '../sesion/almacenSesion.ts';
import { crearColaDeEspera } from './envioSeguro.ts';
import { crearPeticiones, type OpcionesPeticion } from './pedirApi.ts';

/**
 * 'corte' is a request that gets no answer at all: `fetch` itself throws.
 */
type Respuesta = [status: number, cuerpo?: unknown, cabeceras?: Record<string, string>] | 'corte';

/** A window whose server answers these, one for each request, and whose user answers `teclea` in the prompts. */
function ventana(
  respuestas: Respuesta[],
  { teclea = [] as unknown[], modo = 'servidor', token = '', esperar = async () => {} } = {},
) {
  // One entry for each `fetch`, so repeats and greetings count as well as the first attempt.
  const enviadas: { ruta: string; cabeceras: Record<string, string> }[] = [];
  const mensajes: unknown[] = [];
  const avisos: unknown[] = [];
  // It moves only when a test moves it, so expiry can be checked to the millisecond.
  const reloj = { ahora: 1_000_000 };
  const sesion = crearAlmacenSesion({ leer: () => null, guardar: () => {} });
  if (token) sesion.guardarSesion({ token, usuario: { id: 1, nombre: 'Ana', rol: 'caja' } });
  const cola = crearColaDeEspera();
  // Runs at each change of the pending prompts and looks only at the first, so prompts are
  // answered in the order they were opened.
  sesion.pendientes.suscribir(() => {
    const [solicitud] = sesion.pendientes.leer();
    if (!solicitud) return;
    mensajes.push(solicitud.datos);
    // The answer comes after this notification has returned, as a user's would, and not in the
    // middle of it.
    queueMicrotask(() => {
      const valor = teclea.shift();
      // The text 'cancela' closes the prompt; any other value is what the user typed, including
      // `true` for an accepted password.
      if (valor === 'cancela') sesion.cancelarSolicitud();
      else sesion.responderSolicitud(valor);
    });
  });
  const peticiones = crearPeticiones({
    async fetch(direccion, opciones) {
      enviadas.push({ ruta: String(direccion), cabeceras: opciones?.headers as Record<string, string> });
      const respuesta = respuestas.shift();
      if (!respuesta) throw new Error('Nobody expected this request');
      if (respuesta === 'corte') throw new TypeError('Failed to fetch');
      const [status, cuerpo, headers] = respuesta;
      // A 204 must be built with a null body, since `Response` throws if it is given one.
      return new Response(status === 204 ? null : JSON.stringify(cuerpo ?? {}), { status, headers });
    },
    urlApi: () => '',
    canalActual: () => 'barra',
    esModoTerminal: () => modo === 'cliente',
    tokenTerminal: () => (modo === 'cliente' ? 'tt' : ''),
    // Notices to the link guard (objects) and messages to the user (texts) share one list.
    avisarPrincipal: (aviso) => avisos.push(aviso),
    avisar: (_, texto) => avisos.push(texto),
    sesion,
    cola,
    esperar,
    ahora: () => reloj.ahora,
  });
  const pedir = (opciones: OpcionesPeticion = {}, ruta = '/api/cosa') => peticiones.pedirApi(ruta, opciones);
  return { pedir, enviadas, mensajes, avisos, sesion, cola, reloj };
}

/**
 * The answer names the PIN it wants, and that name decides both the prompt and the header of the
 * next attempt.
 */
const pinRequerido = (pin: string): Respuesta => [
  403,
  { error: 'Hace falta el PIN', codigo: 'PIN_REQUERIDO', pin },
];
const pinMalo = (pin: string): Respuesta => [403, { error: 'PIN incorrecto', codigo: 'PIN_INCORRECTO', pin }];

test('asks for the PIN, says why the first was refused, and the call goes on', async () => {
  const v = ventana([pinRequerido('invitaciones'), pinMalo('invitaciones'), [200, { ok: 1 }]], {
    teclea: ['1111', '2222'],
  });
  const aceptados: unknown[] = [];
  expect(await v.pedir({ method: 'POST', alPinAceptado: (pines) => aceptados.push(pines) })).toEqual({
    ok: 1,
  });
  expect(v.mensajes).toEqual([
    { tipo: 'invitaciones', mensaje: null },
    { tipo: 'invitaciones', mensaje: 'PIN incorrecto' },
  ]);
  // The same request goes out three times, first bare and then with each PIN typed.
  expect(v.enviadas.map((e) => e.cabeceras['X-Pin-Invitaciones'])).toEqual([undefined, '1111', '2222']);
  // Only the PIN that was accepted is reported, and only once.
  expect(aceptados).toEqual([{ invitaciones: '2222' }]);
});

test('a PIN that the caller brought and is refused gives way to the one typed', async () => {
  const v = ventana([pinMalo('invitaciones'), [200]], { teclea: ['2222'] });
  await v.pedir({ method: 'POST', headers: { 'X-Pin-Invitaciones': '1111' } });
  // The typed PIN must replace the header brought by the caller, or the refused one would be sent
  // again.
  expect(v.enviadas.map((e) => e.cabeceras['X-Pin-Invitaciones'])).toEqual(['1111', '2222']);
});

test('remembers only the invoice PIN, for two minutes and for whoever typed it', async () => {
  const v = ventana([pinRequerido('facturas'), pinRequerido('supervisor'), [200], [200], [200]], {
    teclea: ['1234', '9999'],
  });
  await v.pedir();
  // Typed at 1,000,000, the PIN holds while the clock is below 1,120,000: it still goes at
  // 1,119,999 and no longer one millisecond later.
  v.reloj.ahora += 119_999;
  await v.pedir();
  v.reloj.ahora += 1;
  await v.pedir();
  // The first call used three requests, two refused and one accepted, so the later calls start at
  // index 3. The supervisor PIN typed in that first call is missing from both.
  expect(v.enviadas.slice(3).map((e) => e.cabeceras)).toEqual([
    { 'Content-Type': 'application/json', 'X-Pin-Facturas': '1234' },
    { 'Content-Type': 'application/json' },
  ]);

  const deAna = ventana([pinRequerido('facturas'), [200], [200]], { teclea: ['1234'], token: 'de Ana' });
  await deAna.pedir();
  // The clock has not moved, so it is the change of session alone that keeps Ana's PIN out of
  // Luis's request.
  deAna.sesion.guardarSesion({ token: 'de Luis', usuario: { id: 2, nombre: 'Luis', rol: 'caja' } });
  await deAna.pedir();
  expect(deAna.enviadas.map((e) => e.cabeceras['X-Pin-Facturas'])).toEqual([undefined, '1234', undefined]);
});

test('asks for the owner password and for the reason, which travels encoded', async () => {
  const v = ventana(
    [[403, { codigo: 'ELEVACION_REQUERIDA' }], [400, { codigo: 'MOTIVO_REQUERIDO' }], [204]],
    { teclea: [true, 'Se cayó el café'] },
  );
  expect(await v.pedir({ method: 'DELETE' }, '/api/pedidos/3')).toBeNull();
  // The password prompt carries no data; the reason prompt gets the method and path, so that it
  // can say what the reason is for.
  expect(v.mensajes).toEqual([null, 'DELETE /api/pedidos/3']);
  // Header values take no characters beyond Latin-1, so the text travels percent-encoded and must
  // decode to exactly what was typed.
  expect(decodeURIComponent(v.enviadas[2]?.cabeceras['X-Motivo'] ?? '')).toBe('Se cayó el café');
});

test('a cancelled prompt ends the call; a background reload opens none', async () => {
  const cancelada = ventana([pinRequerido('supervisor')], { teclea: ['cancela'] });
  await expect(cancelada.pedir()).rejects.toMatchObject({ message: 'Cancelado', cancelado: true });
  const deFondo = ventana([pinRequerido('supervisor')]);
  // With `sinPreguntar` the refusal itself reaches the caller, and the prompt list stays empty.
  await expect(deFondo.pedir({ sinPreguntar: true })).rejects.toMatchObject({ codigo: 'PIN_REQUERIDO' });
  expect(deFondo.mensajes).toEqual([]);
});

test('two calls that need a prompt at once are asked one after the other; one password serves both', async () => {
  const v = ventana([], { teclea: ['1234', 'Sobraba'] });
  const uno = v.sesion.pedirPinUsuario('supervisor');
  const otro = v.sesion.pedirMotivoUsuario('DELETE /api/pedidos/3');
  // Both prompts are pending together, and each gets its own answer in turn.
  expect(v.sesion.pendientes.leer().map((s) => s.tipo)).toEqual(['pin', 'motivo']);
  expect([await uno, await otro]).toEqual(['1234', 'Sobraba']);
  // Asking twice for the owner password gives the very same promise, so one answer settles both
  // callers.
  expect(v.sesion.pedirElevacion()).toBe(v.sesion.pedirElevacion());
});

test('gives up after eight demands', async () => {
  // There are exactly eight refusals and eight PINs, so the call must stop by itself after the
  // eighth.
  const v = ventana(Array(8).fill(pinMalo('supervisor')), { teclea: Array(8).fill('0000') });
  await expect(v.pedir()).rejects.toThrow('No se pudo completar la operación');
});

test('an expired session is forgotten; a newer one is not', async () => {
  const caducada: Respuesta = [401, { error: 'Identifícate', codigo: 'SESION_REQUERIDA' }];
  const v = ventana([caducada, caducada], { token: 'viejo' });
  const enCamino = v.pedir();
  // The session changes while the first call is still open, so its 401 speaks of the old token and
  // must leave the new one alone.
  v.sesion.guardarSesion({ token: 'nuevo', usuario: { id: 2, nombre: 'Luis', rol: 'caja' } });
  await expect(enCamino).rejects.toThrow('Identifícate');
  expect(v.sesion.tokenUsuario()).toBe('nuevo');
  await expect(v.pedir()).rejects.toThrow();
  // The second 401 answers a call made with the current token, so this time it is removed.
  expect(v.sesion.tokenUsuario()).toBe('');
});

test('a terminal repeats a write with one key until the principal answers, PIN included', async () => {
  const v = ventana(
    ['corte', [409, { codigo: 'EN_CURSO' }], pinRequerido('supervisor'), 'corte', [201, { id: 7 }]],
    { modo: 'cliente', teclea: ['1234'] },
  );
  const esperando: number[] = [];
  v.cola.suscribir(() => esperando.push(v.cola.cuantos()));
  expect(await v.pedir({ method: 'POST' }, '/api/pedidos')).toEqual({ id: 7 });
  // All five requests carry one key, even across the PIN prompt, so the principal can recognise
  // them as the same order.
  expect(new Set(v.enviadas.map((e) => e.cabeceras['Idempotency-Key'])).size).toBe(1);
  // Sixteen random bytes in hexadecimal give 32 characters.
  expect(v.enviadas[0]?.cabeceras['Idempotency-Key']).toMatch(/^\w{32}$/);
  // The cut puts the write in the queue and 'EN_CURSO' keeps it there. The demand for a PIN is an
  // answer, so it leaves while the user types; the second cut brings it back until the 201.
  expect(esperando).toEqual([1, 0, 1, 0]);
});

test.each(['servidor', 'cliente'])(
  'on a %s, what is tried again keeps its key until it is known to be done or refused: then it is a new save',
  async (modo) => {
    const hecha: Respuesta = [201, {}, { 'Idempotent-Replay': 'true' }];
    const rechazo: Respuesta = [409, { error: 'No queda' }];
    const v = ventana(['corte', 'corte', hecha, [500], [201], rechazo, [201], [201]], {
      modo,
      // The pause between attempts never ends, so a terminal makes one attempt per call here and
      // then waits to be given up.
      esperar: () => new Promise(() => {}),
    });
    // A terminal tries by itself until its user gives up.
    v.cola.suscribir(() => v.cola.cuantos() && v.cola.abandonarTodo());
    const salida = (cuerpo: object, accion?: string) =>
      v.pedir({ method: 'POST', body: JSON.stringify(cuerpo), accion }, '/api/caja/movimientos');
    const treinta = () => salida({ importe: 3000 });
    await expect(treinta()).rejects.toThrow();
    await expect(salida({ importe: 1000 }, 'parte')).rejects.toThrow();
    // The named action keeps the key although the amount changed from 1000 to 667. The principal
    // answers that it was already done, which brings the notice checked at the end.
    await salida({ importe: 667 }, 'parte');
    await expect(treinta()).rejects.toThrow('Error 500');
    await treinta();
    await expect(treinta()).rejects.toThrow('No queda');
    await treinta();
    await treinta();
    const claves = v.enviadas.map((e) => e.cabeceras['Idempotency-Key']);
    // Each number is the position where that key was first used. The 30-euro save keeps key 0
    // through the cut and the 500 until the 201 settles it. The next save gets key 5, its refusal
    // ends that key too, and the last two are new saves with keys 6 and 7.
    expect(claves.map((clave) => claves.indexOf(clave))).toEqual([0, 1, 1, 0, 0, 5, 6, 7]);
    expect(v.avisos).toContainEqual(expect.stringMatching(/^Eso ya se había guardado antes/));
  },
);

test('a terminal that reads without the principal fails at once, and its link guard hears of it', async () => {
  const v = ventana(['corte', [403, { codigo: 'TERMINAL_REVOCADO' }]], { modo: 'cliente' });
  await expect(v.pedir()).rejects.toMatchObject({
    message: 'Sin conexión con el PC principal.',
    sinConexion: true,
  });
  // A refusal is an answer, so it comes with its status, and the guard gets the revocation instead
  // of a plain failure.
  await expect(v.pedir()).rejects.toMatchObject({ status: 403 });
  expect(v.avisos).toEqual([{ ok: false }, { ok: false, revocado: true }]);
});

test('an inactive terminal greets the principal and repeats the call once', async () => {
  const inactivo: Respuesta = [403, { error: 'Inactivo', codigo: 'TERMINAL_INACTIVO' }];
  const v = ventana([inactivo, [200], [200, { ok: true }]], { modo: 'cliente' });
  expect(await v.pedir()).toEqual({ ok: true });
  // The greeting takes the second answer, and only then does the original call go out again.
  expect(v.enviadas.map((e) => e.ruta)).toEqual(['/api/cosa', '/api/terminal/contacto', '/api/cosa']);
});

test('a dead server on the principal gives a message in Spanish, and an answer without JSON its status', async () => {
  const v = ventana(['corte', [502, 'x']]);
  await expect(v.pedir()).rejects.toThrow('Tavol no contesta');
  const error = await v.pedir().catch((e) => e);
  expect(error).toBeInstanceOf(ErrorApi);
  // When the answer brings no error text or code, the message is made from the status and `codigo`
  // stays undefined.
  expect(error).toMatchObject({ message: 'Error 502', status: 502, codigo: undefined });
});
