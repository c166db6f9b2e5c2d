/*
 * Checks the customer display of a till: what it shows, which device may see it, and how its look
 * is set. Tests act as the till through decir, which posts a sale, a payment or thanks, and read
 * the result through mirar or aLaVista. A tablet trades a code for a token and can then hold a
 * question open until the state changes. Time comes from the simulated clock reloj, so phases,
 * codes and locks expire when a test advances it. The state lives in the server, which makes the
 * order of the steps within a test matter.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test, vi } from 'vitest';
import type { RespuestaAPantalla } from '../../comun/tipos/pantallaCliente.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { ana, carta, local, reabrir, servirMesa } from '../elenco/escena.ts';
import { activarUsuarios } from '../elenco/personal.ts';
import { abrirConReloj, aDomicilio, darDeAlta, reloj } from '../elenco/reparto.ts';
import type { Cabeceras, Persona } from '../elenco/restaurante.ts';
import { emparejar } from '../elenco/terminales.ts';
import { tunelDe } from '../terceros/central.ts';
import { abrirPasarela } from '../terceros/pasarela.ts';

abrirConReloj();

const API = '/api/pantalla-cliente';
const ESTADO = `${API}/publico/estado`;
/**
 * Makes a request count as coming from another device on the network. Without it ana is accepted
 * with no pairing, as the plain mirar() calls show.
 */
const EN_LA_RED = { 'X-Forwarded-For': '192.168.1.77' };
const CAFE = { lineas: [{ nombre: 'Café', cantidad: 1, precio: 130, importe: 130 }], total: 130 };

const decir = (que: string, cuerpo = {}, quien = ana) => quien.lograr('POST', `${API}/${que}`, cuerpo);
/**
 * Returns the raw response, so tests can check the status of a refused change as well as an
 * accepted one.
 */
const ajustar = (cambios: object) => ana.put(`${API}/ajustes`, cambios);
const mirar = (quien = ana): Promise<RespuestaAPantalla> => quien.lograr('GET', ESTADO);
/**
 * Tries a code from a tablet that has no token yet, and returns the response even when the code is
 * refused.
 */
const probarCodigo = (codigo: string, cabeceras?: Cabeceras) =>
  local.persona('Tablet', EN_LA_RED).post(`${API}/publico/emparejar`, { codigo }, cabeceras);

async function aLaVista() {
  // Payments and events change the display outside the request that caused them, so pending work
  // has to finish before the state is read.
  await local.todoHecho();
  return (await mirar()).estado;
}

/**
 * The owner asks for a code for the till and the tablet redeems it. The persona returned sends the
 * token with its requests; dueno matters once users are active and the code needs a session.
 */
async function tabletDe(caja: string, dueno = ana): Promise<Persona> {
  const { cuerpo } = await probarCodigo((await decir('codigo', { caja }, dueno)).codigo);
  return local.persona('Tablet', { ...EN_LA_RED, 'X-Pantalla-Token': cuerpo.token });
}

/** Resolves when the server is holding the display's question. */
async function ponerAEsperar(quien: Persona) {
  const { version } = await mirar(quien);
  // The spy may remain from an earlier call in the same test. Clearing it keeps an old 25-second
  // timer from passing for the new one.
  const programar = vi.spyOn(reloj, 'programar').mockClear();
  const respuesta = quien.get(`${ESTADO}?v=${version}`);
  // The server sets this timer when it starts to hold the question, so seeing it means that a
  // change made from here on meets a waiting display. The 10,000 is how long to wait for that, in
  // real milliseconds.
  await vi.waitFor(() => expect(programar).toHaveBeenCalledWith(25_000, expect.anything()), 10_000);
  // The promise goes inside an object because an async function that returns a promise waits for
  // it, and this one settles only after the caller acts.
  return { version, respuesta };
}

