/*
 * Checks how telephone orders enter, through two HTTP doors: `/api/pedidos-retell` for an outside
 * agent and `/api/voz/pedido` for the own voice. A test usually adds products to the shared menu,
 * posts a body, and then reads the order back as `ana` or looks at what the screens and the
 * printer received. Stored orders and product prices are in cents, while the own voice answers in
 * euros and gives its ids as strings. Bodies are loose on purpose (mixed case, Spanish words,
 * missing fields), so the expected values are the rules of how they are read. Two tests skip HTTP
 * and call the server's functions directly.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { productosParaEstimar } from '../../server/services/telefono/catalogoDeVoz.ts';
import { registrarPedido } from '../../server/services/telefono/registroDeVoz.ts';
import { estimarPrecioDeTexto } from '../../server/services/telefono/textoLibreDeVoz.ts';
import { averiar } from '../elenco/averia.ts';
import { opcion } from '../elenco/carta.ts';
import { ana, carta, imprenta, local } from '../elenco/escena.ts';
import { agente, cuantosPedidos, descolgarEnCadaPrueba, voz } from '../elenco/voz.ts';

// The tests count orders from 1 (ids 1 to 5 in one, `'1'` in another), so they hold only while no
// order carries over from one test to the next.
descolgarEnCadaPrueba();

/**
 * `precio` is in cents. `resto` is spread last, so a test can switch a channel off, add option
 * groups or move the product out of the drinks category, as one `Croqueta` does.
 */
const anadir = (nombre: string, precio: number, resto = {}) =>
  crearProducto(local.db, { categoria_id: carta.bebidas.id, nombre, precio, ...resto });
const item = (producto_nombre: string, resto = {}) => ({ producto_nombre, ...resto });
const lineasDe = ({ items }: PedidoCompleto) =>
  items.map(({ producto_nombre, cantidad, precio_unitario, notas }) => [
    producto_nombre,
    cantidad,
    precio_unitario,
    notas,
  ]);

