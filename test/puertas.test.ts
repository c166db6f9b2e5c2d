// What the server turns away before any route sees it.
import { once } from 'node:events';
import { type IncomingMessage, request } from 'node:http';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { generarTokenDispositivos } from '../server/services/equipos/origenPeticion.ts';
import { abrirEnCadaPrueba, ana, carta, local } from './elenco/escena.ts';
import type { Cabeceras } from './elenco/restaurante.ts';

abrirEnCadaPrueba();

interface Envio {
  /**
   * It also decides the method: with a body the request is a POST, without one a GET. An empty
   * string counts as no body.
   */
  cuerpo?: Buffer | string;
  /** The caller's own address. The server takes any but 127.0.0.1 for another device's. */
  localAddress?: string;
}

/** `fetch` would not send another host's name, nor a body as it stands. */
async function estadoDe(
  ruta: string,
  cabeceras: Cabeceras,
  { cuerpo, localAddress }: Envio = {},
): Promise<number | undefined> {
  // The caller's headers are spread last, so a `Content-Type` given by a test replaces the JSON
  // one.
  const peticion = request(local.url + ruta, {
    method: cuerpo ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json', ...cabeceras },
    ...(localAddress ? { localAddress } : {}),
  }).end(cuerpo);
  // Node reports a 101 as `upgrade` and an ordinary answer as `response`, so whichever comes first
  // is the outcome. Waiting for `response` alone would hang on an accepted WebSocket.
  const [respuesta] = (await Promise.race([once(peticion, 'response'), once(peticion, 'upgrade')])) as [
    IncomingMessage,
  ];
  // Only the status matters. The body is never read, so the connection is dropped here instead of
  // being left open.
  respuesta.destroy();
  return respuesta.statusCode;
}

test('a foreign web page open on this PC is not this PC', async () => {
  // The forwarded addresses show that the foreign origin is refused whether the request claims to
  // come from the network or from `::1`. The health route answers it all the same.
  const casos: [number, string, Cabeceras][] = [
    [403, '/api/clientes', { Origin: 'https://ajena.example' }],
    [403, '/api/clientes', { Origin: 'http://localhost.ajena.example' }],
    [403, '/api/clientes', { Origin: 'null' }],
    [403, '/api/clientes', { Origin: 'https://ajena.example', 'X-Forwarded-For': '192.168.1.50' }],
    [403, '/api/clientes', { Host: 'ajena.example:4000' }],
    [403, '/socket.io/?EIO=4&transport=polling', { Origin: 'https://ajena.example' }],
    [
      403,
      '/socket.io/?EIO=4&transport=polling',
      { Origin: 'https://ajena.example', 'X-Forwarded-For': '::1' },
    ],
    [200, '/socket.io/?EIO=4&transport=polling', { Origin: 'http://tavol.localhost' }],
    [200, '/api/clientes', { Origin: 'http://tavol.localhost', Host: '[::1]:4000' }],
    [200, '/api/health', { Origin: 'https://ajena.example' }],
    [200, '/api/clientes', { Host: '192.168.1.2:4000', 'X-Forwarded-For': '192.168.1.50' }],
  ];
  for (const [estado, ruta, cabeceras] of casos) {
    // The path and the headers go into both sides of the comparison so that a failure shows which
    // case it was.
    expect([await estadoDe(ruta, cabeceras), ruta, cabeceras]).toEqual([estado, ruta, cabeceras]);
  }
  await expect(local.pantalla({}, { Origin: 'https://ajena.example' })).rejects.toThrow();
});

/**
 * Spread into a request, these headers turn the GET into a WebSocket handshake, which an accepting
 * server answers with 101.
 */
const WEBSOCKET = {
  Connection: 'Upgrade',
  Upgrade: 'websocket',
  'Sec-WebSocket-Version': '13',
  'Sec-WebSocket-Key': 'dGhlIHNhbXBsZSBub25jZQ==',
};

