/*
 * Tests the catalogue through its HTTP routes: product sheets, channels, families, deletions,
 * copies and the events sent to screens. The restaurant is opened for each test, and `carta` holds
 * the products and families it starts with. `lograr` hands back the body of a request expected to
 * succeed, while `put`, `post`, `patch` and `delete` also give the status, so refusals can be
 * checked. Where the API hides a row, as after a deletion, `guardado` reads it straight from the
 * database.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import type { FamiliaCompleta } from '../../comun/tipos/familia.ts';
import type { ProductoCompleto } from '../../comun/tipos/producto.ts';
import { desactivarSinGestion } from '../../server/services/stock/sinInventarioService.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();

const productos = (consulta = ''): Promise<ProductoCompleto[]> =>
  ana.lograr('GET', `/api/productos${consulta}`);
const familias = (consulta = ''): Promise<FamiliaCompleta[]> =>
  ana.lograr('GET', `/api/categorias${consulta}`);
const nombres = (filas: { nombre: string }[]): string[] => filas.map((fila) => fila.nombre);
/**
 * Returns the raw row, flags as 0 or 1 and deleted products included, or undefined when the row is
 * really gone.
 */
const guardado = (id: number) => local.db.sql.get`SELECT * FROM productos WHERE id = ${id}`;
/** An order line of the past that names the product. */
function vender(productoId: number): void {
  // The order goes in first because its line needs the new id. With that line in place, deleting
  // the product has to keep its row.
  const { lastInsertRowid } = local.db.sql.run`INSERT INTO pedidos (tipo) VALUES ('recogida')`;
  local.db.sql.run`INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario)
    VALUES (${lastInsertRowid}, ${productoId}, 1, 500)`;
}

