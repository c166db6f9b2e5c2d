/*
 * Takes orders through the API and checks their whole life: price, stock, allergies, number,
 * pager, charges, lists and closing. Each test starts from `ana`, `carta` and `local`, which
 * `abrirEnCadaPrueba` prepares, and mostly reads the result from the API's own answer. Where time
 * matters, SQL moves `created_at` or the state directly instead of waiting. Amounts are in cents,
 * except `paga_con`, which is sent in euros.
 */
import { expect, test } from 'vitest';
import type { AvisadorEnUso } from '../../comun/tipos/avisador.ts';
import type { PedidoCompleto, PedidoListado } from '../../comun/tipos/pedido.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { inicioDeJornada } from '../../server/services/config/jornadaService.ts';
import { marcarPagado } from '../../server/services/pedidos/cambios/estadosPedido.ts';
import { opcion } from '../elenco/carta.ts';
import { abrirEnCadaPrueba, ana, carta, contarColas, imprenta, local } from '../elenco/escena.ts';
import { ponerEnTurno, sacar } from '../elenco/reparto.ts';

abrirEnCadaPrueba();

/**
 * A table's name cannot be a bound parameter, so it is written into the query; the callers pass
 * fixed names.
 */
const cuenta = (tabla: string): number =>
  Number(local.db.prepare(`SELECT count(*) AS filas FROM ${tabla}`).get()?.filas);

test('an order is priced by the menu, numbered, taken off the stock and told to every screen', async () => {
  // Connected before the order is made, so that its event is not missed.
  const pantalla = await local.pantalla();
  contarColas(10);
  const pedido = await ana.crearPedido({
    mesa_numero: 't 3',
    cliente: { nombre: 'Luis', telefono: '600111222' },
    alergias: ['Leche', 'kiwi'],
    items: [
      { producto_id: carta.hamburguesa.id, cantidad: 2, sin: 'cebolla', notas: 'para compartir' },
      {
        producto_id: carta.menu.id,
        selecciones: [opcion(carta.menu, 'Plato', 'Ensalada'), opcion(carta.menu, 'Bebida', 'Cola')],
      },
    ],
  });

  // Two hamburgers at 850 and a menu at 1250 make 2950, still unpaid. «Leche» becomes the allergen
  // `lacteos`, which the hamburger has; `kiwi` is kept as typed and matches nothing. The table «t
  // 3» is stored as «T3».
  expect(pedido).toMatchObject({
    numero_dia: 1,
    mesa_numero: 'T3',
    total: 2 * 850 + 1250,
    pendiente: 2950,
    estado: 'pendiente',
    equipo: 'principal',
    cliente: { nombre: 'Luis', veces_llamado: 0 },
    alergias: ['lacteos', 'kiwi'],
    avisos_alergenos: [
      { producto_id: carta.hamburguesa.id, producto: 'Hamburguesa', alergenos: ['lacteos'] },
    ],
    items: [
      { cantidad: 2, precio_unitario: 850, alergia_cliente: true, venta_iva: 10 },
      { venta_familia: 'Menús' },
    ],
  });
  // The drink of the menu is the same bottle.
  expect(local.db.sql.get`SELECT stock_actual FROM productos WHERE id = ${carta.cola.id}`).toEqual({
    stock_actual: 9,
  });
  // The screens get exactly what the device that ordered got, not a summary.
  expect(await pantalla.espera('pedido:nuevo')).toEqual(pedido);
});

test('a menu warns of what was chosen in it, and of nothing else', async () => {
  const bebida = opcion(carta.menu, 'Bebida', 'Agua');
  // Adds the drink to whatever is chosen, so each case differs only in the dish.
  const conPlato = (...selecciones: number[]) =>
    ana.crearPedido({
      alergias: ['gluten'],
      items: [{ producto_id: carta.menu.id, selecciones: [...selecciones, bebida] }],
    });
  // The hamburger brings one more choice with it, how well done it is; the salad is ordered
  // without it.
  const hamburguesa = [opcion(carta.menu, 'Plato', 'Hamburguesa'), opcion(carta.menu, 'Punto', 'Muy hecha')];
  // The line lists what the chosen dish contains, but the warning names only what this customer
  // declared.
  expect(await conPlato(...hamburguesa)).toMatchObject({
    avisos_alergenos: [{ producto: 'Menú del día', alergenos: ['gluten'] }],
    items: [{ alergenos: ['gluten', 'lacteos'], alergia_cliente: true }],
  });
  expect((await conPlato(opcion(carta.menu, 'Plato', 'Ensalada'))).avisos_alergenos).toEqual([]);
});

