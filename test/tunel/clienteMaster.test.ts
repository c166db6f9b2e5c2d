// The client of the central server's API, against the played one.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import {
  type ClienteMaster,
  crearClienteMaster,
} from '../../server/services/tunel/protocolo/masterCliente.ts';
import { carpetaDePrueba } from '../elenco/carpetaDePrueba.ts';
import { crearRelojDePrueba, type RelojDePrueba } from '../elenco/reloj.ts';
import { abrirCentral, type Central, negar, saturado, silencio } from '../terceros/central.ts';

let central: Central;
let cliente: ClienteMaster;
let reloj: RelojDePrueba;

// Settings and credentials are handed over as functions, so a test can change
// `central.credenciales` after the client exists and the next call uses the new value.
beforeEach(async () => {
  central = await abrirCentral();
  reloj = crearRelojDePrueba();
  cliente = crearClienteMaster({
    obtenerAjustes: () => ({ localPort: central.puerto }),
    obtenerCredenciales: () => central.credenciales,
    reloj,
  });
});

const slave_id = 'local-1';

// The first column is the verb and the path below /api/slave/, and doubles as the test's title;
// the last is the body that must arrive, null for a GET. Some calls add slave_id and others send
// only what they were given. The id sf_../x?y travels as sf_..%2Fx%3Fy, so its slash and question
// mark cannot change the route.
test.each<[string, (c: ClienteMaster) => Promise<unknown>, object | null]>([
  ['POST pagos', (c) => c.enlacePago(1041), { slave_id, pedido_id: '1041' }],
  ['GET carta?canal=web', (c) => c.carta('web'), null],
  ['POST carta/resultado', (c) => c.resultadoCarta({ version: 1 }), { slave_id, version: 1 }],
  ['PUT carta/actual', (c) => c.cartaActual({ hash: 'h' }), { slave_id, hash: 'h' }],
  ['POST sync/venta', (c) => c.sync('venta', [1]), { items: [1] }],
  ['PUT usuarios', (c) => c.enviarUsuarios([]), { slave_id, usuarios: [] }],
  [
    'POST facturas/solicitudes/sf_..%2Fx%3Fy/resultado',
    (c) => c.resultadoSolicitudFactura('sf_../x?y', { ok: true }),
    { ok: true },
  ],
  ['POST reparto/desbloquear', (c) => c.desbloquearReparto('r1'), { slave_id, usuario: 'r1' }],
  ['PUT pedidos/7', (c) => c.registrarPedidoReparto(7, { importe: 1 }), { importe: 1 }],
  ['POST pedidos/7/estado', (c) => c.estadoPedidoReparto(7, { estado: 'x' }), { estado: 'x' }],
])('%s goes with the body that the central server expects', async (ruta, llamar, cuerpo) => {
  // Only the first space is replaced, so 'POST pagos' becomes 'POST /api/slave/pagos'. The handler
  // echoes the body, which lets one assertion prove verb, path and body together.
  central.atender(ruta.replace(' ', ' /api/slave/'), (llamada) => ({ recibido: llamada.cuerpo }));
  expect(await llamar(cliente)).toHaveProperty('json.recibido', cuerpo);
});

// A success whose body is empty or not JSON is still a success, with json null. The redirect comes
// back as a plain 302 because it is not followed, and a 503 whose error is a bare string keeps its
// class but yields no error object.
test.each([
  [new Response(null, { status: 202 }), { ok: true, clase: 'ok', json: null }],
  [new Response('<html>'), { ok: true, clase: 'ok', json: null, error: null }],
  [negar(403, 'OFICINA_NO_ACTIVA'), { clase: 'auth', error: { code: 'OFICINA_NO_ACTIVA' } }],
  [negar(400, 'BAD_REQUEST', { details: ['x'] }), { clase: 'rechazada', error: { details: ['x'] } }],
  [Response.redirect('http://127.0.0.1:1/'), { status: 302, clase: 'rechazada' }],
  [saturado(7), { clase: 'reintentable', retryAfterS: 7 }],
  [
    Response.json({ error: 'roto' }, { status: 503 }),
    { clase: 'reintentable', error: null, retryAfterS: null },
  ],
])('each answer gets its class (%#)', async (respuesta, resultado) => {
  central.atender('*', () => respuesta);
  // `ok: false` is the default for the rows; the two successful ones override it through the
  // spread.
  expect(await cliente.syncEstado()).toMatchObject({ ok: false, ...resultado });
});