describe('la ficha de un producto', () => {
  it('se crea con lo que trae y lo que no trae toma su valor de partida', async () => {
    // Each odd value shows one clean-up: a blank IVA becomes 10, ` NINGUNA ` is trimmed and read
    // in any case as no kitchen, runs of spaces shrink to one, a source product that does not
    // exist becomes null, and the blank option and the `raro` title are dropped.
    const flan = await ana.lograr('POST', '/api/productos', {
      categoria_id: carta.menus.id,
      nombre: 'Flan',
      precio: 0,
      iva_porcentaje: '',
      cocina: ' NINGUNA ',
      canal_kiosco: false,
      grupo_barra: '  Postres   de la casa  ',
      descuenta_de: 9999,
      opciones: ['Con nata', ' ', 'Sin nata'],
      titulos_pasos: { extras: 'Más', raro: 1 },
    });
    expect(flan).toMatchObject({
      precio: 0,
      iva_porcentaje: 10,
      cocina: null,
      sin_cocina: 1,
      disponible: 1,
      visible_web: 0,
      canal_barra: 1,
      canal_kiosco: 0,
      grupo_barra: 'Postres de la casa',
      descuenta_de: null,
      opciones: ['Con nata', 'Sin nata'],
      titulos_pasos: { extras: 'Más' },
    });
  });

  it('al cambiarla solo se toca lo que viene', async () => {
    const { hamburguesa, agua, cola } = carta;
    // The `id` in the body must not move the change to another product. A blank IVA means null
    // here, whereas on creation it gave 10.
    const cambiada = await ana.lograr('PUT', `/api/productos/${hamburguesa.id}`, {
      id: agua.id,
      precio: 900,
      iva_porcentaje: '',
      descuenta_de: cola.id,
      canal_kiosco: false,
    });
    // Compares the whole product, so a field changed by accident also breaks the test.
    expect(cambiada).toEqual({
      ...hamburguesa,
      precio: 900,
      iva_porcentaje: null,
      descuenta_de: cola.id,
      canal_kiosco: 0,
      updated_at: expect.any(String),
    });
    // A mirror lends no stock to another.
    const espejo = await ana.lograr('PUT', `/api/productos/${agua.id}`, { descuenta_de: hamburguesa.id });
    // The burger now draws on cola, so accepting it as the source of agua would chain agua to
    // hamburguesa to cola. The request succeeds but the link is left null.
    expect(espejo.descuenta_de).toBeNull();
  });

  // Each row is tried on an edit and on a creation. Money is in whole cents, for supplements as
  // well as prices, and the highest price is 1,000,000 €.
  it.each([
    [{ precio: null }, 'El precio debe ser un número entero de céntimos.'],
    [{ precio: 1.5 }, 'El precio debe ser un número entero de céntimos.'],
    [{ precio: -1 }, 'El precio debe estar entre 0 y 1.000.000 €.'],
    // A barcode read into the price: the total of its order could not be read back.
    [{ precio: 841234567890500 }, 'El precio debe estar entre 0 y 1.000.000 €.'],
    [{ categoria_id: 999 }, 'Esa familia no existe.'],
    [{ nombre: ' ' }, 'El producto necesita un nombre.'],
    [{ cocina: 3 }, 'La cocina debe ser 1, 2 o ninguna'],
    [{ grupos: 'Bebida' }, 'grupos: debe ser una lista'],
    [
      { grupos: [{ nombre: 'Pan', opciones: [{ texto: 'Integral', suplemento: 1e17 }] }] },
      'El suplemento de «Integral» no es válido',
    ],
    [{ ingredientes: 'Pan' }, 'ingredientes debe ser una lista de textos'],
    [{ alergenos: ['azucar'] }, expect.stringContaining('"azucar" no es uno de los 14 alérgenos (gluten, ')],
    [{ titulos_pasos: { extras: 'x'.repeat(41) } }, expect.stringContaining('(tiene 41)')],
  ])('rechaza %j sin escribir nada', async (malo, error) => {
    const antes = guardado(carta.agua.id);
    // A valid new name travels with the bad field, so a partial write would show up in the row.
    // `malo` is spread last so that the row with a blank name can replace it.
    const cambio = await ana.put(`/api/productos/${carta.agua.id}`, { nombre: 'Otra', ...malo });
    expect([cambio.status, cambio.cuerpo]).toEqual([400, { error }]);
    expect(guardado(carta.agua.id)).toEqual(antes);
    const alta = await ana.post('/api/productos', {
      categoria_id: carta.menus.id,
      nombre: 'Otra',
      precio: 1,
      ...malo,
    });
    expect(alta.status).toBe(400);
    expect(nombres(await productos())).not.toContain('Otra');
  });

  it('cuenta el stock solo cuando se lleva', async () => {
    const ruta = `/api/productos/${carta.agua.id}`;
    // While the no-inventory mode is on, the request succeeds but the count is not kept, and
    // adjusting it afterwards gives 409.
    expect(await ana.lograr('PUT', ruta, { stock_gestionado: true, stock_actual: 5 })).toMatchObject({
      stock_gestionado: 0,
      stock_actual: null,
    });
    expect((await ana.patch(`${ruta}/stock`, { ajuste: 1 })).status).toBe(409);

    // With that mode off, the same request starts the count at 5.
    desactivarSinGestion(local.db);
    await ana.lograr('PUT', ruta, { stock_gestionado: true, stock_actual: 5 });
    expect(await ana.lograr('PATCH', `${ruta}/stock`, { ajuste: -1 })).toMatchObject({ stock_actual: 4 });
    for (const malo of [{}, { stock_actual: 'muchas' }, { ajuste: 'una' }]) {
      expect(await ana.patch(`${ruta}/stock`, malo)).toMatchObject({
        status: 400,
        cuerpo: { error: 'La cantidad no es un número válido.' },
      });
    }
    // Reaching zero by itself takes the product off sale and sets `agotado_auto`.
    const agotada = { stock_actual: 0, disponible: 0, agotado_auto: 1 };
    expect(await ana.lograr('PATCH', `${ruta}/stock`, { stock_actual: 0 })).toMatchObject(agotada);
    // Eight tenths taken off 0.8 leave nothing, whatever the sums of fractions say.
    await ana.lograr('PATCH', `${ruta}/stock`, { stock_actual: 0.8 });
    // Seven steps go from 0.8 to 0.1. The eighth stands apart because its answer is the one
    // checked: exactly 0 and sold out, with no tiny remainder left to keep the product on sale.
    for (let i = 0; i < 7; i++) await ana.lograr('PATCH', `${ruta}/stock`, { ajuste: -0.1 });
    expect(await ana.lograr('PATCH', `${ruta}/stock`, { ajuste: -0.1 })).toMatchObject(agotada);
  });

  it('keeps the count of an unmanaged product when its price is saved', async () => {
    const ruta = `/api/productos/${carta.agua.id}`;
    desactivarSinGestion(local.db);
    // The inventory names a product by `p` and its id, and can hold a count even while the product
    // is not managed.
    await ana.lograr('PATCH', `/api/inventario/articulos/p${carta.agua.id}`, { stock: 24 });
    expect(await ana.lograr('PUT', ruta, { precio: 180 })).toMatchObject({
      stock_gestionado: 0,
      stock_actual: 24,
    });
    // Turning management on adopts the 24 already counted; turning it off explicitly clears the
    // count, which merely saving a price does not.
    expect(await ana.lograr('PUT', ruta, { stock_gestionado: true })).toMatchObject({ stock_actual: 24 });
    expect(await ana.lograr('PUT', ruta, { stock_gestionado: false })).toMatchObject({ stock_actual: null });
  });

  it('agotada a mano, agota también a sus espejos y a las opciones que la llevan', async () => {
    const { agua, cola } = carta;
    // Cola draws on agua, so marking agua as sold out must reach both drinks in the third step of
    // the menu.
    await ana.lograr('PUT', `/api/productos/${cola.id}`, { descuenta_de: agua.id });
    await ana.lograr('PATCH', `/api/productos/${agua.id}/disponible`, { disponible: false });
    const menu = (await productos()).find((producto) => producto.id === carta.menu.id);
    expect(menu?.grupos[2]?.opciones.map((opcion) => opcion.agotada)).toEqual([true, true]);
    expect((await ana.patch('/api/productos/999/disponible', { disponible: true })).status).toBe(404);
  });
});