describe('the outside agent', () => {
  // `cuerpo` is spread over the default, so a test may replace `tipo`. When the fields travel
  // inside `args`, the outer `mesa` stays in the body and the inner values are the ones that
  // count.
  const mandar = (cuerpo: object) => agente.post('/api/pedidos-retell', { tipo: 'mesa', ...cuerpo });
  // For accepted orders only: a refusal carries no `pedido_id` to read back, so tests that expect
  // one use `mandar` and look at the status.
  const pedir = async (cuerpo: object) => ana.pedido((await mandar(cuerpo)).cuerpo.pedido_id);

  test('places an order that the menu prices, the screens hear of and the printer prints', async () => {
    setConfig(local.db, 'impresora_nombre', 'Tickets');
    // Opened before the order is sent, because the test then waits on this screen for
    // `pedido:nuevo`.
    const pantalla = await local.pantalla();
    // Nearly every field here competes with another. `tipo` is trimmed, read without regard to
    // case and beats `modalidad`; the caller's number beats `telefono`; the notes vanish because
    // they only repeat the address; and the item's `precio_unitario` of 1 is ignored.
    const { status, cuerpo } = await mandar({
      call: { from_number: '+34600111222' },
      args: {
        ...{ tipo: ' ENVÍO', modalidad: 'mesa', direccion: 'Sol 3', notas: 'Sol 3', tiempo_estimado: 20 },
        ...{ nombre_cliente: 'Lola', telefono: '699', alergias: 'gluten; apio', precio_total: '15,55' },
        items: [item('HAMBURGUESA', { cantidad: 2, sin: 'cebolla', extras: 'huevo', precio_unitario: 1 })],
      },
    });
    const pedido = await pantalla.espera('pedido:nuevo');
    expect([status, cuerpo]).toEqual([201, { ok: true, pedido_id: pedido.id }]);
    // The menu sets the total: 2 × (800 for the burger + 150 for the egg) = 1900, plus 15 of
    // charges, is 1915. The agent's `'15,55'` is kept beside it as `total_agente`, 1555, and
    // changes nothing.
    expect(pedido).toMatchObject({
      ...{
        origen: 'retell',
        tipo: 'delivery',
        voz_llamada_id: null,
        notas: null,
        alergias: ['gluten', 'apio'],
      },
      ...{ total: 1915, total_agente: 1555, cliente: { nombre: 'Lola', telefono: '+34600111222' } },
    });
    expect(pedido.items[0].notas).toMatch(/^sin cebolla, .*huevo/i);
    await local.todoHecho();
    expect(imprenta.salidas('Tickets')).toHaveLength(1);
  });

  test('places a free text at its own price, once for each request key, and logs no token', async () => {
    const log = vi.spyOn(console, 'log');
    // No menu line backs this text, so the agent's price stands: 1950 + 15 of charges = 1965. Here
    // `para llevar` prevails over `tipo: 'mesa'`, the reverse of the previous test, where `tipo`
    // named a delivery.
    const { primera, repetida } = await local.pedirDosVeces(agente, 'POST', '/api/pedidos-retell', {
      ...{ modalidad: 'para llevar', tipo: 'mesa', items: [], call: { access_token: 'secreto' } },
      ...{ pedido: 'dos pizzas', precio_total: '19,50', tiempo_estimado: 20 },
    });
    // The second answer must equal the first and the count must stay at 1, so the repeat is
    // answered from the first request and adds no order.
    expect([repetida, cuantosPedidos()]).toEqual([primera, 1]);
    const notas = 'Tiempo estimado según el agente: 20 min';
    expect(await ana.pedido(primera.pedido_id)).toMatchObject({ tipo: 'recogida', total: 1965, notas });
    expect(String(log.mock.calls)).toContain('dos pizzas');
    expect(String(log.mock.calls)).not.toContain('secreto');
    log.mockRestore();
  });

  // Without a request key, the call id together with the content of the order decides what a
  // repeat is. A longer transcript or another order of the keys does not make it a new one. With
  // no call at all nothing can be compared, so two equal bodies give two orders.
  test('the same order in the same call enters once; another order, or another call, is a new one', async () => {
    const emit = vi.spyOn(local.servidor.io, 'emit');
    const enLlamada = (call: object | undefined, linea: object) =>
      mandar({ call, args: { tipo: 'recogida', items: [linea] } });
    const dosColas = item('Cola', { cantidad: 2 });
    const respuestas = [
      await enLlamada({ call_id: 'a', transcript: 'Hola' }, dosColas),
      await enLlamada({ call_id: 'a' }, item('Agua')),
      await enLlamada({ call_id: 'a', transcript: 'Hola. ¿Oiga?' }, { cantidad: 2, producto_nombre: 'Cola' }),
      await enLlamada({ call_id: 'b' }, dosColas),
      await enLlamada(undefined, dosColas),
      await enLlamada(undefined, dosColas),
    ];
    // The third answer gives id 1 again, since it repeats the first body in call `a`. Six requests
    // therefore leave five orders, and five `pedido:nuevo` events: the repeat is not announced.
    expect(respuestas).toMatchObject(
      [1, 2, 1, 3, 4, 5].map((pedido_id) => ({ status: 201, cuerpo: { ok: true, pedido_id } })),
    );
    expect([
      cuantosPedidos(),
      emit.mock.calls.filter(([evento]) => evento === 'pedido:nuevo').length,
    ]).toEqual([5, 5]);
  });

  // Two products share the name `Pizza`, each closed to one channel. The outside agent gets the
  // one at 800, which is open to the telephone, and the own voice gets the one at 700, which is
  // open to `domicilio`, although its order is for a table.
  test("a name is looked for whole before in part, and first in the agent's own menu", async () => {
    anadir('Pizza', 700, { canal_telefono: false });
    anadir('Pizza', 800, { canal_domicilio: false });
    anadir('Zumo', 200, { canal_telefono: false });
    anadir('Zumo 100% natural', 300);
    expect((await pedir({ items: [item('PIZZA'), item('natural')] })).total).toBe(800 + 300);
    const propio = await voz.lograr('POST', '/api/voz/pedido', {
      llamada_id: 'c1',
      tipo: 'mesa',
      items: [item('pizza')],
    });
    expect(propio.total).toBe(7);

    // `zumo` is refused with 409 instead of falling through to `Zumo 100% natural`: a whole name
    // wins even when it is not on sale. `A_ua` and `%` must find nothing, as they would match
    // products if they reached an SQL `LIKE` as wildcards.
    for (const [cuerpo, status, error] of [
      [{ items: [item('zumo')] }, 409, '"Zumo" no está disponible en el teléfono'],
      [{ items: [item('A_ua')] }, 400, 'no encuentro en la carta un producto llamado "A_ua"'],
      [{ items: [item('%')] }, 400, 'llamado "%"'],
      [{ items: [item('Agua'), null] }, 400, 'cada item debe indicar'],
      [{ items: [item('Menú del día', { selecciones: ['Ensalada'] })] }, 400, 'no es válida'],
      [{ tipo: 'volando', pedido: 'agua' }, 400, '"volando" no reconocido'],
    ] as const) {
      expect(await mandar(cuerpo)).toMatchObject({
        status,
        cuerpo: { error: expect.stringContaining(error) },
      });
    }
    // Just the two orders placed above: none of the six refusals leaves one behind.
    expect(cuantosPedidos()).toBe(2);
  });

  test('part of a name is whole words of it, and a family in use goes before one that is not', async () => {
    // The family is created in use, given its product and only then switched off. That leaves two
    // products called `Croqueta`, at 100 and at 300, and the expected 300 shows that the one in
    // the active family is taken.
    const { id: retirada } = await ana.lograr('POST', '/api/categorias', { nombre: 'De antes' });
    anadir('Croqueta', 100, { categoria_id: retirada });
    await ana.lograr('PUT', `/api/categorias/${retirada}`, { nombre: 'De antes', activo: false });
    for (const nombre of [
      ...['Tarta de limonada', 'Limonada-Fresa', 'Ensaladas de la casa', 'Tosta de ensaladilla'],
      ...['Croqueta', 'Café con leche', 'Menú de café', '1/2 tomate relleno'],
    ]) {
      anadir(nombre, 300);
    }
    // Accents, plurals and hyphens do not get in the way: `cafe` finds `Café con leche`, ahead of
    // `Menú de café`, and `medios` is read as `1/2`. `ensalada` must reach `Ensaladas de la casa`
    // and not `ensaladilla`, which merely begins alike.
    const nombres = [
      ...['fresa', 'Ensalada de la casa', 'croqueta', 'cafe', 'ensalada'],
      'medios tomates rellenos',
    ];
    const { items } = await pedir({ items: nombres.map((nombre) => item(nombre)) });
    expect(items.map(({ producto_nombre, precio_unitario }) => [producto_nombre, precio_unitario])).toEqual([
      ['Limonada-Fresa', 300],
      ['Ensaladas de la casa', 300],
      ['Croqueta', 300],
      ['Café con leche', 300],
      ['Ensaladas de la casa', 300],
      ['1/2 tomate relleno', 300],
    ]);
    // `limon` is the start of `limonada` but no whole word of any name, so it is refused rather
    // than guessed.
    expect((await mandar({ items: [item('limon')] })).status).toBe(400);
  });

  // `anonymous` is not kept as a number. If it were, all hidden callers would share one customer,
  // and Luis would take over Lola's record.
  test('callers who hide their number are each who they say they are', async () => {
    const llamar = (nombre_cliente: string, telefono?: string) =>
      pedir({
        call: { from_number: 'anonymous' },
        args: {
          tipo: 'delivery',
          direccion: { calle: 'Sol', numero: 3 },
          nombre_cliente,
          telefono,
          pedido: 'agua',
        },
      });
    await ana.lograr('POST', '/api/clientes', { nombre: 'Eva', telefono: '600111444', nif: 'B12345674' });
    const lola = await llamar('Lola');
    expect(await llamar('Luis')).toMatchObject({ cliente: { nombre: 'Luis', telefono: null } });
    // The spoken number has a prefix and spaces, yet it finds the stored `600111444`, so the order
    // brings Eva's tax number along and no second Eva is created.
    expect(await llamar('Eva', '+34 600 111 444')).toMatchObject({
      direccion: 'Sol, 3',
      cliente: { nombre: 'Eva', telefono: '600111444', nif: 'B12345674' },
    });
    // Lola's order is read again after the other two calls, to show that they did not rename her.
    // Eva, Lola and Luis make the three customers.
    expect(await ana.pedido(lola.id)).toMatchObject({ cliente: { nombre: 'Lola', telefono: null } });
    expect(await ana.lograr('GET', '/api/clientes')).toHaveLength(3);
  });

  test('the loose lines of a set menu become its choices', async () => {
    anadir('Flan', 300);
    const pedido = await pedir({
      items: [
        item('Hamburguesa', { sin: ['Queso'], notas: ' al punto' }),
        item('Menú del día'),
        item('Flan'),
        item('Cola'),
      ],
    });
    // Burger and cola fit free groups of the menu, so they move into it and their own prices go:
    // 800 + 1250 + 300 + 250 = 2600 before, 1250 + 300 = 1550 after. The flan fits no group and
    // stays. Removals and notes move too, marked with the dish they belong to.
    expect(lineasDe(pedido)).toEqual([
      ['Menú del día', 1, 1250, 'Hamburguesa, Cola, sin queso (Hamburguesa), al punto (Hamburguesa)'],
      ['Flan', 1, 300, null],
    ]);
    expect(pedido.aviso_menu).toBe('corregido');
    expect(pedido.historial.map(({ detalle }) => detalle)).toEqual([
      'Menú corregido automáticamente: «Hamburguesa» (sin Queso, al punto) y «Cola» pasan a ser opciones de «Menú del día» (Plato, Bebida) y se quitan como líneas sueltas. Importe de las líneas: antes 26,00 €, ahora 15,50 € (carta).',
    ]);
  });

  // The correction is made only when there is a single way to read the order. Otherwise it must
  // leave the lines, the warning and the history untouched.
  test('any doubt leaves the lines as they came', async () => {
    const conCola = { opciones: [{ texto: 'Cola', producto_id: carta.cola.id }] };
    anadir('Doble', 900, {
      grupos: [
        { nombre: 'Una', ...conCola },
        { nombre: 'Otra', ...conCola },
      ],
    });
    anadir('Cubata', 600, { grupos: [{ nombre: 'Ingredientes extra', ...conCola }] });
    // `Refresco` depends on a choice in `Tipo` that the order does not make, so the cola has no
    // open group to go to.
    anadir('Merienda', 500, {
      grupos: [
        { nombre: 'Tipo', opciones: [{ texto: 'Fría' }, { texto: 'Caliente' }] },
        { nombre: 'Refresco', solo_si: { grupo: 'Tipo', opcion: 'Fría' }, ...conCola },
      ],
    });
    const [menu, cola] = [item('Menú del día'), item('Cola')];
    // The doubts, in order: two drinks for one menu, two menus for one cola, a menu with a choice
    // already made, a burger with an extra, two menu lines, a cola that fits two groups, a group
    // of extras, and a group that depends on another.
    for (const items of [
      [menu, cola, item('Agua')],
      [{ ...menu, cantidad: 2 }, cola],
      [{ ...menu, selecciones: [opcion(carta.menu, 'Plato', 'Ensalada')] }, cola],
      [menu, item('Hamburguesa', { extras: ['Huevo'] })],
      [menu, menu, cola],
      [item('Doble'), cola],
      [item('Cubata'), cola],
      [item('Merienda'), cola],
    ]) {
      const pedido = await pedir({ items });
      expect([pedido.items.length, pedido.aviso_menu, pedido.historial]).toEqual([items.length, null, []]);
    }
  });
});

