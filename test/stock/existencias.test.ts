import { beforeEach, describe, expect, test } from 'vitest';
import { precioYNotasDeLinea } from '../../server/services/catalogo/precioLinea.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import {
  ajustarStockProducto,
  moverStockDeLinea,
} from '../../server/services/pedidos/lineas/stockDePedido.ts';
import { categoriaSugerida, clasificarOpcion } from '../../server/services/stock/clasificacion.ts';
import { asegurarSinInventario } from '../../server/services/stock/sinInventarioService.ts';
import { opcion } from '../elenco/carta.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();
beforeEach(async () => {
  await ana.lograr('PUT', '/api/inventario/sin-gestion', { activo: false });
});

const articulo = (ref: string, cambios: object = {}) =>
  ana.lograr('PATCH', `/api/inventario/articulos/${ref}`, cambios);
const movimientos = (ref: string) =>
  local.db.sql.all`SELECT tipo, cantidad, stock_despues, motivo FROM stock_movimientos
    WHERE articulo = ${ref} ORDER BY gseq`;
const vender = (productoId: number, unidades: number) =>
  ajustarStockProducto(local.db, productoId, -unidades);

describe('an article', () => {
  test('sells out at 0 by itself and comes back with new stock, unless someone sold it out by hand', async () => {
    const ref = `p${carta.agua.id}`;
    expect(await articulo(ref, { gestionar_stock: true, stock: 2 })).toMatchObject({
      stock: 2,
      agotado: false,
    });
    vender(carta.agua.id, 3);
    expect(await articulo(ref, { minimo: 1 })).toMatchObject({
      stock: -1,
      agotado: true,
      agotado_auto: true,
    });
    expect(await articulo(ref, { ajuste: 25, motivo: 'Albarán' })).toMatchObject({
      stock: 24,
      agotado: false,
    });
    expect(await articulo(ref, { agotado: true })).toMatchObject({ agotado: true, agotado_auto: false });
    expect(await articulo(ref, { stock: 10 })).toMatchObject({ agotado: true });
    expect(await articulo(ref, { agotado: false })).toMatchObject({ agotado: false, agotado_propio: false });
    expect(movimientos(ref)).toEqual([
      { tipo: 'recuento', cantidad: 2, stock_despues: 2, motivo: 'Recuento' },
      { tipo: 'venta', cantidad: -3, stock_despues: -1, motivo: null },
      { tipo: 'entrada', cantidad: 25, stock_despues: 24, motivo: 'Albarán' },
      { tipo: 'recuento', cantidad: -14, stock_despues: 10, motivo: 'Recuento' },
    ]);
  });

  test('switched off in its sheet stays off, as with its switch; the copy of one that ran out comes back', async () => {
    const { id } = carta.agua;
    const ficha = (cambios: object) => ana.lograr('PUT', `/api/productos/${id}`, cambios);
    const reponer = (producto: number) => articulo(`p${producto}`, { ajuste: 5 });
    await ficha({ stock_gestionado: true, stock_actual: 1 });
    vender(id, 1);
    const copia = await ana.lograr('POST', `/api/productos/${id}/clonar`);
    expect(copia).toMatchObject({ disponible: 0, stock_actual: 0 });
    expect(await reponer(copia.id)).toMatchObject({ agotado: false });

    expect(await ficha({ disponible: true })).toMatchObject({ disponible: 1 });
    expect(await ficha({ disponible: false, stock_actual: 3 })).toMatchObject({ disponible: 0 });
    expect(await reponer(id)).toMatchObject({ agotado: true, agotado_propio: true, agotado_auto: false });
    expect(await ficha({ disponible: true, stock_actual: 0 })).toMatchObject({ disponible: 1 });
  });

  test('refuses what is no number and keeps every other change of that call out too', async () => {
    const ref = `p${carta.agua.id}`;
    for (const stock of ['mucho', '1,5', 2e9]) {
      const { status, cuerpo } = await ana.patch(`/api/inventario/articulos/${ref}`, { minimo: 5, stock });
      expect([status, cuerpo.error]).toEqual([400, 'La cantidad no es un número válido.']);
    }
    expect(await articulo(ref)).toMatchObject({ stock: null, minimo: null });
    expect(await ana.patch('/api/inventario/articulos/z1')).toMatchObject({ status: 404 });
  });

  test('that only the management web sold out becomes ours when it reaches 0', async () => {
    const ref = `p${carta.agua.id}`;
    local.db.sql.run`UPDATE productos SET disponible = 0 WHERE id = ${carta.agua.id}`;
    expect(await articulo(ref)).toMatchObject({ agotado: true, agotado_propio: false });
    expect(await articulo(ref, { gestionar_stock: true, stock: 0 })).toMatchObject({ agotado_propio: true });
  });
});

