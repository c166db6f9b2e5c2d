// Every dish on the bill reaches its kitchen once, and is called off there when it is taken off the bill.
import { expect, test } from 'vitest';
import type { EstadoPedido, PedidoCompleto, TipoPedido } from '../../comun/tipos/pedido.ts';
import { guardarCocina } from '../../server/services/cocinas/cocinasService.ts';
import { guardarFamilia } from '../../server/services/cocinas/familiasCocina.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { guardar } from '../../server/services/impresion/politicaImpresion.ts';
import { createPedido } from '../../server/services/pedidos/alta/crearPedido.ts';
import { liberarPedido } from '../../server/services/pedidos/cambios/liberarPedido.ts';
import { anadirALaCuenta } from '../../server/services/pedidos/lineas/lineasPedido.ts';
import { carta, listo, montarCocinasEnCadaPrueba, reintentar, salio, unaPizza } from '../elenco/cocinas.ts';
import { abrirEnCadaPrueba, ana, imprenta, local, reabrir } from '../elenco/escena.ts';

abrirEnCadaPrueba();
montarCocinasEnCadaPrueba();

const marcado = async (id: number): Promise<boolean> => (await ana.pedido(id)).comanda_sin_imprimir;
/** The red printer on the order's card. */
const imprimirLoQueFalta = (id: number) =>
  ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_pendientes: true });
/**
 * item may be undefined because callers read it with optional chaining. The request would then go
 * to items/undefined, so a missing line has to make the request fail, not pass unseen.
 */
const quitar = (id: number, item: number | undefined) =>
  ana.lograr('DELETE', `/api/pedidos/${id}/items/${item}`);

test('a kitchen that first hears of an order by an addition is not asked twice, and hears of its void', async () => {
  // A cola at a table is owed to no kitchen in this set-up, so the order stays unmarked until the
  // burger arrives. The paper then says AÑADIDO, although it is the first one the grill gets for
  // this order.
  const bebidas = await ana.crearPedido({ mesa_numero: '4', items: [{ producto_id: carta.cola.id }] });
  await ana.anadir(bebidas.id, { producto_id: carta.cola.id });
  expect(await marcado(bebidas.id)).toBe(false);
  await ana.anadir(bebidas.id, { producto_id: carta.burger.id });
  expect(await marcado(bebidas.id)).toBe(true);
  await listo(bebidas.id);
  expect(await salio()).toEqual(['PLANCHA AÑADIDO 1 Hamburguesa']);

  const cuenta = await ana.crearPedido({ evento: 'cumpleanos', evento_nombre: 'Lola', items: [] });
  await ana.lograr('POST', `/api/pedidos/${cuenta.id}/anadir`, { items: [{ producto_id: carta.burger.id }] });
  expect(await salio()).toEqual(['PLANCHA AÑADIDO A LA CUENTA 1 Hamburguesa']);

  // Both orders reached the grill by an addition alone, one through listo and the other through
  // the account, and have to behave alike from here. Asking for what is missing must give nothing,
  // since no whole ticket is owed on top of the addition.
  for (const { id } of [bebidas, cuenta]) {
    expect(await marcado(id)).toBe(false);
    await imprimirLoQueFalta(id);
    expect(await salio()).toEqual([]);
    await quitar(id, (await ana.pedido(id)).items.at(-1)?.id);
    expect(await marcado(id)).toBe(true);
    await listo(id);
    expect(await salio()).toEqual(['PLANCHA PEDIDO MODIFICADO 1 Hamburguesa ANULADO']);
    expect(await marcado(id)).toBe(false);
  }
  // No printer was chosen for customer tickets, and none is due: neither a void nor a closed order misses one.
  await ana.lograr('POST', `/api/pedidos/${bebidas.id}/cerrar-comanda`);
  await local.todoHecho();
  expect((await ana.pedido(bebidas.id)).impresion).toMatchObject({ estado: 'enviado', intentos: 0 });
});