describe('what a till shows', () => {
  test('a sale is cleaned, and nothing unknown rides along', async () => {
    const { venta } = await decir('venta', {
      venta: {
        tipo: 'recogida',
        cliente: { telefono: '600111222' },
        lineas: [
          {
            nombre: ' ',
            cantidad: 5000,
            precio: 'mucho',
            importe: 99.6,
            detalles: Array(9).fill('x'),
            coste: 3,
          },
        ],
        descuentos: [{ importe: 0 }, { importe: 40 }],
        total: 60,
      },
    });
    // The quantity is capped at 999, 99.6 is rounded to 100, a price that is not a number becomes
    // 0 and the ninth detail is cut. The discount of 0 disappears, the other gets a default name,
    // and the customer and the cost are dropped.
    expect(venta).toEqual({
      tipo: 'llevar',
      mesa: null,
      numero: null,
      lineas: [{ nombre: 'Producto', cantidad: 999, precio: 0, importe: 100, detalles: Array(8).fill('x') }],
      descuentos: [{ concepto: 'Descuento', importe: 40 }],
      subtotal: 0,
      iva: 0,
      total: 60,
    });
  });

  test('a counter sale goes through payment, second thoughts and thanks', async () => {
    const { id } = await ana.crearPedido({ items: [{ producto_id: carta.cola.id }] });
    await ana.cobrar(id);
    const pago = { total: 130, metodo: 'efectivo' };
    const vacia = { venta: { lineas: [] } };
    // The steps share one display, so each starts from the state the last one left. Cancelling
    // returns to the sale while there is one, but to waiting once the till has sent an empty sale.
    // That empty sale interrupts neither payment nor thanks. 130 against 100 lacks 30, and against
    // 500 gives 370 in change, which repeated thanks keep. Asking to charge the order already paid
    // goes straight to thanks.
    for (const [que, cuerpo, estado] of [
      ['venta', { venta: CAFE }, { fase: 'venta', cobro: null }],
      ['cancelar', {}, { fase: 'venta' }],
      ['cobro', { ...pago, entregado: 100 }, { cobro: { falta: 30, cambio: null } }],
      ['venta', vacia, { fase: 'cobro' }],
      ['cancelar', {}, { fase: 'espera', venta: null }],
      ['cobro', { ...pago, entregado: 500 }, { venta: { total: 130 }, cobro: { falta: null, cambio: 370 } }],
      ['gracias', { pedido_id: id }, { fase: 'gracias', venta: null, gracias: { cambio: 370 } }],
      ['venta', vacia, { fase: 'gracias' }],
      ['gracias', { pedido_id: id }, { gracias: { cambio: 370 } }],
      ['cobro', { total: 0, metodo: 'vale' }, { venta: null, cobro: { total: 0, metodo: null } }],
      ['cobro', { pedido_id: id }, { fase: 'gracias', gracias: { cambio: null } }],
    ] as const) {
      expect(await decir(que, cuerpo), `${que} ${JSON.stringify(cuerpo)}`).toMatchObject(estado);
    }
    // Thanks last ten seconds.
    await reloj.avanzar(10_000);
    expect((await aLaVista()).fase).toBe('espera');

    await decir('gracias', { pedido_id: id });
    await decir('venta', { venta: CAFE });
    // The sale replaced the thanks, so their ten-second limit must not clear it. A sale left
    // untouched goes after fifteen minutes: still there at 14, gone at 15.
    await reloj.avanzar(14 * 60_000);
    expect((await aLaVista()).fase).toBe('venta');
    await reloj.avanzar(60_000);
    expect((await aLaVista()).fase).toBe('espera');

    for (const [que, cuerpo, status] of [
      ['cobro', {}, 400],
      ['cobro', { pedido_id: 999 }, 404],
      ['gracias', {}, 404],
    ] as const)
      expect((await ana.post(`${API}/${que}`, cuerpo)).status).toBe(status);
  });

  test('an order reads as on its ticket, without its customer', async () => {
    const pedido = await ana.crearPedido({
      tipo: 'recogida',
      cliente: { nombre: 'Remedios', telefono: '600111222' },
      descuento_personal: true,
      items: [{ producto_id: carta.hamburguesa.id, cantidad: 2, sin: 'Cebolla' }],
    });
    const estado = await decir('cobro', { pedido_id: pedido.id });
    // Two at 850 make 1700; 40 % of that is 680, which leaves 1020. The tax is inside the price:
    // 927 + 93 = 1020.
    expect(estado.venta).toMatchObject({
      numero: '1',
      lineas: [
        {
          nombre: 'Hamburguesa',
          precio: 850,
          importe: 1700,
          detalles: [expect.stringMatching(/^sin cebolla$/i)],
        },
      ],
      descuentos: [{ concepto: 'Consumo personal -40 %', importe: 680 }],
      subtotal: 927,
      iva: 93,
      total: 1020,
    });
    // Searches the whole answer as text, so the customer may not appear under any field.
    expect(JSON.stringify(await mirar())).not.toMatch(/Remedios|600111222/);

    await ana.ponerEstado(pedido.id, 'cancelado');
    expect((await aLaVista()).fase).toBe('espera');
  });

  test('a paid part lowers what is left; only the last one is thanked, and the invoice joins the thanks', async () => {
    setConfig(local.db, 'verifactu_activo', 'no');
    const { id } = await servirMesa();
    await decir('cobro', { pedido_id: id });
    await ana.cobrarParte(id, 'tarjeta', { importe: 1000 });
    // A confirmation arrives while 1200 is still owed. It must refresh the amount and not start
    // the thanks.
    local.servidor.io.emit('pago:confirmado', { pedido_id: id, pago_id: null });
    expect(await aLaVista()).toMatchObject({ venta: { total: 2200 }, cobro: { total: 1200 } });

    await decir('cobro', { pedido_id: id, metodo: 'efectivo', entregado: 2000 });
    await ana.cobrar(id);
    // The change comes from what was left, not from the full order: 2000 - 1200 = 800.
    expect((await aLaVista()).gracias).toEqual({ pedido_id: id, cambio: 800, qr: null });

    local.db.sql
      .run`INSERT INTO verifactu_registros (pedido_id, serie, numero, num_serie_factura, fecha_expedicion,
      cuota_total, importe_total, huella_actual, fecha_hora_huso_gen_registro, xml_firmado, qr_url, estado)
      VALUES (${id}, 'T', 1, 'T1', '', 200, 2200, '', '', '', 'https://cotejo.example/T1', 'SYNCHRONIZED')`;
    // The record already has its address, but with verifactu_activo at 'no' the thanks stay
    // without a QR. After the switch to 'si' it appears within a second.
    await reloj.avanzar(1000);
    expect((await aLaVista()).gracias?.qr).toBeNull();
    setConfig(local.db, 'verifactu_activo', 'si');
    await reloj.avanzar(1000);
    expect((await aLaVista()).gracias?.qr?.url).toBe('https://cotejo.example/T1');
    // 1000 + 1000 + 8000 makes the same ten seconds, so a QR that joins late does not prolong the
    // thanks.
    await reloj.avanzar(8000);
    expect((await aLaVista()).fase).toBe('espera');
  });

  test('the payment QR is shown only where it can be paid', async () => {
    const [mesa, domicilio] = [await servirMesa(), await aDomicilio()];
    async function qrDe({ id }: { id: number }) {
      // Cancels first so that the QR read afterwards belongs to this order and not to the previous
      // payment.
      await decir('cancelar');
      await decir('cobro', { pedido_id: id, metodo: 'tarjeta' });
      return (await aLaVista()).cobro?.qr?.url;
    }
    expect(await qrDe(mesa)).toBeUndefined();
    abrirPasarela(local);
    // The delivery order gets its link with the gateway alone; the table's is checked once the
    // tunnel is up, and is lost again when the tunnel stops.
    expect(await qrDe(domicilio)).toMatch(new RegExp(`/pago/${domicilio.id}$`));
    const central = await darDeAlta();
    tunelDe(local).supervisor.reintentarAhora();
    expect(await qrDe(mesa)).toMatch(new RegExp(`/pago/${mesa.id}$`));

    // The customer changes to cash while the link is on its way.
    const { promise: enCamino, resolve: llegar } = Promise.withResolvers<void>();
    // Holds back the answer with the link until llegar is called, which leaves room to change the
    // method in between.
    central.atender('POST /api/slave/pagos', async () => {
      await enCamino;
      return { pago_id: 'p1', url: 'https://pagar.example/1' };
    });
    await decir('cobro', { pedido_id: domicilio.id, metodo: 'tarjeta' });
    await decir('cobro', { pedido_id: domicilio.id, metodo: 'efectivo' });
    llegar();
    // The link was requested for card and arrives when the payment is in cash, so it must be
    // dropped. Asking again with card shows it.
    expect((await aLaVista()).cobro?.qr).toBeNull();
    expect(await qrDe(domicilio)).toBe('https://pagar.example/1');

    await ajustar({ mostrar_qr_pago: false });
    expect(await qrDe(mesa)).toBeUndefined();
    // Turned on again so that the missing QR below is due to the stopped tunnel and not to this
    // setting.
    await ajustar({ mostrar_qr_pago: true });
    await tunelDe(local).supervisor.detener();
    expect(await qrDe(mesa)).toBeUndefined();
  });
});