test("a foreign web page gets no further at this PC's address on the network; its own pages and apps do", async () => {
  const ajena = { Origin: 'https://ajena.example' };
  // The first value says whether the caller gets in. Host and origin are matched by name and not
  // by port, so 5173 may call 4000. Letter case, a final dot and the spelling of an IPv6 address
  // make no difference: `caja.local` matches `Caja.LOCAL.:80`, and `[fe80::1]` matches
  // `[FE80:0::1]`.
  const casos: [boolean, Cabeceras][] = [
    [false, { ...ajena, Host: '192.168.1.2:4000' }],
    [false, { ...ajena, Host: 'ajena.example' }],
    [false, { ...ajena, Host: '192.168.1.2:4000', 'X-Forwarded-For': '192.168.1.50' }],
    [false, { Origin: 'http://192.168.1.3:4000', Host: '192.168.1.2:4000' }],
    [false, { Host: 'ajena.example:4000' }],
    [false, { Host: 'ajena.example.:4000', 'X-Forwarded-For': '192.168.1.50' }],
    [false, { Host: 'local.ajena.example' }],
    [true, { Host: '192.168.1.2:4000' }],
    [true, { Host: 'PC-CAJA:4000' }],
    [true, { Host: 'caja.home.arpa.' }],
    [true, { Host: '[fe80::1%25eth0]:4000' }],
    [true, { Origin: 'http://192.168.1.2:5173', Host: '192.168.1.2:4000' }],
    [true, { Origin: 'http://caja.local', Host: 'Caja.LOCAL.:80' }],
    [true, { Origin: 'http://[fe80::1]:4000', Host: '[FE80:0::1]:4000' }],
    [true, { Origin: 'http://tavol.localhost', Host: '192.168.1.2:4000' }],
    [true, { Origin: 'app://tpv', Host: '192.168.1.2:4000' }],
  ];
  for (const [entra, cabeceras] of casos) {
    const pedir = (ruta: string, mas: Cabeceras = {}) =>
      estadoDe(ruta, { ...cabeceras, ...mas }, { localAddress: '127.0.0.2' });
    const canal = '/socket.io/?EIO=4&transport=';
    const estados = [
      await pedir('/api/health'),
      await pedir('/api/clientes'),
      await pedir(`${canal}polling`),
      await pedir(`${canal}websocket`, WEBSOCKET),
    ];
    // The four results are in the order of the calls. Health gives 200 either way; a refused
    // caller then gets 403 from the API and from polling, but 400 from the WebSocket handshake.
    expect([cabeceras, estados]).toEqual([cabeceras, entra ? [200, 200, 200, 101] : [200, 403, 403, 400]]);
  }
});

test('a form of a web page that hides where it comes from is refused; the page of an app goes on', async () => {
  const ruta = '/api/clientes';
  // The three refused types are those that an HTML form can send, whatever their case or
  // parameters. The last two routes do accept them: their 400, not 403, shows that the request got
  // past this check and failed on its contents.
  const casos: [number, string, string, string?][] = [
    [403, ruta, 'application/x-www-form-urlencoded', 'nombre=Eva'],
    [403, ruta, 'Text/Plain; charset=utf-8', '{"nombre":"Eva"}'],
    [403, ruta, 'multipart/form-data; boundary=x'],
    [201, ruta, 'application/json', '{"nombre":"Eva"}'],
    [400, '/api/redsys/notificacion', 'application/x-www-form-urlencoded', 'a=b'],
    [400, '/api/uploads', 'multipart/form-data; boundary=x', '--x--'],
  ];
  // The default is a space because an empty body would make `estadoDe` send a GET.
  for (const [estado, a, tipo, con = ' '] of casos) {
    // A browser sends the origin `null` when it will not tell the page's own, as from a sandboxed
    // frame.
    const cabeceras = { Origin: 'null', Host: '192.168.1.2:4000', 'Content-Type': tipo };
    const visto = await estadoDe(a, cabeceras, { cuerpo: con, localAddress: '127.0.0.2' });
    expect([visto, a, tipo]).toEqual([estado, a, tipo]);
  }
});

