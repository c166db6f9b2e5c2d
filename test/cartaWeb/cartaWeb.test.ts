/*
 * These tests check what the web shop receives as its menu and when it receives it. They change
 * products in the local database or through the API, then trigger an upload by hand or let the
 * controlled clock run a pass, and read the requests that the simulated shop recorded. Reading
 * those requests also clears them, so each check sees what came since the last one. Detours on the
 * shop make it fail, or act while a request is under way.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { SubidaDeCarta } from '../../comun/tipos/cartaWeb.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { ana, carta, contarColas, local } from '../elenco/escena.ts';
import { abrirConTienda, ajustar, PASADA_MS, pasada, reloj, resumen, tienda } from '../elenco/escenaWeb.ts';
import { conEstado } from '../terceros/tiendaWeb.ts';

abrirConTienda();

const publicarTodo = () => local.db.exec('UPDATE productos SET visible_web = 1');
const cambiar = ({ id }: { id: number }, datos: object) => ana.lograr('PUT', `/api/productos/${id}`, datos);
/**
 * The upload by hand answers with its warnings and photo counts, which a scheduled pass leaves in
 * the summary instead.
 */
const subir = (): Promise<SubidaDeCarta> => ana.lograr('POST', '/api/cartaweb/sincronizar-carta');
const fotoDe = ({ id }: { id: number }) => `PUT /productos/P${id}/foto`;

/**
 * The path is written straight to the table, so the file need not pass through the API's own
 * upload.
 */
function ponerFoto({ id }: { id: number }, archivo: string, bytes: Buffer | string = 'foto'): void {
  writeFileSync(join(local.carpeta, 'uploads', archivo), bytes);
  local.db.sql.run`UPDATE productos SET foto_path = ${`/uploads/${archivo}`} WHERE id = ${id}`;
}

test('the menu holds what is marked for the web, and tells what is sold out', async () => {
  const { bebidas, hamburguesas, menus, agua, cola, hamburguesa, menu } = carta;
  const libre = crearProducto(local.db, { categoria_id: bebidas.id, nombre: 'Varios', precio: 0 });
  publicarTodo();
  contarColas(0);
  // A product with an open price has no amount to publish. It is marked for the web like the
  // others and still does not appear among the three products below.
  local.db.sql.run`UPDATE productos SET precio_libre = 1 WHERE id = ${libre.id}`;
  // The water is hidden and sold out. It leaves the product list, but remains as an option inside
  // the set menu, where it is shown as sold out.
  local.db.sql.run`UPDATE productos SET visible_web = 0, disponible = 0 WHERE id = ${agua.id}`;
  const { advertencias } = await subir();

  const [{ categorias, productos }] = tienda.cuerpos('PUT /carta');
  expect(categorias).toEqual(
    [bebidas, hamburguesas, menus].map(({ id, nombre }, i) => ({ ref: `C${id}`, nombre, orden: i + 1 })),
  );
  expect(productos).toMatchObject([
    { ref: `P${cola.id}`, disponible: false },
    {},
    { ref: `P${menu.id}`, grupos: [{ obligatorio: true }, { nombre: 'Punto', obligatorio: false }, {}, {}] },
  ]);
  expect(productos[1]).toEqual({
    ref: `P${hamburguesa.id}`,
    categoria: `C${hamburguesas.id}`,
    nombre: 'Hamburguesa',
    precio_cents: 850,
    canales: ['web'],
    disponible: true,
    orden: 1,
    descripcion: 'De ternera, con patatas',
    ingredientes: ['Queso', 'Bacón', 'Cebolla'],
    alergenos: ['gluten', 'lacteos'],
    opciones: [{ texto: 'Poco hecha', suplemento_cents: 0 }],
  });
  expect(productos[2].grupos[2].opciones).toMatchObject([
    { texto: 'Agua', agotada: true },
    { texto: 'Cola', suplemento_cents: 50 },
  ]);
  expect(advertencias).toEqual([expect.stringContaining('"Punto" solo sale en Tavol si en «Plato»')]);
});

