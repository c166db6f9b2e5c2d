/*
 * Checks which papers reach the kitchen printers for an order and what they say, from the first
 * ticket through additions, voids, reprints and late payments. Orders enter through ana, whose
 * requests bring the printing with them, or through services called directly, after which the test
 * asks for the printing or runs reintentar. The papers are read back with imprenta.salidas, or
 * with salio, which gives the new ones as single lines of text. Reading with salio uses them up,
 * so a test calls it first to clear what it does not want to compare.
 */
import { expect, test } from 'vitest';
import type { LineaNueva, PedidoCompleto } from '../../comun/tipos/pedido.ts';
import type { TrabajoImpresion } from '../../comun/tipos/puente.ts';
import { crearPedidoWeb } from '../../server/services/cartaWeb/pedidosWeb.ts';
import { guardarCocina } from '../../server/services/cocinas/cocinasService.ts';
import { intentarImprimirCocinas } from '../../server/services/cocinas/impresionCocinas.ts';
import { soltarCocinaSiPagado } from '../../server/services/cocinas/soltarCocina.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { guardar } from '../../server/services/impresion/politicaImpresion.ts';
import { createPedido } from '../../server/services/pedidos/alta/crearPedido.ts';
import { actualizarEstado, marcarPagado } from '../../server/services/pedidos/cambios/estadosPedido.ts';
import { crearPedidoVoz } from '../../server/services/telefono/pedidosVoz.ts';
import { opcion } from '../elenco/carta.ts';
import { carta, listo, montarCocinasEnCadaPrueba, reintentar, salio, unaPizza } from '../elenco/cocinas.ts';
import { abrirEnCadaPrueba, ana, imprenta, local } from '../elenco/escena.ts';
import { leerPapel } from '../elenco/papel.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';
import { pedidoWeb } from '../terceros/tiendaWeb.ts';

abrirEnCadaPrueba();
montarCocinasEnCadaPrueba();