test('what does not come out is told, and comes out later without anybody’s doing: just that, and nothing unsent', async () => {
  const { id, items } = await ana.crearPedido({
    mesa_numero: '4',
    items: [{ producto_id: carta.burger.id }, unaPizza('Grande')],
  });
  await salio();
  imprenta.impresoras(['Horno']);
  const pantalla = await local.pantalla();
  await ana.anadir(id, { producto_id: carta.burger.id });
  await ana.anadir(id, unaPizza('Mediana'));
  await listo(id);
  expect(await salio()).toEqual(['PIZZAS AÑADIDO 1 Pizza carbonara (Mediana)']);
  expect(await pantalla.espera('impresion:anadido_error')).toMatchObject({
    pedido_id: id,
    errores: [{ destino: 'Plancha' }],
  });
  await quitar(id, items[1]?.id);
  imprenta.impresoras([]);
  await ana.anadir(id, { producto_id: carta.burger.id });
  await listo(id);
  expect(await marcado(id)).toBe(true);

  // This one waits for the next «Listo».
  await ana.anadir(id, { producto_id: carta.burger.id });
  await ana.lograr('PATCH', `/api/pedidos/${id}/estado`, { estado: 'entregado' });
  // What the kitchens are owed has to survive the reopening. The screen is opened anew afterwards,
  // so avisos records just what the retries send, and the failures told before do not get in the
  // way.
  await reabrir();
  const avisos = await local.pantalla();
  await reintentar();
  imprenta.impresoras(['Horno', 'Plancha']);
  await Promise.all([reintentar(), reintentar()]);
  // The two papers count burgers differently. The grill is owed the 2 whose listo failed; the one
  // added after that is left out, as no listo has sent it. The oven's paper lists those of the
  // whole order below its own dishes, 1 + 1 + 1 + 1 = 4, the unsent one included.
  expect(await salio()).toEqual([
    'PIZZAS PEDIDO MODIFICADO 1 Pizza carbonara (Mediana) 1 Pizza carbonara ANULADO (Grande) sigue, sigue 4 Hamburguesa',
    'PLANCHA AÑADIDO 2 Hamburguesa',
  ]);
  expect(avisos.eventos.some(({ nombre }) => nombre === 'impresion:anadido_error')).toBe(false);
  await reintentar();
  // The mark still stands because of the burger that no listo has sent. The passes leave it alone,
  // and the button takes it.
  expect(await marcado(id)).toBe(true);
  await Promise.all([imprimirLoQueFalta(id), imprimirLoQueFalta(id)]);
  expect(await salio()).toEqual(['PLANCHA AÑADIDO 1 Hamburguesa']);
  expect(await marcado(id)).toBe(false);
});

test('what a waiter adds, or leaves for the closing, reaches its kitchen although the PC stops before printing', async () => {
  const { db } = local;
  const { id } = createPedido(db, {
    tipo: 'mesa',
    origen: 'camarero',
    items: [{ producto_id: carta.burger.id }],
  });
  await reintentar();
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa']);
  // These save, and nothing that follows a save happens.
  anadirALaCuenta(db, id, { items: [unaPizza('Grande')] });
  await reintentar();
  expect(await salio()).toEqual(['PIZZAS AÑADIDO 1 Pizza carbonara (Grande)']);
  // With diferir_impresion the addition is saved but not yet due, so the pass prints nothing.
  // Closing through liberarPedido makes it due, and the next pass brings it out.
  anadirALaCuenta(db, id, { items: [unaPizza('Mediana')], diferir_impresion: true });
  await reintentar();
  expect(await salio()).toEqual([]);
  liberarPedido(db, local.servidor.io, id, { pagoPrevisto: null, cerrar: true, puerto: 0 });
  await reintentar();
  expect(await salio()).toEqual(['PIZZAS AÑADIDO 1 Pizza carbonara (Mediana)']);
});