test("what goes beyond the service's limits is cut or left out, with a warning", async () => {
  const { db } = local;
  const { agua, cola } = carta;
  // The price is 1.000,01 €, one cent over the limit, so the product is left out whole.
  db.sql.run`UPDATE productos SET visible_web = 1, precio = 100001 WHERE id = ${cola.id}`;
  // The emoji takes two UTF-16 units, which makes the text 401 long. A plain cut at 400 would
  // leave half a character, so the expected text drops the emoji entirely.
  db.sql
    .run`UPDATE productos SET visible_web = 1, descripcion = ${`${'d'.repeat(399)}🍕`} WHERE id = ${agua.id}`;
  // Thirteen groups are made: the first has 46 options, the second none and the other eleven one
  // each. The empty group is dropped without a warning, which leaves twelve for ten places and
  // makes "Paso 2" the second one published.
  for (const [paso, opciones] of [46, 0, ...Array(11).fill(1)].entries()) {
    const { lastInsertRowid } = db.sql.run`INSERT INTO producto_grupos (producto_id, nombre, max_selecciones)
      VALUES (${agua.id}, ${`Paso ${paso}`}, 99)`;
    for (let n = 0; n < opciones; n++)
      db.sql.run`INSERT INTO producto_grupo_opciones (grupo_id, texto, suplemento)
        VALUES (${lastInsertRowid}, ${`Opción ${n}`}, ${n === 1 ? -200_000 : 0})`;
  }
  // In "Paso 0" one option falls out for its supplement, and the 45 left are cut to 40. The
  // maximum of 99 selections comes down to 40 with them.
  expect((await subir()).advertencias).toEqual([
    '"Agua": la opción "Opción 1" no se publica: suplemento fuera de rango',
    '"Agua": en "Paso 0" solo se publican 40 opciones',
    '"Agua": solo se publican 10 grupos de opciones',
    '"Cola" no se publica: el precio debe estar entre 0 y 1.000 €',
  ]);
  const [{ productos }] = tienda.cuerpos('PUT /carta');
  expect(productos).toMatchObject([
    {
      descripcion: 'd'.repeat(399),
      grupos: { length: 10, 0: { max_selecciones: 40 }, 1: { nombre: 'Paso 2' } },
    },
  ]);
});

test('the menu goes up after changes only, and is never emptied by a restaurant that has not sent one', async () => {
  // It lets time pass and gives one entry for each menu uploaded meanwhile: the price of its first
  // product, or a word when the menu is empty.
  async function subidas(ms = PASADA_MS) {
    await reloj.avanzar(ms);
    return tienda.cuerpos('PUT /carta').map(({ productos }) => productos[0]?.precio_cents ?? 'vacía');
  }
  // Nothing is marked for the web and no menu was ever sent, so no empty one goes up to wipe what
  // the shop may hold.
  expect(await subidas()).toEqual([]);
  await cambiar(carta.agua, { visible_web: true });
  await cambiar(carta.agua, { precio: 160 });
  // Two changes before one pass make a single upload with the last price, and ten quiet minutes
  // make none.
  expect([await subidas(), await subidas(600_000)]).toEqual([[160], []]);

  // A change that comes while the menu is on its way is not taken as sent.
  await cambiar(carta.agua, { precio: 170 });
  // The price changes while the shop is receiving 170. Marking the menu as sent at the end of that
  // upload would lose the 180.
  tienda.desvios.set('PUT /carta', () => cambiar(carta.agua, { precio: 180 }));
  expect(await subidas()).toEqual([170]);
  tienda.desvios.clear();
  expect(await subidas()).toEqual([180]);

  local.db.exec('UPDATE productos SET visible_web = 0');
  // This restaurant has sent menus before, so an empty one is now allowed. It does not go at once:
  // 288 seconds bring nothing, and the next pass sends it.
  expect([await subidas(288_000), await subidas()]).toEqual([[], ['vacía']]);
});

test.each([
  ['/api/pedidos-retell', 'retell_api_key', 'x-api-key'],
  ['/api/voz/pedido', 'voz_token', 'X-Voz-Token'],
])('what a caller sells out through %s is off the web at the next pass', async (ruta, ajuste, cabecera) => {
  publicarTodo();
  // With a single cola in stock, the one that the caller orders is the last.
  contarColas(1);
  setConfig(local.db, ajuste, 'clave', { secret: true });
  await pasada();
  const pedido = { llamada_id: 'c1', tipo: 'recogida', items: [{ producto_id: carta.cola.id }] };
  await local.persona('Agente', { [cabecera]: 'clave' }).lograr('POST', ruta, pedido);
  await pasada();
  // The two bodies are the uploads before and after the call; the cola stays on the menu but can
  // no longer be ordered.
  expect(tienda.cuerpos('PUT /carta').map(({ productos }) => productos[1])).toMatchObject([
    { nombre: 'Cola', disponible: true },
    { nombre: 'Cola', disponible: false },
  ]);
});