describe('los canales', () => {
  it('una familia y su producto han de estar los dos, y el kiosco no sale del suyo', async () => {
    const { agua, cola, bebidas, hamburguesa } = carta;
    await ana.lograr('PATCH', '/api/productos/visible-web', { categoria_id: bebidas.id, visible: true });
    // Cola stays visible on the web, yet its open price keeps it off that list, so only Agua is
    // left.
    await ana.lograr('PUT', `/api/productos/${cola.id}`, { precio_libre: true, canal_kiosco: false });
    expect(nombres(await productos('?canal=carta_web'))).toEqual(['Agua']);
    // Closing the family hides Agua although the product itself still allows the web.
    await ana.lograr('PUT', `/api/categorias/${bebidas.id}`, { canal_web: false });
    expect(await productos('?canal=web')).toEqual([]);
    expect(nombres(await familias('?canal=web'))).toEqual(['Hamburguesas', 'Menús']);

    // A kiosk that asks for the bar's products still gets its own: Cola, switched off for kiosks
    // above, is missing.
    const kiosco = local.persona('kiosco', { 'X-Canal': 'kiosco' });
    const suyos = await kiosco.lograr('GET', `/api/productos?canal=barra&categoria_id=${bebidas.id}`);
    expect(nombres(suyos)).toEqual([agua.nombre]);
    // An empty list of ids is refused rather than taken as a change to nothing or to everything.
    expect((await ana.patch('/api/productos/visible-web', { ids: [], visible: true })).status).toBe(400);
    expect(await ana.lograr('PATCH', '/api/productos/visible-web', { ids: [hamburguesa.id, 999] })).toEqual({
      cambios: 1,
    });
  });

  it('cada uno toma el puesto que se le da', async () => {
    const { agua, cola, bebidas, hamburguesas, menus } = carta;
    // The unknown id 999 is passed over and the others still take their places.
    await ana.lograr('PATCH', '/api/productos/reorder', { orden: [cola.id, 999, agua.id] });
    expect(nombres(await productos(`?categoria_id=${bebidas.id}`))).toEqual(['Cola', 'Agua']);
    const orden = [menus.id, bebidas.id, hamburguesas.id];
    expect(nombres(await ana.lograr('PATCH', '/api/categorias/reorder', { orden }))).toEqual([
      'Menús',
      'Bebidas',
      'Hamburguesas',
    ]);
    expect((await ana.patch('/api/categorias/reorder', { orden: 'todo' })).status).toBe(400);
  });
});

