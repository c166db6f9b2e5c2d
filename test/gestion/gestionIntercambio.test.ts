/*
 * Checks the exchange in both directions: the menu goes out, while costs, stock levels, delivery
 * notes and supplier sheets come in. Most tests send a body as the web and then compare the reply
 * with the database, with what the web reads back and with the events that reach a screen. Changes
 * made through `ana` count as the staff's, and much of the checking is about which side wins when
 * both have touched the same thing. Euros outside are whole cents in the database.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ingredienteId } from '../../server/services/catalogo/idsEstables.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { desactivarSinGestion } from '../../server/services/stock/sinInventarioService.ts';
import { volcar } from '../elenco/copias.ts';
import { abrirEnCadaPrueba, ana, carta, local, quedanColas } from '../elenco/escena.ts';
import { CLAVE, conClave, crearWeb, permitirGestion } from '../terceros/gestion.ts';

abrirEnCadaPrueba();
beforeEach(() => permitirGestion(local));

const web = crearWeb(() => local);
const p = ({ id }: { id: number }) => `p${id}`;
const i = (nombre: string) => `i${ingredienteId(local.db, nombre)}`;
const articulo = (ref: string, cambios: object) =>
  ana.lograr('PATCH', `/api/inventario/articulos/${ref}`, cambios);
/**
 * Puts a moment before or after now, so a test can date its data on either side of a count it has
 * just made.
 */
const enMinutos = (n: number) => new Date(Date.now() + n * 60_000).toISOString();

test('the menu goes out in stable ids, and again only when it has changed', async () => {
  // The checks below pick the pizza and its group with `at(-1)`, so both have to come last in the
  // menu.
  const pizza = crearProducto(local.db, {
    categoria_id: carta.hamburguesas.id,
    nombre: 'Pizza',
    precio: 950,
    orden: 9,
    ingredientes: ['Mozzarella'],
    alergenos: ['huevo', 'gluten'],
    grupos: [
      { nombre: 'Más', obligatorio: false, opciones: [{ texto: 'Extra de mozzarella', suplemento: 120 }] },
    ],
  });
  const { cuerpo: menu, cabeceras } = await web.pedir('GET', 'carta');
  const paso = menu.grupos.at(-1);
  const mozzarella = i('Mozzarella');
  // 950 cents go out as 9.5. The allergens were given as `huevo`, `gluten` and leave as `gluten`,
  // `huevos`, in the agreed spelling and in alphabetical order, which keeps the hash from
  // depending on how they were typed.
  expect(menu.productos.at(-1)).toEqual({
    id: p(pizza),
    nombre: 'Pizza',
    familia_id: `f${carta.hamburguesas.id}`,
    tipo: 'producto',
    precio: 9.5,
    iva: 10,
    activo: true,
    ingredientes: [{ ingrediente_id: mozzarella }],
    grupos: [paso.id],
    alergenos: ['gluten', 'huevos'],
  });
  // The option was created with only a text and a supplement, so its link to mozzarella comes from
  // matching that text with the ingredient. A group that is not mandatory has `min` 0.
  expect(paso).toMatchObject({
    nombre: 'Pizza · Más',
    min: 0,
    opciones: [{ suplemento: 1.2, articulo_id: mozzarella, ingrediente_id: mozzarella }],
  });
  expect(menu.productos).toContainEqual(expect.objectContaining({ id: p(carta.menu), tipo: 'menu' }));
  expect(menu.ingredientes.map(({ nombre }: { nombre: string }) => nombre)).toEqual([
    'Queso',
    'Bacón',
    'Cebolla',
    'Mozzarella',
  ]);

  // The header lists two tags, and the second carries the weak prefix `W/`; either one matching is
  // enough for a 304.
  const siCambio = { 'If-None-Match': `"otra", W/${cabeceras.get('ETag')}` };
  expect((await web.pedir('GET', 'carta', undefined, siCambio)).status).toBe(304);
  await ana.lograr('PUT', `/api/productos/${pizza.id}`, { precio: 1000 });
  // Right after the price edit `estado` still tells the version and hash already read. They have
  // moved on after the next delivery from the web, even one with an empty list, and from then on
  // the old tag gets the menu in full.
  expect((await web.leer('estado')).carta).toEqual({ version: menu.version, hash: menu.hash });
  await web.mandar('stock/niveles', { niveles: [] });
  expect((await web.leer('estado')).carta.hash).not.toBe(menu.hash);
  expect((await web.pedir('GET', 'carta', undefined, siCambio)).status).toBe(200);
});