test('each kitchen reads in large letters what it prepares, and below what the others do', async () => {
  setConfig(local.db, 'local_nombre', 'Casa Paca');
  await ana.crearPedido({
    tipo: 'delivery',
    cliente: { nombre: 'Luis Gómez', telefono: '600111222' },
    direccion: 'Calle Mayor 3',
    alergias: ['gluten', 'frutos_cascara', 'kiwi'],
    items: [
      { producto_id: carta.burger.id },
      { producto_id: carta.cola.id, cantidad: 3 },
      {
        producto_id: carta.pizza.id,
        cantidad: 2,
        selecciones: [opcion(carta.pizza, 'Tamaño', 'Grande')],
        sin: 'Cebolla',
        extras: ['Bacón'],
      },
    ],
  });
  await local.todoHecho();
  // The papers of both printers go into one flat list, Horno's first, and the first two are taken.
  // This needs one paper from each: a second one from Horno would land in plancha and fail the
  // text check below.
  const [horno, plancha] = ['Horno', 'Plancha'].flatMap((impresora) => imprenta.salidas(impresora));

  // Date and time change with each run, so fixed words replace them before comparing. The line
  // break in front lets the expected text start on its own row, with the same columns as the
  // paper; toBe compares the spaces too.
  expect(`\n${horno?.texto.replace(/\d\d\/\d\d\/\d{4} \d\d:\d\d/, '(día y hora)')}`).toBe(`
                   CASA PACA
                  Pedido Nº 1
                    DELIVERY
                (día y hora)

                   Luis Gómez
                 Calle Mayor 3

        ALERGIA: GLUTEN,
      FRUTOS DE CÁSCARA,
                    KIWI

                  PIZZAS

      2  Pizza carbonara
         (Grande)
         - CEBOLLA
         + BACÓN

      3  Cocacola

------------------------------------------------
            sigue, sigue

        1  Hamburguesa`);
  expect(horno?.cortes).toBe(1);
  expect(plancha?.texto.split('PLANCHA')[1]).toBe(`

        1  Hamburguesa

------------------------------------------------
            sigue, sigue

      2  Pizza carbonara
         (Grande)
         - CEBOLLA
         + BACÓN

      3  Cocacola`);
  // Whatever is a dish stands as large as the others; only the kitchen's own are bold.
  const platos = plancha?.renglones.filter(({ texto }) => /^ +[1-9(+-]/.test(texto));
  // Large and bold gives suyo, large alone gives ajeno, and small gives false, so a dish line that
  // shrank fails as well. The burger is the grill's own; the five others are the pizza, its size,
  // onion and bacon lines, and the cola.
  expect(platos?.map(({ grande, negrita }) => grande && (negrita ? 'suyo' : 'ajeno'))).toEqual([
    'suyo',
    ...Array(5).fill('ajeno'),
  ]);
});

test('the till is told of which order a kitchen that has a printer will never print anything', async () => {
  guardar(local.db, 'recogida', { cocina1_cuando: 'no', cocina2_cuando: 'manual' });
  // The list comes with the answer to creating the order, and is absent, not empty, when there is
  // no kitchen to name. A kitchen set to manual is not named, since it can still bring a paper.
  const callanEn = async (tipo: 'mesa' | 'recogida', items: LineaNueva[]) =>
    (await ana.crearPedido({ tipo, items })).cocinas_sin_comanda;
  const burger = { producto_id: carta.burger.id };
  expect(await callanEn('recogida', [unaPizza(), burger])).toEqual(['Pizzas']);
  expect(await callanEn('recogida', [burger])).toBeUndefined();
  expect(await callanEn('mesa', [unaPizza()])).toBeUndefined();
  // That kitchen works from its screen.
  guardarCocina(local.db, 1, { impresora: '' });
  expect(await callanEn('recogida', [unaPizza()])).toBeUndefined();
});

test('a long name, a table and a buzzer fit the paper', async () => {
  local.db.sql
    .run`UPDATE productos SET nombre = 'Hamburguesa de ternera madurada con queso' WHERE id = ${carta.burger.id}`;
  await ana.crearPedido({
    mesa_numero: '4',
    avisador: 12,
    items: [{ producto_id: carta.burger.id, cantidad: 12 }],
  });
  await local.todoHecho();
  const [papel] = imprenta.salidas();
  expect(papel?.texto).toContain('AV: 12\n');
  expect(papel?.texto).toContain('MESA 4\n');
  expect(papel?.texto).toContain('\n  12  Hamburguesa de ternera\n     madurada con queso');
  // An empty list would make Math.max give -Infinity, which passes this check. The texts compared
  // above guard against that, because they fail first when no paper came out.
  expect(Math.max(...(papel?.renglones ?? []).map(({ ancho }) => ancho))).toBeLessThanOrEqual(48);
});

test('what a web customer remarked stands over the dishes, and nothing where he remarked nothing', async () => {
  // Without remarks the spread adds no key at all, so that order reaches crearPedidoWeb with the
  // field missing, not with an empty text in it.
  const pedir = (id: number, observaciones?: string) => {
    const web = { ...pedidoWeb(id, carta.burger.id), ...(observaciones && { observaciones }) };
    return crearPedidoWeb(local.db, web, 'tienda').pedido as PedidoCompleto;
  };
  const pedidos = [pedir(7, 'ALERGIA GRAVE al sésamo.\nLlamar al llegar '), pedir(8)];
  expect(pedidos.map(({ web }) => web?.observaciones)).toEqual([
    'ALERGIA GRAVE al sésamo.\nLlamar al llegar',
    null,
  ]);
  for (const { id } of pedidos) await intentarImprimirCocinas(local.db, local.servidor.io, id);
  // Order 7 was printed first but stands second here: the papers come in alphabetical order, and
  // after PLANCHA a 2 goes before an A. The list therefore does not tell which paper came out
  // first.
  expect(await salio()).toEqual([
    'PLANCHA 2 Hamburguesa (muy fría)',
    'PLANCHA ALERGIA GRAVE al sésamo. Llamar al llegar 2 Hamburguesa (muy fría)',
  ]);
});

test('a printer that is off keeps its ticket for later and holds up no other', async () => {
  imprenta.impresoras(['Plancha', { nombre: 'Horno', conectada: false }]);
  const pantalla = await local.pantalla();
  const { id } = await ana.crearPedido({
    items: [unaPizza(), { producto_id: carta.burger.id }],
  });
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa sigue, sigue 1 Pizza carbonara (Grande)']);
  const avisado: PedidoCompleto = await pantalla.espera('pedido:actualizado');
  expect(avisado.comanda_sin_imprimir).toBe(true);
  // intentos counts failures, not papers: Horno has one after its failed try, while Plancha, which
  // printed straight away, stays at zero.
  expect(avisado.impresiones_cocina).toMatchObject([
    { cocina: 1, estado: 'error', intentos: 1, ultimo_error: expect.stringContaining('Horno') },
    { cocina: 2, estado: 'enviado', intentos: 0 },
  ]);

  imprenta.impresoras(['Plancha', 'Horno']);
  // Passes and buttons at the same time still bring one paper.
  await Promise.all([
    reintentar(),
    reintentar(),
    ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_pendientes: true }),
  ]);
  expect(await salio()).toEqual(['PIZZAS 1 Pizza carbonara (Grande) sigue, sigue 1 Hamburguesa']);
  const impreso = await ana.pedido(id);
  expect(impreso.comanda_sin_imprimir).toBe(false);
  // The count stays: it tells which printer has been failing.
  expect(impreso.impresiones_cocina).toMatchObject([
    { cocina: 1, estado: 'enviado', intentos: 1 },
    { cocina: 2, estado: 'enviado', intentos: 0 },
  ]);
});