test('of two waiters who declare an allergy at once, neither drops the other one', async () => {
  const { id } = await ana.crearPedido({ alergias: ['soja'], items: [{ producto_id: carta.cola.id }] });
  /** Their screens go on showing the soya that there was. */
  const declarar = async (...alergias: string[]) =>
    (await ana.lograr('PUT', `/api/pedidos/${id}/alergias`, { alergias, desde: ['soja'] })).alergias;
  // What is sent is compared with `desde`, the list that the screen started from, and only the
  // difference is applied: here gluten is added.
  expect(await declarar('soja', 'gluten')).toEqual(['soja', 'gluten']);
  // Against the same start, this drops soya and adds kiwi. Gluten was not on that screen, so its
  // absence is not taken as a removal.
  expect(await declarar('kiwi')).toEqual(['kiwi', 'gluten']);
});

test('a refused order leaves nothing behind', async () => {
  // Makes the second line of one case fail after a good first line, which must not be kept either.
  local.db.sql.run`UPDATE productos SET disponible = 0 WHERE id = ${carta.agua.id}`;
  const linea = { producto_id: carta.cola.id };
  const cliente = { nombre: 'Nadie', telefono: '699999999' };
  // Each body is laid over a table order with a new customer. In the delivery case '2' means 2,00
  // €, less than the 2,50 € of one cola.
  const casos: [cuerpo: object, status: number, error: string][] = [
    [{ tipo: 'barco', items: [linea] }, 400, 'tipo de pedido inválido'],
    [{ items: [] }, 400, 'el pedido no tiene items'],
    [{ items: linea }, 400, 'items debe ser una lista'],
    [{ items: [linea, { producto_id: carta.agua.id }] }, 409, 'producto "Agua" no está disponible'],
    [{ items: [{ ...linea, cantidad: 1.5 }] }, 400, 'cantidad debe ser un número entero'],
    [{ items: [{ ...linea, cantidad: 8412345678905 }] }, 400, 'cantidad no puede pasar de 100000'],
    [{ items: [{ ...linea, invitacion: 'regalo' }] }, 400, 'tipo de invitación no válido'],
    [{ items: [linea], evento: 'boda' }, 400, 'Tipo de cuenta no válido'],
    [{ items: [linea], camarero_id: 77 }, 404, 'Ese camarero no existe'],
    [{ items: [linea], avisador: 'x' }, 400, 'El avisador tiene que ser un número entero entre 1 y 999'],
    [
      { items: [linea], extras: [{ concepto: '', importe: 5 }] },
      400,
      'El coste extra necesita un concepto (hasta 80 caracteres)',
    ],
    [
      { tipo: 'delivery', items: [linea], paga_con: '2' },
      400,
      'El cliente tiene que pagar con al menos 2,50 €',
    ],
    [
      { tipo: 'recogida', items: [linea], paga_con: 20 },
      400,
      '«El cliente paga con…» solo se puede indicar en un pedido a domicilio',
    ],
  ];
  // Counted before and after, because a refusal halfway could leave a customer, a line, a print
  // job, a used number or a stock movement without its order.
  const antes = ['clientes', 'items_pedido', 'impresiones', 'contador_pedidos', 'stock_movimientos'].map(
    cuenta,
  );
  for (const [cuerpo, status, error] of casos) {
    const respuesta = await ana.post('/api/pedidos', { tipo: 'mesa', cliente, ...cuerpo });
    expect([respuesta.status, respuesta.cuerpo.error]).toEqual([status, error]);
  }
  expect(
    ['clientes', 'items_pedido', 'impresiones', 'contador_pedidos', 'stock_movimientos'].map(cuenta),
  ).toEqual(antes);
  expect(cuenta('pedidos')).toBe(0);
});