describe('costs', () => {
  const fila = ({ id }: { id: number }) =>
    local.db.sql.get`SELECT coste, coste_gestion, disponible FROM productos WHERE id = ${id}`;

  test('a newer reception replaces everything, and leaves off what the staff switched off', async () => {
    const { agua, cola, hamburguesa } = carta;
    // Without this call the sold-out list has no effect, as the last test of this group shows.
    desactivarSinGestion(local.db);
    // The staff switch Agua off before any list arrives, which is what has to outlive both
    // receptions.
    await articulo(p(agua), { agotado: true });
    const pantalla = await local.pantalla();
    // Version 0 is valid as a first reception. The bodies mix good entries with a negative cost,
    // an unknown product and malformed ids, none of which may spoil the others. `o01` is stored as
    // `o1`, and a cost for an option within one product is kept apart from its general cost.
    await web.mandar('costes', {
      version: 0,
      productos: [
        { producto_id: p(cola), coste: 1.4612 },
        { producto_id: p(agua), coste: -1 },
        { producto_id: 'p999', coste: 1 },
      ],
      opciones: [
        { opcion_id: 'o01', coste: 0.2 },
        { opcion_id: 'o1', coste: 0.3, producto_id: p(cola) },
        { opcion_id: 'x', coste: 1 },
      ],
      agotados: [p(cola), p(agua), 'p999', 'x'],
    });
    expect(await pantalla.espera('gestion:agotados')).toMatchObject({
      nuevos: [{ nombre: 'Cola' }, { nombre: 'Agua' }],
      quitados: [],
    });
    // The same version is not newer, so this empty body is answered without being applied; if it
    // were, the costs checked next would be gone. 1.4612 is kept exact in `coste_gestion` and
    // rounded to 146 cents in `coste`.
    expect(await web.mandar('costes', { version: 0 })).toEqual({ ok: true, version: 0, aplicada: false });
    expect(fila(cola)).toEqual({ coste: 146, coste_gestion: 1.4612, disponible: 0 });
    expect(volcar(local.db).gestion_costes_opcion).toEqual([
      { opcion_ref: 'o1', producto_ref: '', coste: 0.2 },
      { opcion_ref: 'o1', producto_ref: p(cola), coste: 0.3 },
    ]);
    expect((await web.leer('estado')).costes).toMatchObject({ version: 0, productos: 2, opciones: 2 });
    // Being on the received list makes Cola unavailable, but it does not count as sold out in the
    // stock the web reads back.
    expect((await web.leer('stock')).articulos).toContainEqual(
      expect.objectContaining({ nombre: 'Cola', agotado: false }),
    );

    // What a newer version leaves out is emptied: no product keeps a `coste_gestion` and no option
    // cost remains, though the 146 cents in `coste` stay. Cola left the list and is on sale again;
    // Agua left it too but stays off, because the staff had switched it off.
    await web.mandar('costes', { version: 1, agotados: [p(hamburguesa)] });
    expect([fila(cola), fila(agua)]).toEqual([
      { coste: 146, coste_gestion: null, disponible: 1 },
      { coste: 0, coste_gestion: null, disponible: 0 },
    ]);
    expect(volcar(local.db).gestion_costes_opcion).toEqual([]);
  });

  test('a mirror saved while its source is on the list comes back with it', async () => {
    const { cola, bebidas } = carta;
    const espejo = await ana.lograr('POST', '/api/productos', {
      ...{ categoria_id: bebidas.id, nombre: 'Cola (reparto)', precio: 300, descuenta_de: cola.id },
    });
    desactivarSinGestion(local.db);
    await web.mandar('costes', { version: 0, agotados: [p(cola)] });
    // Saving the mirror while its source is on the list stores it as unavailable. That must not
    // pass for a decision of the staff, or the empty list of version 1 would leave it off, as
    // happened with Agua above.
    await ana.lograr('PUT', `/api/productos/${espejo.id}`, { precio: 320 });
    expect(fila(espejo)).toMatchObject({ disponible: 0 });
    await web.mandar('costes', { version: 1, agotados: [] });
    expect([fila(cola), fila(espejo)]).toMatchObject([{ disponible: 1 }, { disponible: 1 }]);
  });

  test('the longest list fits, and without inventory nothing sells out', async () => {
    const opciones = Array.from({ length: 20_000 }, (_, n) => ({
      opcion_id: `o${n + 1}`,
      producto_id: 'p1234',
      coste: 0.1234,
    }));
    // `desactivarSinGestion` is not called here, so the costs are taken in but the sold-out list
    // stays empty and Cola remains on sale.
    await web.mandar('costes', { version: 1, opciones, agotados: [p(carta.cola)] });
    expect(await ana.lograr('GET', '/api/gestion-ajustes')).toMatchObject({
      costes_opciones: 20_000,
      agotados: [],
    });
    expect(fila(carta.cola)).toMatchObject({ disponible: 1 });
  });
});