test('what was saved when the PC stopped comes out afterwards, once', async () => {
  const { db } = local;
  guardar(db, 'recogida', { cocina2_cuando: 'preparar' });
  // These save, and nothing that follows a save happens.
  const guardarPedido = (tipo: string, cocina_retenida = false) =>
    createPedido(db, { tipo, cocina_retenida, items: [{ producto_id: carta.burger.id }] }).id;
  // Of the four orders saved here, just the first may print at once. The second waits until it is
  // being prepared, the third is held until it is paid, and the fourth is cancelled, so no pass of
  // this test prints it.
  guardarPedido('mesa');
  const recogida = guardarPedido('recogida');
  const retenido = guardarPedido('mesa', true);
  actualizarEstado(db, guardarPedido('mesa'), 'cancelado');

  await Promise.all([reintentar(), reintentar()]);
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa']);
  for (const cambiar of [
    () => actualizarEstado(db, recogida, 'en_preparacion'),
    () => marcarPagado(db, retenido),
  ]) {
    cambiar();
    await Promise.all([reintentar(), reintentar()]);
    expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa']);
  }
  await reintentar();
  expect(await salio()).toEqual([]);
});

test('yesterday’s ticket of an order that was served comes out only for whoever asks for it', async () => {
  imprenta.impresoras([]);
  const pedir = async (estado: string, creado: string) => {
    const { id } = await ana.crearPedido({
      items: [{ producto_id: carta.burger.id, notas: `${estado} ${creado}` }],
    });
    // The failed try has to be saved before the dates are moved back: the update of
    // impresiones_cocina changes rows that exist already, and a ticket still under way could leave
    // it nothing to change.
    await local.todoHecho();
    local.db.sql
      .run`UPDATE pedidos SET estado = ${estado}, created_at = datetime('now', ${creado}) WHERE id = ${id}`;
    local.db.sql
      .run`UPDATE impresiones_cocina SET created_at = datetime('now', ${creado}) WHERE pedido_id = ${id}`;
    return id;
  };
  const servido = await pedir('entregado', '-1 day');
  await pedir('pendiente', '-1 day');
  await pedir('entregado', '-0 day');
  imprenta.impresoras(['Plancha']);
  // The pass skips an order when two things hold together: it was served and it is from yesterday.
  // Served today still prints, and so does pending from yesterday, which leaves two papers out of
  // three.
  await reintentar();
  expect(await salio()).toEqual([
    'PLANCHA 1 Hamburguesa (entregado 0 day)',
    'PLANCHA 1 Hamburguesa (pendiente 1 day)',
  ]);
  expect((await ana.pedido(servido)).comanda_sin_imprimir).toBe(true);
  await ana.lograr('POST', `/api/pedidos/${servido}/reimprimir`, { solo_pendientes: true });
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa (entregado 1 day)']);
});