test('a device that shows its token may call this PC by any name that leads here', async () => {
  const Host = 'caja.casapepa.example:4000';
  // The token makes up for an unknown host name and for an origin equal to that host, but not for
  // a foreign origin, which still gets 403.
  const conToken = { Host, 'X-Dispositivo-Token': generarTokenDispositivos(local.db) };
  const casos: [number, string, Cabeceras][] = [
    [401, '/api/clientes', { Host }],
    [200, '/api/clientes', conToken],
    [200, '/api/clientes', { ...conToken, Origin: `http://${Host}` }],
    [403, '/api/clientes', { ...conToken, Origin: 'https://ajena.example' }],
    [200, '/socket.io/?EIO=4&transport=polling', conToken],
  ];
  for (const [estado, ruta, cabeceras] of casos)
    expect([await estadoDe(ruta, cabeceras, { localAddress: '127.0.0.2' }), ruta, cabeceras]).toEqual([
      estado,
      ruta,
      cabeceras,
    ]);
});

test('bodies that would stall the tills, or that no route can read, are refused', async () => {
  // The token is not kept, since no case below shows it. What counts is that the database now has
  // one to check against.
  generarTokenDispositivos(local.db);
  // A little over 1 MiB. The same body is refused with 413 by one route and accepted with 201 by
  // another, so the limit depends on the route.
  const grande = JSON.stringify({ nombre: 'Eva', relleno: 'x'.repeat(2 ** 20) });
  // The last two bodies are valid JSON that is hard to turn into text: an object whose `toString`
  // cannot be called, and arrays nested 6000 deep. Both must end in a 400 and not in a server
  // error.
  const casos: [number, string, Cabeceras, Buffer | string][] = [
    [415, '/api/clientes', { 'Content-Encoding': 'gzip' }, gzipSync('{}')],
    // Read before the token check, it would be a 400.
    [401, '/api/clientes', { 'X-Forwarded-For': '203.0.113.9' }, '{roto'],
    [413, '/api/terminal/comprobar', {}, grande],
    [201, '/api/clientes', {}, grande],
    [400, '/api/caja/movimientos', {}, '{"importe":1,"concepto":{"toString":1}}'],
    [400, '/api/caja/movimientos', {}, `{"importe":1,"concepto":${'['.repeat(6000)}${']'.repeat(6000)}}`],
  ];
  for (const [estado, ruta, cabeceras, cuerpo] of casos) {
    expect([await estadoDe(ruta, cabeceras, { cuerpo }), ruta]).toEqual([estado, ruta]);
  }
});

test('an order beyond any restaurant is refused; the notes of a new one stay as sent', async () => {
  const linea = { producto_id: carta.hamburguesa.id };
  // Each entry goes too far in one thing: 1001 lines, 20 × 100,000 = 2,000,000 units, a note of
  // 4001 characters, or an address of 4001.
  for (const exceso of [
    { items: Array(1001).fill(linea) },
    { items: Array(20).fill({ ...linea, cantidad: 100_000 }) },
    { items: [{ ...linea, notas: 'x'.repeat(4001) }] },
    { items: [linea], direccion: 'x'.repeat(4001) },
  ]) {
    expect((await ana.post('/api/pedidos', { tipo: 'recogida', ...exceso })).status).toBe(400);
  }
  const { id } = await ana.crearPedido({ items: [{ ...linea, notas: ' al punto ' }] });
  const pedido = await ana.lograr('POST', `/api/pedidos/${id}/items`, { ...linea, notas: ' muy hecha ' });
  // The notes sent with the new order keep their spaces, while those of a line added later are
  // trimmed.
  expect(pedido.items).toMatchObject([{ notas: ' al punto ' }, { notas: 'muy hecha' }]);
});