describe('stock', () => {
  beforeEach(() => desactivarSinGestion(local.db));

  test('levels replace quantities unless something here is newer, and leave no movement', async () => {
    const [queso, bacon, cebolla] = [i('Queso'), i('Bacón'), i('Cebolla')];
    // This count sets the moment against which the levels below are judged older or newer.
    await articulo(queso, { gestionar_stock: true, unidad: 'kg', stock: 15 });
    const antes = (await web.leer('estado')).stock;
    const pantalla = await local.pantalla();
    const calculado_at = enMinutos(1);
    // Four are ignored, in this order: a product, which takes no levels; litres for something held
    // in kilos; a level dated before the count; and the 9, which is no later than the -2 just
    // applied. The -2 passes because `KG ` is read as kg and a null date falls back on the shared
    // one. With Bacón and Cebolla that makes three applied.
    const respuesta = await web.mandar('stock/niveles', {
      calculado_at,
      niveles: [
        { articulo: p(carta.cola), cantidad: 1 },
        { articulo: queso, cantidad: 1, unidad: 'l' },
        { articulo: queso, cantidad: 1, calculado_at: enMinutos(-1) },
        { articulo: queso, cantidad: -2, unidad: 'KG ', calculado_at: null },
        { articulo: queso, cantidad: 9 },
        { articulo: bacon, cantidad: 3.5, unidad: 'Kilos', minimo: 1.5 },
        { articulo: cebolla, cantidad: 2, unidad: null, minimo: null },
      ],
    });
    expect(respuesta).toMatchObject({
      aplicados: 3,
      ignorados: ['desconocido', 'unidad', 'recuento_posterior', 'anterior'].map((motivo) => ({ motivo })),
    });
    expect(await pantalla.espera('stock:cambio')).toEqual({ articulos: [queso] });
    const { hash, articulos } = await web.leer('stock');
    // The level of -2 is told as 0 and sold out, never as a negative quantity.
    expect(articulos.slice(0, 3)).toMatchObject([
      { nombre: 'Bacón', unidad: 'kg', cantidad: 3.5, minimo: 1.5 },
      { nombre: 'Cebolla', unidad: null, cantidad: 2 },
      { nombre: 'Queso', cantidad: 0, agotado: true },
    ]);
    expect(hash).not.toBe(antes.hash);
    // The hash moves because the quantities did, but the cursor stays, since a level is not
    // recorded as a stock movement.
    expect((await web.leer('estado')).stock).toEqual({ cursor: antes.cursor, hash });

    // The padded id still means Bacón. Its level has the same date as the one held, so it changes
    // nothing, yet it counts as mentioned: `completo` takes the level away from Queso and Cebolla,
    // which the list leaves out, and spares Bacón.
    const ignorado = { articulo: ` ${bacon.replace('i', 'i0')}`, cantidad: 1 };
    await web.mandar('stock/niveles', { calculado_at, completo: true, niveles: [ignorado] });
    expect(local.db.sql.all`SELECT nombre, nivel_at FROM ingredientes WHERE nivel_at IS NOT NULL`).toEqual([
      { nombre: 'Bacón', nivel_at: calculado_at },
    ]);
  });

  test('a delivery note adds to a counted product once', async () => {
    const cola = p(carta.cola);
    await articulo(cola, { gestionar_stock: true, stock: 0 });
    // Dated after the count of 0 made above, because a delivery from before a count is already
    // included in it.
    const entrada = { id: 'a1', articulo: cola, cantidad: 24, fecha_hora: enMinutos(1) };
    // Each key is the reason expected for the entry that its value spoils, and the reply must give
    // them in this same order.
    const ignoradas = {
      usa_niveles: { articulo: i('Queso') },
      desconocido: { articulo: 's99' },
      repetida: { id: ' a1 ' },
      unidad: { unidad: 'kg' },
      anterior_a_recuento: { fecha_hora: enMinutos(-60) },
      sin_gestionar: { articulo: p(carta.agua) },
    };
    // The ignored entries use the id `a2` and must not use it up, since the last one, also `a2`,
    // is applied. The stock goes 0 + 24 - 4 = 20, and the negative one is recorded as `ajuste`.
    const entradas = [
      entrada,
      ...Object.values(ignoradas).map((suyo) => ({ ...entrada, id: 'a2', ...suyo })),
      { ...entrada, id: 'a2', cantidad: -4 },
    ];
    const { primera, repetida } = await local.pedirDosVeces(
      local.persona('Gestión', conClave(CLAVE)),
      'PUT',
      '/api/gestion/stock/entradas',
      { entradas },
    );
    expect(primera).toMatchObject({
      ok: true,
      aplicadas: 2,
      ignoradas: Object.keys(ignoradas).map((motivo) => ({ motivo })),
    });
    expect(repetida).toEqual(primera);
    // The repeated request above got the first reply again; here the same body goes as a new
    // request, and the ids already applied keep it from adding anything.
    expect((await web.mandar('stock/entradas', { entradas })).aplicadas).toBe(0);
    expect(quedanColas()).toBe(20);
    expect(await web.items('stock')).toMatchObject([
      {
        tipo: 'entrada',
        origen: 'gestion',
        cantidad: 24,
        stock_despues: 24,
        motivo: 'Albarán',
        fecha_hora: entrada.fecha_hora,
      },
      { tipo: 'ajuste', cantidad: -4, stock_despues: 20 },
    ]);
  });
});