test('a pager is free again when its order is done, or was forgotten open', async () => {
  const items = [{ producto_id: carta.cola.id }];
  const { id } = await ana.crearPedido({ items, avisador: 7 });
  // An open order holds its pager at 11 hours and no longer at 13; a served one lets go of it at
  // once, however recent.
  const casos: [horas: number, estado: string, cogidos: number[]][] = [
    [11, 'listo', [7]],
    [13, 'listo', []],
    [1, 'entregado', []],
  ];
  for (const [horas, estado, cogidos] of casos) {
    // The whole text, such as '-11 hours', is the bound parameter, since a placeholder inside
    // quotes would not be filled in.
    local.db.sql.run`UPDATE pedidos SET estado = ${estado}, created_at = datetime('now', ${`-${horas} hours`})
      WHERE id = ${id}`;
    const { en_uso } = await ana.lograr('GET', '/api/pedidos/avisadores');
    expect(en_uso.map(({ avisador }: AvisadorEnUso) => avisador)).toEqual(cogidos);
  }
});

test('a served order that comes back keeps its pager, unless another customer has it by then', async () => {
  const items = [{ producto_id: carta.cola.id }];
  const { id } = await ana.crearPedido({ items, avisador: 7 });
  await ana.ponerEstado(id, 'entregado');
  // Serving the order frees the pager for others but does not erase it from the order, so it can
  // be taken up again.
  expect(await ana.ponerEstado(id, 'pendiente')).toMatchObject({ avisador: 7 });
  await ana.ponerEstado(id, 'entregado');
  await ana.crearPedido({ items, avisador: 7 });
  // The second order took 7 while this one was served, so coming back leaves it without a pager
  // instead of two orders sharing one.
  expect(await ana.ponerEstado(id, 'pendiente')).toMatchObject({ avisador: null });
});

test('a number called out never comes back that day, whatever is deleted', async () => {
  const items = [{ producto_id: carta.cola.id }];
  // The counter of another day, which must not make today start at 58.
  local.db.sql.run`INSERT INTO contador_pedidos (dia, ultimo) VALUES ('2020-01-01', 57)`;
  const [uno, dos, tres] = await Promise.all([1, 2, 3].map(() => ana.crearPedido({ items })));
  // Sorted because orders sent at once may be numbered in any order; what counts is that none
  // repeats.
  expect([uno, dos, tres].map((pedido) => pedido?.numero_dia).sort()).toEqual([1, 2, 3]);
  for (const pedido of [uno, dos, tres]) await ana.borrarPedido((pedido as PedidoCompleto).id);
  // No order is left by now, so the 4 can only come from the counter, not from counting or looking
  // up the orders that exist.
  expect((await ana.crearPedido({ items })).numero_dia).toBe(4);
});

test('a kiosk orders its own menu, never for delivery, and may wait to be paid', async () => {
  local.db.sql.run`UPDATE productos SET canal_kiosco = 0 WHERE id = ${carta.agua.id}`;
  // Says «barra» both in the address and in the body, yet the origin decides: a kiosk cannot order
  // what its channel hides.
  const oculto = await ana.post('/api/pedidos?canal=barra', {
    origen: 'kiosko',
    canal: 'barra',
    items: [{ producto_id: carta.agua.id }],
  });
  expect(oculto).toMatchObject({ status: 409, cuerpo: { codigo: 'NO_DISPONIBLE_EN_CANAL' } });

  // The line asks to be free of charge. A kiosk is not granted that and pays 250, whereas the till
  // gets a total of 0.
  const items = [{ producto_id: carta.cola.id, invitacion: 'invitacion' as const }];
  // The origin is trimmed and put in lower case, and a kiosk's delivery becomes a table order. The
  // kitchen is held only for a real `true`, not the text 'true', and an unknown payment is stored
  // as null. A `retell` origin is saved as `tpv`, and its `cocina_retenida` is ignored.
  const casos: [cuerpo: object, esperado: object][] = [
    [
      { origen: ' KIOSKO', tipo: 'delivery' },
      { origen: 'kiosko', tipo: 'mesa', cocina_retenida: 0, total: 250 },
    ],
    [
      { origen: 'kiosko', retener_cocina: true, pago_previsto: 'efectivo' },
      { cocina_retenida: 1, pago_previsto: 'efectivo' },
    ],
    [
      { origen: 'kiosko', retener_cocina: 'true', pago_previsto: 'bizum' },
      { cocina_retenida: 0, pago_previsto: null },
    ],
    [
      { origen: 'retell', retener_cocina: true, cocina_retenida: 1 },
      { origen: 'tpv', cocina_retenida: 0, total: 0 },
    ],
    [{ cobrar_antes_de_imprimir: true }, { cocina_retenida: 1 }],
  ];
  for (const [cuerpo, esperado] of casos) {
    expect(await ana.crearPedido({ items, ...cuerpo })).toMatchObject(esperado);
  }
});