test('whoever sends an order reads which kitchen did not get it; the retries tell nobody', async () => {
  imprenta.impresoras(['Horno']);
  const pantalla = await local.pantalla();
  const { id, numero_dia } = await ana.crearPedido({
    items: [{ producto_id: carta.burger.id }, unaPizza('Grande')],
  });
  await local.todoHecho();
  await reintentar();
  await ana.lograr('DELETE', `/api/pedidos/${id}`);
  // The notice of removal serves as a fence: events reach a screen in the order they were sent, so
  // once this one is here, a second error notice from the retry would be in the list as well.
  await pantalla.espera('pedido:eliminado');
  const errores = [{ destino: 'Plancha', impresora: 'Plancha', error: expect.stringContaining('Plancha') }];
  // One notice in all, from the sending of the order. toMatchObject compares the length of the
  // list too, so an extra one from the retry would fail.
  expect(pantalla.eventos.filter(({ nombre }) => nombre === 'impresion:anadido_error')).toMatchObject([
    { datos: { pedido_id: id, numero_dia, errores, equipo: 'principal' } },
  ]);
});

test('the bar reads each addition to an account once, whatever a kitchen still lacks', async () => {
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  imprenta.impresoras(['Tickets']);
  const { id } = await ana.crearPedido({ evento: 'cumpleanos', evento_nombre: 'Lola', items: [] });
  const anadir = (producto_id: number) =>
    ana.lograr('POST', `/api/pedidos/${id}/anadir`, { items: [{ producto_id }] });
  await anadir(carta.burger.id);
  expect(await salio()).toEqual(['BARRA AÑADIDO A LA CUENTA 1 Hamburguesa']);
  imprenta.impresoras(['Tickets', 'Plancha']);
  await Promise.all([anadir(carta.cola.id), anadir(carta.cola.id)]);
  // Each cola gets its own paper at the bar even when both requests run together, and the burger
  // does not appear there again. The grill, now on, gets the burger it lacked, once and without
  // the colas.
  expect(await salio()).toEqual([
    'BARRA AÑADIDO A LA CUENTA 1 Cocacola',
    'BARRA AÑADIDO A LA CUENTA 1 Cocacola',
    'PLANCHA AÑADIDO A LA CUENTA 1 Hamburguesa',
  ]);
});

test('what a customer says once his order is out reaches the kitchens that have those dishes, once', async () => {
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  const { id, items } = await ana.crearPedido({
    mesa_numero: '4',
    items: [{ producto_id: carta.burger.id, cantidad: 2 }, unaPizza('Grande')],
  });
  // By default the note goes to one unit, which is split off from the line of two; with an empty
  // cual it goes to the whole line. After the split, items[0] is still the burger without the
  // note.
  const anotar = (notas: string, cual = '/unidad') =>
    ana.lograr('PATCH', `/api/pedidos/${id}/items/${items[0]?.id}${cual}`, { notas });
  const declarar = (...alergias: string[]) => ana.lograr('PUT', `/api/pedidos/${id}/alergias`, { alergias });
  await salio();
  await anotar('sin nueces');
  expect(await marcado(id)).toBe(true);
  // Both counters stay at 0, since no line was added or voided, and yet a paper comes out for the
  // changed note. They do not tell whether something was printed.
  expect(await listo(id)).toEqual({ ok: true, lineas: 0, anuladas: 0 });
  expect(await salio()).toEqual([
    'PLANCHA PEDIDO MODIFICADO 1 Hamburguesa 1 Hamburguesa NUECES sigue, sigue 1 Pizza carbonara (Grande)',
  ]);

  // What is taken back before anybody read it was never said.
  await declarar('gluten');
  await anotar('muy hecha', '');
  await declarar();
  await anotar('', '');
  expect(await marcado(id)).toBe(false);

  await declarar('gluten');
  imprenta.impresoras(['Horno', 'Tickets']);
  await quitar(id, items[1]?.id);
  await listo(id);
  expect(imprenta.salidas('Horno').at(-1)?.texto).toMatch(/ALERGIA: GLUTEN.*PEDIDO MODIFICADO.*ANULADO/s);
  await salio();
  await reabrir();
  await reintentar();
  expect(await marcado(id)).toBe(true);
  imprenta.impresoras(['Horno', 'Plancha']);
  await Promise.all([imprimirLoQueFalta(id), listo(id)]);
  expect(await salio()).toEqual(['PLANCHA PEDIDO MODIFICADO 1 Hamburguesa 1 Hamburguesa NUECES']);
  expect(imprenta.salidas('Plancha').at(-1)?.texto).toContain('ALERGIA: GLUTEN');
  expect(await marcado(id)).toBe(false);
});