describe('who sees it', () => {
  test('each display sees its own till, and a stranger none', async () => {
    expect((await ana.get(ESTADO, EN_LA_RED)).cuerpo.codigo).toBe('PANTALLA_NO_EMPAREJADA');
    const barra = await emparejar(local, await darDeAlta(), 'Barra');
    const tablet = await tabletDe(barra.equipo);
    await decir('venta', { venta: CAFE }, barra);
    // The tablet follows the till it was paired with, while ana's own till still waits.
    for (const [quien, fase] of [
      [barra, 'venta'],
      [tablet, 'venta'],
      [ana, 'espera'],
    ] as const)
      expect((await mirar(quien)).estado.fase).toBe(fase);
    // ana would be accepted without these headers. An unknown token or a foreign origin is
    // refused, even when the address names an existing till.
    for (const cabeceras of [
      { 'X-Pantalla-Token': 'pnt_x' },
      { 'X-Terminal-Token': 'trm_x' },
      { Origin: 'https://ajena.example' },
    ] as Cabeceras[])
      expect((await ana.get(`${ESTADO}?caja=${barra.equipo}`, cabeceras)).status).toBe(401);
  });

  test('a held question ends with a change, with its time or with the unpairing', async () => {
    const tablet = await tabletDe('principal');
    let espera = await ponerAEsperar(tablet);
    await decir('venta', { venta: CAFE });
    expect((await espera.respuesta).cuerpo.estado.fase).toBe('venta');
    // A display that comes late with the old version is not held.
    expect((await tablet.get(`${ESTADO}?v=${espera.version}`)).cuerpo.estado.fase).toBe('venta');

    espera = await ponerAEsperar(tablet);
    await ajustar({ activa: false });
    // Switching the display off ends the wait at once and hides the sale that was on it.
    expect((await espera.respuesta).cuerpo).toMatchObject({ activa: false, estado: { venta: null } });

    espera = await ponerAEsperar(tablet);
    await reloj.avanzar(25_000);
    // When the time runs out the answer carries the same version, which tells the display that
    // nothing has changed.
    expect((await espera.respuesta).cuerpo.version).toBe(espera.version);

    espera = await ponerAEsperar(tablet);
    const [pantalla] = (await ana.lograr('GET', `${API}/ajustes`)).pantallas;
    // The address kept is that of the connection, not the one in the X-Forwarded-For header the
    // tablet sends.
    expect(pantalla).toMatchObject({ nombre: 'Pantalla', ultima_ip: '127.0.0.1' });
    await ana.lograr('DELETE', `${API}/pantallas/${pantalla.id}`);
    // Unpairing releases the held question with a 401 instead of leaving it until its time is up.
    expect((await espera.respuesta).status).toBe(401);
    expect((await ana.delete(`${API}/pantallas/${pantalla.id}`)).status).toBe(404);
  });

  test('a display needs no session, and outlives a restart that lets go of its question', async () => {
    const tablet = await tabletDe('principal', await activarUsuarios(local));
    expect((await tablet.get('/pantalla-cliente')).status).toBe(200);
    const { version, respuesta } = await ponerAEsperar(tablet);
    // The expectation is attached before the restart so that the broken request has a handler when
    // it fails.
    const soltada = expect(respuesta).rejects.toThrow();
    await reabrir();
    await soltada;
    // The token still works on the reopened server. The version is another one, so a display that
    // returns with the old version is not held as if it were current.
    expect((await mirar(local.persona('Tablet', tablet.cabeceras))).version).not.toBe(version);
  });

  test('a code pairs once and for ten minutes; guessing locks; no secret is stored', async () => {
    // Every code is asked for with this same key, and still the second one is new: a repeated
    // answer would have brought back the expired code.
    const clave = { 'Idempotency-Key': 'una' };
    const nuevo = async () =>
      (await ana.lograr('POST', `${API}/codigo`, { caja: 'principal' }, clave)).codigo;
    expect((await ana.post(`${API}/codigo`, { caja: 't9' })).status).toBe(404);
    const viejo = await nuevo();
    await reloj.avanzar(10 * 60_000);
    // Five failures lock pairing, so the valid code that follows gets 429. It is not used up by
    // that, and works once a minute has passed.
    for (let i = 0; i < 5; i++) expect((await probarCodigo(viejo)).cuerpo.codigo).toBe('CODIGO_INVALIDO');
    const codigo = await nuevo();
    expect((await probarCodigo(codigo)).status).toBe(429);
    await reloj.avanzar(60_000);
    const { token } = (await probarCodigo(codigo, clave)).cuerpo;
    expect(token).toMatch(/^pnt_[\w-]{43}$/);
    expect((await probarCodigo(codigo)).status).toBe(400);
    // Answers to requests with a key are normally kept for repeats; these contain codes and
    // tokens, so none may be stored.
    expect(local.db.sql.all`SELECT 1 FROM idempotencia`).toEqual([]);
    expect(JSON.stringify(local.db.sql.all`SELECT * FROM pantallas_cliente`)).not.toContain(token);
  });
});