test('a table order that becomes a delivery prints when deliveries do, and once', async () => {
  // For tables both kitchens wait, for deliveries just kitchen 1. Moving the order thus lets the
  // grill print at once, and the pizzas come with the change to en_preparacion, which must not
  // bring the grill's paper again.
  guardar(local.db, 'mesa', { cocina1_cuando: 'preparar', cocina2_cuando: 'preparar' });
  guardar(local.db, 'delivery', { cocina1_cuando: 'preparar' });
  const { id } = await ana.crearPedido({
    mesa_numero: '4',
    items: [{ producto_id: carta.burger.id }, unaPizza()],
  });
  expect(await salio()).toEqual([]);
  await ana.lograr('POST', `/api/pedidos/${id}/mover-a-delivery`, { direccion: 'Mayor 3', nombre: 'Luis' });
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa sigue, sigue 1 Pizza carbonara (Grande)']);
  await ana.lograr('PATCH', `/api/pedidos/${id}/estado`, { estado: 'en_preparacion' });
  expect(await salio()).toEqual(['PIZZAS 1 Pizza carbonara (Grande) sigue, sigue 1 Hamburguesa']);

  guardar(local.db, 'delivery', { cocina1_cuando: 'manual', cocina2_cuando: 'no' });
  const otro = await ana.crearPedido({ items: [{ producto_id: carta.burger.id }, unaPizza()] });
  await ana.lograr('POST', `/api/pedidos/${otro.id}/mover-a-delivery`, { direccion: 'Sol 1', nombre: 'Eva' });
  expect(await salio()).toEqual([]);
});

test('a terminal that takes its time holds up neither the other kitchen nor prints twice', async () => {
  const { db, servidor } = local;
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  const terminal = await local.pantalla({}, barra.cabeceras);
  setConfig(db, 'cocina1_equipo', barra.equipo);
  const acuses: (() => void)[] = [];
  const trabajos: TrabajoImpresion[] = [];
  // The listener answers an imprimir job at once but keeps back the answer to comprobar in acuses,
  // which stops the first ticket halfway; llego resolves at that moment. Inside this callback the
  // parameter listo hides the imported helper of the same name.
  const llego = new Promise<void>((listo) => {
    terminal.socket.on('impresion:trabajo', (trabajo: TrabajoImpresion, acuse: (a: unknown) => void) => {
      trabajos.push(trabajo);
      acuses.push(() => acuse({ ok: true }));
      if (trabajo.tipo === 'comprobar') listo();
      else acuse({ ok: true });
    });
  });

  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.burger.id }, unaPizza()] });
  await llego;
  expect(imprenta.salidas('Plancha')).toHaveLength(1);
  // This second try starts while the first still waits for the terminal. It is awaited after the
  // answer is let go, because awaiting it here could block the test before acuses[0] is ever
  // called.
  const otraVez = intentarImprimirCocinas(db, servidor.io, id);
  acuses[0]?.();
  await otraVez;
  await local.todoHecho();
  expect(trabajos.map(({ tipo }) => tipo)).toEqual(['comprobar', 'imprimir']);
  expect(leerPapel(Buffer.from(trabajos[1]?.datos ?? '', 'base64')).texto).toContain('PIZZAS');
});

test('by hand each kitchen prints once more, whatever the policy, and tells how it went', async () => {
  // On creation the grill prints three copies and the pizza kitchen none. By hand the policy
  // counts neither way: the kitchen set to no does print, and it gives one paper, not three.
  guardar(local.db, 'mesa', { cocina1_cuando: 'no', cocinas_copias: 3 });
  const { id } = await ana.crearPedido({
    items: [unaPizza(), { producto_id: carta.burger.id }],
  });
  expect((await salio()).map((papel) => papel.slice(0, 7))).toEqual(['PLANCHA', 'PLANCHA', 'PLANCHA']);

  imprenta.impresoras(['Horno']);
  const { cocinas } = await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_cocinas: true });
  expect(cocinas).toEqual([
    { cocina: 1, nombre: 'Pizzas', estado: 'enviado', error: null },
    { cocina: 2, nombre: 'Plancha', estado: 'error', error: expect.stringContaining('Plancha') },
  ]);
  expect(await salio()).toHaveLength(1);
});