test('what leaves the premises carries its charges, once, and the staff discount lowers everything', async () => {
  for (const clave of ['cargo_bolsa_activo', 'cargo_domicilio_activo']) setConfig(local.db, clave, 'si');
  setConfig(local.db, 'cargo_bolsa_centimos', '20');
  const pedido = await ana.crearPedido({
    avisador: 18,
    mesa_numero: 'S1',
    descuento_personal: true,
    extras: [{ concepto: 'Decoración', importe: 100 }],
    items: [{ producto_id: carta.hamburguesa.id }, { producto_id: carta.cola.id, invitacion: 'invitacion' }],
  });
  // The staff pay 60 %: 850 becomes 510 and the extra of 100 becomes 60. The free cola stays at 0.
  // A table order carries neither bag nor delivery charge.
  expect(pedido).toMatchObject({
    total: 510 + 60,
    items: [
      { precio_unitario: 510, precio_sin_dto: 850 },
      { precio_unitario: 0, precio_original: 250, precio_sin_dto: null },
      { notas: 'Decoración', precio_unitario: 60 },
    ],
  });

  // Background work has to end before the snapshot, or a later change of its own would look like a
  // trace of the refusals.
  await local.todoHecho();
  const antes = await ana.pedido(pedido.id);
  const sinDireccion = { nombre: 'Luis', paga_con: 5 };
  const ruta = `/api/pedidos/${pedido.id}/mover-a-delivery`;
  expect((await ana.post(ruta, sinDireccion)).cuerpo.error).toBe('Indica la dirección de entrega');
  const corto = await ana.post(ruta, { ...sinDireccion, direccion: 'Mayor 1' });
  // The minimum already includes the charges that the move would add, lowered too: 570 + 12 for
  // the bag + 90 for delivery = 672.
  expect(corto.cuerpo.error).toBe('El cliente tiene que pagar con al menos 6,72 €');
  expect(await ana.pedido(pedido.id)).toEqual(antes);

  // '20,5' is read with its decimal comma as 2050 cents. Leaving the table also gives up its
  // number and the pager.
  const aCasa = await ana.lograr('POST', ruta, { direccion: 'Mayor 1', nombre: 'Luis', paga_con: '20,5' });
  expect(aCasa).toMatchObject({
    tipo: 'delivery',
    mesa_numero: null,
    avisador: null,
    paga_con: 2050,
    total: 570 + 12 + 90,
    cliente: { nombre: 'Luis' },
  });
  const sinDescuento = await ana.lograr('POST', `/api/pedidos/${pedido.id}/consumo-personal`, {
    activo: false,
  });
  // Each line returns to its full price, the charges included: 850 + 100 + 20 + 150 = 1120. The
  // free cola does not come back into the total.
  expect(sinDescuento).toMatchObject({ total: 850 + 100 + 20 + 150, descuento_personal: null });
});