test('mirror products sell from their source and share its sold-out state, also when judged themselves', async () => {
  const { cola, bebidas } = carta;
  const espejo = crearProducto(local.db, {
    categoria_id: bebidas.id,
    nombre: 'Cola (reparto)',
    precio: 300,
    descuenta_de: cola.id,
  });
  await articulo(`p${cola.id}`, { gestionar_stock: true, stock: 2 });
  vender(espejo.id, 2);
  expect(movimientos(`p${cola.id}`).at(-1)).toMatchObject({ tipo: 'venta', cantidad: -2, stock_despues: 0 });
  expect(await articulo(`p${espejo.id}`)).toMatchObject({ stock: null, agotado: true, agotado_auto: true });
  const nuevo = crearProducto(local.db, { ...espejo, nombre: 'Cola (web)' });
  const suelto = await ana.lograr('POST', `/api/productos/${espejo.id}/clonar`);
  expect([nuevo.disponible, suelto.disponible]).toEqual([0, 1]);
  const atado = await ana.lograr('PUT', `/api/productos/${suelto.id}`, { descuenta_de: cola.id });
  expect(atado.disponible).toBe(0);
  expect(await ana.lograr('PUT', `/api/productos/${suelto.id}`, { descuenta_de: null })).toMatchObject({
    disponible: 1,
  });
  await articulo(`p${cola.id}`, { stock: 6 });
  expect(await articulo(`p${espejo.id}`)).toMatchObject({ agotado: false });
  // One that is gone stays gone: options that stood for it would be offered again.
  await ana.lograr('POST', '/api/pedidos', { tipo: 'recogida', items: [{ producto_id: espejo.id }] });
  await ana.lograr('DELETE', `/api/productos/${espejo.id}`);
  await articulo(`p${cola.id}`, { stock: 7, agotado: false });
  expect(local.db.sql.get`SELECT disponible FROM productos WHERE id = ${espejo.id}`).toEqual({
    disponible: 0,
  });
});