test('«Listo» tells each kitchen what was added and what was voided, once', async () => {
  const { id, items } = await ana.crearPedido({
    mesa_numero: '4',
    items: [{ producto_id: carta.burger.id }],
  });
  await salio();
  await ana.anadir(id, unaPizza('Mediana'));
  await ana.anadir(id, { producto_id: carta.burger.id, cantidad: 2 });
  await ana.anadir(id, { producto_id: carta.cola.id });
  expect(await salio()).toEqual([]);

  const respuestas = await Promise.all([listo(id), listo(id)]);
  // One of the two simultaneous calls takes all three added lines and the other finds none. Which
  // one wins is not fixed, hence the sort. The cola counts as a line although neither paper
  // carries it.
  expect(respuestas.map(({ lineas }) => lineas).sort()).toEqual([0, 3]);
  expect(await salio()).toEqual([
    'PIZZAS AÑADIDO 1 Pizza carbonara (Mediana)',
    'PLANCHA AÑADIDO 2 Hamburguesa',
  ]);

  await ana.lograr('DELETE', `/api/pedidos/${id}/items/${items[0]?.id}`);
  expect(await listo(id)).toEqual({ ok: true, lineas: 1, anuladas: 1 });
  // The paper calls off 3 burgers because the two added later joined the line of the first, 1 + 2,
  // and items[0] is that whole line. In the counters above it is still one voided line.
  expect((await salio()).filter((papel) => papel.startsWith('PLANCHA'))).toEqual([
    'PLANCHA PEDIDO MODIFICADO 3 Hamburguesa ANULADO sigue, sigue 1 Pizza carbonara (Mediana)',
  ]);
  expect(await listo(id)).toEqual({ ok: true, lineas: 0, anuladas: 0 });
});

test('what was taken off and brought back before «Listo» is still cooked', async () => {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.burger.id }] });
  await salio();
  const { items } = await ana.anadir(id, { producto_id: carta.burger.id, cantidad: 2 });
  const { items_anulados } = await ana.lograr('DELETE', `/api/pedidos/${id}/items/${items[0]?.id}`);
  await ana.lograr('POST', `/api/pedidos/${id}/items-anulados/${items_anulados[0].id}/rescatar`);
  // When the line was voided and rescued, two of its three burgers had not been sent. They are
  // still due, 3 - 1 = 2, and the one on paper is neither called off nor repeated.
  await listo(id);
  expect(await salio()).toEqual(['PLANCHA AÑADIDO 2 Hamburguesa']);
});

test('the kitchen that had a dictated dish on paper is told that it was voided', async () => {
  const { id, items } = crearPedidoVoz(local.db, {
    tipo: 'mesa',
    pedidoTexto: 'dos hamburguesas, una pizza carbonara',
    precioTotal: 27,
  });
  await intentarImprimirCocinas(local.db, local.servidor.io, id);
  expect(await salio()).toHaveLength(2);
  await ana.lograr('DELETE', `/api/pedidos/${id}/items/${items[0]?.id}`);
  await listo(id);
  // The dictated text became one line for each phrase between commas, with its words kept as the
  // name: quantity 1 of dos hamburguesas, not 2 of the product on the menu. Such a line must find
  // its kitchen too.
  expect(await salio()).toEqual([
    'PLANCHA PEDIDO MODIFICADO 1 dos hamburguesas ANULADO sigue, sigue 1 una pizza carbonara',
  ]);
});

test('a ticket of the whole order takes along what was added until then', async () => {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.burger.id }] });
  await ana.anadir(id, { producto_id: carta.burger.id });
  await local.todoHecho();
  await intentarImprimirCocinas(local.db, local.servidor.io, id, { forzar: true });
  await salio();
  expect(await listo(id)).toMatchObject({ lineas: 0 });

  // A kitchen that still lacks the order gets all of it at once, not the news now and the whole later.
  imprenta.impresoras([]);
  const otro = await ana.crearPedido({ items: [{ producto_id: carta.burger.id }] });
  await local.todoHecho();
  imprenta.impresoras(['Plancha']);
  await ana.anadir(otro.id, { producto_id: carta.burger.id, cantidad: 2 });
  await listo(otro.id);
  await reintentar();
  // The addition travels on the ticket that had failed, so there is one paper with 1 + 2 = 3
  // burgers and no AÑADIDO heading.
  expect(await salio()).toEqual(['PLANCHA 3 Hamburguesa']);
});