describe('las familias', () => {
  it('guardan sus extras enteros o nada', async () => {
    const ruta = `/api/categorias/${carta.hamburguesas.id}`;
    // An extra given as plain text costs 0, and the comma is removed from the text of the other.
    const familia = await ana.lograr('PUT', ruta, {
      extras: ['Piña', { texto: 'Queso, cheddar', suplemento: 90 }],
    });
    expect(familia).toEqual({
      ...carta.hamburguesas,
      extras: [
        { texto: 'Piña', suplemento: 0 },
        { texto: 'Queso cheddar', suplemento: 90 },
      ],
      updated_at: expect.any(String),
    });
    // The name and the empty extras are valid on their own. Only the default price is wrong, and
    // it must hold back the other two.
    const malo = await ana.put(ruta, {
      nombre: 'Otra',
      extras: [],
      extras_ingredientes: { precio_defecto: -5 },
    });
    expect([malo.status, malo.cuerpo.error]).toEqual([400, 'El precio por defecto no es válido']);
    expect((await familias()).find(({ id }) => id === familia.id)).toEqual(familia);
    expect((await ana.post('/api/categorias', { orden: 3 })).cuerpo.error).toBe('nombre es obligatorio');
    expect((await ana.put('/api/categorias/999', {})).cuerpo.error).toBe('no encontrada');
  });
});