describe('its look', () => {
  test('only what is sent changes, within bounds, and a refusal changes nothing', async () => {
    setConfig(local.db, 'local_nombre', 'Casa Pepa');
    // Written directly to the database, so it skips the checks of the endpoint and shows that
    // stored settings are cleaned on reading too.
    setConfig(
      local.db,
      'pantalla_cliente_ajustes',
      '{"bienvenida":" Hola   a todos","fondo":{"color":"url(x)"},"escalas":7}',
    );
    await ajustar({
      escalas: { total: 900, lineas: 'x' },
      fondo: { acento: '#AA0000' },
      espera: { colores: { hora: '#000000' } },
    });
    const { ajustes } = await mirar();
    // Scales out of range are brought to the limit, 900 to 200, and one that is not a number takes
    // 100. The unusable stored colour gives way to the default.
    expect(ajustes).toMatchObject({
      nombre_local: 'Casa Pepa',
      bienvenida: 'Hola a todos',
      escalas: { total: 200, lineas: 100 },
      fondo: { color: '#f4f1ea', acento: '#aa0000' },
      espera: { colores: { nombre: null, hora: '#000000' } },
    });
    expect(ajustes).not.toHaveProperty('carpeta_promos');

    // Every case also carries a valid name, so the comparison below shows that one bad value
    // rejects the whole change.
    for (const malo of [
      { fondo: { color: 'rojo' } },
      { espera: { fuente: 'otra' } },
      { espera: { colores: { nombre: 7 } } },
    ])
      expect((await ajustar({ nombre: 'Otro', ...malo })).status).toBe(400);
    expect((await mirar()).ajustes).toEqual(ajustes);

    const { cuerpo } = await ajustar({ fondo: { acento: '' }, espera: { colores: { hora: '' } } });
    // Clearing the accent brings back its default. With no colour of its own left, colores becomes
    // null as a whole.
    expect(cuerpo.ajustes).toMatchObject({ fondo: { acento: '#1f4d3a' }, espera: { colores: null } });
  });

  test('images stay in their folder, and nothing else is served from it', async () => {
    const carpeta = join(local.carpeta, 'pantalla-cliente');
    const subir = (
      tipo: string,
      nombre: string,
      datos = `data:image/png;base64,${btoa(nombre.length.toString())}`,
    ) => ana.post(`${API}/imagen`, { tipo, nombre, datos });
    for (const nombre of ['Menú 10.PNG', 'Menú 2.png', 'Menú 2.png', '../../..?.gif'])
      await subir('promo', nombre);
    for (const nombre of ['a.png', 'b.jpg']) await subir('logo', nombre);
    for (const [nombre, datos, error] of [
      ['a.svg', 'eA==', 'debe ser PNG'],
      ['a.png', '', 'está vacía'],
      ['a.png', Buffer.alloc(5 * 1024 * 1024 + 1).toString('base64'), 'pesa demasiado'],
    ] as const)
      expect((await subir('logo', nombre, datos)).cuerpo.error).toContain(error);

    const { promos, logo } = (await mirar()).ajustes;
    // Numbers sort by value, so 2 comes before 10. The repeated name gets -2 instead of
    // overwriting, extensions end in lower case, and the name made of dots and slashes is reduced
    // to promo.gif.
    expect(promos.map(({ archivo }) => archivo)).toEqual([
      'Menú 2-2.png',
      'Menú 2.png',
      'Menú 10.png',
      'promo.gif',
    ]);
    // The second logo replaced the first although their extensions differ.
    expect(readdirSync(carpeta).sort()).toEqual([expect.stringMatching(/^logo-\d+\.jpg$/), 'promos']);
    // 'Menú 10.PNG' has 11 characters, hence the content. The tablet on the network needs no token
    // for images.
    expect((await ana.get(promos[2]?.url ?? '', EN_LA_RED)).cuerpo).toBe('11');

    // Both files really exist, so the 404s below come from the rule on what may be served and not
    // from a missing file.
    writeFileSync(join(carpeta, 'pagina.html'), 'x');
    writeFileSync(join(local.carpeta, 'fuera.png'), 'x');
    for (const ruta of ['pagina.html', '..%2ffuera.png'])
      expect((await ana.get(`/pantalla-cliente/archivos/${ruta}`)).status).toBe(404);
    // Deleting checks the name itself: a path out of the folder or a file that is no image gives
    // 400 before it matters whether the file exists.
    for (const archivo of ['../../fuera.png', '..%5c..%5cfuera.png', 'pos.db'])
      expect((await ana.delete(`${API}/imagen?tipo=promo&archivo=${archivo}`)).status).toBe(400);

    await ana.lograr('DELETE', `${API}/imagen?tipo=promo&archivo=promo.gif`);
    await ana.lograr('DELETE', `${API}/imagen?tipo=logo`);
    expect((await mirar()).ajustes.promos).toHaveLength(3);
    expect((await ana.get(logo ?? '')).status).toBe(404);
  });
});