test('a failing upload waits ever longer, until a change ends the wait', async () => {
  publicarTodo();
  const intentos: number[] = [];
  tienda.desvios.set('PUT /carta', (respuesta) => {
    intentos.push(reloj.ahora());
    conEstado(503)(respuesta);
  });
  await reloj.avanzar(1_600_000);
  const esperas = intentos.slice(1).map((cuando, i) => (cuando - (intentos[i] as number)) / 1000);
  // The waits are in seconds and stop growing at 600. They add up to 1536, which fits in the 1600
  // seconds that the clock advanced.
  expect(esperas).toEqual([36, 60, 120, 240, 480, 600]);
  expect((await resumen()).estado).toMatchObject({
    estado: 'conectada',
    carta: { error: 'zoved-uvi respondió 503', pendiente: true },
  });
  tienda.desvios.clear();
  await cambiar(carta.agua, { precio: 160 });
  // The wait in force is ten minutes, yet the change gets the menu through at the very next pass
  // and clears the error.
  await pasada();
  expect((await resumen()).estado?.carta).toMatchObject({ error: null, pendiente: false, productos: 4 });
});

test('photos go scaled and once; they follow their files, their products and the shop', async () => {
  const { agua, cola, menu } = carta;
  publicarTodo();
  const grande = sharp({ create: { width: 2400, height: 1000, channels: 3, background: 'red' } });
  ponerFoto(agua, 'agua.webp', await grande.webp().toBuffer());
  ponerFoto(cola, 'cola.PNG', 'ilegible');
  ponerFoto(menu, 'menu.webp', 'ilegible');
  // The webp of the water is converted and the cola's PNG goes up as it is, though its bytes are
  // no image. The menu's webp cannot be read for conversion, so it is skipped and not counted as
  // an error.
  expect((await subir()).fotos).toEqual({ subidas: 2, borradas: 0, omitidas: 1, errores: 0 });
  const [escalada, talCual] = tienda.recibidas('PUT /productos');
  // The picture is halved from 2400 by 1000, which keeps its proportions.
  expect(await sharp(escalada?.cuerpo).metadata()).toMatchObject({
    format: 'jpeg',
    width: 1200,
    height: 500,
  });
  expect([escalada?.tipo, talCual?.tipo, String(talCual?.cuerpo)]).toEqual([
    'image/jpeg',
    'image/png',
    'ilegible',
  ]);

  async function fotosTras(cambio: () => unknown) {
    await cambio();
    await subir();
    return tienda.ordenes().filter((orden) => orden.endsWith('/foto'));
  }
  // Hiding a product sends no deletion for its photo, but the photo has to go up again once the
  // product is back.
  expect(await fotosTras(() => cambiar(agua, { visible_web: false }))).toEqual([]);
  expect(await fotosTras(() => cambiar(agua, { visible_web: true }))).toEqual([fotoDe(agua)]);
  // The path is the same and only the contents differ, so comparing paths would miss this change.
  expect(await fotosTras(() => ponerFoto(cola, 'cola.PNG', 'otra'))).toEqual([fotoDe(cola)]);
  expect(await fotosTras(() => cambiar(cola, { foto_path: null }))).toEqual([
    `DELETE /productos/P${cola.id}/foto`,
  ]);

  await pasada();
  tienda.token = 'de-otra-tienda';
  await ajustar('token', tienda.token);
  await pasada();
  // A different shop has none of the earlier photos. The water's is the one still to send, as the
  // cola's was removed and the menu's is unreadable.
  expect(tienda.ordenes('PUT')).toEqual(['PUT /carta', fotoDe(agua)]);
});

test('photos that are slow or refused wait for the next pass, and the polls go on between', async () => {
  const productos = [carta.agua, carta.cola, carta.hamburguesa, carta.menu];
  const fotos = productos.map(fotoDe);
  publicarTodo();
  for (const producto of productos) ponerFoto(producto, `${producto.id}.jpg`);
  tienda.desvios.set(fotoDe(carta.agua), conEstado(429));
  await pasada();
  // When the shop asks to slow down, the other three photos are not even tried in that pass.
  expect(tienda.ordenes('PUT /productos')).toEqual(fotos.slice(0, 1));
  expect((await resumen()).estado?.carta.advertencias).toContain(
    '1 foto(s) no se pudieron subir; se reintentará',
  );

  tienda.recibidas();
  // The original clock function is kept aside, because the replacement adds to it the time that
  // the slow photos take.
  const { ahora } = reloj;
  let retraso = 0;
  reloj.ahora = () => ahora() + retraso;
  // These detours also replace the refusal set above. Each photo costs 7 seconds, so three make 21
  // and the fourth is left for the next pass, after orders have been polled again.
  for (const foto of fotos) tienda.desvios.set(foto, () => (retraso += 7000));
  await pasada();
  expect((await resumen()).estado?.carta.pendiente).toBe(true);
  await pasada();
  expect(tienda.ordenes()).toEqual(['GET /pedidos', ...fotos.slice(0, 3), 'GET /pedidos', fotos[3]]);
});
