/*
 * Checks what happens when a call comes in: who may ask, whether the call is taken, what is told
 * about the caller and which menu the agent gets. Two agents are served by separate routes with
 * separate keys: an outside one, whose call notice is signed, and the restaurant's own voice. Most
 * cases go through HTTP against the local server and change its settings or tables in between. The
 * last two call the signature check and the memory of call numbers directly, with a time they set
 * themselves.
 */
import { createHash, createHmac } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { verificarFirma } from '../../server/services/telefono/retellFirma.ts';
import { crearTelefonosDeLlamada } from '../../server/services/telefono/telefonosDeLlamada.ts';
import { ana, carta, local } from '../elenco/escena.ts';
import { activarUsuarios } from '../elenco/personal.ts';
import { agente, CLAVES, cuantosPedidos, descolgarEnCadaPrueba, voz } from '../elenco/voz.ts';

const NUMERO = '+34600111222';
const CONOCIDA = { nombre_guardado: 'Lola', direccion_guardada: 'Sol 3' };
/**
 * The answer that lets a call in while telling nothing about the caller.
 */
const VACIAS = { call_inbound: { dynamic_variables: { nombre_guardado: '', direccion_guardada: '' } } };

/**
 * The number is stored with blanks and no prefix, unlike the one that calls, so finding Lola
 * depends on comparing them in a common form.
 */
const conocerALola = () =>
  local.db.exec("INSERT INTO clientes (nombre, telefono, direccion) VALUES ('Lola', '600 111 222', 'Sol 3')");
const pausar = () => ana.lograr('PUT', '/api/telefono/pausa', { activa: true });
const rechazos = (consulta = '') => ana.lograr('GET', `/api/telefono/rechazos${consulta}`);
const llamar = (telefono: unknown) => voz.lograr('POST', '/api/voz/llamada', { telefono, llamada_id: 'c1' });

/** The body has blanks that serialising it again would lose. */
async function avisarLlamada(clave = CLAVES.retell_firma_api_key) {
  const body = JSON.stringify({ event: 'call_inbound', call_inbound: { from_number: NUMERO } }, null, 1);
  const instante = Date.now();
  // The signature covers the body followed directly by the time in milliseconds, and the header
  // repeats that time so the server can rebuild the same text. Passing another key gives a
  // well-formed but wrong signature.
  const firma = createHmac('sha256', clave).update(`${body}${instante}`).digest('hex');
  const headers = { 'Content-Type': 'application/json', 'X-Retell-Signature': `v=${instante},d=${firma}` };
  const respuesta = await fetch(`${local.url}/api/retell/inbound`, { method: 'POST', headers, body });
  return [respuesta.status, await respuesta.json(), respuesta.headers.get('cache-control')];
}