test('the health check sends no credentials, and takes any answer below 500', async () => {
  central.atender('*', () => negar(404, 'NOT_FOUND'));
  expect(await cliente.salud()).toEqual({ ok: true, status: 404 });
  // Both the slave id and the token contain 'local-1', so one pattern looks for either.
  expect(JSON.stringify(central.llamadas()[0]?.cabeceras)).not.toMatch(/local-1/);
  central.atender('*', () => negar(503, 'X'));
  expect(await cliente.salud()).toEqual({ ok: false, motivo: 'El master respondió 503' });
  central.atender('*', silencio);
  // The call is not awaited here: it settles only once the clock has moved past its 5 s limit.
  const callada = cliente.salud();
  await reloj.saltar(5000);
  expect(await callada).toEqual({ ok: false, motivo: 'timeout' });
});

test('a token that cannot travel in a header is not quoted in the failure', async () => {
  // A line break is illegal in a header value, so the request fails before it leaves, and the
  // error raised for it may quote the value. The result must carry only the generic NETWORK code.
  central.credenciales.token = 'mitad\nsecreta';
  const resultado = await cliente.obtenerConfig();
  expect(resultado).toMatchObject({ status: 0, clase: 'reintentable', error: { code: 'NETWORK' } });
  expect(JSON.stringify(resultado)).not.toContain('secreta');
});

test('an upload follows no redirection, and ends at its time limit', async () => {
  const copia = { bytes: new Blob(['x']), sha256: 'abc', tomadaEn: '2026-01-01T00:00:00Z', origen: 'cierre' };
  // A 307 keeps method and body, so following it would send the whole copy to another address.
  central.atender('*', () => Response.redirect('http://127.0.0.1:1/', 307));
  expect(await cliente.subirCopiaNube(copia)).toMatchObject({ status: 307, clase: 'rechazada' });
  central.atender('*', silencio);
  const callada = cliente.subirCopiaNube(copia);
  // An upload gets 300 s, against the 5 s of the health check.
  await reloj.saltar(300_000);
  expect(await callada).toMatchObject({ status: 0, error: { code: 'TIMEOUT' } });
});

test('a copy goes and comes back as it is; one that is too large, or cannot be written, is told apart', async () => {
  const carpeta = carpetaDePrueba();
  const destino = join(carpeta, 'copia');
  // These bytes are not valid UTF-8 and end in CR LF, so any decoding as text or conversion of
  // line ends would show up in the comparison.
  const bytes = Buffer.from([0, 255, 13, 10]);
  // The upload itself sets up the download: its bytes and its x-backup headers are served back, so
  // the metadata makes the same round trip as the content. No header tells when the copy was
  // received, hence recibidaEn is null below.
  central.atender('PUT /api/slave/backup', (subida) => {
    const headers = Object.entries(subida.cabeceras).filter(([nombre]) => nombre.startsWith('x-backup'));
    const copia = new Response(subida.bytes, { headers: headers as [string, string][] });
    central.atender('GET /api/slave/backup/latest', () => copia);
  });
  const datos = { sha256: 'abc', tomadaEn: '2026-01-01T00:00:00Z', origen: 'cierre' };
  await cliente.subirCopiaNube({ bytes: new Blob([bytes]), ...datos });
  expect(await cliente.descargarCopiaNube('latest', destino)).toMatchObject({
    ok: true,
    bytes: 4,
    ...datos,
    recibidaEn: null,
  });
  expect(readFileSync(destino)).toEqual(bytes);
  expect(await cliente.descargarCopiaNube('previous', destino)).toMatchObject({ status: 404, bytes: null });

  // The announced length is 110 MiB plus one byte while the body is a single character, so the
  // refusal rests on the header. The server answers 200 here; the 413 is the client's own.
  central.atender('*', () => new Response('x', { headers: { 'Content-Length': '115343361' } }));
  expect(await cliente.descargarCopiaNube('previous', destino)).toMatchObject({
    status: 413,
    error: { code: 'PAYLOAD_TOO_LARGE' },
  });

  // The answer is now small enough, so what fails is the writing: the destination is a directory.
  central.atender('*', () => new Response('x'));
  expect(await cliente.descargarCopiaNube('previous', carpeta)).toMatchObject({
    ok: false,
    error: { code: 'DISCO' },
  });
});