test('what a kitchen packs without cooking it is corrected there too; what it never had on paper is not', async () => {
  const { id, items } = await ana.crearPedido({
    tipo: 'recogida',
    items: [{ producto_id: carta.cola.id, cantidad: 2 }],
  });
  // For a pick-up order the pizza kitchen lists the colas even with no pizza among the items. It
  // has them on paper, so a new allergy or a note on one of them has to be corrected there.
  expect(await salio()).toEqual(['PIZZAS 2 Cocacola']);
  await ana.lograr('PUT', `/api/pedidos/${id}/alergias`, { alergias: ['kiwi'] });
  await listo(id);
  expect(await salio()).toEqual(['PIZZAS PEDIDO MODIFICADO 2 Cocacola']);
  await ana.lograr('PATCH', `/api/pedidos/${id}/items/${items[0]?.id}/unidad`, { notas: 'sin azúcar' });
  expect(await marcado(id)).toBe(true);
  await listo(id);
  expect(await salio()).toEqual(['PIZZAS PEDIDO MODIFICADO 1 Cocacola 1 Cocacola AZÚCAR']);
  await ana.anadir(id, { producto_id: carta.cola.id });
  await listo(id);
  await quitar(id, items[0]?.id);
  await listo(id);
  expect([await salio(), await marcado(id)]).toEqual([[], false]);

  await ana.anadir(id, unaPizza('Grande'));
  const conHielo = await ana.anadir(id, { producto_id: carta.cola.id, notas: 'con hielo' });
  await listo(id);
  expect(await salio()).toEqual([
    'PIZZAS AÑADIDO 1 Pizza carbonara (Grande) sigue, sigue 1 Cocacola (con hielo)',
  ]);
  await ana.lograr('PATCH', `/api/pedidos/${id}/items/${conHielo.items.at(-1)?.id}`, { notas: 'sin hielo' });
  await listo(id);
  expect(await salio()).toEqual([
    'PIZZAS PEDIDO MODIFICADO 1 Pizza carbonara (Grande) 1 Cocacola AZÚCAR 1 Cocacola HIELO',
  ]);
});

test('a drink that both kitchens list is called off in each, also where the printer was off', async () => {
  // With this setting both kitchens list the drinks, so voiding the cola owes a correction to
  // each. Horno gets it through listo, and Plancha, which is off at that moment, through the
  // retry.
  guardarFamilia(local.db, carta.cola.categoria_id ?? 0, { sigue: { 1: 'detalle', 2: 'detalle' } });
  const { id, items } = await ana.crearPedido({
    mesa_numero: '4',
    items: [{ producto_id: carta.cola.id }, { producto_id: carta.burger.id }, unaPizza('Grande')],
  });
  await salio();
  imprenta.impresoras(['Horno']);
  await quitar(id, items[0]?.id);
  await listo(id);
  expect(await salio()).toEqual([expect.stringContaining('PIZZAS PEDIDO MODIFICADO')]);
  imprenta.impresoras(['Horno', 'Plancha']);
  await reintentar(2);
  expect(await salio()).toEqual([expect.stringMatching(/^PLANCHA PEDIDO MODIFICADO .*Cocacola ANULADO/)]);
});