describe('lo que se elimina', () => {
  it('un producto vendido queda para sus pedidos, y desaparece de todo lo demás', async () => {
    const { agua, cola, bebidas } = carta;
    vender(agua.id);
    // A family that still has products is not deleted unless the request says `con_productos=1`.
    expect((await ana.delete(`/api/categorias/${bebidas.id}`)).status).toBe(409);
    // Agua comes twice on purpose: deleting a product already deleted also answers 204.
    for (const { id } of [agua, cola, agua])
      expect((await ana.delete(`/api/productos/${id}`)).status).toBe(204);
    expect(guardado(agua.id)).toMatchObject({ nombre: 'Agua', eliminado: 1, disponible: 0, visible_web: 0 });
    expect(await productos(`?categoria_id=${bebidas.id}`)).toEqual([]);
    // The menu keeps both drinks with their text and product id but shows them as sold out, so its
    // third step does not lose its options.
    const [, , bebida] = (await productos()).find(({ id }) => id === carta.menu.id)?.grupos ?? [];
    expect(bebida?.opciones).toMatchObject([
      { texto: 'Agua', producto_id: agua.id, agotada: true },
      { texto: 'Cola', producto_id: cola.id, agotada: true },
    ]);
    // Only deleted products remain in the family, so it can now go without the extra parameter.
    expect((await ana.delete(`/api/categorias/${bebidas.id}`)).status).toBe(204);
    expect(nombres(await familias())).toEqual(['Hamburguesas', 'Menús']);
    const perdido = { categoria_id: bebidas.id, nombre: 'Zumo', precio: 200 };
    expect((await ana.post('/api/productos', perdido)).cuerpo.error).toBe('Esa familia no existe.');
  });

  it('un plato que ofrece un menú sigue en él, agotado y con sus alérgenos; el menú, que nadie ofrece, se borra', async () => {
    const { hamburguesa, menu } = carta;
    // This burger was never sold; being offered by the menu is enough to keep its row. The menu
    // has neither tie, so its row disappears.
    await ana.lograr('DELETE', `/api/productos/${hamburguesa.id}`);
    const [plato] = (await productos()).find(({ id }) => id === menu.id)?.grupos ?? [];
    expect(plato?.opciones[0]).toMatchObject({ agotada: true, alergenos: ['gluten', 'lacteos'] });
    await ana.lograr('DELETE', `/api/productos/${menu.id}`);
    expect(guardado(menu.id)).toBeUndefined();
  });

  it('nada vuelve a poner a la venta un producto eliminado', async () => {
    const { agua, bebidas } = carta;
    vender(agua.id);
    const ruta = `/api/productos/${agua.id}`;
    await ana.lograr('DELETE', ruta);
    // These are the routes that could bring a product back: its own switch, a full edit, the stock
    // count, the inventory, the change of inventory mode, and web visibility by id or by family. A
    // new route that writes these flags belongs in this list.
    const intentos = [
      ['PATCH', `${ruta}/disponible`, { disponible: true }],
      ['PUT', ruta, { disponible: true, visible_web: true, stock_gestionado: true, stock_actual: 5 }],
      ['PATCH', `${ruta}/stock`, { stock_actual: 0 }],
      ['PATCH', `${ruta}/stock`, { stock_actual: 9 }],
      ['PATCH', `/api/inventario/articulos/p${agua.id}`, { agotado: false }],
      ['PUT', '/api/inventario/sin-gestion', { activo: true }],
      ['PATCH', '/api/productos/visible-web', { ids: [agua.id], visible: true }],
      ['PATCH', '/api/productos/visible-web', { categoria_id: bebidas.id, visible: true }],
    ] as const;
    for (const [metodo, donde, cuerpo] of intentos) {
      // `pedir` is used because an attempt may be accepted or refused; what counts is the row
      // afterwards.
      await ana.pedir(metodo, donde, cuerpo);
      // `donde` is on both sides so that a mismatch shows which route caused it.
      expect({ donde, ...guardado(agua.id) }).toMatchObject({
        donde,
        eliminado: 1,
        disponible: 0,
        visible_web: 0,
      });
    }
  });

  it('una familia se va con sus productos, de todas las cartas y con copia de la base', async () => {
    const { agua, bebidas } = carta;
    vender(agua.id);
    // Both drinks count as deleted. The family is only marked, not erased, and the name of the
    // backup comes back so that it can be found in the restaurant's folder.
    const resultado = await ana.lograr('DELETE', `/api/categorias/${bebidas.id}?con_productos=1`);
    expect(resultado).toEqual({
      eliminados: 2,
      quitados: 0,
      categoria: 'marcada',
      copia: expect.stringMatching(/^pos\.db\.antes-de-borrar-categoria-\d{8}-\d{6}\.bak$/),
    });
    expect(existsSync(join(local.carpeta, resultado.copia))).toBe(true);
    expect(nombres(await productos())).toEqual(['Hamburguesa', 'Menú del día']);
  });

  it('dos familias eliminadas a la vez dejan cada una su copia, con lo que tenía', async () => {
    const rutas = [carta.bebidas, carta.menus].map(({ id }) => `/api/categorias/${id}?con_productos=1`);
    // The backup name carries the time to the second, so two deletions in the same second could
    // claim one name. They run together here to prove that each gets its own file.
    const copias = await Promise.all(rutas.map(async (ruta) => (await ana.lograr('DELETE', ruta)).copia));
    expect(new Set(copias).size).toBe(2);
    expect(readdirSync(local.carpeta)).toEqual(expect.arrayContaining(copias));
  });

  it('de una sola carta salen los productos que están en otra, y se eliminan los que no', async () => {
    const { agua, cola, bebidas } = carta;
    const soloBarra = await ana.lograr('POST', '/api/productos', {
      categoria_id: bebidas.id,
      nombre: 'Caña',
      precio: 200,
      canal_domicilio: false,
    });
    // Three cases share the family. Agua is also sold at the bar, so it only leaves home delivery;
    // Cola, now off the bar and the kiosk, is deleted; Caña was not on that menu and is left
    // alone. That gives one deleted and one removed, with `categoria` null where a full deletion
    // answered `marcada`.
    await ana.lograr('PUT', `/api/productos/${cola.id}`, { canal_barra: false, canal_kiosco: false });
    const ruta = `/api/categorias/${bebidas.id}?con_productos=1&carta`;
    expect(await ana.lograr('DELETE', `${ruta}=A domicilio`)).toMatchObject({
      eliminados: 1,
      quitados: 1,
      categoria: null,
    });
    expect(guardado(cola.id)).toMatchObject({ eliminado: 1 });
    expect(guardado(agua.id)).toMatchObject({ canal_barra: 1, canal_domicilio: 0 });
    expect(guardado(soloBarra.id)).toMatchObject({ canal_barra: 1, eliminado: 0 });
    // An unknown menu name must give an error here. Ignoring it could turn the request into a
    // deletion of the whole family.
    expect((await ana.delete(`${ruta}=marte`)).status).toBe(400);

    // The words `(no tocar)` in the name protect the family, even against a request that includes
    // its products.
    const sistema = await ana.lograr('POST', '/api/categorias', { nombre: 'Reservada (no tocar)' });
    expect((await ana.delete(`/api/categorias/${sistema.id}?con_productos=1`)).status).toBe(409);
  });
});