test('the plan of tables also gets what was served in this business day and nobody has paid', async () => {
  const items = [{ producto_id: carta.cola.id }];
  // Leaves a served order dated relative to the start of the business day, so the test does not
  // depend on the hour it runs at.
  const servir = async (antes: string, pago = 'pendiente'): Promise<number> => {
    const { id } = await ana.crearPedido({ items });
    local.db.sql.run`UPDATE pedidos SET estado = 'entregado', estado_pago = ${pago},
      created_at = datetime(${inicioDeJornada(local.db)}, ${antes}) WHERE id = ${id}`;
    return id;
  };
  // Only the first is wanted in the list, since the very second the day starts belongs to it. The
  // others fail on one count each: a second too early, or already paid.
  const [primero] = [
    await servir('+0 seconds'),
    await servir('-1 seconds'),
    await servir('+1 seconds', 'pagado'),
  ];
  const { id: abierto } = await ana.crearPedido({ items });
  const listar = async (resto = ''): Promise<unknown[]> =>
    (await ana.lograr('GET', `/api/pedidos?estados=pendiente${resto}`)).map((pedido: PedidoListado) => [
      pedido.id,
      pedido.de_esta_jornada,
    ]);
  expect(await listar()).toEqual([[abierto, true]]);
  // `sin_cobrar` adds to the states asked for and does not narrow them: the pending order is still
  // there.
  expect(await listar('&sin_cobrar=true')).toEqual([
    [abierto, true],
    [primero, true],
  ]);
});

test('the board keeps what is still to be done or paid, of any day', async () => {
  const items = [{ producto_id: carta.cola.id }];
  // Moves an order back some days and sets its state and payment without going through the API,
  // whose own effects would get in the way.
  const hace = (id: number, dias: number, estado: string, pago: string): unknown =>
    local.db.sql.run`UPDATE pedidos SET created_at = datetime('now', ${`-${dias} days`}), estado = ${estado},
      estado_pago = ${pago} WHERE id = ${id}`;
  const ids: number[] = [];
  for (let n = 0; n < 6; n++) ids.push((await ana.crearPedido({ items })).id);
  // The cast promises the compiler six numbers, so the loop above has to create as many orders as
  // there are names here.
  const [viejo, masViejo, sinCobrar, abierto, cancelado, deHoy] = ids as [
    number,
    number,
    number,
    number,
    number,
    number,
  ];
  hace(viejo, 2, 'entregado', 'pagado');
  hace(masViejo, 3, 'entregado', 'pagado');
  hace(sinCobrar, 7, 'entregado', 'pendiente');
  hace(abierto, 8, 'listo', 'pagado');
  hace(cancelado, 0, 'cancelado', 'pendiente');
  hace(deHoy, 0, 'entregado', 'pagado');

  const tablero = async (consulta = ''): Promise<[number[], number]> => {
    const { pedidos, anteriores } = await ana.lograr('GET', `/api/pedidos/tablero${consulta}`);
    return [pedidos.map((pedido: PedidoCompleto) => pedido.id), anteriores];
  };
  // Newest first. The cancelled order is left out although it is from today and unpaid.
  expect(await tablero()).toEqual([[deHoy, viejo, masViejo, sinCobrar, abierto], 0]);
  // The number limits only orders of earlier days that are both finished and paid: `viejo` stays
  // and `masViejo` is counted in `anteriores`. Unpaid or unfinished ones are shown whatever their
  // age.
  expect(await tablero('?finalizados=1')).toEqual([[deHoy, viejo, sinCobrar, abierto], 1]);
  // With a text that is not a number both earlier finished orders are left out, and counted.
  expect(await tablero('?finalizados=nada')).toEqual([[deHoy, sinCobrar, abierto], 2]);
});

test('an order moves on by hand, but only its driver takes it on the road', async () => {
  const pedido = await ana.crearPedido({
    tipo: 'recogida',
    cliente: { telefono: '600111222' },
    items: [{ producto_id: carta.cola.id }],
  });
  const ruta = `/api/pedidos/${pedido.id}/estado`;
  expect((await ana.patch(ruta, { estado: 'patata' })).cuerpo.error).toBe('estado inválido');
  // A valid state, unlike «patata», but not one that can be set from here.
  expect((await ana.patch(ruta, { estado: 'en_reparto' })).status).toBe(400);
  expect((await ana.patch('/api/pedidos/99/estado', { estado: 'listo' })).cuerpo.error).toBe(
    'pedido no encontrado',
  );
  expect(await ana.ponerEstado(pedido.id, 'listo')).toMatchObject({ estado: 'listo' });
  // Called on the service itself, without a payment method: cash is assumed, and an order that was
  // ready counts as handed over.
  const pagado = marcarPagado(local.db, pedido.id);
  expect(pagado).toMatchObject({ estado: 'entregado', estado_pago: 'pagado', metodo_pago: 'efectivo' });
});