// Each row gives the type of order, the state it is put in, and the state it is left in when the
// kitchen without printer gets more work. It goes back to pendiente in every row but the last: a
// delivery already handed over stays entregado.
test.each<[TipoPedido, EstadoPedido, EstadoPedido]>([
  ['mesa', 'listo', 'pendiente'],
  ['mesa', 'entregado', 'pendiente'],
  ['recogida', 'listo', 'pendiente'],
  ['delivery', 'listo', 'pendiente'],
  ['delivery', 'entregado', 'entregado'],
])(
  'what a kitchen without printer gets for a %s order that is %s leaves it %s',
  async (tipo, estado, queda) => {
    guardarCocina(local.db, 1, { impresora: '' });
    const { id } = await ana.crearPedido({ tipo, direccion: 'Mayor 3', items: [unaPizza('Grande')] });
    const acabar = () => ana.lograr('PATCH', `/api/pedidos/${id}/estado`, { estado });
    await acabar();
    // The burger belongs to the kitchen that has a printer, so it leaves the state as it was. The
    // pizza added next is for the one without.
    expect(await ana.anadir(id, { producto_id: carta.burger.id })).toMatchObject({ estado });
    const { items, ...conOtra } = await ana.anadir(id, unaPizza('Grande'));
    expect(conOtra.estado).toBe(queda);
    await acabar();
    // By now the order has 1 + 1 = 2 pizzas, so 3 asks for one more. Raising a quantity has to
    // count as new work just as adding a dish does.
    const unaMas = { cantidad: 3 };
    expect(await ana.lograr('PATCH', `/api/pedidos/${id}/items/${items[0]?.id}`, unaMas)).toMatchObject({
      estado: queda,
    });
  },
);

test('another copy that fails does not keep a void from its kitchen, and comes out later', async () => {
  const { id, items } = await ana.crearPedido({
    mesa_numero: '4',
    items: [{ producto_id: carta.burger.id }, { producto_id: carta.burger.id, notas: 'sin queso' }],
  });
  await salio();
  imprenta.impresoras([]);
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_cocinas: true });
  imprenta.impresoras(['Plancha']);
  await quitar(id, items[0]?.id);
  await listo(id);
  // The grill was owed two things: the copy asked for by hand, which failed, and the void. listo
  // delivers the void, and the mark stays for the copy, which the retry then prints with the order
  // as it stands and no heading.
  expect(await salio()).toEqual(['PLANCHA PEDIDO MODIFICADO 1 Hamburguesa QUESO 1 Hamburguesa ANULADO']);
  expect(await marcado(id)).toBe(true);
  await reintentar();
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa QUESO 1 Hamburguesa ANULADO']);
  expect(await marcado(id)).toBe(false);
});

test('a dish added before its kitchen prints the order travels on that ticket', async () => {
  guardar(local.db, 'recogida', { cocina2_cuando: 'preparar' });
  const { id } = await ana.crearPedido({ tipo: 'recogida', items: [{ producto_id: carta.burger.id }] });
  await ana.anadir(id, { producto_id: carta.burger.id });
  await listo(id);
  expect(await salio()).toEqual([]);
  await ana.lograr('PATCH', `/api/pedidos/${id}/estado`, { estado: 'en_preparacion' });
  // The ticket that waited for en_preparacion takes the order as it is at that moment, 1 + 1 = 2.
  // From then on the grill has its paper, and the next burger comes as AÑADIDO.
  expect(await salio()).toEqual(['PLANCHA 2 Hamburguesa']);
  await ana.anadir(id, { producto_id: carta.burger.id });
  await listo(id);
  expect(await salio()).toEqual(['PLANCHA AÑADIDO 1 Hamburguesa']);
});

test('an addition that comes before the order’s own ticket takes nothing off it but itself', async () => {
  guardar(local.db, 'mesa', { cocina2_cuando: 'preparar' });
  const { id } = await ana.crearPedido({
    evento: 'cumpleanos',
    evento_nombre: 'Lola',
    items: [{ producto_id: carta.burger.id, cantidad: 2 }],
  });
  const anadir = (notas: string): Promise<PedidoCompleto> =>
    ana.lograr('POST', `/api/pedidos/${id}/anadir`, { items: [{ producto_id: carta.burger.id, notas }] });
  await anadir('');
  const { items } = await anadir('sin queso');
  expect(await salio()).toEqual([
    'PLANCHA AÑADIDO A LA CUENTA 1 Hamburguesa',
    'PLANCHA AÑADIDO A LA CUENTA 1 Hamburguesa QUESO',
  ]);
  await quitar(id, items[1]?.id);
  await listo(id);
  expect(await salio()).toEqual(['PLANCHA PEDIDO MODIFICADO 1 Hamburguesa 1 Hamburguesa ANULADO QUESO']);
  await ana.lograr('PATCH', `/api/pedidos/${id}/estado`, { estado: 'en_preparacion' });
  // The order had 2 burgers at first, then 1 plain and 1 without cheese were added, and that last
  // one was voided. The plain addition is already on paper, so 4 - 1 - 1 = 2 are left for the
  // ticket.
  expect(await salio()).toEqual(['PLANCHA 2 Hamburguesa']);
  expect(await marcado(id)).toBe(false);
});