describe('a call', () => {
  descolgarEnCadaPrueba();

  test('is taken by both agents with what is known of the caller', async () => {
    expect(await avisarLlamada()).toEqual([200, VACIAS, 'no-store']);
    // For an unknown caller the own voice gets no variables at all, where the outside agent gets
    // them blank.
    expect(await llamar(NUMERO)).toEqual({ atender: true, motivo: null, variables: {} });
    conocerALola();
    expect(await avisarLlamada()).toEqual([
      200,
      { call_inbound: { dynamic_variables: CONOCIDA } },
      'no-store',
    ]);
    expect((await llamar(NUMERO)).variables).toEqual(CONOCIDA);
    // A phone sent as a number instead of text is not looked up, though the same digits in the
    // query below find her.
    expect((await llamar(600111222)).variables).toEqual({});
    expect(await voz.lograr('GET', '/api/voz/cliente?telefono=600111222')).toMatchObject({ nombre: 'Lola' });
    expect(await rechazos()).toEqual([]);
  });

  test('is turned away and listed while the line is saturated or paused', async () => {
    // With a threshold of 1, the single pick-up order is enough to saturate the line.
    setConfig(local.db, 'telefono_umbral', '1');
    await ana.crearPedido({ tipo: 'recogida', items: [{ producto_id: carta.agua.id }] });
    // A rejection is still a 200: the refusal is in the body.
    expect(await avisarLlamada()).toEqual([200, { call_inbound: { reject: true } }, 'no-store']);
    expect(await llamar(' 611 ')).toEqual({ atender: false, motivo: 'saturado' });
    await pausar();
    expect(await llamar('')).toEqual({ atender: false, motivo: 'pausado' });
    // Newest first. A pause outranks saturation, and it is listed as 'pausa' although the agent is
    // told 'pausado'. The blank number is stored as null, and ' 611 ' without its blanks.
    expect(await rechazos()).toMatchObject([
      { numero: null, motivo: 'pausa', pendientes: 1 },
      { numero: '611', motivo: 'saturado' },
      { numero: NUMERO, motivo: 'saturado' },
    ]);
    expect(await rechazos('?limite=2')).toHaveLength(2);
  });

  test('gets its answer whatever fails here', async () => {
    await pausar();
    // The rejection can no longer be written down, but the caller is still turned away.
    local.db.exec('DROP TABLE llamadas_rechazadas');
    expect((await avisarLlamada())[1]).toEqual({ call_inbound: { reject: true } });
    expect((await llamar(NUMERO)).atender).toBe(false);
    // Now the queue cannot be counted, and the call is let in even though the line is paused: a
    // failure here must not cost a customer.
    local.db.exec('ALTER TABLE pedidos RENAME COLUMN estado TO roto');
    expect(await avisarLlamada()).toEqual([200, VACIAS, 'no-store']);
    expect((await llamar(NUMERO)).atender).toBe(true);
    local.db.exec('ALTER TABLE configuracion RENAME COLUMN valor TO roto');
    expect(await avisarLlamada()).toEqual([200, VACIAS, 'no-store']);
    expect((await voz.post('/api/voz/llamada')).status).toBe(401);
  });

  test('learns nothing and leaves nothing without a valid signature', async () => {
    conocerALola();
    await pausar();
    expect(await avisarLlamada('otra')).toEqual([401, { error: 'Firma inválida' }, null]);
    // With no signing key set, the notice is answered but gives away neither Lola's name nor the
    // pause, and no rejection is listed.
    setConfig(local.db, 'retell_firma_api_key', '');
    expect(await avisarLlamada()).toEqual([200, VACIAS, 'no-store']);
    expect(await rechazos()).toEqual([]);
  });

  test('each agent opens its own routes only, and needs no user', async () => {
    await activarUsuarios(local);
    const pedido = { llamada_id: 'c1', tipo: 'mesa', pedido: 'un agua' };
    // The results keep the order of the routes: two of the outside agent, then three of the own
    // voice, the last of which does not exist.
    const estados = async (cabeceras: Record<string, string>) => {
      const quien = local.persona('Alguien', cabeceras);
      const respuestas = await Promise.all([
        quien.get('/api/carta'),
        quien.post('/api/pedidos-retell', pedido),
        quien.get('/api/voz/carta'),
        quien.post('/api/voz/pedido', pedido),
        quien.get('/api/voz/nada'),
      ]);
      return respuestas.map(({ status }) => status);
    };
    expect(await estados({ 'X-Forwarded-For': '203.0.113.7' })).toEqual([401, 401, 401, 401, 401]);
    // Each key is sent in the other agent's header, and neither opens anything.
    expect(await estados({ 'x-api-key': CLAVES.voz_token, 'X-Voz-Token': CLAVES.retell_api_key })).toEqual([
      401, 401, 401, 401, 401,
    ]);
    // The right token of the own voice is refused with 403 once the request carries a forwarding
    // header. The same token passes below without it.
    expect(await estados({ ...voz.cabeceras, 'X-Forwarded-For': '203.0.113.7' })).toEqual([
      401, 401, 403, 403, 403,
    ]);
    expect(cuantosPedidos()).toBe(0);
    const clave = { 'Idempotency-Key': 'k1' };
    // Both agents use the same idempotency key, yet each gets its own order through. The unknown
    // route answers 404 only to the holder of the token; others see 401.
    expect(await estados({ ...agente.cabeceras, ...clave })).toEqual([200, 201, 401, 401, 401]);
    expect(await estados({ ...voz.cabeceras, ...clave })).toEqual([401, 401, 200, 200, 404]);
    // Who knows the key of a request is not who made it.
    expect(await estados(clave)).toEqual([401, 401, 401, 401, 401]);
    // With the keys cleared, blank headers do not pass as a match: the outside routes answer 500
    // and the own voice's 401.
    for (const clave of Object.keys(CLAVES)) setConfig(local.db, clave, '');
    expect(await estados({ 'x-api-key': '', 'X-Voz-Token': '' })).toEqual([500, 500, 401, 401, 401]);
  });
});