describe('las copias', () => {
  it('un clon queda detrás de su original, con todo lo suyo y pasos propios', async () => {
    const { agua, menu, bebidas } = carta;
    // The original is put on the web first, so the clone's `visible_web` of 0 shows a reset and
    // not a copied value.
    await ana.lograr('PATCH', '/api/productos/visible-web', { ids: [menu.id], visible: true });
    const clon = await ana.lograr('POST', `/api/productos/${menu.id}/clonar`);
    // Ids and uids must differ between original and clone, so they are removed from groups and
    // options before comparing the rest.
    const sinIds = ({ grupos }: ProductoCompleto) =>
      grupos.map(({ id, uid, opciones, ...grupo }) => ({
        ...grupo,
        opciones: opciones.map(({ id, uid, ...opcion }) => opcion),
      }));
    expect(clon).toMatchObject({ nombre: 'Menú del día (copia)', precio: 1200, visible_web: 0 });
    expect(sinIds(clon)).toEqual(sinIds(menu));
    // Checking the smallest uid covers all of the clone's steps: none may reuse a number up to 4.
    expect(Math.min(...clon.grupos.map((grupo: { uid: number }) => grupo.uid))).toBeGreaterThan(4);

    const copia = await ana.lograr('POST', `/api/productos/${agua.id}/clonar`);
    // A copy of a copy is numbered, `(copia 2)`, instead of gaining a second `(copia)`, and it
    // goes right after the product it came from, ahead of Cola.
    await ana.lograr('POST', `/api/productos/${copia.id}/clonar`);
    expect(nombres(await productos(`?categoria_id=${bebidas.id}`))).toEqual([
      'Agua',
      'Agua (copia)',
      'Agua (copia 2)',
      'Cola',
    ]);
    expect((await ana.post('/api/productos/999/clonar')).cuerpo.error).toBe('Producto no encontrado');
  });

  it('en otra carta es un producto aparte, y su familia entra en ella', async () => {
    const { agua, menus } = carta;
    // The family is closed to the kiosk first, so that the copy has to open it again.
    await ana.lograr('PUT', `/api/categorias/${menus.id}`, { canal_kiosco: false });
    const ruta = `/api/productos/${agua.id}/copiar-a-carta`;
    const copia = await ana.lograr('POST', ruta, { carta: 'Kiosko', categoria_id: menus.id });
    expect(copia).toMatchObject({
      nombre: 'Agua',
      producto: {
        orden: 1,
        canal_barra: 0,
        canal_kiosco: 1,
        canal_telefono: 0,
        canal_domicilio: 0,
        visible_web: 0,
      },
    });
    expect((await familias()).find(({ id }) => id === menus.id)?.canal_kiosco).toBe(1);
    // El menú del día, que se fue del kiosco con su familia, no vuelve por eso.
    expect(nombres(await productos(`?canal=kiosco&categoria_id=${menus.id}`))).toEqual(['Agua']);
    // The family already has an Agua, made for the kiosk, so the web copy gets another name.
    // Asking for the kiosk a second time is refused instead of renamed.
    const otra = await ana.lograr('POST', ruta, { carta: 'web', categoria_id: menus.id });
    expect(otra).toMatchObject({ nombre: 'Agua (copia)', producto: { visible_web: 1, canal_kiosco: 0 } });
    expect((await ana.post(ruta, { carta: 'kiosco', categoria_id: menus.id })).status).toBe(400);
    expect((await ana.post(ruta, { carta: 'web' })).cuerpo.error).toBe('Elige la familia a la que copiar');
  });

  it('los menús de ejemplo se crean una sola vez', async () => {
    const creados = ['Menú Completo', 'Menú Hamburguesa', 'Menú Bocadillo', 'Menú Infantil'];
    expect(await ana.lograr('POST', '/api/productos/menus-ejemplo')).toEqual({ creados, yaExistian: [] });
    expect(await ana.lograr('POST', '/api/productos/menus-ejemplo')).toEqual({
      creados: [],
      yaExistian: creados,
    });
    const enLaCarta = await productos(`?categoria_id=${carta.menus.id}`);
    expect(nombres(enLaCarta)).toEqual(['Menú del día', ...creados]);

    // The last example menu is sold before it is deleted, so its row stays behind, marked. That
    // row must not count as existing, and the next call creates this one menu again and leaves the
    // other three.
    const infantil = enLaCarta.at(-1);
    local.db.sql.run`INSERT INTO pedidos (id, tipo) VALUES (1, 'mesa')`;
    local.db.sql.run`INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario)
      VALUES (1, ${infantil?.id ?? 0}, 1, 600)`;
    await ana.lograr('DELETE', `/api/productos/${infantil?.id}`);
    expect((await ana.lograr('POST', '/api/productos/menus-ejemplo')).creados).toEqual(['Menú Infantil']);
  });
});