describe('options of a step', () => {
  const completo = () =>
    crearProducto(local.db, {
      categoria_id: carta.menus.id,
      nombre: 'Completo',
      precio: 900,
      grupos: [
        { nombre: 'Tamaño', opciones: [{ texto: 'Mediano' }, { texto: 'Grande' }] },
        { nombre: 'Bebida', opciones: [{ texto: 'agua' }, { texto: 'Zumo' }] },
        {
          nombre: 'Extras',
          obligatorio: false,
          max_selecciones: 3,
          opciones: [{ texto: '+ queso' }, { texto: '+ Salsa' }],
        },
      ],
    });

  test('take their article off the stock, by name or by hand, and sell out with it', async () => {
    const { db } = local;
    const queso = db.sql.get<{ id: number }>`SELECT id FROM ingredientes WHERE clave = 'queso'`?.id;
    await articulo(`i${queso}`, { gestionar_stock: true, stock: 5, unidad: 'Uds.' });
    await articulo(`p${carta.agua.id}`, { gestionar_stock: true, stock: 10 });
    const producto = completo();
    const selecciones = [
      opcion(producto, 'Tamaño', 'Grande'),
      opcion(producto, 'Bebida', 'agua'),
      ...Array(2).fill(opcion(producto, 'Extras', '+ queso')),
    ];
    const { detalle } = precioYNotasDeLinea(db, producto, { selecciones });
    const linea = { producto_id: producto.id, detalle_json: JSON.stringify(detalle) };
    moverStockDeLinea(db, linea, -3);
    expect(await articulo(`p${carta.agua.id}`)).toMatchObject({ stock: 7 });
    expect(await articulo(`i${queso}`)).toMatchObject({ stock: -1, agotado: true, categoria: 'ingrediente' });
    expect(() => precioYNotasDeLinea(db, producto, { selecciones })).toThrow('"+ queso" está agotado');
    moverStockDeLinea(db, linea, 3);
    expect(await articulo(`i${queso}`)).toMatchObject({ stock: 5, agotado: false });
    expect(movimientos(`i${queso}`).at(-1)).toMatchObject({
      tipo: 'ajuste',
      motivo: 'Pedido modificado o borrado',
    });
    await articulo(`i${queso}`, { unidad: 'kg' });
    moverStockDeLinea(db, linea, -1);
    expect(await articulo(`i${queso}`)).toMatchObject({ stock: 5 });
  });

  test('without an article are listed, marked as taking nothing, or get a new one', async () => {
    completo();
    const sinArticulo = async () =>
      (await ana.lograr('GET', '/api/inventario/opciones-sin-articulo')).map(
        (o: { nombre: string; sugerencia: string }) => `${o.nombre}: ${o.sugerencia}`,
      );
    expect(await sinArticulo()).toEqual([
      '+ Salsa: consumible',
      'Ensalada: consumible',
      'Fruta: consumible',
      'Grande: modificador',
      'Helado: consumible',
      'Mediano: modificador',
      'Muy hecha: modificador',
      'Poco hecha: modificador',
      'Zumo: consumible',
    ]);
    const marcar = (cuerpo: object) => ana.post('/api/inventario/opciones-articulo', cuerpo);
    expect((await marcar({ nombres: ['GRANDE', 'mediano'], articulo: 'ninguno' })).cuerpo).toEqual({
      opciones: 2,
    });
    expect((await marcar({ nombres: ['Grande'], articulo: 'i99999' })).status).toBe(404);
    const { articulos } = await ana.lograr('POST', '/api/inventario/articulos', {
      nombres: ['zumo', '+ salsa', ' Zumo  '],
    });
    expect(articulos).toMatchObject([
      { nombre: 'zumo', categoria: 'producto', unidad: 'ud', stock: null, gestionar_stock: true, usos: 0 },
      { nombre: '+ salsa', categoria: 'ingrediente' },
      { ref: articulos[0].ref },
    ]);
    expect(await sinArticulo()).toEqual(
      expect.not.arrayContaining([expect.stringMatching(/zumo|salsa|grande/i)]),
    );
  });

  test.each([
    ['Pan + hecho', '', 'modificador'],
    ['Solo carne', '', 'modificador'],
    ['Doble carne', 'Extras', 'consumible'],
    ['Extra de tomate', 'Modificaciones', 'consumible'],
    ['Tomate', '¿Quieres modificar algo?', 'modificador'],
  ])('%s (%s) looks like a %s', (texto, paso, clase) => expect(clasificarOpcion(texto, paso)).toBe(clase));

  test('names say what is served as it comes', () => {
    const productos = [
      'Cocacola zero',
      'Agua 0.5L',
      'Tinto de verano (+18)',
      'Patatas deluxe',
      'Completo de lomo',
    ];
    const ingredientes = ['Queso azul', 'Patatas', 'Pan sin gluten', 'Kinder bueno'];
    expect(productos.map(categoriaSugerida)).toEqual(productos.map(() => 'producto'));
    expect(ingredientes.map(categoriaSugerida)).toEqual(ingredientes.map(() => 'ingrediente'));
  });
});