describe('the menu', () => {
  descolgarEnCadaPrueba();

  test('has a fixed form for the outside agent, and tells the own voice more', async () => {
    local.db.sql.run`UPDATE productos SET disponible = 0 WHERE id = ${carta.cola.id}`;
    local.db.sql.run`UPDATE productos SET descripcion = ${` De\n ternera ${'a'.repeat(400)}`}
      WHERE id = ${carta.hamburguesa.id}`;
    const fija = await agente.lograr('GET', '/api/carta');
    const { productos } = await voz.lograr('GET', '/api/voz/carta');
    const comun = { id: carta.hamburguesa.id, nombre: 'Hamburguesa', precio: 8.5, disponible: true };
    const extras = [
      ...['Queso', 'Bacón', 'Cebolla'].map((texto) => ({ texto, suplemento: 0.8 })),
      { texto: 'Huevo', suplemento: 1 },
    ];
    const lleva = { ingredientes: ['queso', 'bacón', 'cebolla'], alergenos: ['gluten', 'lácteos'] };
    // Compared as text, since the order of the keys counts.
    const esTalCual = (visto: unknown, esperado: unknown) =>
      expect(JSON.stringify(visto)).toBe(JSON.stringify(esperado));

    esTalCual(fija[2], {
      ...comun,
      ingredientes: ['Queso', 'Bacón', 'Cebolla'],
      alergenos: ['Gluten', 'Lácteos'],
      alergenos_revisados: false,
      extras,
    });
    // Blanks and line breaks are reduced to single spaces and the text is cut to 300 characters:
    // 11 of 'De ternera ', 288 letters and the ellipsis.
    const descripcion = `De ternera ${'a'.repeat(288)}…`;
    esTalCual(productos[2], { ...comun, ...lleva, alergenos_revisados: false, descripcion, extras });
    expect([fija[1].disponible, productos[1].disponible]).toEqual([false, false]);
    // The outside agent's form must not grow, so the fields that only the own voice understands
    // are looked for anywhere in its menu.
    expect(JSON.stringify(fija[3].menu)).not.toMatch(/solo_si|agotada|ingredientes/);
    const [plato, punto, bebida] = productos[3].menu;
    // A dish with no ingredients or allergens leaves those keys out instead of sending empty
    // lists.
    esTalCual(plato.opciones, [
      { texto: 'Hamburguesa', suplemento: 0, ...lleva },
      { texto: 'Ensalada', suplemento: 0 },
    ]);
    expect(Object.keys(punto)).toEqual(['grupo', 'obligatorio', 'max_selecciones', 'solo_si', 'opciones']);
    esTalCual(bebida.opciones[1], { texto: 'Cola', suplemento: 0.5, agotada: true, disponible: false });
  });

  test('has a fingerprint for each channel, by which an unchanged one is not sent again', async () => {
    const pedir = (canal: string, etiqueta = '') =>
      voz.get(`/api/voz/carta?canal=${canal}`, { 'If-None-Match': etiqueta });
    const { cuerpo, cabeceras } = await pedir('domicilio');
    // The fingerprint is taken over the products alone, as serialised, and the version is its
    // first 12 characters.
    const hash = createHash('sha256').update(JSON.stringify(cuerpo.productos)).digest('hex').slice(0, 32);
    expect(cuerpo).toEqual({ version: hash.slice(0, 12), hash, productos: expect.any(Array) });
    expect(cabeceras.get('etag')).toBe(`"${hash}"`);
    // A match is accepted bare, quoted, weak, within a list or as a star. The channel name is also
    // read without regard to blanks or case.
    for (const etiqueta of [hash, `"${hash}"`, `W/"${hash}"`, `"otra", W/"${hash}"`, '*']) {
      expect((await pedir('%20Domicilio', etiqueta)).status).toBe(304);
    }

    crearProducto(local.db, {
      categoria_id: carta.menus.id,
      nombre: 'Varios',
      precio: 0,
      precio_libre: true,
      orden: 9,
    });
    // The new product changes the delivery menu, so the old fingerprint brings a full answer.
    // Without a channel the old one still holds, which shows that the open-priced product is not
    // listed there.
    expect((await pedir('domicilio', hash)).cuerpo.productos.at(-1)).toMatchObject({ precio_libre: true });
    expect((await pedir('', hash)).status).toBe(304);
    expect((await pedir('web')).cuerpo).toMatchObject({ productos: [], categorias: [] });
    // An unknown, blank or repeated channel is an error, and `no-store` keeps that answer from
    // being cached.
    for (const canal of ['telefono', 'barra', '%20', 'web&canal=web']) {
      const { status, cabeceras } = await pedir(canal);
      expect([status, cabeceras.get('cache-control')]).toEqual([400, 'no-store']);
    }
  });
});