test('a night of paid orders is finished in one go, however many, and prints nothing', async () => {
  const items = [{ producto_id: carta.cola.id }];
  // Orders, and pays unless told otherwise, so that each case below differs in a single respect.
  const pedir = async (datos: object, paga = true) => {
    const { id } = await ana.crearPedido({ items, ...datos });
    if (paga) await ana.cobrar(id);
    return id;
  };
  // Of these four, only this one and the one on the road are both paid and still open.
  const mesa = await pedir({ mesa_numero: '1', avisador: 3 });
  const enLaCalle = await pedir({ tipo: 'delivery', direccion: 'Mayor 1' });
  await sacar(enLaCalle, await ponerEnTurno('Paco'));
  const sinPagar = await pedir({ mesa_numero: '2' }, false);
  const cancelado = await pedir({ mesa_numero: '3' });
  await ana.ponerEstado(cancelado, 'cancelado');
  await local.todoHecho();

  const enCaja = async () => (await ana.lograr('GET', '/api/caja/pendiente')).resumen;
  const antes = await enCaja();
  const pantalla = await local.pantalla();
  // Named only now, so that anything found in this printer comes from finishing the orders and not
  // from preparing them.
  setConfig(local.db, 'impresora_nombre', 'Tickets');
  // An order that does not exist and an id that is no number are passed over, without spoiling the
  // rest.
  const ids = [mesa, enLaCalle, sinPagar, cancelado, 999, 'x'];
  const { primera, repetida } = await local.pedirDosVeces(ana, 'POST', '/api/pedidos/finalizar-pagados', {
    ids,
  });
  // The repeated request gets the first answer again; worked out afresh it would be 0, as nothing
  // is left to finish.
  expect([primera, repetida]).toEqual([{ finalizados: 2 }, { finalizados: 2 }]);
  expect(await pantalla.espera('pedido:actualizado')).toMatchObject({ id: mesa, estado: 'entregado' });
  // Finishing the delivery also frees its driver, and the screens are told.
  expect(await pantalla.espera('repartidor:actualizado')).toMatchObject({ estado_turno: 'disponible' });
  await local.todoHecho();
  const estados = await Promise.all(
    [mesa, enLaCalle, sinPagar, cancelado].map(async (id) => (await ana.pedido(id)).estado),
  );
  expect(estados).toEqual(['entregado', 'entregado', 'pendiente', 'cancelado']);
  expect((await ana.lograr('GET', '/api/repartidores')).repartidores).toMatchObject([
    { estado_turno: 'disponible' },
  ]);
  // Finishing moves no money: what the till had pending is the same as before.
  expect(await enCaja()).toEqual(antes);
  expect(imprenta.salidas('Tickets')).toEqual([]);
});

test('two devices with the same order open learn of each other', async () => {
  // Its id gives the device `t1` its name, «Barra 1».
  local.db.sql.run`INSERT INTO terminales (id, nombre, token_hash) VALUES (1, 'Barra 1', 'x')`;
  const { marcar, liberar } = await import('../../server/services/pedidos/cambios/edicionPedidos.ts');
  // Marks the order as open on a device and returns the names of the others that have it. The time
  // is passed in milliseconds, so the test need not wait.
  const nombres = (equipo: string, ahora: number): string[] =>
    marcar(local.db, 9, equipo, { ahora }).map(({ nombre }) => nombre);
  expect(nombres('principal', 0)).toEqual([]);
  expect(nombres('t1', 10_000)).toEqual(['PC principal']);
  // A device is not told of itself: `t2` sees the two that came before it.
  expect(nombres('t2', 11_000)).toEqual(['PC principal', 'Barra 1']);
  liberar(9, 't1');
  // Once released, `t1` is gone at once, while the main PC's mark from 12 seconds ago still
  // counts.
  expect(nombres('t2', 12_000)).toEqual(['PC principal']);
  // By 50 seconds that mark has lapsed without being released, as when a device is switched off
  // with the order open.
  expect(nombres('t2', 50_000)).toEqual([]);
});