test('the inventory lists what is used or controlled; everything only when asked', async () => {
  const masa = await ana.lograr('POST', '/api/insumos', { nombre: ' Masa ', unidad: 'kg', stock_actual: 10 });
  const refs = async (consulta = '') =>
    (await ana.lograr('GET', `/api/inventario/articulos${consulta}`)).map(
      (a: { nombre: string }) => a.nombre,
    );
  expect(await refs()).toEqual(['Bacón', 'Cebolla', 'Queso', 'Masa', 'Agua', 'Cola']);
  expect(await refs('?productos=todos')).toEqual(expect.arrayContaining(['Hamburguesa', 'Menú del día']));

  expect(await ana.lograr('PATCH', `/api/insumos/${masa.id}/stock`, { ajuste: -2.5 })).toMatchObject({
    stock_actual: 7.5,
  });
  expect(await ana.patch(`/api/insumos/${masa.id}/stock`, {})).toMatchObject({ status: 400 });
  expect(await ana.put(`/api/insumos/${masa.id}`, { nombre: 'Masa', stock_actual: 'diez' })).toMatchObject({
    status: 400,
    cuerpo: { error: 'La cantidad no es un número válido.' },
  });
  const vacia = await ana.lograr('PUT', `/api/insumos/${masa.id}`, { nombre: 'Masa fina' });
  expect(vacia).toMatchObject({
    nombre: 'Masa fina',
    unidad: null,
    stock_actual: 0,
    agotado: 1,
    agotado_auto: 1,
  });
  expect(movimientos(`s${masa.id}`)).toMatchObject([
    { cantidad: -2.5 },
    { cantidad: -7.5, stock_despues: 0 },
  ]);
  const harina = await ana.lograr('POST', '/api/insumos', { nombre: 'Harina' });
  const lista = await ana.lograr('PATCH', '/api/insumos/reorder', { orden: [harina.id, 999, masa.id] });
  expect(lista.map((i: { nombre: string }) => i.nombre)).toEqual(['Harina', 'Masa fina']);
});

test('without inventory nothing is controlled nor sells out by itself, and by hand still works', async () => {
  const ref = `p${carta.agua.id}`;
  const pantalla = await local.pantalla();
  await articulo(ref, { gestionar_stock: true, stock: 0 });
  expect(await pantalla.espera('stock:cambio')).toEqual({ articulo: ref });
  expect(await ana.put('/api/inventario/sin-gestion', { activo: 'no' })).toMatchObject({ status: 400 });
  expect(await ana.lograr('PUT', '/api/inventario/sin-gestion', { activo: true })).toEqual({
    activo: true,
    productos: 1,
    articulos: 0,
  });
  expect(await pantalla.espera('productos:cambio')).toEqual({ origen: 'sin-inventario' });
  expect(await articulo(ref, { gestionar_stock: true })).toMatchObject({
    gestionar_stock: false,
    agotado: false,
    stock: 0,
  });
  expect(await ana.lograr('POST', '/api/insumos', { nombre: 'Masa' })).toMatchObject({ gestionar_stock: 0 });
  expect(await articulo(ref, { agotado: true })).toMatchObject({ agotado: true });
});

test('a base that never had the mode enters it once, at its opening', () => {
  const { db } = local;
  const sistema = crearProducto(db, { categoria_id: carta.bebidas.id, nombre: 'Coste extra', precio: 0 });
  db.sql.run`UPDATE productos SET stock_gestionado = 1, stock_actual = 0, disponible = 0, agotado_tavol = 1
    WHERE id IN (${carta.agua.id}, ${sistema.id})`;
  db.sql
    .run`UPDATE ingredientes SET gestionar_stock = 1, stock_actual = 0, agotado = 1 WHERE clave = 'queso'`;
  const estado = (id: number) =>
    db.sql.get`SELECT stock_gestionado, stock_actual, disponible FROM productos WHERE id = ${id}`;
  asegurarSinInventario(db);
  expect(estado(carta.agua.id)).toEqual({ stock_gestionado: 1, stock_actual: 0, disponible: 0 });

  db.sql.run`DELETE FROM configuracion WHERE clave = 'stock_sin_gestion'`;
  asegurarSinInventario(db);
  expect(estado(carta.agua.id)).toEqual({ stock_gestionado: 0, stock_actual: 0, disponible: 1 });
  expect(estado(sistema.id)).toEqual({ stock_gestionado: 0, stock_actual: 0, disponible: 0 });
  expect(
    db.sql.get`SELECT gestionar_stock, stock_actual, agotado FROM ingredientes WHERE clave = 'queso'`,
  ).toEqual({
    gestionar_stock: 0,
    stock_actual: 0,
    agotado: 0,
  });
});