test('a malformed body is refused whole', async () => {
  const calculado_at = enMinutos(0);
  const nivel = { articulo: i('Queso'), cantidad: 1, calculado_at };
  const entrada = { id: 'a', articulo: p(carta.cola), cantidad: 1, fecha_hora: calculado_at };
  const productos = [{ producto_id: p(carta.cola), coste: 1 }];
  await web.leer('stock');
  const antes = volcar(local.db, 'configuracion');
  // Several bodies put a valid element before the bad one, to show that nothing is applied
  // halfway. Others go one past a limit: 5001 levels, an id of 65 characters, 101 suppliers. A
  // null `calculado_at` is refused for the whole body, although a single level may carry one.
  for (const [ruta, cuerpo, motivo] of [
    ['stock/niveles', undefined, 'El cuerpo debe ser { niveles'],
    ['stock/niveles', { niveles: Array(5001).fill(nivel) }, 'máximo 5000'],
    ['stock/niveles', { niveles: [nivel], completo: null }, 'completo debe'],
    ['stock/niveles', { niveles: [nivel], calculado_at: null }, 'calculado_at debe'],
    ['stock/niveles', { niveles: [nivel, { ...nivel, cantidad: '1' }] }, 'cantidad (número)'],
    ['stock/niveles', { niveles: [nivel, { ...nivel, calculado_at: 'ayer' }] }, 'necesita calculado_at'],
    ['stock/entradas', { entradas: [entrada, null] }, 'necesita un id'],
    ['stock/entradas', { entradas: [{ ...entrada, id: 'x'.repeat(65) }] }, 'necesita un id'],
    ['stock/entradas', { entradas: [{ ...entrada, cantidad: 0 }] }, 'distinto de 0'],
    ['costes', { version: 1.5, productos }, 'version debe'],
    ['costes', { version: 7, productos, opciones: null }, 'opciones debe ser una lista'],
    ['costes', { version: 7, productos, opciones: [{ opcion_id: 'o1', coste: 1e8 }] }, 'El coste de o1'],
    ['costes', { version: 7, productos, agotados: [3] }, 'ids de producto'],
    ['proveedores', { proveedores: Array(101).fill({ nombre: 'Uno' }) }, 'como mucho 100'],
  ] as const) {
    expect(await web.pedir('PUT', ruta, cuerpo)).toMatchObject({
      status: 400,
      cuerpo: { error: { code: 'FORMATO_INVALIDO', message: expect.stringContaining(motivo) } },
    });
  }
  expect(volcar(local.db, 'configuracion')).toEqual(antes);
});