test('an open account prints what was added at the bar too; a failure is told to the screen that asked', async () => {
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  const { id } = await ana.crearPedido({
    evento: 'cumpleanos',
    evento_nombre: 'Lola',
    mesa_numero: '7',
    items: [],
  });
  // With just the bar's printer on, the same addition succeeds at the bar and fails at the grill.
  // No call to listo is needed, because adding to an account prints by itself.
  imprenta.impresoras(['Tickets']);
  const pantalla = await local.pantalla();
  await ana.lograr('POST', `/api/pedidos/${id}/anadir`, {
    items: [{ producto_id: carta.burger.id }, { producto_id: carta.cola.id, cantidad: 2 }],
  });
  expect(await salio()).toEqual(['BARRA AÑADIDO A LA CUENTA 1 Hamburguesa 2 Cocacola']);
  expect(await pantalla.espera('impresion:anadido_error')).toEqual({
    pedido_id: id,
    numero_dia: 1,
    equipo: 'principal',
    errores: [{ destino: 'Plancha', impresora: 'Plancha', error: expect.stringContaining('Plancha') }],
  });
});

test('an order that waits prints nothing until someone releases it, and then once', async () => {
  const { id, cocina_retenida } = await ana.crearPedido({
    origen: 'kiosko',
    retener_cocina: true,
    pago_previsto: 'tarjeta',
    items: [{ producto_id: carta.burger.id }, { producto_id: carta.burger.id, notas: 'poco hecha' }],
  });
  expect(cocina_retenida).toBe(1);
  const { items } = await ana.anadir(id, { producto_id: carta.burger.id });
  await ana.lograr('DELETE', `/api/pedidos/${id}/items/${items[1]?.id}`);
  // Neither a reprint, nor listo, nor the release meant for paid orders may bring a held order to
  // the kitchen. This one is not paid, so soltarCocinaSiPagado has to leave it held.
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`);
  await listo(id);
  await soltarCocinaSiPagado(local.db, local.servidor.io, id);
  expect(await salio()).toEqual([]);

  const pantalla = await local.pantalla();
  const soltar = () => ana.lograr('POST', `/api/pedidos/${id}/liberar-cocina`, { pago_previsto: 'efectivo' });
  await Promise.all([soltar(), soltar()]);
  expect(await salio()).toEqual(['PLANCHA 2 Hamburguesa']);
  expect(await pantalla.espera('pedido:actualizado')).toMatchObject({
    cocina_retenida: 0,
    pago_previsto: 'efectivo',
  });
  // Nobody had the voided line on paper, so there is nothing to correct.
  expect(await listo(id)).toEqual({ ok: true, lineas: 0, anuladas: 0 });
});

test('a sale that waits for its payment prints by hand, and the payment tells what changed since', async () => {
  const { id, items } = await ana.crearPedido({
    cobrar_antes_de_imprimir: true,
    items: [{ producto_id: carta.burger.id }],
  });
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_cocinas: true });
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa']);
  await ana.anadir(id, { producto_id: carta.burger.id, cantidad: 2 });
  await ana.lograr('PATCH', `/api/pedidos/${id}/items/${items[0]?.id}`, { notas: 'sin queso' });
  expect(await listo(id)).toMatchObject({ lineas: 0 });

  // The payment is written straight to the table, so that soltarCocinaSiPagado is the call that
  // reacts to it. Two calls at the same time must still tell each change once.
  local.db.sql.run`UPDATE pedidos SET estado_pago = 'pagado' WHERE id = ${id}`;
  const pagar = () => soltarCocinaSiPagado(local.db, local.servidor.io, id);
  await Promise.all([pagar(), pagar()]);
  // The added burgers come as an addition of 2, and the note, which touches the whole line, as a
  // change to all 1 + 2 = 3. In these texts the note sin queso is reduced to QUESO.
  expect(await salio()).toEqual([
    'PLANCHA AÑADIDO 2 Hamburguesa QUESO',
    'PLANCHA PEDIDO MODIFICADO 3 Hamburguesa QUESO',
  ]);
});