test('a pick-up in a name has somebody to call, by either agent; a name written by hand stays', async () => {
  await ana.lograr('POST', '/api/clientes', { nombre: 'Señora Pérez', telefono: '600111333' });
  const recoger = async (nombre_cliente: string, telefono: string, encargo: object) => {
    const args = { tipo: 'recogida', nombre_cliente, telefono, ...encargo };
    const { pedido_id } = await agente.lograr('POST', '/api/pedidos-retell', { args });
    // The outside order's id makes the call id, `c1` and then `c3`, because a call id used twice
    // would be answered as a repeat and place no order.
    const propia = await voz.lograr('POST', '/api/voz/pedido', { ...args, llamada_id: `c${pedido_id}` });
    return [await ana.pedido(pedido_id), await ana.pedido(Number(propia.pedido_id))];
  };
  const deLola = { cliente: { nombre: 'Lola', telefono: '+34600111222', direccion: null, veces_llamado: 2 } };
  expect(await recoger('Lola', '+34600111222', { items: [item('Agua')] })).toMatchObject([{}, deLola]);
  const dePerez = { cliente: { nombre: 'Señora Pérez' } };
  // `Peris` comes from a number already stored under `Señora Pérez`, so both agents keep the
  // stored name. With Lola that makes two customers, not three.
  expect(await recoger('Peris', '+34600111333', { pedido: 'algo frío' })).toMatchObject([dePerez, dePerez]);
  expect(await ana.lograr('GET', '/api/clientes')).toHaveLength(2);
});