test('an allergy declared with an addition joins those of the account before its ticket prints', async () => {
  const { id } = await ana.crearPedido({
    evento: 'cumpleanos',
    evento_nombre: 'Lola',
    alergias: ['huevo'],
    items: [unaPizza('Grande')],
  });
  const items = [{ producto_id: carta.burger.id }];
  await ana.lograr('POST', `/api/pedidos/${id}/anadir`, { items, alergias: ['Trigo', 'huevo'] });
  await ana.lograr('POST', `/api/pedidos/${id}/anadir`, { items });
  // Trigo is stored as gluten, and huevo, declared twice, is kept once, with the earlier allergy
  // first.
  expect((await ana.pedido(id)).alergias).toEqual(['huevo', 'gluten']);
  await local.todoHecho();
  const papeles = imprenta.salidas('Plancha').map(({ texto }) => texto.replace(/\s+/g, ' '));
  expect(papeles).toEqual([
    expect.stringContaining('ALERGIA: HUEVO, GLUTEN'),
    expect.stringContaining('ALERGIA: HUEVO, GLUTEN'),
  ]);
  // The other kitchen, which got none of it, hears of the allergy all the same.
  const [, deNuevo, ...masVeces] = imprenta.salidas('Horno');
  expect(deNuevo?.texto).toMatch(/ALERGIA: HUEVO,\s+GLUTEN.*PEDIDO MODIFICADO/s);
  // One correction is enough: the second addition declares no new allergy, so a third paper would
  // repeat what Horno has already read.
  expect(masVeces).toEqual([]);
});

test('a waiter’s ticket that failed stays marked after he closes the order', async () => {
  imprenta.impresoras([]);
  const { id } = await ana.crearPedido({
    origen: 'camarero',
    retener_cocina: true,
    items: [{ producto_id: carta.burger.id }],
  });
  // Closing lets the held order go to its kitchen, where no printer is on, and moves it to
  // entregado. The failed ticket must outlive that change of state.
  await ana.lograr('POST', `/api/pedidos/${id}/cerrar-comanda`);
  await local.todoHecho();
  expect(await ana.pedido(id)).toMatchObject({ estado: 'entregado', comanda_sin_imprimir: true });
  imprenta.impresoras(['Plancha']);
  await imprimirLoQueFalta(id);
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa']);
  expect(await marcado(id)).toBe(false);

  imprenta.impresoras([]);
  await ana.anadir(id, { producto_id: carta.burger.id });
  await local.todoHecho();
  expect(await marcado(id)).toBe(true);

  // A person who asks again and gets nothing is told again.
  const pantalla = await local.pantalla();
  // The screen was opened after the earlier failure had been dealt with, so the notice it waits
  // for comes from this press of the button.
  await imprimirLoQueFalta(id);
  expect(await pantalla.espera('impresion:anadido_error')).toMatchObject({
    errores: [{ destino: 'Plancha' }],
  });
  // Nobody cooks for a cancelled order.
  await ana.lograr('PATCH', `/api/pedidos/${id}/estado`, { estado: 'cancelado' });
  imprenta.impresoras(['Plancha']);
  // The printer is on again and a burger was still owed, yet cancelling ends the debt: neither
  // paper nor mark is left.
  await listo(id);
  expect(await salio()).toEqual([]);
  expect(await marcado(id)).toBe(false);
});