test('supplier sheets find their supplier by id, tax id or name, and fail one by one', async () => {
  // The first movement brings the supplier into being under its name, so it is number 1 before any
  // sheet arrives.
  const mover = (tipo: string, importe: number) =>
    ana.lograr('POST', '/api/caja/movimientos', { tipo, importe, proveedor_nombre: 'Frutas López' });
  await mover('salida', 5000);
  await mover('entrada', 150);
  const { hash } = (await web.leer('estado')).proveedores;
  const pantalla = await local.pantalla();
  // The sheets are applied in order and each one sees what the earlier ones did. The first finds
  // its supplier by name without minding case or accents, the second by tax id although the hyphen
  // and case differ. Hielos fails and uses up no id, so Panes gets 2. Near the end, switching 2
  // off frees its name for 1, and 2 cannot be switched on until 1 gives the name back.
  const fichas = [
    [
      { nombre: 'frutas lopez', nif: 'b-12345674', email: 'a@b.es', telefono: '600', activo: false },
      '1 actualizado',
    ],
    [
      { nombre: 'Frutas L.', nif: 'B12345674', email: null, pedido_minimo: 60.5, activo: true },
      '1 actualizado',
    ],
    [{ id: 1, nombre: 'Frutas L.' }, '1 sin_cambios'],
    [
      { nombre: 'Hielos', iban: 'ES00' },
      'null El IBAN no es válido: revisa que esté completo y bien escrito',
    ],
    [{ nombre: 'Panes' }, '2 creado'],
    [{ id: '2', nombre: 'FRUTAS L.' }, '2 Ya hay un proveedor llamado «Frutas L.»'],
    [{ id: 2, nombre: null }, '2 El nombre del proveedor es obligatorio'],
    [{ id: 2, codigo_postal: 42001 }, '2 El campo «codigo postal» debe ser un texto'],
    [{ id: 9 }, '9 Ese proveedor no existe en Tavol'],
    [{ id: 2, activo: false }, '2 actualizado'],
    [{ id: 1, nombre: 'Panes' }, '1 actualizado'],
    [{ id: 2, activo: true }, '2 Ya hay un proveedor llamado «Panes»'],
    [{ id: 1, nombre: 'Frutas L.' }, '1 actualizado'],
    [{ id: 2, activo: true }, '2 actualizado'],
  ] as const;
  const { resultados } = await web.mandar('proveedores', {
    proveedores: fichas.map(([ficha], web_id) => ({ web_id, ...ficha })),
  });
  // Each result carries back the `web_id` it was sent with, here the position in the list, so a
  // failure can be traced to its sheet.
  expect(
    resultados.map(({ web_id, id, estado, error }: Record<string, string>) => [
      web_id,
      `${id} ${error ?? estado}`,
    ]),
  ).toEqual(fichas.map(([, resultado], n) => [n, resultado]));
  expect(await pantalla.espera('datos:cambio')).toEqual({ ambito: 'proveedores' });
  // The phone from the first sheet survives because later ones do not mention it, while an
  // explicit null erases the email. The 5000 and 150 cents moved at the start appear as 50 paid
  // and 1.5 returned, with the later movement first.
  expect((await web.leer('proveedores')).proveedores).toMatchObject([
    {
      id: '1',
      nombre: 'Frutas L.',
      email: null,
      telefono: '600',
      pedido_minimo: 60.5,
      activo: true,
      pagado_anio: 50,
      devuelto_anio: 1.5,
      movimientos: [
        { tipo: 'entrada', importe: 1.5 },
        { tipo: 'salida', importe: 50 },
      ],
    },
    { id: '2', nombre: 'Panes', pedido_minimo: null, ultimo_movimiento: null, movimientos: [] },
  ]);
  expect((await web.leer('estado')).proveedores).toEqual({ total: 2, hash: expect.not.stringMatching(hash) });
});