describe('los avisos', () => {
  it('cada escritura con éxito dice qué hay que volver a leer', async () => {
    const pantalla = await local.pantalla();
    // Neither this read nor the refused edit below may announce anything, so the first event
    // expected is the one from the successful price change.
    await productos();
    await ana.put('/api/productos/999', {});
    await ana.lograr('PUT', `/api/productos/${carta.agua.id}`, { precio: 160 });
    await ana.lograr('POST', '/api/productos/borrador-alergenos');
    await ana.lograr('POST', '/api/categorias', { nombre: 'Postres' });
    await ana.lograr('POST', `/api/productos/${carta.agua.id}/clonar`);
    await pantalla.espera('carta:actualizada');
    const aviso = { nombre: 'datos:cambio', datos: { ambito: 'catalogo', equipo: 'principal' } };
    // The price change gives its own event plus a `datos:cambio`; the allergen draft and the new
    // family give one `datos:cambio` each; the clone gives `carta:actualizada`. Only the first
    // five events are compared, in order.
    expect(pantalla.eventos.slice(0, 5)).toEqual([
      { nombre: 'productos:cambio', datos: { origen: 'editar', id: carta.agua.id } },
      aviso,
      aviso,
      aviso,
      { nombre: 'carta:actualizada', datos: { origen: 'clonar' } },
    ]);
  });

  it('un cambio de lo que se puede pedir se anuncia una vez, al acabar lo siguiente que vende', async () => {
    const pantalla = await local.pantalla();
    // There is no such order, but the request still goes through the sales route, and that is
    // enough to release a pending stock notice.
    const venta = () => ana.post('/api/pedidos/ninguno');
    // Nothing has changed yet, so this request must stay silent. Of the two after the change, the
    // first sends the notice and the second finds nothing left to send.
    await venta();
    await ana.lograr('PATCH', `/api/productos/${carta.agua.id}/disponible`, { disponible: false });
    await venta();
    await venta();
    // This edit exists for its event: once `productos:cambio` arrives, earlier notices should have
    // arrived too, so a second `stock:cambio` would be seen in the count.
    await ana.lograr('PUT', `/api/productos/${carta.cola.id}`, {});
    await pantalla.espera('productos:cambio');
    expect(pantalla.eventos.filter(({ nombre }) => nombre === 'stock:cambio')).toEqual([
      { nombre: 'stock:cambio', datos: { origen: 'venta' } },
    ]);
  });
});