describe('the own voice', () => {
  let llamadas = 0;
  // Each call gets an id of its own unless `cuerpo` brings one, since this route makes one order
  // for each call id. The default `para llevar` also adds the 15 cents of charges seen in the
  // totals.
  const mandar = (cuerpo: object) =>
    voz.post('/api/voz/pedido', { llamada_id: `c${++llamadas}`, modalidad: 'para llevar', ...cuerpo });
  const registrar = async (cuerpo: object) => (await mandar(cuerpo)).cuerpo;
  beforeEach(() => {
    anadir('Margarita', 950);
    anadir('Cuatro quesos', 1150);
    anadir('Cola Zero', 260);
  });

  test('makes one order of a call, with its number and the time promised then', async () => {
    setConfig(local.db, 'impresora_nombre', 'Tickets');
    setConfig(local.db, 'tiempo_entrega_n1', '0');
    const emit = vi.spyOn(local.servidor.io, 'emit');
    await voz.lograr('POST', '/api/voz/llamada', { llamada_id: 'CA:1', telefono: '+34600111222' });
    const args = {
      tipo: 'domicilio',
      direccion: 'Sol 3',
      nombre_cliente: 'Lola',
      tiempo_estimado: 5,
      items: [item('Agua')],
    };
    // Sent at once, not one after another, so the three requests compete for the same call id.
    // They must share one order and one answer: 150 + 15 cents, given as 1.65.
    const respuestas = await Promise.all([1, 2, 3].map(() => registrar({ llamada_id: 'CA:1', args })));
    const respuesta = {
      pedido_id: '1',
      numero: '1',
      total: 1.65,
      aviso: '',
      tiempo_estimado: 30,
      tiempo_texto: '30 minutos',
    };
    expect(respuestas).toEqual([respuesta, respuesta, respuesta]);
    // The id is trimmed, and a known call is answered before the rest is read; otherwise `volando`
    // would be refused.
    expect(await registrar({ llamada_id: ' CA:1 ', modalidad: 'volando' })).toEqual(respuesta);
    expect(emit.mock.calls.filter(([evento]) => evento === 'pedido:nuevo')).toMatchObject([
      [
        'pedido:nuevo',
        { notas: 'Tiempo estimado: 30 min', tiempo_estimado_min: 30, cliente: { telefono: '+34600111222' } },
      ],
    ]);
    await local.todoHecho();
    expect(imprenta.salidas('Tickets')).toHaveLength(1);

    // With a new call id the same order is the second one, and its promised time grows from 30
    // minutes to an hour. The agent's own `tiempo_estimado` of 5 is never used.
    expect((await registrar({ args })).tiempo_texto).toBe('una hora');
    setConfig(local.db, 'tiempo_entrega_activo', 'no');
    expect(await registrar({ args })).toEqual({ pedido_id: '3', numero: '3', total: 1.65, aviso: '' });
    expect((await ana.pedido(3)).notas).toBeNull();
  });

  test('a repeat that asks for something else changes nothing, and shows on the order once', async () => {
    const pantalla = await local.pantalla();
    const primera = {
      ...{ llamada_id: 'r1', modalidad: 'para llevar', nombre_cliente: 'Lola', alergias: 'apio, gluten' },
      items: [
        item('Cola'),
        item('Hamburguesa', { cantidad: 2, sin: ['queso'] }),
        item('Menú del día', { selecciones: ['Ensalada', 'Agua'] }),
      ],
    };
    const respuesta = await registrar(primera);
    const selecciones = [opcion(carta.menu, 'Bebida', 'Agua'), opcion(carta.menu, 'Plato', 'Ensalada')];
    // The same order in other shapes: ids for names, two burger lines of 1 for one of 2, `sin
    // queso` as a note, and `trigo` for `gluten`. None of this may count as a change.
    const otraForma = {
      items: [
        { selecciones, producto_id: carta.menu.id },
        { sin: 'Queso', cantidad: 1, producto_nombre: ' hamburguesas ' },
        { cantidad: '1', producto_id: carta.hamburguesa.id, notas: 'sin queso' },
        item('cola'),
      ],
      ...{ alergias: ['trigo', 'Apio'], nombre_cliente: 'lola ', tipo: 'recogida', llamada_id: 'r1' },
    };
    expect(await registrar(otraForma)).toEqual({ ...respuesta, aviso: '' });
    const enPalabras = [
      { cantidad: 2, producto: 'Hamburguesa', notas: 'sin queso' },
      { producto: 'COLA' },
      { producto: 'menu del dia', notas: 'agua, ensalada' },
    ];
    expect(await registrar({ ...primera, items: [], pedido: enPalabras })).toEqual({
      ...respuesta,
      aviso: '',
    });
    const pedido = () => ana.pedido(Number(respuesta.pedido_id));
    expect(await pedido()).toMatchObject({ aviso_menu: null, historial: [] });

    // A real change, with soy added, two colas and no burger or menu. The order keeps its lines
    // and total and is only marked `revisar`, with the differences in its history for the staff.
    const cambiada = { ...primera, alergias: 'gluten, apio, soja', items: [item('Cola', { cantidad: 2 })] };
    expect(await registrar(cambiada)).toEqual({ ...respuesta, aviso: '' });
    const avisado = await pantalla.espera('pedido:actualizado');
    expect(avisado).toMatchObject({ aviso_menu: 'revisar', total: respuesta.total * 100 });
    expect(avisado.historial).toMatchObject([
      {
        evento: 'menu_repetido',
        detalle:
          'La llamada repitió el pedido con cambios, que aquí no están puestos. Alergias: Apio, Gluten, Soja (antes: Apio, Gluten). Cola: 2 (antes: 1). Hamburguesa (sin queso): 0 (antes: 2). Menú del día (Agua) (Ensalada): 0 (antes: 1).',
      },
    ]);
    await ana.lograr('PATCH', `/api/pedidos/${respuesta.pedido_id}/aviso-menu`);
    // The same change arrives again after the warning was cleared. It must not raise it a second
    // time, so the history ends with `menu_revisado`.
    await registrar(cambiada);
    expect(await pedido()).toMatchObject({ aviso_menu: null, historial: [{}, { evento: 'menu_revisado' }] });
  });

  test('a call that somebody else took meanwhile is a repeat', () => {
    // The phone look-up is passed in as a function, so the test can use it to insert a row with
    // the same call id while `registrarPedido` is running. The answer must then be that row's, 700
    // cents as 7, and `pedido: null` tells that no new order was made.
    const adelantarse = (id: string) => {
      local.db.sql.run`INSERT INTO pedidos (tipo, total, voz_llamada_id) VALUES ('mesa', 700, ${id})`;
      return null;
    };
    const cuerpo = { llamada_id: 'c1', tipo: 'mesa', pedido: 'un agua' };
    expect(registrarPedido(local.db, cuerpo, { telefonoDeLlamada: adelantarse })).toEqual({
      pedido: null,
      respuesta: { pedido_id: '1', numero: '1', total: 7, aviso: '' },
    });
  });

  test('a price never refuses an order, and the charges are never paid twice', async () => {
    const texto = 'dos Margarita, una Cola';
    const aCarta =
      ': el pedido entra con el precio de la carta (21,50 €, más 0,15 € de bolsa y envío). Revisa el pedido.';
    // Two Margaritas and a cola are 2 × 950 + 250 = 2150, or 2165 with charges. The agent may give
    // either figure and the total is 21.65 both times. Another valid price is charged but warned
    // about; an unusable one gives way to the menu. When the order comes as lines, the menu's
    // price always stands.
    for (const [pedido, precio_total, total, aviso] of [
      [texto, 21.5, 21.65, ''],
      [texto, '21,65', 21.65, ''],
      [
        texto,
        25,
        25.15,
        'El precio indicado (25,00 €) no coincide con el de la carta: 21,50 € (21,65 € con bolsa y envío). Revisa el pedido.',
      ],
      [texto, null, 21.65, `No llegó precio${aCarta}`],
      ...[0, -3, 'mucho', 99999].map((malo) => [
        texto,
        malo,
        21.65,
        `El precio que llegó no era un importe válido${aCarta}`,
      ]),
      ['algo del chef', 13, 13.15, ''],
      [
        'algo del chef',
        '',
        0.15,
        'No llegó precio y no se ha podido calcular con la carta: el pedido entra con importe 0,00 € más 0,15 € de bolsa y envío. Revisa el pedido.',
      ],
      [
        [{ producto: 'Margarita', precio_unitario: 1 }],
        5,
        9.65,
        'El total de la carta es 9,65 €, no 5,00 €.',
      ],
      [[{ producto: 'Margarita' }], 9.65, 9.65, ''],
      [[{ producto: 'Margarita' }], 'mucho', 9.65, ''],
    ]) {
      expect(await registrar({ pedido, precio_total })).toMatchObject({ total, aviso });
    }
  });

  test('the menu reads the price of a free text only when it is sure', () => {
    anadir('Empanada gallega', 300);
    const catalogo = productosParaEstimar(local.db, 'domicilio');
    // A sum is given only if every part of the text is understood. `Cuatro quesos` is one dish at
    // 1150, not four of something, and `DOS Cuatro Quesos` is 2 × 1150. `aguacate` must not be
    // read as `Agua`, and a set menu has choices to make, so both give null.
    for (const [pedido, precio] of [
      ['3 margaritas', 2850],
      ['dos empanadas gallegas y una cola', 600 + 250],
      ['dos pizza Margarita', 1900],
      ['una pizza Margarita y dos Cola Zero y cola', 950 + 520 + 250],
      ['Cuatro quesos', 1150],
      ['DOS Cuatro Quesos (sin orégano, bien hechas)', 2300],
      [[{ producto: 'Agua', cantidad: 3 }, 'Agua'], 600],
      ['una Margarita, aguacate', null],
      ['un Menú del día, una Margarita', null],
      ['', null],
    ]) {
      expect([pedido, estimarPrecioDeTexto(local.db, pedido, catalogo)]).toEqual([pedido, precio]);
    }
  });

  test('lines in words become lines of the menu, all or none', async () => {
    // The words in brackets and in the notes are matched with the menu's options, and what is left
    // stays as a note. The price of 1 is ignored in favour of 1250.
    const pedido = [
      { producto: 'menu del dia (Hamburguesa)', notas: 'cola, muy hecha sin piña', precio_unitario: 1 },
      { producto: 'Colas', cantidad: '3' },
      { producto: 'Zero', cantidad: 'dos', notas: 'con hielo' },
    ];
    const { pedido_id, aviso } = await registrar({ args: { tipo: 'mesa', pedido } });
    expect(lineasDe(await ana.pedido(pedido_id))).toEqual([
      ['Menú del día', 1, 1250, 'Hamburguesa, Muy hecha, Cola, sin piña'],
      ['Cola', 3, 250, null],
      ['Cola Zero', 1, 260, 'con hielo'],
    ]);
    expect(aviso).toMatch(/^«piña» no es un ingrediente/);

    // A second product with `Zero` in its name makes that word ambiguous. One doubtful line is
    // enough to turn the whole order, its clear `Agua` included, into a single free-text line.
    anadir('Tónica Zero', 200);
    for (const dudosa of [{ producto: 'Zero' }, { producto: 'dos colas' }, 'Cola']) {
      const libre = await registrar({ modalidad: 'mesa', pedido: [{ producto: 'Agua' }, dudosa] });
      expect((await ana.pedido(libre.pedido_id)).items[0]?.producto_nombre).toBe(
        'Pedido telefónico (automático)',
      );
    }
  });

  test('the words of a line are the dish and the options that they name, before anything like them', async () => {
    anadir('Margarita (grande)', 1300);
    anadir('Bravas', 600, {
      grupos: [
        { nombre: 'Tamaño', opciones: [{ texto: 'Ración' }, { texto: '1/2 ración', suplemento: -250 }] },
        { nombre: 'Piezas', opciones: [{ texto: '6' }, { texto: '12', suplemento: 300 }] },
      ],
    });
    // The full name is tried first, so `(Grande)` finds its own product while `(poco hecha)`
    // becomes a note. `½`, `1/2` and `media` are the same option: 600 − 250 + 300 = 650. An option
    // named in several fields counts once.
    const pedido = [
      { producto: 'margarita (Grande)' },
      { producto: 'margarita (poco hecha)' },
      { producto: 'Bravas', notas: '½ ración, 12' },
      { producto: 'Bravas (ración)', modificaciones: [], notas: '6', extra: 'alioli' },
      {
        producto: 'Bravas (media ración)',
        modificaciones: ['Media ración', '12'],
        notas: '12, alioli, alioli',
      },
    ];
    const { pedido_id } = await registrar({ modalidad: 'mesa', pedido });
    expect(lineasDe(await ana.pedido(pedido_id))).toEqual([
      ['Margarita (grande)', 1, 1300, null],
      ['Margarita', 1, 950, 'poco hecha'],
      ['Bravas', 1, 650, '1/2 ración, 12'],
      ['Bravas', 1, 600, 'Ración, 6, alioli'],
      ['Bravas', 1, 650, '1/2 ración, 12, alioli, alioli'],
    ]);
  });

  test('a refusal is a sentence for the caller and leaves nothing; a failure tells nothing', async () => {
    anadir('Tarta', 400, { canal_domicilio: false });
    const aCasa = { modalidad: 'domicilio', direccion: 'Sol 3', nombre_cliente: 'Lola' };
    // The call id is checked first, which is why `volando` goes unmentioned in the first case. The
    // last one is a pick-up, yet it is refused under `domicilio`: both are sold through that
    // channel.
    for (const [cuerpo, status, error] of [
      [{ llamada_id: 7, modalidad: 'volando' }, 400, 'falta llamada_id'],
      [{ llamada_id: 'a <b>' }, 400, 'falta llamada_id'],
      [{ ...aCasa, direccion: ' ', pedido: 'agua' }, 400, 'falta la dirección'],
      [{ pedido: '' }, 400, 'falta la descripción'],
      // Reading it would hold every till up for minutes.
      [{ pedido: [{ producto: '('.repeat(400_000) }] }, 400, 'no puede pasar de 4000 caracteres'],
      [
        { pedido: '2 menú del día con cola' },
        400,
        '«Menú del día» (Plato, Punto, Bebida) tiene opciones que elegir',
      ],
      [{ ...aCasa, items: [item('Menú del día'), item('Cola')] }, 400, 'Falta elegir: Plato. Pregúntaselo'],
      [{ items: [item('Tarta')] }, 409, 'no está disponible en el reparto a domicilio'],
    ] as const) {
      const respuesta = await mandar(cuerpo);
      expect([respuesta.status, respuesta.cuerpo]).toEqual([
        status,
        { error: expect.stringContaining(error) },
      ]);
    }
    // The fault strikes an update of the order, when there is already something to undo. The
    // answer must not carry `detalle interno`, and neither the order nor the new customer may
    // remain.
    averiar(local.db, 'UPDATE OF tiempo_estimado_min ON pedidos', 'detalle interno');
    expect(await mandar({ ...aCasa, pedido: 'agua' })).toMatchObject({
      status: 500,
      cuerpo: { error: 'Error interno de Tavol' },
    });
    expect([cuantosPedidos(), local.db.sql.all`SELECT id FROM clientes`]).toEqual([0, []]);
  });
});