const FIRMADO = '{"event":"call_inbound"}';
const FIRMA = '801f74a1ab20d2443781fadd9b8fcc4c2e133951f9f2632f86e4dd9aa2c2fcca';
const INSTANTE = 1_700_000_000_000;
const CABECERA = `v=${INSTANTE},d=${FIRMA}`;

// The number is the age of the signature in milliseconds. Exactly 300,000, five minutes, still
// passes; one more fails, and so does a time as far ahead. Moving the time by 1 fails because it
// is part of what was signed.
test.each([
  ['as signed', FIRMADO, CABECERA, 0, true],
  ['in capitals, five minutes old', FIRMADO, `v=${INSTANTE},d=${FIRMA.toUpperCase()}`, 300_000, true],
  ['older', FIRMADO, CABECERA, 300_001, false],
  ['from the future', FIRMADO, CABECERA, -300_001, false],
  ['of another body', `${FIRMADO} `, CABECERA, 0, false],
  ['with another time', FIRMADO, `v=${INSTANTE + 1},d=${FIRMA}`, 0, false],
  ['with one more field', FIRMADO, `${CABECERA},x=1`, 0, false],
  ['that is missing', FIRMADO, undefined, 0, false],
])('a signature %s', (_caso, cuerpo, cabecera, edad, vale) => {
  expect(verificarFirma(cuerpo, 'clave', cabecera, INSTANTE + edad)).toBe(vale);
});

test('the numbers of calls are forgotten after three hours, and the oldest when there are too many', () => {
  let horas = 0;
  const { recordarTelefono, telefonoDeLlamada } = crearTelefonosDeLlamada({ ahora: () => horas * 3_600_000 });
  // The calls are noted at hours 0, 2 and 4 and read at hour 6. When c was noted, a was four hours
  // old and b two; b still answers at the end.
  for (const id of ['a', 'b', 'c']) {
    recordarTelefono(id, '600');
    horas += 2;
  }
  expect(['a', 'b', 'c'].map(telefonoDeLlamada)).toEqual([null, '600', '600']);
  // Of 600 more calls the first is pushed out, while n100, with 499 after it, is still known.
  for (let n = 0; n < 600; n++) recordarTelefono(`n${n}`, '611');
  expect(['n0', 'n100'].map(telefonoDeLlamada)).toEqual([null, '611']);
});
